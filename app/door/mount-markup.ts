import { ELEMENT_KINDS } from "../../lib/dom/element-ids";
import { isBooting } from "../../lib/dom/first-frame";

/**
 * Puts an entry's markup into the page: a route's page among the screens, `data-mount` where it says, else last.
 * Parts that share a place stand by their `data-mount-order`, whichever entry arrives first.
 */
export function mountMarkup(markup: string, elements: PageElements = {}): void {
  const template = Object.assign(document.createElement("template"), { innerHTML: markup });
  for (const part of [...template.content.children]) {
    const isPage = part.hasAttribute("data-route-page");
    if (isPage) part.toggleAttribute("hidden", true);
    const place = part.getAttribute("data-mount") ?? (isPage ? "main.screens" : "body");
    const parent = document.querySelector(place) ?? document.body;
    const order = orderOf(part);
    const next = (order && [...parent.children].find((other) => orderOf(other) > order)) || null;
    insertUnfocused(part, () => parent.insertBefore(part, next));
    // The start-up draws the first screen's icons itself.
    if (!isBooting()) globalThis.TarkelIcons?.hydrate(part);
  }
  for (const id of Object.keys(ELEMENT_KINDS)) Reflect.set(elements, id, document.getElementById(id) ?? undefined);
}

/**
 * For each `autofocus` that arrives the browser lays the whole page out at once, to see whether it may have the focus. These
 * stand in closed dialogs, which look for theirs when they open.
 */
function insertUnfocused(part: Element, insert: () => void): void {
  const wanting = part.querySelectorAll("[autofocus]");
  for (const element of wanting) element.removeAttribute("autofocus");
  insert();
  for (const element of wanting) element.setAttribute("autofocus", "");
}

function orderOf(part: Element): number {
  return Number(part.getAttribute("data-mount-order"));
}
