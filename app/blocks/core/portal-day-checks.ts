import { EMP_LEVEL_MAP } from "../../../lib/domain/staff-tables";
import { linkModule } from "../link";
import { exposeUntyped, forwardTo, forwardWords, operationsOf } from "../untyped";

export function startPortalDayChecks(): void {
  const day = linkModule({
    name: "TarkelPortalDayChecks",
    file: "portal-day-checks",
    load: "start",
    bridge: {
      ...forwardWords(`getState getDocument requestAnimationFrame setCheckDialogMode openEditCheck stampCheckEditability
        scheduleCheckEditExpiry submitCheckEdit _pluralChecks checkSourceMeta setGamifSound gamifSoundEnabled
        syncGamifSoundToggle loadGamifProfile _gmRub gamifReduceMotion confettiBurst celebrateMilestone celebrateCheck
        setPortalTab saveMyGear loadMyGear withPortalAs portalTodayIso portalRange portalDayLabel addonProductMoney
        renderAddonDialogTotal addonDialogItems renderErrorState skeletonHtml askPrompt readJsonSafe escapeHtml
        showToast _pluralDays pwaIsQueueable pwaEnqueue`),
      getStorage: () => localStorage,
      getNavigator: () => navigator,
      getPerformance: () => performance,
      getCss: () => CSS,
      getEmployeeLevelMap: () => EMP_LEVEL_MAP,
      request: forwardTo("fetchScoped"),
    },
  });
  exposeUntyped(
    operationsOf(day, {
      binder: "bindPortalChecks",
      effects: `loadMyToday loadMyAddonSales loadMyWeekStats updateMenteeTimers loadMyChecks
        loadCheckExtras renderChecks loadMyChecksHistory openCheckDialogForToday openAddonSaleDialog loadArena
        loadEarningsLive loadLeaderMe`,
    }),
  );
}
