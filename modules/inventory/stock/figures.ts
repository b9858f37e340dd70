// Counts and sums over the rows that are shown, so that header, chips, tiles and cards never disagree.
import type { InventoryItem, StockStatus } from "../../../contracts/inventory";
import { normalizedModelName } from "../../../lib/domain/model-names";
import { sumOf } from "../../../lib/domain/money";
import { hasModelPicture } from "../artwork";

export type Issue = "price" | "model-photo" | "state-photo" | "split";

export const ISSUES: readonly { code: Issue; label: string; chip: string }[] = [
  { code: "price", label: "Нет цены", chip: "Нет цены" },
  { code: "model-photo", label: "Нет фото модели", chip: "Нет фото модели" },
  { code: "state-photo", label: "Нет фото состояния", chip: "Нет фото состояния" },
  { code: "split", label: "Разделить", chip: "Разделить комплект" },
];

// A word ends where no letter follows: \b knows Latin ones only.
const SOLD_WITH_LENS = / с (?:sony|сони|minolta|минол|объектив|телевик|фикс|зум)/;

/** A camera that was entered together with its lens. */
export function needsBundleSplit({ category, name }: Pick<InventoryItem, "category" | "name">): boolean {
  return category === "camera" && (name.includes("+") || SOLD_WITH_LENS.test(normalizedModelName(name)));
}

export function issuesOf(item: InventoryItem): Issue[] {
  const isPictured = item.category === "camera" || item.category === "lens";
  const found: Record<Issue, boolean> = {
    price: item.price === null,
    "model-photo": isPictured && !item.modelPhoto?.id && !hasModelPicture(item),
    "state-photo": isPictured && !item.filesCount,
    split: needsBundleSplit(item),
  };
  return ISSUES.map(({ code }) => code).filter((code) => found[code]);
}

interface Coverage {
  total: number;
  outstanding: number;
  ready: number;
  percent: number;
  counts: Readonly<Record<Issue, number>>;
}

/** How complete the data of the whole stock is. */
export function coverageOf(items: readonly InventoryItem[]): Coverage {
  const counts: Record<Issue, number> = { price: 0, "model-photo": 0, "state-photo": 0, split: 0 };
  const found = items.map(issuesOf);
  for (const issue of found.flat()) counts[issue]++;
  const total = items.length;
  const ready = found.filter((issues) => !issues.length).length;
  const percent = total ? Math.round((ready / total) * 100) : 100;
  return { total, outstanding: total - ready, ready, percent, counts };
}

export const piecesOf = (items: readonly InventoryItem[]) => sumOf(items, ({ qty }) => qty);

export interface StockFigures {
  pieces: number;
  byStatus: Readonly<Partial<Record<StockStatus, number>>>;
  /** Over the rows that have a price. */
  parkValue: number;
  unpriced: number;
}

export function figuresOf(items: readonly InventoryItem[]): StockFigures {
  const byStatus: Partial<Record<StockStatus, number>> = {};
  for (const { status, qty } of items) byStatus[status] = (byStatus[status] ?? 0) + qty;
  return {
    pieces: piecesOf(items),
    byStatus,
    parkValue: sumOf(items, ({ qty, price }) => qty * (price ?? 0)),
    unpriced: items.filter(({ price }) => price === null).length,
  };
}

/** Serials that two cameras of the city share. */
export function doubledSerials(items: readonly InventoryItem[]): ReadonlySet<string> {
  const serials = items.filter(({ category }) => category === "camera").map(({ serial }) => serial.trim());
  return new Set(serials.filter((serial, place) => serial && serials.indexOf(serial) !== place));
}
