import type { Bridge } from "../../../contracts/bridge";
import type { AppState } from "../../../contracts/state";
import { requireBridge } from "../../../lib/publish";

export type ViewBridge = Pick<Globals, "state" | "elements" | "betaStripRail"> &
  Bridge<
    | "canWriteWorkday"
    | "currentCity"
    | "currentCityTitle"
    | "currentCityTz"
    | "cityCurrencySymbol"
    | "formatMoney"
    | "calculateSalary"
    | "calculateTraineeSalary"
    | "calculateReferralBonus"
    | "addonShiftData"
    | "addonWorkdaySectionHtml"
    | "betaCheckRowHtml"
    | "checkSinceBadge"
    | "dayCheckItemsForRow"
    | "dayChecksInfoForRow"
    | "renderDayEventRow"
    | "findEmployeeById"
    | "mobileCameraField"
    | "mobileSelectField"
    | "mobileTextField"
    | "renderWorkdayEditingLocks"
  >;

/** The view has no data of its own: all that it shows comes from these. */
export let app: ViewBridge;
export let state: AppState;

export function setBridge(bridge: ViewBridge): void {
  app = requireBridge("TarkelWorkdayView", bridge);
  state = app.state;
}

/** The day takes changes, and this person may make them. */
export function mayEdit(): boolean {
  return !state.dayClosedPersisted && app.canWriteWorkday();
}
