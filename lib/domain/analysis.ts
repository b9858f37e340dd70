import type { TimeCoverage } from "../../contracts/analysis";
import { nameKey } from "./checks";
import { sumOf } from "./money";

/** By this the analysis groups people and points, which the shifts know by their typed names. */
export function analysisKey(name: string | null | undefined): string {
  return nameKey(name) || "-";
}

/** The row of the exits whose point nobody has named. It has no place on a map. */
export const WITHOUT_POINT = "Без точки";

/** Hours and shares of exits are decimals, whose sums would otherwise end in 0.30000000000000004. */
export function tidyDecimal(value: number): number {
  return Math.round(value * 1e4) / 1e4;
}

/** Of day rows or of shifts. What comes from a saved copy or another read has none, and adds nothing. */
export function sumCoverage(items: readonly { timeCoverage?: Partial<TimeCoverage> }[]): TimeCoverage {
  const total = (count: Exclude<keyof TimeCoverage, "rate">) =>
    tidyDecimal(sumOf(items, ({ timeCoverage }) => Number(timeCoverage?.[count]) || 0));
  const [eligibleRevenue, eligibleHours] = [total("eligibleRevenue"), total("eligibleHours")];
  return {
    total: total("total"),
    eligible: total("eligible"),
    open: total("open"),
    missing: total("missing"),
    invalid: total("invalid"),
    excluded: total("excluded"),
    eligibleRevenue,
    eligibleHours,
    excludedRevenue: total("excludedRevenue"),
    rate: eligibleHours > 0 ? tidyDecimal(eligibleRevenue / eligibleHours) : null,
  };
}
