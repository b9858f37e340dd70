// The lines of a stock-take by category, with their search and filter. Also for a finished one.
import type { Html } from "../../../contracts/html";
import type { InventoryRevision, InventoryRevisionLine } from "../../../contracts/inventory";
import type { StillList } from "../../../lib/dom/at-work";
import type { HtmlValue } from "../../../lib/dom/html";
import { html } from "../../../lib/dom/html";
import { INV_CATEGORY_MAP } from "../../../lib/domain/stock-tables";
import { boardHtml, groupHeadHtml } from "../../../lib/screen/look/board";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { Inventory } from "../context";
import { type LineFacts, lineHtml } from "./line";

/**
 * Turns the lines of one stock-take into a board grouped by category. The filter and the search
 * text choose the lines first, then an optional still list may hold others in place. Whatever is
 * laid over a line, such as a draft or a problem, comes from the caller through factsOf, which is
 * asked both when filtering and when drawing a row. No state is kept between calls: the caller
 * owns the choice and draws again after changing it.
 */
export type Filter = "unchecked" | "all" | "issues";

export interface Choice {
  filter: Filter;
  query: string;
}

interface Checklist extends Choice {
  /** Keeps the lines in sight that the person has before them. */
  still?: StillList<InventoryRevisionLine>;
  inventory: Inventory;
  revision: InventoryRevision;
  factsOf(line: InventoryRevisionLine): Omit<LineFacts, "line" | "item" | "isReadOnly" | "isGone">;
  foot?: HtmlValue;
}

const FILTERS: readonly { value: Filter; label: string }[] = [
  { value: "unchecked", label: "Не проверены" },
  { value: "all", label: "Все позиции" },
  { value: "issues", label: "С вопросами" },
];

const NOTHING: Readonly<Record<Filter, string>> = {
  unchecked: "Непроверенных позиций не осталось. Все отметки доступны в фильтре «Все позиции».",
  all: "В ревизии нет позиций",
  issues: "Нет расхождений и незавершённых отметок.",
};

/** By what the server has confirmed: a mark that waits stays in sight, and so does what is typed when a colleague was first. */
function passes({ filter, factsOf }: Checklist, line: InventoryRevisionLine): boolean {
  if (filter === "all") return true;
  const { draft, problem, isOvertaken } = factsOf(line);
  if (filter === "unchecked") return !line.verdict || draft !== undefined || isOvertaken;
  // A line marked "ok" is an issue too while it has an open draft or a problem text.
  return line.verdict === "diff" || line.verdict === "missing" || draft !== undefined || problem !== "";
}

export function checklistHtml(list: Checklist): Html {
  const { inventory, revision, query, factsOf, foot, still } = list;
  const isOver = revision.status === "done";
  // Nothing is left to be checked in a finished one.
  const filter = isOver && list.filter === "unchecked" ? "all" : list.filter;
  const choices = FILTERS.filter(({ value }) => !isOver || value !== "unchecked");
  // An empty search leaves "", which every text includes, so no line is dropped by it.
  const wanted = query.trim().toLocaleLowerCase("ru");
  const isFound = ({ name, serial }: InventoryRevisionLine) =>
    `${name} ${serial ?? ""}`.toLocaleLowerCase("ru").includes(wanted);
  const found = revision.lines.filter((line) => passes({ ...list, filter }, line) && isFound(line));
  const held = new Set(still?.hold(found, JSON.stringify([filter, wanted])).map(({ row }) => row.id));
  // The held rows give only their ids. The lines are taken from the revision again, which keeps
  // its order and shows their present values instead of held ones.
  const visible = still ? revision.lines.filter(({ id }) => held.has(id)) : found;
  // Until the stock has been read this map is empty, and each row is drawn with an undefined item.
  // The look-up below goes by the text of item_id.
  const stock = new Map(inventory.stock.data?.items.map((item) => [item.id, item]));
  const isReadOnly = isOver || !inventory.mayWrite();
  // A Set keeps the order of first appearance, so groups stand in the order in which the visible
  // lines first name them.
  const categories = [...new Set(visible.map(({ category }) => category))];
  const rows = categories.map((category) => {
    const lines = visible.filter((line) => line.category === category);
    return [
      groupHeadHtml({
        key: category,
        name: INV_CATEGORY_MAP[category] ?? (category || "Без категории"),
        note: lines.length,
      }),
      lines.map((line) =>
        lineHtml({
          ...factsOf(line),
          line,
          isGone: !found.includes(line),
          item: stock.get(String(line.item_id)),
          isReadOnly,
        }),
      ),
    ];
  });
  // A search text decides the wording before the filter does: with "abc" typed under "issues", the
  // advice is to change the search or the filter.
  const nothing = emptyHtml({
    icon: wanted ? "search" : "clipboard-check",
    title: wanted ? "Ничего не найдено. Измени поиск или фильтр." : NOTHING[filter],
  });
  return boardHtml({
    label: "Позиции ревизии",
    columns: "5.5rem auto",
    filters: [
      segmentsHtml({ label: "Какие позиции показать", mark: "data-inva-filter", chosen: filter, choices }),
      html`<input class="input list-search" type="search" placeholder="Название или S/N" aria-label="Поиск по ревизии" autocomplete="off" value="${query}" data-inva-search>`,
    ],
    rows: visible.length ? rows : nothing,
    foot,
  });
}
