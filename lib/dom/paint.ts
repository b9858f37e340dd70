import type { Html } from "../../contracts/html";
import { holdOptions } from "./patch-fields";

// Kept on the element, so that two scripts painting one element agree on what it shows.
export const PAINTED = Symbol.for("tarkel.painted");

/**
 * Shows the markup in the element and answers whether anything changed. It compares with the markup produced
 * last time, not with the page, which icons and translation rewrite.
 */
export function paint(element: Element | null | undefined, content: Html): boolean {
  if (!element || Reflect.get(element, PAINTED) === content.markup) return false;
  Reflect.set(element, PAINTED, content.markup);
  const release = holdOptions(element);
  element.innerHTML = content.markup;
  release?.();
  globalThis.TarkelIcons?.hydrate(element);
  return true;
}

/** `paint` for plain text. An element is painted with one of the two or written by hand, never both. */
export function paintText(element: Element | null | undefined, text: string): boolean {
  const mark = `text:${text}`;
  if (!element || Reflect.get(element, PAINTED) === mark) return false;
  Reflect.set(element, PAINTED, mark);
  element.textContent = text;
  return true;
}

/** `paintText` for a line that follows the typing. It is seen at each key, and heard only when it has news. */
export function paintStatus(line: Element | null | undefined, text: string, isNews = false): void {
  if (line) paintAttribute(line, "aria-live", isNews ? "polite" : "off");
  paintText(line, text);
}

/** Leaves an attribute alone that is as it should be: what is written anew counts as changed, and may be read out again. */
export function paintAttribute(element: Element, name: string, value: string): void {
  if (element.getAttribute(name) !== value) element.setAttribute(name, value);
}
