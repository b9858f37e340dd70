/*
 * Paints the day's figures from the page state into the summary band, and the row count and
 * takings into the labels around the list. Both painters do nothing while a repaint is on its way.
 * Money comes from the confirmed finance when there is one, else from a preview counted on this
 * device.
 */
import { paintText } from "../../../lib/dom/paint";
import { STATUS_CODES } from "../../../lib/domain/levels";
import { sumOf } from "../../../lib/domain/money";
import { shiftHours } from "../../../lib/domain/salary";
import { shiftsInWords } from "../../../lib/domain/shift-figures";
import { planReached } from "../../../lib/domain/verdicts";
import { takingsOf } from "../../../lib/domain/workday-row";
import { globals } from "../../../lib/globals";
import { formatDuration, pluralize } from "../../../lib/text";
import { elements, state } from "../page";
import { typedAmount, wholeUnits } from "./figures";
import { repaintIsComing } from "./keystroke";
import { DASH, textOrDash, workdayConfirmedFinance, workdayReadPresentation } from "./reads";
import { previewFinance } from "./strip-data";

function payrollText(parts: readonly (number | undefined)[]): string {
  // One unknown part makes the whole sum a dash: 500, undefined and 0 give "ЗП —", not a payroll
  // of 500 that would look complete.
  return `ЗП ${parts.includes(undefined) ? DASH : globals.formatMoney(sumOf(parts, (part) => part ?? 0))}`;
}

/**
 * The summary band. It counts every row, and only ended shifts have hours here. Add-on sales are only in its net, in the pay and
 * in what is reached of the plan.
 */
export function renderMetrics(): void {
  if (repaintIsComing()) return;
  const { rows } = state;
  const { formatMoney } = globals;
  const takings = sumOf(rows, takingsOf);
  const hours = sumOf(rows, (row) => shiftHours(row.startedAt, row.endedAt));
  const reached = planReached(takings + wholeUnits(state.addonDay.totals.gross_minor), typedAmount(state.plan));
  const finance = workdayConfirmedFinance() ?? previewFinance();
  const payroll = [finance.photoSalary, finance.traineeSalary, finance.referralBonus];
  const levels = STATUS_CODES.map((level) => `${level} ${rows.filter((row) => row.status === level).length}`);

  // Read once for the whole band, so that its figures turn to dashes together. The call also
  // starts or clears the timer that decides how long old figures may stay.
  const read = workdayReadPresentation();
  const show = (element: Element | undefined, text: string) => paintText(element, textOrDash(text, read));
  show(elements.metricPlan, formatMoney(typedAmount(state.plan)));
  show(elements.metricRevenue, formatMoney(takings));
  show(elements.metricChecks, `${rows.filter((row) => takingsOf(row) > 0).length} со сбором`);
  show(elements.metricExits, String(rows.length));
  // The title repeats the levels in full and is set just when the paint reports a truthy result.
  if (show(elements.metricLevels, levels.join(" · "))) {
    elements.metricLevels.setAttribute("title", textOrDash(levels.join(" · "), read));
  }
  show(elements.metricHours, formatDuration(hours));
  // With no hours the rate is 0 instead of a division by zero; 9000 over 6 hours gives 1500. The
  // average below guards an empty day in the same way.
  show(elements.metricRate, `${formatMoney(hours && takings / hours)} / час`);
  show(elements.metricAverage, formatMoney(rows.length && takings / rows.length));
  show(elements.metricNet, formatMoney(finance.net));
  show(elements.metricPayroll, payrollText(payroll));
  show(elements.mobileActionSummary, `${shiftsInWords(rows.length)} · ${formatMoney(takings)}`);
  // Null means that there is no plan to measure against, which differs from 0% reached.
  show(elements.planProgress, reached === null ? "не задан" : `${reached}% выполнено`);
}

/**
 * These labels skip the dash rule of the band and show the rows on this device even while the day
 * is being read.
 */
export function updateLabels(): void {
  if (repaintIsComing()) return;
  const count = state.rows.length;
  const takings = sumOf(state.rows, takingsOf);
  const added = `${count} ${pluralize(count, "добавленный выход", "добавленных выхода", "добавленных выходов")}`;
  paintText(elements.rowCountLabel, count ? added : "Нет добавленных выходов");
  paintText(elements.footerSummary, `${shiftsInWords(count)} · ${globals.formatMoney(takings)} сбор`);
}
