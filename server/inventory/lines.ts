// The arithmetic of a stock-take's lines.
import type { RevisionCounts, RevisionVerdict } from "../../contracts/inventory";
import { sumOf } from "../../lib/domain/money";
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
    countedAt: "",
    bookedAtMark: item.qty,
  };
}

/** Against the books of that moment: what went to another city before the count is not lost. Below 0 where some is. */
export function differenceOf({ verdict, actual, bookedAtMark }: Line): number {
  return verdict === "diff" || verdict === "missing" ? (actual ?? 0) - bookedAtMark : 0;
}

const shortageOf = (line: Line) => Math.max(0, -differenceOf(line));

/** What is short, at the prices of the snapshot. Null when none of it has one. */
export function lossesOf(lines: readonly Line[]): number | null {
  const short = lines.filter((line) => shortageOf(line) > 0);
  const priced = short.filter(({ priceMinor }) => priceMinor !== null);
  if (short.length && !priced.length) return null;
  return sumOf(priced, (line) => shortageOf(line) * (line.priceMinor ?? 0));
}
