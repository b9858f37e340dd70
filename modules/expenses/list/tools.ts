// The board's filter row and its pager.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { categoryKey, NO_CATEGORY } from "../../../lib/domain/expenses";
import { bindActions } from "../../../lib/screen/actions";
import { pillsHtml, segmentsHtml } from "../../../lib/screen/look/controls";
import { pagerHtml } from "../../../lib/screen/look/pager";
import type { Book } from "../context";
import { PAGE_SIZE } from "../filters";
import type { KindRows } from "../read/model";

/**
 * These values go into `filters.period` as they are. A single month takes the form `m:2026-07`
 * there instead, so none of these is marked while a month is chosen.
 */
const PERIODS = [
  { value: "cur", label: "Этот месяц" },
  { value: "prev", label: "Прошлый" },
  { value: "all", label: "Всё время" },
];

const ORDERS = [
  { value: "date", label: "Дата" },
  { value: "sum", label: "Сумма" },
];

/** The chosen one is offered also where the period has none of it. */
function categorySelectHtml(chosen: string, labels: Record<string, string> = {}): Html {
  // Keyed by category, so the chosen one does not appear twice when the period has it too; its own
  // spelling then replaces the label. An empty choice spreads nothing. `NO_CATEGORY` is taken out
  // because it has a fixed option at the end.
  const named = Object.values({ ...labels, ...(chosen && { [categoryKey(chosen)]: chosen }) })
    .filter((label) => label !== NO_CATEGORY)
    .sort((one, other) => one.localeCompare(other, "ru"));
  // The `category ` prefix keeps the key of "all categories", whose value is empty, from being
  // empty as well.
  const option = (value: string, label = value) =>
    html`<option${marksHtml({ value, "data-key": `category ${value}`, selected: value === chosen })}>${label}</option>`;
  return html`<select class="input" aria-label="Фильтр по категории" data-finb-category>
    ${option("", "Все категории")}${named.map((label) => option(label))}${option(NO_CATEGORY, "Без категории")}
  </select>`;
}

export function toolsHtml({ filters }: Book, rows: KindRows | undefined, selectedOnPage: number): Html {
  const shown = rows?.items.length ?? 0;
  // With 20 records shown, 3 selected give the partial mark, 20 a full tick, and 0 neither. With
  // nothing shown the box is disabled, and the `shown > 0` test keeps 0 of 0 from counting as all.
  const tick = {
    "data-tick-all": selectedOnPage > 0 && selectedOnPage < shown ? "some" : "",
    checked: shown > 0 && selectedOnPage >= shown,
    disabled: shown === 0,
  };
  const pending = { value: "1", label: "Ожидают", icon: "clock", count: rows?.aggregates.period.pendingCount };
  // A tool gets the class `folds` only while it is at its default. One that narrows or reorders
  // the list does without it, as does the period, which is not wrapped at all.
  const folding = (isSet: boolean, tool: Html) =>
    html`<div class="${classes("finb-tool", !isSet && "folds")}">${tool}</div>`;
  const tickAll = html`<label class="tick"><input class="check" type="checkbox" aria-label="Выделить все на странице" data-finb-selall${marksHtml(tick)}></label>`;
  return html`${folding(selectedOnPage > 0, tickAll)}
    ${segmentsHtml({ label: "Период", mark: "data-finb-period", chosen: filters.period, choices: PERIODS })}
    ${folding(filters.isPendingOnly, pillsHtml({ label: "Статус", mark: "data-finb-pend", chosen: filters.isPendingOnly ? "1" : "", choices: [pending] }))}
    ${folding(filters.category !== "", categorySelectHtml(filters.category, rows?.aggregates.categoryLabels))}
    ${folding(filters.sort !== "date", segmentsHtml({ label: "Сортировка", mark: "data-finb-sort", chosen: filters.sort, choices: ORDERS }))}`;
}

/** Every month that has records. Those of this year go by their name alone. */
export function monthsHtml(book: Book, rows: KindRows | undefined): Html {
  // The leading space belongs to what is cut off, so that no blank is left behind the name. In
  // 2026 a label ending in " 2026" loses it, while one of 2025 keeps its year.
  const thisYear = ` ${book.currentMonth().slice(0, 4)}`;
  // Months are written year first, so sorting them as text is sorting by time, and reversing puts
  // the newest on top. Records without a month would give an empty key, which is dropped.
  const choices = Object.keys(rows?.aggregates.months ?? {})
    .filter(Boolean)
    .sort()
    .reverse()
    .map((month) => ({ value: month, label: monthLabelRu(month).replace(thisYear, "") }));
  return choices.length
    ? pillsHtml({ label: "Месяц", mark: "data-finb-month", chosen: book.period().month, choices })
    : html``;
}

export function pagesHtml(rows: KindRows | undefined): Html {
  // The classic list's rows have no `page`, and a count that fits on one page needs no pager.
  if (!rows?.page || rows.page.count <= PAGE_SIZE) return html``;
  const { offset, count } = rows.page;
  // The offset counts records and the pager counts pages from 1: an offset of twice `PAGE_SIZE` is
  // page 3. `Math.ceil` gives a last, partly filled page its own number.
  const page = {
    items: rows.items,
    number: offset / PAGE_SIZE + 1,
    pages: Math.ceil(count / PAGE_SIZE),
    start: offset,
    total: count,
  };
  return pagerHtml(page, "Страницы расходов", { mark: "data-finb-page" });
}

export function bindTools(book: Book, board: HTMLElement): void {
  const { host, page, filters } = book;
  // Each choice goes through `book.choose` with only the filter it changes. Clicking the category
  // already chosen clears it, the pending pill flips its state, and any sort other than `sum`
  // becomes `date`.
  bindActions(host, page, {
    click: {
      "finb-period": (period) => book.choose({ period }),
      "finb-month": (month) => book.choose({ period: `m:${month}` }),
      "finb-cat": (category) => book.choose({ category: category === filters.category ? "" : category }),
      "finb-sort": (sort) => book.choose({ sort: sort === "sum" ? "sum" : "date" }),
      "finb-pend": () => book.choose({ isPendingOnly: !filters.isPendingOnly }),
      "finb-page"(number) {
        board.scrollIntoView({ block: "start" });
        // Reverses the numbering in `pagesHtml`: page 3 asks for the offset of twice `PAGE_SIZE`.
        return book.turnPage((Number(number) - 1) * PAGE_SIZE);
      },
    },
    change: { "finb-category": (_, select) => book.choose({ category: select.value }) },
  });
}
