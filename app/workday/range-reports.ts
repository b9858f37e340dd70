/*
 * Connects the page's range and report controls to the module held in the global
 * `TarkelWorkdayRangeReports`. `wireRangeReports` first binds to it the functions it depends on,
 * then attaches the listeners. The two exposed functions find the module at the time of the call
 * and bind nothing themselves.
 */
import { expose, globals } from "../../lib/globals";
import { forward } from "../blocks/bridge";
import { elements, state } from "../state";

type RangeReports = NonNullable<typeof TarkelWorkdayRangeReports>;

function rangeReports(): RangeReports {
  if (!globalThis.TarkelWorkdayRangeReports) throw new Error("TarkelWorkdayRangeReports module is unavailable");
  return globalThis.TarkelWorkdayRangeReports;
}

function bindWorkdayRangeReportsModule(module: RangeReports): void {
  module.bind({
    ...forward("getState", "getElements", "currentCity", "currentCityTz", "readJsonSafe", "showToast"),
    ...forward("formatMoney", "formatDayShort", "skeletonHtml", "calculateSalary", "canWriteWorkday"),
    ...forward("renderBeta", "loadWorkDay", "ensureBusinessDayId", "flushWorkdayPending"),
    request: forward("fetchScoped").fetchScoped,
    // A function, so that the module reads the flag as it is now and not as it was at binding.
    isLiveSyncQuiet: () => globals.liveSyncQuiet,
  });
}

/**
 * Run it once, after `elements` is filled: a missing element is skipped for good, and a second run
 * would make one click toggle the range twice.
 */
export function wireRangeReports(): void {
  const module = rangeReports();
  bindWorkdayRangeReportsModule(module);
  elements.rangeToggle?.addEventListener("click", () =>
    state.rangeMode ? module.exitRangeMode() : module.enterRangeMode(),
  );
  // Passed bare, the method gets the event as its argument and the element, not the module, as
  // `this`.
  elements.rangeCloseButton?.addEventListener("click", module.exitRangeMode);
  elements.rangeApplyButton?.addEventListener("click", module.applyRangeDates);
  elements.businessDateTo?.addEventListener("change", module.applyToolbarEnd);
  for (const button of document.querySelectorAll<HTMLElement>(".decade-quick")) {
    button.addEventListener("click", () => module.applyDecadeRange(button.dataset.decade ?? ""));
  }
  elements.shiftReportButton?.addEventListener("click", module.openShiftReportDialog);
  elements.shiftReportForm?.addEventListener("input", module.noteShiftReportInput);
  elements.shiftReportForm?.addEventListener("submit", module.submitShiftReport);
  elements.reportsSummaryButton?.addEventListener("click", module.openReportsSummaryDialog);
  elements.reportsSummaryForm?.addEventListener("submit", module.loadReportsSummary);
}

expose({
  loadWorkRange: () => rangeReports().loadWorkRange(),
  exitRangeMode: () => rangeReports().exitRangeMode(),
});
