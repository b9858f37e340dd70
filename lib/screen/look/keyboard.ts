import { closest, isRendered } from "../../dom/dom";
import { revealOpenTab } from "./open-tab";

/**
 * What the shared components do by themselves: arrows among tabs, choices and a chart's values, the chosen tab in sight,
 * and the inspector's Escape and focus. One call serves everything that is ever painted inside the root.
 */
export function bindLook(root: HTMLElement, signal: AbortSignal): void {
  root.addEventListener("keydown", moveByArrows, { signal });
  root.addEventListener("keydown", closeInspectorByEscape, { signal });
  root.addEventListener("click", revealTab, { signal });
  // While capturing, the page is still as the person saw it: the screen's own handler repaints it.
  root.addEventListener("click", followInspector, { signal, capture: true });
}

/** `data-arrows` marks a group, and holds the length of its rows where it has several. A tab or a radio is chosen as by a press. */
function moveByArrows(event: KeyboardEvent): void {
  const group = closest(event, "[data-arrows], [role=tablist], [role=radiogroup]");
  // Another root around this one may have a call of its own.
  if (!group || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
  const isRadios = group.role === "radiogroup";
  const chooses = isRadios || group.role === "tablist";
  const items = chooses
    ? [...group.querySelectorAll<HTMLElement>(":is([role=tab], [role=radio]):not(:disabled)")].filter(isRendered)
    : [...group.querySelectorAll<HTMLElement>("button:enabled, [tabindex]")];
  const from = items.find((item) => item === event.target);
  if (!from) return;
  const at = items.indexOf(from);
  const row = isRadios ? 1 : Number(group.dataset.arrows);
  const places: Record<string, number> = {
    ArrowLeft: at - 1,
    ArrowRight: at + 1,
    Home: 0,
    End: items.length - 1,
    ...(row > 0 && { ArrowUp: at - row, ArrowDown: at + row }),
  };
  const place = places[event.key];
  if (place === undefined) return;
  event.preventDefault();
  if (chooses) {
    const item = items.at(place % items.length);
    item?.focus();
    item?.click();
    return;
  }
  const to = items[place];
  if (!to) return;
  // A chart is one stop for the Tab key, wherever in it the person stands.
  if (to.hasAttribute("tabindex")) for (const item of items) item.tabIndex = item === to ? 0 : -1;
  to.focus();
}

function revealTab(event: MouseEvent): void {
  const tabs = closest(event, "[role=tablist]");
  if (tabs) void revealOpenTab(tabs);
}

function closeInspectorByEscape(event: KeyboardEvent): void {
  if (event.key !== "Escape" || event.defaultPrevented || closest(event, "dialog, .menu, input, textarea, select"))
    return;
  closest(event, ".with-inspector")?.querySelector<HTMLElement>("[data-inspector-close]")?.click();
}

/** The focus goes into an inspector that covers its list, and back to the row when any inspector closes. */
function followInspector(event: MouseEvent): void {
  const pair = closest(event, ".with-inspector");
  if (!pair) return;
  const opener = closest(event, ".board-open");
  if (opener) {
    requestAnimationFrame(() => {
      if (getComputedStyle(opener).visibility === "hidden") pair.querySelector<HTMLElement>(".inspector")?.focus();
    });
  } else if (closest(event, "[data-inspector-close]")) {
    const row = pair.querySelector<HTMLElement>(".is-open .board-open");
    requestAnimationFrame(() => row?.focus());
  }
}
