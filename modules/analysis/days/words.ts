import type { TimeCoverage } from "../../../contracts/analysis";
import { formatNumber } from "../../../lib/domain/money";
import { shiftsInWords } from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { formatDuration } from "../../../lib/text";

/** A figure that does not exist is no zero. In the chosen city's currency unless another is named. */
export function moneyText(amount: number | null | undefined, currency?: string): string {
  return amount === null || amount === undefined ? "—" : globals.formatMoney(amount, currency);
}

/** At most two decimals: a share of a route's exit. */
function countText(count: number): string {
  return formatNumber(Math.round(count * 100) / 100);
}

export function exitsText(exits: number): string {
  return Number.isInteger(exits) ? shiftsInWords(exits) : `${countText(exits)} выхода`;
}

export function hoursText(hours: number): string {
  return `${formatDuration(hours)} ч`;
}

export function timedText({ eligible, total }: TimeCoverage): string {
  return `${countText(eligible)} из ${countText(total)} выходов с надёжным временем`;
}

/** With what became of the others. */
export function coverageText(coverage: TimeCoverage): string {
  const { excluded, open, missing, invalid } = coverage;
  const parts = [timedText(coverage)];
  if (excluded) parts.push(`${countText(excluded)} исключено из расчёта часа`);
  if (open) parts.push(`${countText(open)} открыто`);
  if (missing + invalid) parts.push(`${countText(missing + invalid)} без корректного времени`);
  return parts.join(" · ");
}
