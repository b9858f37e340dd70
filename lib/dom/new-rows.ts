import { html } from "./html";
import { MEANT_MS } from "./not-taken";
import { paint } from "./paint";

/** Under the bar that stays over the page. */
const TOP_PX = 64;

let line: HTMLElement | undefined;
let toldOf: Element | undefined;
let end: ReturnType<typeof setTimeout> | undefined;

/**
 * One small line at the edge of a list that stands still: so many records wait there. It takes no room, so nothing moves for it. It
 * needs no press of its own: whoever comes to it has left the list, which then shows all.
 */
export function tellOfNew(list: Element, count: number): void {
  line ??= Object.assign(document.createElement("p"), { className: "new-rows" });
  clearTimeout(end);
  toldOf = list;
  paint(line, html`Новых: ${count}`);
  line.classList.remove("is-over");
  const place = list.closest("dialog") ?? document.body;
  if (line.parentElement !== place) place.append(line);
  const { right, top } = list.getBoundingClientRect();
  line.style.left = `${right}px`;
  line.style.top = `${Math.max(top - line.offsetHeight, TOP_PX)}px`;
}

/** It stays for a moment, and so under a finger that was on its way to it: a record has just come to that place. */
export function endTellingOfNew(list?: Element): void {
  if (!toldOf || (list && !list.contains(toldOf))) return;
  toldOf = undefined;
  line?.classList.add("is-over");
  end = setTimeout(() => line?.remove(), MEANT_MS);
}

addEventListener("scroll", () => endTellingOfNew(), { capture: true, passive: true });
