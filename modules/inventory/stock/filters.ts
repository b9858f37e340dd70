import type { Html } from "../../../contracts/html";
import { INV_CATEGORIES, INV_CATEGORY_MAP } from "../../../lib/domain/stock-tables";
import { matchesSearch } from "../../../lib/screen/list-search";
import { pillsHtml } from "../../../lib/screen/look/controls";
import type { Inventory, StockRow } from "../context";
import { type Issue, issuesOf, piecesOf } from "./figures";

interface Narrowed {
  /** Before the search. */
  total: number;
  visible: readonly StockRow[];
}

/** The category and the missing data first, then the search. The classic list knows no missing data. */
export function narrowed({ rows, view, search }: Inventory): Narrowed {
  const { category, issue, isBoard } = view;
  const filtered = rows().filter(
    (row) =>
      (category === "all" || row.category === category) &&
      (!isBoard || issue === "all" || issuesOf(row).includes(issue as Issue)),
  );
  const query = search.query();
  const visible = filtered.filter(({ name, category, serial, aliases }) =>
    matchesSearch(query, [name, category, INV_CATEGORY_MAP[category], serial, ...aliases]),
  );
  return { total: filtered.length, visible };
}

/** Each with its pieces. A category without a row is left out. */
export function categoriesHtml(rows: readonly StockRow[], chosen: string): Html {
  const present = INV_CATEGORIES.map(({ code, label }) => ({
    value: code,
    label,
    own: rows.filter(({ category }) => category === code),
  })).filter(({ own }) => own.length);
  return pillsHtml({
    label: "Категория",
    mark: "data-inb-filter",
    chosen,
    choices: [
      { value: "all", label: "Все", count: String(piecesOf(rows)) },
      ...present.map(({ own, ...choice }) => ({ ...choice, count: String(piecesOf(own)) })),
    ],
  });
}
