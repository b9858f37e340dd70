/*
 * Checks the search field with its timing and the matching behind it. The field tests run on fake
 * timers against a small DOM, where each repaint records the query it saw, so `painted` shows both
 * how often and with what the list was drawn. The matching tests call `matchesSearch` directly,
 * with no DOM.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { Host } from "../../contracts/host";
import { find } from "../../page/page.fixture.ts";
import { bindListSearch, matchesSearch } from "./list-search";

afterEach(() => vi.useRealTimers());

function searchField() {
  vi.useFakeTimers();
  document.body.innerHTML = "<div><input><button data-search-clear hidden></button></div>";
  const [input, button] = [find<HTMLInputElement>("input"), find("button")];
  const painted: string[] = [];
  // The signal is the one part of the host that `bindListSearch` takes.
  const host = { signal: new AbortController().signal } as Host;
  const search = bindListSearch(host, input, () => {
    painted.push(search.query());
    // As a phone folds it.
    input.hidden = !search.query() && document.activeElement !== input;
  });
  const type = (text: string) => {
    input.value = text;
    input.dispatchEvent(new Event("input"));
  };
  return { input, button, painted, search, type };
}

test("typing repaints once per pause; the clear button does not wait", () => {
  const { input, button, painted, type } = searchField();
  type(" Ан");
  type(" Анна ");
  // The clear button appears with the first letter, while the list still waits for the pause.
  expect([button.hidden, painted]).toEqual([false, []]);
  vi.runAllTimers();
  expect(painted).toEqual(["анна"]);
  button.click();
  // The field has to be focused before the repaint: with an empty query and the focus elsewhere,
  // the callback above would hide it.
  expect([painted, input.value, button.hidden, document.activeElement]).toEqual([["анна", ""], "", true, input]);
});

test("a query typed just before a city change is never applied", () => {
  const { input, painted, search, type } = searchField();
  type("Глеб");
  vi.runAllTimers();
  type("Глеб О");
  dispatchEvent(new CustomEvent("tarkel:city-changed"));
  vi.runAllTimers();
  // The city change empties the query and cancels the waiting timer without a repaint, so "глеб"
  // remains the one entry.
  expect([painted, search.query(), input.value]).toEqual([["глеб"], "", ""]);
});

test("a record is found by any of its fields, and by none that it lacks", () => {
  const isFound = (query: string) => matchesSearch(query, ["50 мм", "Объективы", undefined, null]);
  expect(["", "объектив", "undefined", "null"].map(isFound)).toEqual([true, true, false, false]);
});

test.each([
  ["9005560002", true],
  ["+79005560002", true],
  ["89005560002", true],
  ["8 (900) 556", true],
  ["556-00", true],
  ["55600", true],
  ["+375 29 000", false],
  ["9005560003", false],
  ["0002 а", false],
])("a phone is found by %s: %s", (query, isFound) => {
  expect(matchesSearch(query, ["Анна", "+7 900 556-00-02"])).toBe(isFound);
  expect(matchesSearch(query, ["8 900 5560002"])).toBe(isFound);
});

test("a number in another field is no phone", () => {
  // Without its dashes 2026-07-12 reads 20260712, which contains 607; and 80-1 with its 8 taken
  // for a 7 gives 701, the start of 70123. Neither may count.
  expect(["607", "80-1"].some((query) => matchesSearch(query, ["2026-07-12", "70-123"]))).toBe(false);
});
