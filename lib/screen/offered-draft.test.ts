/*
 * Drives the offered draft with real browser input, because the result hangs on focus, on the
 * selection and on `beforeinput` coming ahead of the change.
 */
import { expect, onTestFinished, test } from "vitest";
import { userEvent } from "vitest/browser";
import { offerDraft } from "./offered-draft";

const NAME = "Анна";
const PHONE = "111";

test.each<[string, (name: HTMLElement, phone: HTMLElement) => Promise<unknown>, string[]]>([
  ["types another name at once begins anew", () => userEvent.keyboard("Лев"), ["Лев", ""]],
  [
    "presses there first puts the caret there",
    async (name) => {
      // The click collapses the selection, so the typing that follows finds the name not wholly
      // selected and adds to it.
      await userEvent.click(name);
      await userEvent.keyboard("{End} В.");
    },
    ["Анна В.", PHONE],
  ],
  [
    "has typed another number first keeps that",
    async (_name, phone) => {
      // Filling the phone ends the offer. Tabbing back selects the whole name again, yet typing
      // over it now replaces the name alone.
      await userEvent.fill(phone, "222");
      await userEvent.keyboard("{Shift>}{Tab}{/Shift}Лев");
    },
    ["Лев", "222"],
  ],
])("over a draft that came back, whoever %s", async (_who, act, expected) => {
  const form = document.body.appendChild(document.createElement("form"));
  onTestFinished(() => form.remove());
  const fields = [NAME, PHONE].map((value) =>
    form.appendChild(Object.assign(document.createElement("input"), { value })),
  );
  const [name = expect.unreachable(), phone = expect.unreachable()] = fields;
  // Focus has to come first: `offerDraft` selects the name only if it is the active element.
  name.focus();
  offerDraft(name, () => {
    for (const field of fields) field.value = "";
  });
  await act(name, phone);
  expect(fields.map(({ value }) => value)).toEqual(expected);
});
