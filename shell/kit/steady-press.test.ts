/*
 * Presses a button just as the field before it is left, while the field's change handler moves,
 * removes or covers that button, and counts the clicks that arrive. The last test sends the mouse
 * events itself, to check a press that was called off.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "./steady-press";

/**
 * The empty paragraph above the button grows and pushes it down from under the mouse.
 */
const slide = (note: HTMLElement) => note.style.setProperty("height", "60px");

test.each([
  ["slides away as the field before it is left", slide, 1],
  ["keeps its place", () => {}, 1],
  ["has left the page", (_note: HTMLElement, button: HTMLElement) => button.replaceWith(), 0],
  [
    "slides under a question",
    (note: HTMLElement) => {
      slide(note);
      document.querySelector("dialog")?.showModal();
    },
    0,
  ],
])("a press on a button that %s counts as often as it should", async (_what, leave, expected) => {
  document.body.innerHTML = `<main><input><p></p><div><button type="button">Исправить</button></div><a href="#other">Другое</a>
    <dialog>Уменьшить?</dialog></main>`;
  const [field, note, button] = ["input", "p", "button"].map((name) => document.querySelector<HTMLElement>(name));
  if (!field || !note || !button) throw new Error("nothing to press");
  let presses = 0;
  button.addEventListener("click", () => presses++);
  // The field loses the focus after mousedown, so `leave` runs between the two halves of the
  // press.
  field.addEventListener("change", () => leave(note, button));
  await userEvent.type(field, "900");
  await userEvent.click(button);
  // The empty hash shows that the link was not followed.
  expect([presses, location.hash]).toEqual([expected, ""]);
});

test("who draws the mouse off a button that has kept its place has called the press off", () => {
  document.body.innerHTML = `<main><button type="button">Исправить</button></main>`;
  const button = document.querySelector("button") ?? expect.unreachable();
  let presses = 0;
  button.addEventListener("click", () => presses++);
  // A click with a detail of 0 would be ignored before any comparison. The mouse moves 20 - 14 = 6
  // pixels, within the 8 allowed, so only the button's unchanged place calls this press off.
  const at = { button: 0, detail: 1, clientX: 20, clientY: 20, bubbles: true };
  button.dispatchEvent(new MouseEvent("mousedown", at));
  // The browser's own, on what the beginning and the end of the press both lie in.
  button.parentElement?.dispatchEvent(new MouseEvent("click", { ...at, clientX: 14 }));
  expect(presses).toBe(0);
});
