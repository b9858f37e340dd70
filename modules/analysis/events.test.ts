/*
 * Fires real DOM events at the handlers of `bindAnalysisEvents` and checks which bridge calls
 * follow and what is left in the shared state. `answers` sets what a bridge call returns, `show`
 * puts markup into the page and `called` lists the calls noted.
 */
import { expect, it } from "vitest";
import {
  answers,
  called,
  click,
  enter,
  find,
  notingBridge,
  settled,
  show,
  state,
} from "../../tests/support/board-events";
import { ANALYSIS_CALLS, bindAnalysisEvents } from "./events";

// Bound once for all tests: the listeners sit on containers, so markup shown later is still heard.
bindAnalysisEvents(notingBridge(ANALYSIS_CALLS));

// The button matches a scroll mark and lies in a point's card, so each row shows how far the click
// travels before a handler takes it.
it.each([
  [true, false, []],
  [false, true, ["aj2HandleClick"]],
  [false, false, ["aj2HandleClick", "pbGotoPoint"]],
])("lab open: %s, taken by the board: %s", async (isLab, isTaken, expected) => {
  answers.set("analysisBetaLabRouteActive", () => isLab).set("aj2HandleClick", () => isTaken);
  show("overviewContent", `<div data-pb-goto="Мост"><button data-abl-scroll="x"></button></div>`);
  await click("main button");
  expect(called()).toEqual(expected);
});

it("the caret survives a board that draws a new search field", async () => {
  // Stands in for a board that replaces the field: the new input has neither the focus nor the
  // caret.
  const draw = () => show("overviewContent", `<input id="pbSearch" value="${state.pointsBetaSearch}">`);
  answers.set("renderPointsBeta", draw);
  state.pointsBetaSearch = "мост";
  draw();
  // The middle of a four-letter word, so a caret merely put at the start or the end would fail.
  find<HTMLInputElement>("#pbSearch").setSelectionRange(2, 2);
  find("#pbSearch").dispatchEvent(new Event("input", { bubbles: true }));
  expect([document.activeElement?.id, find<HTMLInputElement>("#pbSearch").selectionStart]).toEqual(["pbSearch", 2]);
});

it("holds the current month as none", async () => {
  // The route picks the loader, hence `loadPoints` after each choice.
  state.route = "points";
  show("overviewContent", "<select data-analysis-month><option>2026-07<option>2026-06</select>");
  await enter("main select", "2026-06");
  expect(state.analysisMonth).toBe("2026-06");
  await enter("main select", "2026-07");
  expect([state.analysisMonth, called()]).toEqual([null, ["loadPoints", "loadPoints"]]);
});

// Seven pixels make a scrub and six do not. A cancelled one opens no day but is stamped as well.
it.each([
  [6, "pointerup", undefined, false],
  [7, "pointerup", "2026-07-02", true],
  [7, "pointercancel", undefined, true],
])("a scrub of %i px ended by %s opens %s", async (distance, end, day, isStamped) => {
  answers.set("analysisBetaAnyRouteActive", () => true);
  const column = (date: string) => `<i class="aj2-p-col" style="flex:1" data-aj-day="${date}"></i>`;
  show(
    "overviewContent",
    `<div class="aj2-p-strip" style="display:flex;width:200px">${column("2026-07-01")}${column("2026-07-02")}</div>`,
  );
  const strip = find(".aj2-p-strip");
  // Each column is 100 px wide. From 97, six pixels already reach the second column at 103, so it
  // is the distance and not the column that decides.
  const from = strip.getBoundingClientRect().left + 97;
  // The last move comes after the end and must not bring the marks of scrubbing back.
  for (const [type, clientX] of [
    ["pointerdown", from],
    ["pointermove", from + distance],
    [end, from + distance],
    ["pointermove", 0],
  ] as const) {
    strip.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX }));
  }
  await settled();
  const leftOver = strip.querySelector(".is-scrub, .aj2-p-scrublbl");
  expect([state._ajbZarorDay, Boolean(state._zarorScrubTs), leftOver]).toEqual([day, isStamped, null]);
});
