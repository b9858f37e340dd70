// Two tools beside the day's cards: the shifts of a period, and the days' short reports.
import { publish, requireBridge } from "../../../lib/publish";
import { keepBridge, type RangeReportsBridge } from "./bridge";
import * as rangeMode from "./range-mode";
import { renderRangeDay } from "./range-table";
import { loadReportsSummary, openReportsSummaryDialog, renderReportsSummary } from "./reports-summary";
import * as shiftReport from "./shift-report";

function bind(next: RangeReportsBridge): void {
  keepBridge(requireBridge("TarkelWorkdayRangeReports", next));
}

export const workdayRangeReports = publish("TarkelWorkdayRangeReports", {
  bind,
  ...rangeMode,
  renderRangeDay,
  ...shiftReport,
  openReportsSummaryDialog,
  loadReportsSummary,
  renderReportsSummary,
});

declare global {
  var TarkelWorkdayRangeReports: typeof workdayRangeReports | undefined;
}
