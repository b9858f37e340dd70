/*
 * Checks the shared search of the list and the boards in a bare document with fake timers. Typing
 * goes through the input event, the pause ends when the timers are run, and the stub render notes
 * the query that the state holds at that moment. The state is the app's own object, so it carries
 * over from one test to the next.
 */
import { afterEach, expect, test, vi } from "vitest";
import { state } from "../../app/state";
import { escapeHtml } from "../../lib/dom/html";
import { listSearch } from "./list-search";

afterEach(() => vi.useRealTimers());

function searchBoxes() {
  vi.useFakeTimers();
  document.body.innerHTML =
    '<input id="teamSearch"><input id="tmbSearch"><button data-search-clear="team" hidden></button>';
  // Taken in document order: the list's box first, then the board's.
  const [list, board] = document.querySelectorAll("input");
  const clear = document.querySelector("button");
  if (!list || !board || !clear) throw new Error("The search boxes were not built");
  const rendered: string[] = [];
  const render = () => rendered.push(state.teamSearch);
  listSearch.bind({
    getState: () => state,
    getDocument: () => document,
    getEmployeeLevelMap: () => ({ SH: "Штат" }),
    getInventoryCategoryMap: () => ({ lens: "Объективы" }),
    escapeHtml,
    renderTeam: render,
    renderLeads: vi.fn(),
    renderInventory: vi.fn(),
    renderEquipment: vi.fn(),
    renderInterviews: vi.fn(),
  });
  listSearch.wireListSearch();
  // Wired twice on purpose: a second call must not double the listeners, or the counts of renders
  // below would be off.
  listSearch.wireListSearch();
  return { list, board, clear, rendered };
}

function type(input: HTMLInputElement, text: string): void {
  input.value = text;
  input.dispatchEvent(new Event("input"));
}

test("typing renders once per pause; the clear button does not wait", () => {
  const { list, board, clear, rendered } = searchBoxes();
  type(list, " Ан");
  type(list, " Анна ");
  // The clear button appears at once, while the render still waits for the pause.
  expect([clear.hidden, rendered]).toEqual([false, []]);
  vi.runAllTimers();
  // The state gets the query trimmed and in small letters; the other box shows it just as it was
  // typed.
  expect([rendered, board.value]).toEqual([["анна"], " Анна "]);
  clear.click();
  expect([rendered, list.value, clear.hidden, document.activeElement]).toEqual([["анна", ""], "", true, list]);
});

test("a query typed on a board just before a city change is never applied", () => {
  const { list, board, rendered } = searchBoxes();
  type(board, "Глеб");
  vi.runAllTimers();
  type(board, "Глеб О");
  // The reset comes while "Глеб О" still waits for its pause. Running the timers afterwards must
  // add no render, so "глеб" stays the only one.
  listSearch.resetListSearchInputs();
  vi.runAllTimers();
  expect([rendered, state.teamSearch, list.value, board.value]).toEqual([["глеб"], "", "", ""]);
});

test("records are found by their labels and aliases too", () => {
  searchBoxes();
  const item = { name: "50 мм", category: "lens", aliases: ["Полтинник"] };
  // The category is found by its label "Объективы", not by its code. The query "undefined" guards
  // against absent fields being joined into the searched text as that word.
  expect(["объектив", "полтин", "undefined"].map((query) => listSearch.inventoryMatchesSearch(item, query))).toEqual([
    true,
    true,
    false,
  ]);
  expect(listSearch.employeeMatchesSearch({ level_code: "SH" }, "штат")).toBe(true);
});
