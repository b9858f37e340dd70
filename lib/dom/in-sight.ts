/**
 * Looks for something where it can be. The hidden screens and the closed dialogs of a long evening are a hundred
 * thousand elements, and a search of the whole document goes through them all, at every change of the route.
 */

/** Left screens, folded parts and closed dialogs stay in the page. */
export const OUT_OF_SIGHT = "[hidden], dialog:not([open])";

let found: Element | null = null;

function screens(): Element | null {
  if (!found?.isConnected) found = document.querySelector("main.screens");
  return found;
}

/** The bars, the menus, the dialogs, the cabinet. */
function partsAroundScreens(): Element[] {
  const parts: Element[] = [];
  for (let inner = screens(); inner?.parentElement && inner !== document.body; inner = inner.parentElement)
    parts.push(...[...inner.parentElement.children].filter((part) => part !== inner));
  return parts;
}

/** What is hidden or closed as a whole is left out. */
export function partsInSight(): Element[] {
  const place = screens() ?? document.body;
  return [...place.children, ...partsAroundScreens()].filter((part) => !part.matches(OUT_OF_SIGHT));
}

function findIn<Found extends Element>(parts: readonly Element[], selector: string): Found[] {
  return parts.flatMap((part) => [
    ...(part.matches(selector) ? [part as Found] : []),
    ...part.querySelectorAll<Found>(selector),
  ]);
}

/** What is found may still be hidden by itself. */
export function findInSight<Found extends Element = HTMLElement>(selector: string): Found[] {
  return findIn(partsInSight(), selector);
}

export function findAroundScreens<Found extends Element = HTMLElement>(selector: string): Found[] {
  return findIn(screens() ? partsAroundScreens() : [document.body], selector);
}

/** The pages of all screens that have come, hidden or not. */
export function screenPages(): HTMLElement[] {
  const parts = [...(screens() ?? document.body).children];
  return parts.filter((part): part is HTMLElement => part instanceof HTMLElement && "routePage" in part.dataset);
}
