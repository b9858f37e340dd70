// The photographer's cabinet: what its frame, its tabs and other areas agree on.
import type { StillCurrent } from "./globals/shell";

/** One stay on a tab. It ends with the next switch, also one to the same tab. */
export interface PortalVisit {
  readonly signal: AbortSignal;
  /** The academy is asked to open this lesson. */
  readonly lessonId?: string;
}

/** What the frame asks of a tab. */
export interface PortalTab {
  /** The `data-portal-view` to show, where it is not the tab's name. */
  view?(): string;
  /** The view is on screen: paint what is held and start the reads. */
  open(visit: PortalVisit): unknown;
  /** Every 15 s, and when the page or the network is back. Only `false` or a rejection marks the view as stale. */
  refresh?(context: { canContinue: StillCurrent }): unknown;
}

/** A tab's entry offers one of these. A tab without a door stays hidden. */
export type PortalTabDoor = () => PortalTab | Promise<PortalTab | undefined>;

export interface PortalTabOptions {
  /** False: the tab is not remembered as the last one. */
  persist?: boolean;
  lessonId?: string;
}

export interface PortalEmployee {
  id?: string | number;
  employee_id?: string | number | null;
  full_name?: string;
  /** The city's code. */
  city?: string;
  has_avatar?: boolean;
  avatar_version?: string | number;
}

export interface PortalHomeContext {
  /** One person, one city, one day. */
  key: string;
  readOnly: boolean;
  tab: string;
}

declare module "./state" {
  interface AppState {
    /** The photographer whose cabinet is open, once their own profile is read. */
    portalEmployee?: PortalEmployee | null;
    portalPreviewEmployee?: PortalEmployee | null;
    /** The stats' month, "YYYY-MM", and its part: "1", "2", "3", "month" or "all". */
    portalMonth?: string;
    portalDecade?: string;
    /** Mondays of the open slots' and the availability's weeks. */
    portalWeek?: string;
    portalAvailWeek?: string;
    portalGamifPeriod?: string;
    ptopPeriod?: string;
    ptopScope?: string;
  }
}

declare global {
  interface Globals {
    enterEmployeePortal(): void;
    openEmployeePortalPreview(employeeId: string | number): void;
    /** False when the switch was dropped. */
    setPortalTab(tab: string, options?: PortalTabOptions): Promise<false | undefined>;
    /** Adds the previewed employee to an address while a manager looks at somebody's cabinet. */
    withPortalAs(url: string): string;

    portalTodayTab?: PortalTabDoor;
    portalStatsTab?: PortalTabDoor;
    portalTopTab?: PortalTabDoor;
    portalSlotsTab?: PortalTabDoor;
    portalAvailabilityTab?: PortalTabDoor;
    portalGamifTab?: PortalTabDoor;
    portalPhotosTab?: PortalTabDoor;
    portalAcademyTab?: PortalTabDoor;
    portalProfileTab?: PortalTabDoor;
    portalDuelsTab?: PortalTabDoor;
    portalRatingTab?: PortalTabDoor;
    portalChatsTab?: PortalTabDoor;
    /** The tab "more". */
    portalLinksTab?: PortalTabDoor;

    /** Reads the employee record into `portalEmployee`. The frame asks for it once, after the first tab has opened. */
    loadMyProfile?(options?: { quiet?: boolean }): Promise<unknown>;
    /** The live blocks under the day's checks. Asked when that tab opens, and after a write while it is open. */
    loadCheckExtras?(options?: { animate?: boolean }): Promise<unknown>;
    /** `loadCheckExtras` for the live refresh: a bot or the manager may have changed the day. */
    refreshCheckExtras?(context: { canContinue: StillCurrent }): Promise<unknown>;
  }

  /** For tabs that lie in other areas; the cabinet's own import these from `modules/portal/cabinet.ts`. */
  var TarkelPortalShell:
    | {
        captureReadScope(options?: { quiet?: boolean }): StillCurrent;
        /** As a screen's: what is on display. */
        selection(): unknown;
        portalHomeContext(): PortalHomeContext;
        portalTodayIso(): string;
        portalTabAvailable(tab: string): boolean;
        fmtRub(amount: unknown): string;
      }
    | undefined;

  /** The cabinet's home board. */
  var TarkelPortalHomeBeta: { isEnabled(): boolean } | undefined;
}
