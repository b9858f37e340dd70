import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../async";
import { isTyping, withFreeHands } from "./free-hands";

const at = (selector: string) => document.querySelector<HTMLElement>(selector) ?? expect.unreachable();

beforeEach(() => {
  const form = document.body.appendChild(document.createElement("form"));
  form.innerHTML = `<input name="sum"><input name="note"><button type="button">Удалить</button>`;
  onTestFinished(() => form.remove());
  return userEvent.click(at("[name=sum]"));
});

test("a question that comes by itself waits until the person has left the fields, and takes no key", async () => {
  const question = vi.fn(async (text: string) => `${text} Да`);
  await userEvent.keyboard("5");
  const answer = withFreeHands(question)("Записать?");
  // A slow hand, which then goes on in the next field.
  await sleep(1000);
  await userEvent.keyboard("200{Tab}утро");
  await sleep(1000);
  expect(question).not.toHaveBeenCalled();
  await userEvent.click(at("button"));
  expect(await answer).toBe("Записать? Да");
});

test.each([
  ["a press", () => userEvent.click(at("[name=note]"))],
  ["Tab", () => userEvent.tab()],
])("what a field asks as it is left by %s for the next one waits, too", async (_what, goOn) => {
  const question = vi.fn(async () => true);
  at("[name=sum]").addEventListener("change", () => void withFreeHands(question)());
  await userEvent.keyboard("101");
  await goOn();
  await userEvent.keyboard("102");
  await sleep(600);
  expect([question.mock.calls.length, at("[name=note]")]).toEqual([0, document.activeElement]);
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => question.mock.calls.length).toBe(1);
});

test("what a field asks as it is left waits for the end of the press that leaves it", async () => {
  const question = vi.fn(async () => true);
  const point = (type: string, buttons: number) =>
    at("button").dispatchEvent(new PointerEvent(type, { buttons, bubbles: true }));
  point("pointerdown", 1);
  at("button").focus();
  void withFreeHands(question)();
  await sleep(900);
  expect(question).not.toHaveBeenCalled();
  point("pointerup", 0);
  await expect.poll(() => question.mock.calls.length).toBe(1);
});

test.each([
  ["a press", () => userEvent.click(at("button")), false],
  ["a press that leaves the caret where it was, as on some phones", async () => at("button").click(), false],
  ["Enter", () => userEvent.keyboard("{Enter}"), false],
  ["another address", async () => dispatchEvent(new Event("hashchange")), false],
  ["a phone's Back in a dialog", async () => at("form").dispatchEvent(new Event("cancel")), false],
  ["a dropped file", async () => at("form").dispatchEvent(new Event("drop")), false],
  [
    "half a minute",
    async () => void vi.spyOn(performance, "now").mockReturnValueOnce(performance.now() + 31_000),
    false,
  ],
  ["Tab", () => userEvent.keyboard("{Tab}"), true],
  ["the next field", () => userEvent.click(at("[name=note]")), true],
])("after %s a question is the answer, or waits", async (_what, act, expected) => {
  await userEvent.keyboard("5");
  expect(isTyping()).toBe(true);
  await act();
  expect(isTyping()).toBe(expected);
});
