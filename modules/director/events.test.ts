/*
 * Tests the director's page handlers without the real screen: a bridge notes the calls, and small
 * pieces of markup stand for the page. Each test sets the state or the bridge's answers, shows its
 * markup, clicks or types, and then compares the noted calls, the state, the address or the
 * device's storage.
 */
import { expect, it } from "vitest";
import { rememberedViews } from "../../lib/screen/remembered-views";
import {
  answers,
  called,
  calls,
  click,
  enter,
  find,
  notingBridge,
  show,
  state,
} from "../../tests/support/board-events";
import { bindDirectorEvents, DIRECTOR_CALLS } from "./events";

// Bound once, before any markup is shown, so the handlers have to work for controls that appear
// later.
bindDirectorEvents(notingBridge(DIRECTOR_CALLS));

it("unfolds the active days and today, and folds the hidden ones too", async () => {
  const days = [
    { date: "01", oborot: 5 },
    { date: "02", oborot: 0 },
    { date: "03", openCities: ["aksai"] },
    { date: "04", transfer: -1 },
  ];
  // The last day has neither money nor open cities and is unfolded only as today. Day 02 is idle
  // and hidden, yet already open when the test begins.
  state.dirSummary = { days: [...days, { date: "2026-07-16" }] };
  state._dirbOpen = new Set(["02"]);
  show("dirPage", "<button data-dirb-expand-all></button>");
  await click("main button");
  expect(state._dirbOpen).toEqual(new Set(["01", "02", "03", "04", "2026-07-16"]));
  await click("main button");
  expect(state._dirbOpen).toEqual(new Set());
  await click("main button");
  // The third press unfolds again, but the hidden 02 was folded with the rest and must not come
  // back.
  expect(state._dirbOpen?.has("02")).toBe(false);
});

// Two shares of 33.3 make 66.6, so 33,4 completes 100 and 33.41 gives 100.01. An empty field
// counts as nothing, and a comma is read like a point.
it.each([
  ["33.3", "Σ 99,9% — не 100%", true],
  ["33,4", "Σ 100%", false],
  ["33.41", "Σ 100,01% — не 100%", true],
  ["", "Σ 66,6% — не 100%", true],
])("a third owner's share of %j beside two of 33.3 reads %s", async (typed, line, isBad) => {
  answers.set("dirPartners", () => [
    { key: "a", pct: 0.333 },
    { key: "b", label: "Борис", pct: 0.333 },
  ]);
  show(
    "dirPage",
    `<div id="dirbPartners"><button data-dirb-pedit-toggle></button><button data-dirb-pedit-add></button>
      <button data-dirb-pedit-del="7"></button><input data-dirb-pedit-pct="2"><p class="dirb-pedit-sum"></p></div>`,
  );
  // The addition makes a third, unnamed row. Index 7 points at no row, so its deletion leaves all
  // three.
  for (const action of ["toggle", "add", "del"]) await click(`[data-dirb-pedit-${action}]`);
  await enter("main input", typed, "input");
  expect([find("main p").textContent, find("main p").matches(".is-bad")]).toEqual([line, isBad]);
  expect(state._dirbPartnersDraft?.map(({ label }) => label)).toEqual(["a", "Борис", ""]);
});

it("deletes an expense only after the question", async () => {
  show(
    "dirPage",
    `<button data-dir-expense-delete="9" data-dir-expense-amount="500" data-dir-expense-comment="такси"></button>`,
  );
  // The question is asked both times, but the deletion follows only the second, agreed one.
  for (const agrees of [false, true]) {
    answers.set("askConfirm", async () => agrees);
    await click("main button");
  }
  const question = ["askConfirm", "Удалить дир-расход (500 ₽ · такси)? Это изменит дележ владельцев."];
  expect(calls).toEqual([question, question, ["deleteDirExpense", "9"]]);
});

it("draws the comparison again even when the previous month cannot be read", async () => {
  // The failed read must not stop the second drawing, nor undo the remembered choice.
  answers.set("ensureDirPrev", () => Promise.reject(new Error("offline")));
  show("dirPage", `<input type="checkbox" id="dirCompare">`);
  await click("#dirCompare");
  expect([called(), rememberedViews().dirCompare]).toEqual([["renderDir", "ensureDirPrev", "renderDir"], true]);
});

it.each([
  ["dirPage", 'data-dirb-go-day="primorsk" data-dirb-go-date="2026-07-10"', false, ["openBusinessDate"], "#today"],
])("the way to a city's day from %s, %s, city accepted: %s", async (screen, marks, isAccepted, expected, fragment) => {
  answers.set("selectCity", async () => isAccepted);
  // The answer itself checks the order: when the date is opened, the address is still the starting
  // one, and only afterwards does it lead to the day.
  answers.set("openBusinessDate", (date) => expect([date, location.hash]).toEqual(["2026-07-10", "#start"]));
  show(screen, `<button ${marks}></button>`);
  await click("main button");
  expect([called(), location.hash]).toEqual([expected, fragment]);
});

it.each([
  ["dirPage", 'data-dir-density="compact"', { "tq:dir:density": "compact" }],
  ["dirPage", 'data-dirb-metric="net"', { "tq:dirb:drillmetric": "net" }],
])("%s: %s chosen twice is stored and drawn only if it changes something", async (screen, mark, stored) => {
  show(screen, `<button ${mark}></button>`);
  await click("main button");
  await click("main button");
  // One stored key must go with one call, so the second press of the same choice draws nothing.
  expect([{ ...localStorage }, calls.length]).toEqual([stored, Object.keys(stored).length]);
});
