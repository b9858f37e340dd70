import { cacheElements } from "../../lib/dom/element-ids";
import { isBooting } from "../../lib/dom/first-frame";
import { hydrateIcons } from "../../shell/kit/icons";

/** Puts an entry's markup into the page: a route's page among the screens, `data-mount` where it says, else last. */
export function mountMarkup(markup: string, elements: PageElements = {}): void {
  const template = Object.assign(document.createElement("template"), { innerHTML: markup });
  for (const part of Array.from(template.content.children)) {
    const isPage = part.hasAttribute("data-route-page");
    // Until it opens, a page stands as one that was left.
    if (isPage) {
      part.toggleAttribute("hidden", true);
      part.ariaHidden = "true";
    }
    const place = part.getAttribute("data-mount") ?? (isPage ? "main.screens" : "body");
    const parent = document.querySelector(place) ?? document.body;
    appendUnfocused(parent, part);
    // The start-up draws the first screen's icons itself.
    if (!isBooting()) hydrateIcons(part);
  }
  cacheElements(elements);
}

/**
 * For each `autofocus` that arrives the browser lays the whole page out at once, to see whether it may have the focus. These
 * stand in closed dialogs, which look for theirs when they open.
 */
function appendUnfocused(parent: Element, part: Element): void {
  const wanting = part.querySelectorAll("[autofocus]");
  for (const element of wanting) element.removeAttribute("autofocus");
  parent.append(part);
  for (const element of wanting) element.setAttribute("autofocus", "");
}
