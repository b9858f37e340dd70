import type { AnalysisShift } from "../../../contracts/analysis";
import { sumOf } from "../../../lib/domain/money";

/** The key of rows without a name: they are nobody and nowhere. */
export const NAMELESS = "-";

export function takingsOf(shifts: readonly AnalysisShift[]): number {
  return sumOf(shifts, ({ revenue }) => revenue);
}
