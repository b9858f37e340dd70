import type { AnalysisShift } from "../../../contracts/analysis";

/** How often people reached their own plan. Nothing while fewer shifts had one than say something. */
export function plansOf(
  shifts: readonly Pick<AnalysisShift, "plan" | "revenue">[],
  fewest: number,
): { hits: number; planned: number; percent: number } | undefined {
  // Servers that do not tell the plans leave them out.
  const planned = shifts.filter(({ plan }) => plan > 0);
  if (planned.length < fewest) return undefined;
  const hits = planned.filter(({ plan, revenue }) => revenue >= plan).length;
  return { hits, planned: planned.length, percent: Math.round((hits / planned.length) * 100) };
}
