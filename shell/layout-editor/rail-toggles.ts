/*
 * Puts a button before each side rail in a narrow window and takes it away in a wide one. The
 * user's choice is stored on a click only, so unfolding for a wide window leaves it untouched for
 * the next narrow one.
 */
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { findInSight } from "../../lib/dom/in-sight";
import { paint } from "../../lib/dom/paint";
import { readStored, writeStored } from "../../lib/storage";

const NARROW = "(max-width: 1180px)";
const SIDE_RAILS = ".tk-rail, .summary-rail";

function addToggle(rail: HTMLElement): void {
  // Rails with neither an id nor a `data-rail` share one memory if their first class is the same.
  const storageKey = `tq:railcol:${rail.id || rail.dataset.rail || rail.classList[0]}`;
  const toggle = Object.assign(document.createElement("button"), { type: "button", className: "tk-rail-toggle" });

  function fold(folded: boolean): void {
    rail.classList.toggle("collapsed", folded);
    toggle.setAttribute("aria-expanded", String(!folded));
  }

  paint(toggle, html`${icon("bar-chart-2")}<span>Аналитика</span>${icon("chevron-down", "tk-rail-chev")}`);
  toggle.addEventListener("click", () => {
    const folded = !rail.classList.contains("collapsed");
    fold(folded);
    writeStored(storageKey, folded ? "1" : "0");
  });
  // With nothing stored the rail starts folded.
  fold((readStored(storageKey) ?? "1") === "1");
  rail.before(toggle);
}

/** On a narrow screen a side rail stands in the way of the table, so it folds behind a button. */
export function ensureRailToggles(): void {
  const narrow = matchMedia(NARROW).matches;
  for (const rail of findInSight(SIDE_RAILS)) {
    const toggle = rail.parentElement?.querySelector(":scope > .tk-rail-toggle");
    if (narrow && !toggle) addToggle(rail);
    // A button that is already there stays as it is, so repeated calls do not undo what the user
    // has opened.
    if (narrow) continue;
    toggle?.remove();
    if (rail.matches(".collapsed")) rail.classList.remove("collapsed");
  }
}
