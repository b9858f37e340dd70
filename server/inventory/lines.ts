// The arithmetic of a stock-take's lines.
import type { RevisionCounts, RevisionVerdict } from "../../contracts/inventory";
import type { Item, Line } from "./records";

export function countsOf(lines: readonly Line[]): RevisionCounts {
  const marked = (wanted: RevisionVerdict) => lines.filter(({ verdict }) => verdict === wanted).length;
  const [ok, diff, missing] = [marked("ok"), marked("diff"), marked("missing")];
  return { total: lines.length, checked: ok + diff + missing, ok, diff, missing };
}

export function snapshotOf(item: Item, id: number): Line {
  return {
    id,
    itemId: item.id,
    name: item.name,
    category: item.category,
    serial: item.serial,
    expected: item.qty,
    actual: null,
    verdict: "",
    priceMinor: item.price === null ? null : Math.round(item.price * 100),
    comment: "",
    checkedBy: "",
    checkedAt: null,
    bookedAtMark: item.qty,
  };
}

/** What is short, at the prices of the snapshot. Null when none of it has one. */
export function lossesOf(lines: readonly Line[]): number | null {
  const short = lines.filter(({ actual, expected }) => actual !== null && actual < expected);
  const priced = short.filter(({ priceMinor }) => priceMinor !== null);
  if (short.length && !priced.length) return null;
  return priced.reduce(
    (sum, { expected, actual, priceMinor }) => sum + (expected - (actual ?? 0)) * (priceMinor ?? 0),
    0,
  );
}
