import { html } from "../../../lib/dom/html";
import { buttonHtml } from "../../../lib/screen/look/controls";

export const PAGE_SIZE = 40;

/** The last page that exists, when the list has shrunk below the offset. */
export function offsetWithin(offset: number, count: number, size = PAGE_SIZE): number {
  return Math.min(offset, Math.max(0, Math.ceil(count / size) - 1) * size);
}

interface Page {
  /** Of the list, so that a turned page can be brought into sight. */
  key: string;
  offset: number;
  count: number;
  hasMore: boolean;
}

export function pageControls(
  place: Element,
  { key, offset, count, hasMore }: Page,
  move: (direction: 1 | -1) => void,
): void {
  const bar = Object.assign(document.createElement("nav"), { className: "toolbar offline-pages" });
  bar.setAttribute("aria-label", "Страницы списка");
  bar.dataset.list = key;
  bar.innerHTML = html`<span class="note">${
    count ? html`<span>Записи</span> ${offset + 1}–${offset + count}` : "Нет записей на этой странице"
  }</span>
  ${offset > 0 && buttonHtml({ label: "Предыдущая страница", marks: { "data-move": -1 } })}
  ${hasMore && buttonHtml({ label: "Следующая страница", marks: { "data-move": 1 } })}`.markup;
  for (const button of bar.querySelectorAll("button")) {
    button.addEventListener("click", () => move(button.dataset.move === "1" ? 1 : -1));
  }
  place.append(bar);
}
