import { expose, globals } from "../../../lib/globals";
import { elements, state } from "../page";

type RangeReports = NonNullable<typeof TarkelWorkdayRangeReports>;

function rangeReports(): RangeReports {
  if (!globalThis.TarkelWorkdayRangeReports) throw new Error("TarkelWorkdayRangeReports module is unavailable");
  return globalThis.TarkelWorkdayRangeReports;
}

function bindWorkdayRangeReportsModule(module: RangeReports): void {
  const { currentCity, currentCityTz, readJsonSafe, showToast, formatMoney, formatDayShort, skeletonHtml } = globals;
  const { calculateSalary, canWriteWorkday, renderBeta, loadWorkDay, ensureBusinessDayId, flushWorkdayPending } =
    globals;
  module.bind({
    ...{ currentCity, currentCityTz, readJsonSafe, showToast, formatMoney, formatDayShort, skeletonHtml },
    ...{ calculateSalary, canWriteWorkday, renderBeta, loadWorkDay, ensureBusinessDayId, flushWorkdayPending },
    getState: () => state,
    getElements: () => elements,
    request: globals.fetchScoped,
    isLiveSyncQuiet: () => globals.liveSyncQuiet,
  });
}

export function wireRangeReports(): void {
  const module = rangeReports();
  bindWorkdayRangeReportsModule(module);
  elements.rangeToggle?.addEventListener("click", () =>
    state.rangeMode ? module.exitRangeMode() : module.enterRangeMode(),
  );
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
