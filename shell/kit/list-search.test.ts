/*
 * Checks the list search through its public object, on a small page with the team field and its
 * clear button. Fake timers stand in for the typing pause, and each render records the query found
 * in the shared state, so the tests see both when a list is drawn and with what.
 */
import { afterEach, expect, test, vi } from "vitest";
import { state } from "../state";
import { listSearch } from "./list-search";

afterEach(() => vi.useRealTimers());

function searchBoxes() {
  vi.useFakeTimers();
  document.body.innerHTML = '<input id="teamSearch"><button data-search-clear="team" hidden></button>';
  const input = document.querySelector("input");
  const clear = document.querySelector("button");
  if (!input || !clear) throw new Error("The search boxes were not built");
  const rendered: string[] = [];
  const render = () => rendered.push(state.teamSearch);
  listSearch.bind({
    getState: () => state,
    getDocument: () => document,
    getEmployeeLevelMap: () => ({ SH: "Штат" }),
    getInventoryCategoryMap: () => ({ lens: "Объективы" }),
    renderTeam: render,
    renderLeads: vi.fn(),
    renderInventory: vi.fn(),
    renderInterviews: vi.fn(),
  });
  listSearch.wireListSearch();
  // The second call must add no listeners; otherwise one pause or one click would be recorded
  // twice.
  listSearch.wireListSearch();
  return { input, clear, rendered };
}

function type(input: HTMLInputElement, text: string): void {
  input.value = text;
  input.dispatchEvent(new Event("input"));
}

test("typing renders once per pause; the clear button does not wait", () => {
  const { input, clear, rendered } = searchBoxes();
  type(input, " Ан");
  type(input, " Анна ");
  // The clear button appears with the first keystroke, while the list still waits for the pause.
  expect([clear.hidden, rendered]).toEqual([false, []]);
  vi.runAllTimers();
  expect(rendered).toEqual(["анна"]);
  clear.click();
  expect([rendered, input.value, clear.hidden, document.activeElement]).toEqual([["анна", ""], "", true, input]);
});

test("a query typed just before a city change is never applied", () => {
  const { input, rendered } = searchBoxes();
  type(input, "Глеб");
  vi.runAllTimers();
  type(input, "Глеб О");
  listSearch.resetListSearchInputs();
  vi.runAllTimers();
  // The reset empties the field and the state but draws nothing itself, so the record still ends
  // with the earlier query.
  expect([rendered, state.teamSearch, input.value]).toEqual([["глеб"], "", ""]);
});

test("records are found by their labels and aliases too", () => {
  searchBoxes();
  const item = { name: "50 мм", category: "lens", aliases: ["Полтинник"] };
  // The item has no serial, and that gap must not be found as the word "undefined".
  expect(["объектив", "полтин", "undefined"].map((query) => listSearch.inventoryMatchesSearch(item, query))).toEqual([
    true,
    true,
    false,
  ]);
  expect(listSearch.employeeMatchesSearch({ level_code: "SH" }, "штат")).toBe(true);
});
