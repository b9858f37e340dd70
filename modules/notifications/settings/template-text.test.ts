/*
 * Checks both ways between a kept text and an editable field: markup as browsers make it is read
 * into lines, and a text with placeholders is shown and read back unchanged.
 */
import { expect, test } from "vitest";
import type { NotificationTemplate } from "../../../contracts/notifications";
import { sampleOf, showText, textIn } from "./template-text";

const template: NotificationTemplate = {
  key: "check",
  kind: "check",
  label: "Новый чек",
  title: "",
  body: "",
  isCustom: false,
  placeholders: [{ name: "sum", label: "Сумма", hint: "" }],
  sample: { sum: "4 500 ₽" },
};

// A break at the end, or alone in a block, adds no line, while an empty block between two others
// does.
test.each([
  ["blocks", "Чек<div>принят</div><div><br></div><div>в&nbsp;18:00</div>", "Чек\nпринят\n\nв 18:00"],
  ["breaks", "Чек<br><br>принят<br>", "Чек\n\nпринят"],
  ["a block after a break, and a text after the block", "Чек<br><div>принят</div>вчера", "Чек\nпринят\nвчера"],
  ["an emptied field", "<br>", ""],
  ["an emptied block", "<div><br></div>", ""],
])("%s are read as they look", (_name, markup, text) => {
  const field = document.createElement("div");
  field.innerHTML = markup;
  expect(textIn(field)).toBe(text);
});

test("a text comes back as it was: known placeholders are chips, anything else is plain", () => {
  const field = document.createElement("div");
  // Every object inherits toString, so this name shows that sample values are looked up among own
  // properties. The tags must stay text: as markup, <b> would add a child beside the chips.
  const text = "<b>{sum}</b>\n{toString} и {sum}";
  showText(field, text, template);
  expect([...field.children].map((chip) => chip.textContent)).toEqual(["Сумма", "Сумма"]);
  expect(textIn(field)).toBe(text);
  expect(sampleOf(text, template.sample)).toBe("<b>4 500 ₽</b>\n{toString} и 4 500 ₽");
});
