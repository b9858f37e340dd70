/*
 * Runs the DOM helpers in a real browser, because they depend on layout, focus and where a press
 * lands. Each test paints its own markup into the body and then looks at what is rendered, open or
 * focused. Where a rule depends on time, the backdrop and menu tests set the clock that the helper
 * reads, while the test of the opening press really waits.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { isRendered, onBackdropClick, setMenuOpen, stepThroughMenu } from "./dom";
import { ignoreOpeningPress } from "./opening-press";

describe.each([true, false])("when the browser can tell without measuring: %s", (canTell) => {
  beforeEach(() => {
    const { checkVisibility } = Element.prototype;
    // Without the method, the optional call in isRendered gives undefined, and the answer comes
    // from getClientRects instead.
    if (!canTell) Reflect.set(Element.prototype, "checkVisibility", undefined);
    // Vitest runs a function returned from beforeEach after the test, so the browser's own method
    // is back for the next one.
    return () => void Object.assign(Element.prototype, { checkVisibility });
  });

  test("what takes up a place", () => {
    document.body.innerHTML = "<p></p><div hidden><i>1</i></div>";
    // Nothing matches "b", so this also covers null, which counts as not rendered.
    expect(["p", "div", "i", "b"].filter((name) => isRendered(document.querySelector(name)))).toEqual(["p"]);
  });

  test("a screen that was left is not shown, though it keeps its layout, and neither is what it holds", () => {
    document.body.innerHTML = `<section data-route-page="tasks" style="content-visibility: hidden; display: block !important" hidden><b>1</b></section>`;
    // The important display beats the hidden attribute, so measuring alone would call the entry
    // visible. Only the look for a hidden route page above it gives the right answer.
    expect(document.querySelector("b")?.getClientRects()).toHaveLength(1);
    expect(["section", "b"].filter((name) => isRendered(document.querySelector(name)))).toEqual([]);
  });
});

// The pauses lie on both sides of AIM_MS, 700 ms: after 300 the dialog's former box still shields
// it, after 1200 no longer. A pause of 0 stands for a real double click.
test.each([
  { press: "the second half of a double click", pause: 0, closes: false },
  { press: "a second press", pause: 300, closes: false },
  { press: "a press after a look at the smaller dialog", pause: 1200, closes: true },
])("$press, where the dialog's button was, closes it: $closes", async ({ pause, closes }) => {
  document.body.innerHTML = `<dialog style="padding: 0"><p style="height: 400px">Исполнители</p><button>Поручить</button></dialog>`;
  const [dialog, list, button] = ["dialog", "p", "button"].map((name) => document.querySelector<HTMLElement>(name));
  if (!(dialog instanceof HTMLDialogElement) || !list || !button) return expect.unreachable();
  const clock = vi.spyOn(performance, "now").mockReturnValue(5000);
  onBackdropClick(dialog, () => dialog.close());
  button.onclick = () => list.remove();
  dialog.showModal();
  // Taken before the list goes: the dialog then shrinks, and this spot lies outside its new box.
  const { left, top } = button.getBoundingClientRect();
  if (pause) {
    await userEvent.click(button);
    clock.mockReturnValue(5000 + pause);
    const { x, y } = dialog.getBoundingClientRect();
    // The position counts from the dialog's present corner, so subtracting that corner leads back
    // to the button's old place in the window.
    await userEvent.click(dialog, { position: { x: left + 5 - x, y: top + 5 - y }, force: true });
  } else await userEvent.dblClick(button);
  expect([list.isConnected, dialog.open]).toEqual([false, !closes]);
});

test("a list opens at what is chosen in it, and typed letters lead to what begins with them", () => {
  const cities = ["Приморск", "Северодвинск", "Северогорск", "Нижний Дол", "Нижний Торг", "Сосновка"];
  document.body.innerHTML = `<button id="opener">Город</button><div id="cities" hidden>${cities
    .map((city) => `<button aria-selected="${city === "Северогорск"}">${city}</button>`)
    .join("")}</div>`;
  const menu = document.querySelector("#cities") as HTMLElement;
  menu.addEventListener("keydown", (event) => stepThroughMenu(menu, event));
  // Events dispatched in a loop come almost at once and would all join into one word; a set
  // timeStamp decides where a word ends.
  const now = vi.spyOn(Event.prototype, "timeStamp", "get");
  const ways: unknown[] = [];
  const type = (letters: string, at: number) => {
    now.mockReturnValue(at);
    for (const key of letters)
      document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", { key, bubbles: true, cancelable: true }));
    ways.push(document.activeElement?.textContent);
  };
  setMenuOpen("cities", "opener", true);
  // No letters: this only records where opening the menu put the focus.
  type("", 0);
  type("п", 5000);
  // Five seconds after the last letter a new word begins. Its first letter searches from the entry
  // after the focused one and finds "Северодвинск"; the later ones search from the current entry,
  // which stays until "северог" fits only "Северогорск".
  type("северог", 10_000);
  type("с", 15_000);
  // The same letter after a pause goes on to the next match, round the end of the list: from
  // "Сосновка" to "Северодвинск".
  type("с", 20_000);
  // No entry begins with this letter, so the focus stays.
  type("ю", 25_000);
  // The space counts as a letter here because a word has begun.
  type("нижний т", 30_000);
  now.mockRestore();
  expect(ways).toEqual([
    "Северогорск",
    "Приморск",
    "Северогорск",
    "Сосновка",
    "Северодвинск",
    "Северодвинск",
    "Нижний Торг",
  ]);
});

// The three values of `ends` are the field's text, the number of submits and the id of an
// animation on the form's button.
test.each([
  { hand: "two quick Enters", keys: "{Enter}", pause: 0, ends: ["", 0, "not-taken"] },
  { hand: "an Enter after a look at the form", keys: "{Enter}", pause: 800, ends: ["", 1, undefined] },
  { hand: "a sum typed at once", keys: "500{Enter}", pause: 0, ends: ["500", 1, undefined] },
  { hand: "a double click and a sum", keys: "500", clicks: 2, pause: 0, ends: ["500", 0, undefined] },
  { hand: "a click, and then an Enter at once", keys: "{Enter}", clicks: 1, pause: 0, ends: ["", 1, undefined] },
])("$hand: the opened form ends as $ends", async ({ keys, pause, clicks, ends }) => {
  // The opener fills the window, so the dialog opens under the pointer that pressed it.
  document.body.innerHTML = `<button style="position: fixed; inset: 0">Выплатить</button>
    <dialog><form style="padding: 20px 20px 400px"><input><button>Выплатить</button></form></dialog>`;
  const [opener, dialog, form, field] = ["button", "dialog", "form", "input"].map((name) =>
    document.querySelector<HTMLElement>(name),
  );
  if (!(dialog instanceof HTMLDialogElement && field instanceof HTMLInputElement) || !opener || !form)
    return expect.unreachable();
  // Without preventDefault a submit would load the page anew and end the test.
  const paid = vi.fn((event: Event) => event.preventDefault());
  form.addEventListener("submit", paid);
  opener.addEventListener("click", () => dialog.showModal());
  ignoreOpeningPress(dialog);
  opener.focus();
  if (clicks) await userEvent.click(opener, { clickCount: clicks });
  else await userEvent.keyboard("{Enter}");
  // Even a pause of 0 lets the browser finish its queued work before the next keys.
  await new Promise((resolve) => setTimeout(resolve, pause));
  await userEvent.keyboard(keys);
  const [shown] = form.querySelector("button")?.getAnimations() ?? [];
  expect([field.value, paid.mock.calls.length, shown?.id]).toEqual(ends);
});
