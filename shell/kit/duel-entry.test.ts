/*
 * Presses a button with the real click handler attached, against a stubbed global
 * `openDuelCreation` and a mocked toast. `press` returns the toasts shown, and the tests compare
 * these and the arguments that reached the creator.
 */
import { expect, test, vi } from "vitest";
import { showToast } from "../toast/toast";
import { handleDuelEntryClick } from "./duel-entry";

vi.mock("../toast/toast");

/** Presses the entry and answers what the person is told. */
async function press(attribute: string, openDuelCreation: unknown): Promise<unknown[]> {
  // The mock keeps its calls between presses, so an earlier toast would be counted again.
  vi.mocked(showToast).mockClear();
  vi.stubGlobal("openDuelCreation", openDuelCreation);
  document.body.innerHTML = `<button ${attribute}></button>`;
  const entry = document.querySelector("button");
  // Resolving with the handler's own promise makes this wait until its `finally` has run, which
  // the check for aria-busy below relies on.
  await new Promise((resolve) => {
    entry?.addEventListener("click", (event) => resolve(handleDuelEntryClick(event)));
    entry?.click();
  });
  expect(entry).not.toHaveAttribute("aria-busy");
  return vi.mocked(showToast).mock.calls;
}

// A bare attribute reads as "", a missing one as undefined, and "league" matches no entry, so the
// creator is not called.
test.each([
  ['data-duels-new="cities"', [["cities"]]],
  ["data-duels-new", [[""]]],
  ['data-duels-section="create"', [[undefined]]],
  ['data-duels-section="league"', []],
])("a press on %s opens the creator with %j", async (attribute, calls) => {
  const openDuelCreation = vi.fn();
  expect(await press(attribute, openDuelCreation)).toEqual([]);
  expect(openDuelCreation.mock.calls).toEqual(calls);
});

test("a creator that fails to open is said in words", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(await press("data-duels-new", () => Promise.reject(new Error("broken")))).toEqual([
    ["Не удалось открыть создание зарубы", "error"],
  ]);
});
