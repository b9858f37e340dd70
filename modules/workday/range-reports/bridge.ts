/*
 * Holds the host functions given to the range reports. keepBridge has to run before the first call
 * of bridge, which throws until then; a later keepBridge replaces the earlier set for everyone who
 * asks afterwards.
 */
import type { Bridge } from "../../../contracts/bridge";
import type { Transport } from "../../../lib/net/api";

type Shell = "getState" | "getElements" | "currentCity" | "currentCityTz" | "showToast";
type Texts = "formatMoney" | "formatDayShort" | "skeletonHtml";
type Workday = "calculateSalary" | "renderBeta" | "loadWorkDay";
type Writes = "canWriteWorkday" | "ensureBusinessDayId" | "flushWorkdayPending";

export interface RangeReportsBridge extends Bridge<Shell | Texts | Workday | Writes>, Transport {
  isLiveSyncQuiet(): boolean;
}

let bound: RangeReportsBridge | undefined;

export function keepBridge(next: RangeReportsBridge): void {
  bound = next;
}

export function bridge(): RangeReportsBridge {
  if (!bound) throw new Error("TarkelWorkdayRangeReports bridge is not configured");
  return bound;
}
