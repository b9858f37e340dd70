import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "./meant-presses";

let pressed: string[] = [];

const find = (selector: string) => document.querySelector<HTMLElement>(selector) ?? document.body;
const buttonOf = (name: string) => find(`[data-key=${name}] button`);

/** Where the button stood, whatever has come there. */
function placeOf(button: HTMLElement): () => Promise<void> {
  const { x, y } = button.getBoundingClientRect();
  return () => userEvent.click(document.documentElement, { position: { x: x + 5, y: y + 5 } });
}

beforeEach(() => {
  // The page's time stands: a busy machine presses late.
  vi.useFakeTimers({ toFake: ["performance"] });
  onTestFinished(() => void vi.useRealTimers());
  pressed = [];
  const rows = ["a", "b", "c", "d"].map((name) => `<p data-key="${name}"><button type="button">Принять</button></p>`);
  document.body.innerHTML = `<main>${rows.join("")}</main><dialog><button type="button">Сохранить</button></dialog>`;
  document.body.onclick = ({ target }) => {
    const name = target instanceof Element && target.closest<HTMLElement>("[data-key]")?.dataset.key;
    if (name) pressed.push(name);
  };
});

test("a press does nothing where another row has just come, and counts once it has stood there", async () => {
  const press = placeOf(buttonOf("a"));
  await press();
  find("[data-key=a]").remove();
  await press();
  expect([pressed, document.getAnimations().map(({ id }) => id)]).toEqual([["a"], ["not-taken"]]);
  vi.advanceTimersByTime(450);
  await press();
  expect(pressed).toEqual(["a", "b"]);
});

test("the second tap on a button that closes its sheet does not reach the page beneath", async () => {
  const dialog = find("dialog") as HTMLDialogElement;
  const { x, y } = buttonOf("c").getBoundingClientRect();
  dialog.style.cssText = `position: fixed; margin: 0; padding: 0; border: 0; left: ${x}px; top: ${y}px`;
  dialog.showModal();
  const press = placeOf(find("dialog button"));
  dialog.onclick = () => dialog.close();
  await press();
  await press();
  expect(pressed).toEqual([]);
});

test("whoever presses in a row that stands still is never held up, whatever comes and goes below", async () => {
  const press = placeOf(buttonOf("a"));
  for (const below of ["d", "c"]) {
    find(`[data-key=${below}]`).remove();
    await press();
    await press();
    await userEvent.click(buttonOf("b"));
  }
  expect(pressed).toEqual(["a", "a", "b", "a", "a", "b"]);
});
