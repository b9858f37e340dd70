/*
 * Sends clicks and changes to the bound summary page and checks which bridge calls follow and what
 * the shared state holds at that time. The handlers are bound once, and a test then shows its own
 * markup and may set what a bridge call answers. Since a handler may act in several steps, some
 * tests look at the state from inside an answer and so pin the order of the steps.
 */
import { expect, it } from "vitest";
import { answers, called, calls, click, enter, notingBridge, show, state } from "../../tests/support/board-events";
import { bindSummaryEvents, SUMMARY_CALLS } from "./events";

bindSummaryEvents(notingBridge(SUMMARY_CALLS));

const DAY = `<div class="sumb-trow" data-date="2026-07-03"><b class="sc-sel"></b><button></button></div>`;

it("a step over the turn of the year aborts the read in flight and forgets the old month before it loads", async () => {
  const read = new AbortController();
  // Stepping back from January must also lower the year: "2026-01" becomes "2025-12".
  Object.assign(state, { summaryMonth: "2026-01", _summaryAbortController: read, summaryLoading: true });
  state.summaryMarksByCity = { primorsk: { "2026-01-05": true } };
  let seenByLoad: unknown;
  // The answer runs in the middle of the load call, so it proves that the old marks were gone and
  // the old read aborted by then, not merely afterwards.
  answers.set("loadSummary", () => {
    seenByLoad = [state.summaryMonth, state.summaryMarksByCity, state.summaryLoading, read.signal.aborted];
  });
  show("summaryPage", "<button data-sumb-prev></button>");
  await click("[data-sumb-prev]");
  expect([calls, seenByLoad]).toEqual([[["loadSummary", true]], ["2025-12", {}, false, true]]);
});

it("steps from the current month while none is chosen, and ignores the month already shown", async () => {
  show("summaryPage", `<button data-sumb-next></button><select id="summaryMonthSelect"><option>2026-08</select>`);
  // The step lands on "2026-08", so choosing that same month next changes nothing and a single
  // load is noted.
  await click("[data-sumb-next]");
  await enter("#summaryMonthSelect", "2026-08");
  expect([state.summaryMonth, called()]).toEqual(["2026-08", ["loadSummary"]]);
});

it.each([
  ["a money cell with Shift", ".sc-sel", { shiftKey: true }, false, "sumbToggleCell"],
  ["a plain click on it", ".sc-sel", {}, false, "sumbToggleDay"],
  ["a shipment mark in the row", ".sc-sel", {}, true, "handleShipmentClick"],
  ["another button of the row", "main button", {}, false, "handleShipmentClick"],
])("%s", async (_case, target, keys, isMark, last) => {
  // A true answer means the click was on a shipment mark; it ends the chain before the row would
  // toggle its day.
  answers.set("handleShipmentClick", () => isMark);
  show("summaryPage", DAY);
  await click(target, keys);
  expect(called().at(-1)).toBe(last);
});

it("keeps at most one table cell selected", async () => {
  show(
    "summaryPage",
    `<table><tbody id="summaryBody"><tr><td id="a"><td id="b"><td><input class="comment-edit"></table>`,
  );
  const selected = [];
  // The field inside the third cell leaves "b" selected, and the second click on "b" clears it.
  for (const target of ["#a", "#b", ".comment-edit", "#b"]) {
    await click(target);
    selected.push([...document.querySelectorAll(".is-selected")].map(({ id }) => id));
  }
  expect(selected).toEqual([["a"], ["b"], ["b"], []]);
});

it.each([["summaryPage", 'data-sumb-goto="2026-07-10"', false, ["handleShipmentClick", "openBusinessDate"], "#today"]])(
  "the way to a city's day from %s, %s, city accepted: %s",
  async (screen, marks, isAccepted, expected, fragment) => {
    answers.set("selectCity", async () => isAccepted);
    // The hash must still be the old one while the day is being opened; it moves to the target
    // screen afterwards.
    answers.set("openBusinessDate", (date) => expect([date, location.hash]).toEqual(["2026-07-10", "#start"]));
    show(screen, `<button ${marks}></button>`);
    await click("main button");
    expect([called(), location.hash]).toEqual([expected, fragment]);
  },
);
