import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import "./steady-press";

test.each([
  ["slides away as the field before it is left", "60px", 1],
  ["keeps its place", "0px", 1],
])("a press counts once for a button that %s", async (_what, height, expected) => {
  document.body.innerHTML = `<main><input><p></p><div><button type="button">Исправить</button></div><a href="#other">Другое</a></main>`;
  const [field, note, button] = ["input", "p", "button"].map((name) => document.querySelector<HTMLElement>(name));
  if (!field || !note || !button) throw new Error("nothing to press");
  let presses = 0;
  button.addEventListener("click", () => presses++);
  field.addEventListener("change", () => {
    note.style.height = height;
  });
  await userEvent.type(field, "900");
  await userEvent.click(button);
  expect([presses, location.hash]).toEqual([expected, ""]);
});
