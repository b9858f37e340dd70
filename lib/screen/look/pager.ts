import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { marksHtml } from "../../dom/marks";
import "./board.css";

/**
 * Pages of a list that is held whole. Each button carries the page it leads to as `data-page`.
 *
 *   const page = pageOf(people, wanted, 12);
 *   boardHtml({ rows: page.items.map(rowHtml), foot: pagerHtml(page, "Страницы сотрудников") })
 */

export interface Page<Item> {
  items: readonly Item[];
  /** From 1. A list that has shrunk shows its last page. */
  number: number;
  pages: number;
  /** How many items come before this page. */
  start: number;
  total: number;
}

export function pageOf<Item>(all: readonly Item[], wanted: number, size: number): Page<Item> {
  const pages = Math.max(1, Math.ceil(all.length / size));
  const number = Math.min(pages, Math.max(1, Math.trunc(wanted) || 1));
  const start = (number - 1) * size;
  return { items: all.slice(start, start + size), number, pages, start, total: all.length };
}

export function pagerHtml(
  { items, number, pages, start, total }: Page<unknown>,
  label: string,
  { mark = "data-page", prefix = "" } = {},
): Html {
  if (total === 0) return html``;

  function button(key: string, text: string | number, name: string, target: number): Html {
    const marks = {
      "data-key": key,
      "data-page-key": key,
      [mark]: target,
      "aria-label": name,
      "aria-current": target === number && "page",
      disabled: target < 1 || target > pages,
    };
    return html`<button class="btn btn-quiet btn-sm btn-icon" type="button"${marksHtml(marks)}>${text}</button>`;
  }

  const first = Math.max(1, Math.min(number - 1, pages - 2));
  const numbered = Array.from({ length: Math.min(3, pages) }, (_, index) => first + index);
  return html`<nav class="pager" aria-label="${label}">
    <span class="note" role="status">${prefix && html`<span>${prefix}</span>`}${`${start + 1}–${start + items.length} из ${total} · Страница ${number} из ${pages}`}</span>
    <span class="pager-buttons">
      ${button("prev", "←", "Предыдущая страница", number - 1)}
      ${numbered.map((page) => button(`page-${page}`, page, `Страница ${page}`, page))}
      ${button("next", "→", "Следующая страница", number + 1)}
    </span>
  </nav>`;
}
