import * as dates from "../../../lib/domain/dates";
import { maxHref, phoneHref, telHref, validatePhone, waPhone } from "../../../lib/domain/phone";
import { expose, exposeLive, globals } from "../../../lib/globals";
import { forward } from "../bridge";
import { forwardTo, forwardWords } from "../untyped";

/** Bridge members that hand out a shared value as it is at the moment of the call. */
function getter(name: string) {
  return () => Reflect.get(globalThis, name);
}

const bridge = Object.freeze({
  ...forward("getState", "getElements", "storage", "escapeHtml"),
  getInterviewStatuses: getter("INTERVIEW_STATUSES"),
  getLeadStatuses: getter("LEAD_STATUSES"),
  getLeadStatusMap: getter("LEAD_STATUS_MAP"),
  getLeadSources: getter("LEAD_SOURCES"),
  getLeadSourceMap: getter("LEAD_SOURCE_MAP"),
  getMaxButtonIcon: getter("MAX_BTN_ICON"),
  getEmployeeLevels: getter("EMP_LEVELS"),
  getEmployeeLevelMap: getter("EMP_LEVEL_MAP"),
  getEmployeeStatuses: getter("EMP_STATUSES"),
  getEmployeeStatusMap: getter("EMP_STATUS_MAP"),
  getEquipmentKindMap: getter("EQUIP_KIND_MAP"),
  getInventoryCategoryMap: getter("INV_CATEGORY_MAP"),
  getLiveSignature: getter("_liveSig"),
  getLiveSyncQuiet: getter("liveSyncQuiet"),
  getRouteRenderEpoch: getter("routeRenderEpoch"),
  clearLiveSignature: (key: string) => Reflect.deleteProperty(getter("_liveSig")() ?? {}, key),
  getPendingEmployeeAvatar: () => globals.state.pendingEmpAvatar,
  setPendingEmployeeAvatar(dataUrl: string | undefined): void {
    globals.state.pendingEmpAvatar = dataUrl;
  },
  fetch: forwardTo("fetchScoped"),
  ...forwardWords(`currentCity currentCityTitle currentCityTz ensureCities ensureDirectory lbCityTitle cityDateIso
    cityMonthIso addDaysIso shiftMonthIso monthLabelRu nextInterviewLabel formatShortDate fmtLeadDate formatDayShort
    formatCityAutomationDateTime formatHours formatMoney pluralize betaHue betaInitials initialsOf validatePhone
    phoneHref maxHref readJsonSafe fetchRetry liveRenderGate liveSig skeletonHtml errorStateHtml renderErrorState
    showToast askConfirm askDangerAction canSeeAnalytics canSeeGoals isAdminUser applyGoalsAccess tskCanCreate
    layoutSweep makeBlockRail renderHireSeg listSearchEmpty openTaskDialogWith openEmployeePortalPreview withPortalAs
    ensureLateModuleBound callReadyModuleApi`),
});

function nextInterviewLabel(interviews: readonly { time?: string | null }[], today = false): string {
  if (!interviews.length) return "встреч нет";
  const now = today ? dates.cityWallClock(globals.currentCityTz()).time : "";
  const times = interviews.map((interview) => interview.time ?? "").sort();
  const next = times.find((time) => time >= now);
  return next === undefined ? "все встречи прошли" : `ближайшее в ${next || "—"}`;
}

export function startStaffOperations(): void {
  const emptyReady = Promise.resolve(undefined);
  exposeLive("TarkelStaffOperationsBridge", () => bridge);
  const runtime = globalThis.TarkelStaffOperationsRuntime?.bind(bridge);
  exposeLive("STAFF_OPERATIONS_API", () => runtime);
  if (!runtime) {
    console.error("Staff operations runtime is unavailable");
    expose({ TEAM_READY: emptyReady, EMPLOYEE_ANALYTICS_GOALS_READY: emptyReady, LIST_SEARCH_READY: emptyReady });
  }
  expose({
    STAFF_OPERATIONS_EMPTY_READY: emptyReady,
    // These two load on demand: nothing waits for them at the start.
    HIRING_READY: emptyReady,
    ONBOARDING_READY: emptyReady,

    cityDateIso: () => dates.cityDateIso(globals.currentCityTz()),
    cityHour: () => dates.cityHour(globals.currentCityTz()),
    cityOperationalDateIso: () => dates.cityOperationalDateIso(globals.currentCityTz()),
    fmtLeadDate: (stamp) => dates.fmtLeadDate(stamp, globals.currentCityTz()),
    addDaysIso: dates.addDaysIso,
    formatShortDate: dates.formatShortDate,
    formatBusinessDate: dates.formatBusinessDate,
    nextInterviewLabel,
    phoneHref,
    validatePhone,
    telHref,
    maxHref,
    waPhone,
    MAX_BTN_ICON: "message-square",
  });
}
