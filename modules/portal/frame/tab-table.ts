import type { PortalTabDoor } from "../../../contracts/portal";
import { globals } from "../../../lib/globals";
import { isBoardEnabled } from "../home/preference";

/** The frame's own tab: a check can be entered before anything else has loaded. */
export const CHECKS_TAB = "checks";

const DOORS: Readonly<Record<string, () => PortalTabDoor | undefined>> = {
  today: () => globals.portalTodayTab,
  stats: () => globals.portalStatsTab,
  top: () => globals.portalTopTab,
  slots: () => globals.portalSlotsTab,
  availability: () => globals.portalAvailabilityTab,
  gamif: () => globals.portalGamifTab,
  photos: () => globals.portalPhotosTab,
  academy: () => globals.portalAcademyTab,
  profile: () => globals.portalProfileTab,
  duels: () => globals.portalDuelsTab,
  rating: () => globals.portalRatingTab,
  chats: () => globals.portalChatsTab,
  more: () => (isBoardEnabled() ? globals.portalLinksTab : undefined),
};

export function doorOfTab(tab: string): PortalTabDoor | undefined {
  return Object.hasOwn(DOORS, tab) ? DOORS[tab]?.() : undefined;
}

/** A link to a tab is drawn only while this holds. */
export function portalTabAvailable(tab: string): boolean {
  return tab === CHECKS_TAB || doorOfTab(tab) !== undefined;
}
