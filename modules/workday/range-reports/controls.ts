/*
 * Connects the period controls and both report dialogs to their handlers. It is meant to run once:
 * the toggle's arrow function is new on each call, so a second listener would leave the mode that
 * the first had just entered.
 */
import { elements, state } from "../page";
import { applyDecadeRange, applyRangeDates, applyToolbarEnd, enterRangeMode, exitRangeMode } from "./range-mode";
import { wireReportsSummary } from "./reports-summary";
import { wireShiftReport } from "./shift-report";

export function wireRangeReports(): void {
  elements.rangeToggle.addEventListener("click", () => (state.rangeMode ? exitRangeMode() : enterRangeMode()));
  elements.rangeCloseButton.addEventListener("click", exitRangeMode);
  elements.rangeApplyButton.addEventListener("click", applyRangeDates);
  elements.businessDateTo.addEventListener("change", applyToolbarEnd);
  for (const button of document.querySelectorAll<HTMLElement>(".decade-quick")) {
    button.addEventListener("click", () => applyDecadeRange(button.dataset.decade ?? ""));
  }
  wireShiftReport();
  wireReportsSummary();
}
