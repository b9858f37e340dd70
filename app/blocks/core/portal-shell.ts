import { MONTHS_GENITIVE } from "../../../lib/domain/calendar";
import { expose, globals } from "../../../lib/globals";
import { createIcons, forward } from "../bridge";
import { linkModule } from "../link";
import { exposeUntyped, forwardWords, operationsOf } from "../untyped";

/** The block's own, because request addresses and image sources need it before the cabinet's script is there. */
function withPortalAs(url: string): string {
  const { portalAs } = globals.state;
  return portalAs ? `${url}${url.includes("?") ? "&" : "?"}as=${encodeURIComponent(portalAs)}` : url;
}

export function startPortalShell(): void {
  const cabinet = linkModule({
    name: "TarkelPortalShell",
    file: "portal-shell",
    load: "use",
    publishReady: true,
    bridge: {
      ...forwardWords(`addDaysIso mondayOf bindShiftSelfServiceEvents loadMySlots bindAcademy loadAcademy
        bindPortalChecks loadMyChecks loadMyToday loadMyAddonSales loadMyWeekStats updateMenteeTimers loadMyGalleries
        loadMyStats loadMyTop bindPortalGalleries loadMyGamif loadGamifProfile loadMyTasksBlock startTour loadMyProfile
        cameraOptions escapeHtml readJsonSafe showToast betaInitials skeletonHtml loadArena loadEarningsLive loadLeaderMe`),
      ...forward("getState", "safelyRunTarkelMotion"),
      ...{ getPortalMonthsGen: () => MONTHS_GENITIVE, createIcons },
    },
  });
  expose({ withPortalAs, ensurePortalShellReady: cabinet.load, ...cabinet.effects("enterEmployeePortal") });
  exposeUntyped(
    operationsOf(cabinet, {
      effects: `openEmployeePortalPreview renderPortalHeader bindPortalEvents setPortalTab loadMyGear saveMyGear
        loadMyProfile saveMyProfile`,
      texts: `portalTz portalTodayIso portalMonthLabel portalShiftMonth portalDayLabel portalWeekLabel portalCityName
        normalizeTelegramHandle`,
      values: "portalCurrentDecade portalRange",
    }),
  );
}
