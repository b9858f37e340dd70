import type { AnalysisShift } from "../../../contracts/analysis";
import { sumOf } from "../../../lib/domain/money";

/** In the order in which each key first appears. */
export function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): Map<string, Item[]> {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const own = groups.get(keyOf(item));
    if (own) own.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return groups;
}

/** The key of rows without a name: they are nobody and nowhere. */
export const NAMELESS = "-";

export function takingsOf(shifts: readonly AnalysisShift[]): number {
  return sumOf(shifts, ({ revenue }) => revenue);
}
