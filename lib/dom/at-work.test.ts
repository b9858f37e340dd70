/*
 * Moves a real pointer and keyboard focus over a list whose rows are single letters, and reads its
 * text after each repaint. A row that is gone but still holds its place appears in brackets. The
 * tests change rows or choice through one helper, while the list can also repaint by itself
 * through the callback it was given.
 */
import { beforeEach, expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import { createStillList } from "./at-work";

let list: HTMLElement;
let rows: string;
let choice: string;
let still: ReturnType<typeof createStillList<string>>;

function paint(): void {
  // The spread turns "abcd" into four rows; each letter is its own key.
  const held = still.hold([...rows], choice);
  list.innerHTML = held.map(({ row, isGone }) => `<p>${isGone ? `(${row})` : row}</p>`).join("");
}

function shown(change: { rows?: string; choice?: string } = {}): string {
  rows = change.rows ?? rows;
  choice = change.choice ?? choice;
  paint();
  return list.textContent;
}

beforeEach(async () => {
  // The button is a place outside the list for pointer and focus; tabindex lets the list itself
  // take focus.
  document.body.innerHTML = `<button type="button">Elsewhere</button><main tabindex="0"></main>`;
  list = document.querySelector("main") ?? document.body;
  still = createStillList<string>(list, (row) => row, paint);
  // The pointer may still rest where the last test left it, which would hold the new list.
  await userEvent.hover(document.querySelector("button") ?? document.body);
  shown({ rows: "abcd", choice: "" });
});

test("nothing moves in a list under somebody's pointer, and all has moved once it has left", async () => {
  await userEvent.hover(list);
  // A new one at the end moves none.
  expect(shown({ rows: "acde" })).toBe("a(b)cde");
  // The new x stays out and the order stands still until the pointer leaves.
  expect(shown({ rows: "xedca" })).toBe("a(b)cde");
  // What has come back stands at its place.
  expect(shown({ rows: "xedba" })).toBe("ab(c)de");
  await userEvent.hover(document.querySelector("button") ?? document.body);
  // Nothing calls the helper here: the repaint must come from the callback, so the test polls for
  // it.
  await expect.poll(() => list.textContent).toBe("xedba");
  expect(shown({ rows: "ba" })).toBe("ba");
});

test("whoever works by keyboard is at work, too, and a finger that scrolls sees the list move", async () => {
  await userEvent.tab();
  // The first Tab reaches the button, the second the list.
  await userEvent.tab();
  expect([document.activeElement, shown({ rows: "acd" })]).toEqual([list, "a(b)cd"]);
  // Focus is still on the list, yet the cancelled touch releases it, and the repaint has happened
  // when dispatch returns.
  list.dispatchEvent(new PointerEvent("pointercancel", { pointerType: "touch" }));
  expect(list.textContent).toBe("acd");
});

test("what a person has chosen or asked for shows at once, and so does a list in which nothing is left", async () => {
  await userEvent.hover(list);
  // The pointer is still over the list; the changed choice alone lets a and c vanish without
  // brackets.
  expect(shown({ rows: "bd", choice: "even" })).toBe("bd");
  still.letGo();
  expect(shown({ rows: "db" })).toBe("db");
  expect(shown({ rows: "" })).toBe("");
});
