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
    parent.insertBefore(part, (order && [...parent.children].find((other) => orderOf(other) > order)) || null);
    // The start-up draws the first screen's icons itself.
    if (!isBooting()) globalThis.TarkelIcons?.hydrate(part);
  }
  for (const id of Object.keys(ELEMENT_KINDS)) Reflect.set(elements, id, document.getElementById(id) ?? undefined);
}

function orderOf(part: Element): number {
  return Number(part.getAttribute("data-mount-order"));
}
