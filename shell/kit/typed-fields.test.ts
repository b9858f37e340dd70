/*
 * Types, clicks and tabs through number, date, time, text and list fields in a real browser and
 * checks the value that each is left with. Most tests build their page with `show`, which hands
 * back the first field and a log of its events, and then act through `userEvent`, since focus,
 * caret and selection decide the outcome. The modules that are imported without a name work by
 * being loaded, while the date field is started by hand, after its markup stands in the page. The
 * body is emptied after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import "./number-fields";
import { initRuDates } from "./ru-date-input";
import "./select-keys";
import "./take-back";

afterEach(() => document.body.replaceChildren());

/**
 * The button behind the markup gives Tab a place to go, so leaving the field moves the focus
 * within the page. Markup without a field throws at once instead of failing later in a confusing
 * way.
 */
function show(markup: string) {
  document.body.innerHTML = `${markup}<button type="button">Дальше</button>`;
  const field = document.body.querySelector<HTMLInputElement | HTMLTextAreaElement>("input, textarea");
  if (!field) throw new Error(`no field in ${markup}`);
  const heard: string[] = [];
  // The value is read as the event fires, so an entry such as "change 400" tells what a listener
  // would have saved at that moment.
  for (const type of ["input", "change"]) field.addEventListener(type, () => heard.push(`${type} ${field.value}`));
  return { field, heard };
}

// The second column goes into the tag as it stands. The row with the unit closes the input itself
// and leaves its own last tag open, for the bracket that the template adds.
test.each([
  ["a sum", 'inputmode="numeric" value="6 798"', "5000"],
  ["a refund", 'inputmode="text" value="-800"', "5000"],
  ["a sum before its unit", 'value="2600"><i class="input-unit">₽</i', "5000"],
  ["a quantity", 'type="number" value="40"', "5000"],
  ["an address stays", 'inputmode="text" value="ТЦ"', "ТЦ5000"],
])(
  "what is typed takes the place of %s, by a click, a second one, a double one, and after Enter",
  async (_, marks, ends) => {
    // The second click comes in three kinds, each on a fresh field, because a double or triple
    // click makes a selection of its own.
    for (const options of [{}, { clickCount: 2 }, { clickCount: 3 }]) {
      const { field } = show(`<input ${marks}>`);
      await userEvent.click(field);
      // The address gets plain clicks only: a double click marks a word in any field, and typing
      // would then replace "ТЦ" instead of following it.
      await userEvent.click(field, ends === "5000" ? options : {});
      await userEvent.keyboard("5000");
      expect(field.value).toBe(ends);
    }
    if (ends !== "5000") return;
    const { field } = show(`<input ${marks}>`);
    field.focus();
    // "50" replaces the old number, Enter makes the field ready to be replaced again, and "7" then
    // takes the place of "50" instead of making "507".
    await userEvent.keyboard("50{Enter}7");
    expect(field.value).toBe("7");
    await userEvent.click(field);
    // End drops the selection that the click made, so a number can still be added to: "7" becomes
    // "71".
    await userEvent.keyboard("{End}1");
    expect(field.value).toBe("71");
  },
);

test("a press that slips into the next field leaves both sums where they are", async () => {
  const { field } = show('<input inputmode="numeric" value="11400"><input inputmode="numeric" value="7850">');
  const next = field.nextElementSibling ?? field;
  // Only the text itself can be dragged, not the empty part of the field.
  field.style.width = "40px";
  // The press goes down in one field and comes up in the other. If the first sum were marked by
  // then, the browser would drag its text and drop it into the second.
  await userEvent.dragAndDrop(field, next);
  expect([field, next]).toMatchObject([{ value: "11400" }, { value: "7850" }]);
});

test("what is typed takes the place of a number that the server's answer has put under the caret", async () => {
  const { field } = show('<input inputmode="numeric">');
  field.focus();
  // The field was empty when it got the focus, so nothing could be marked then, and a value set by
  // script fires no input event. Without care for this case the result would be "43450122".
  field.value = "43450";
  await userEvent.keyboard("122");
  expect(field.value).toBe("122");
});

test("whoever comes back to a half typed date types it anew; a click while typing marks nothing", async () => {
  show('<input type="date" value="2026-07-14">');
  initRuDates();
  // The field to type in appears some time after the start, so the test waits for it.
  const text = await vi.waitUntil(() => document.querySelector<HTMLInputElement>(".rudate-edit"));
  await userEvent.click(text);
  await userEvent.keyboard("3.");
  await userEvent.click(text);
  // "3." is completed to the day "03" and the rest stays a mask. The click came while the field
  // already had the focus, so it may only set the caret: start and end of the selection are equal.
  await expect.poll(() => [text.value, text.selectionEnd === text.selectionStart]).toEqual(["03.__.____", true]);
  await userEvent.tab();
  await userEvent.click(text);
  await userEvent.keyboard("5.12.2026");
  expect(text.value).toBe("05.12.2026");
  await userEvent.keyboard("{Escape}");
  // Escape goes back to what stood there when the field was entered again, which is the half typed
  // date and not the one from the markup.
  expect(text.value).toBe("03.__.____");
});

test("a press on the time behind a date, and an owed time, are about the time alone", async () => {
  const { field } = show('<form><input type="datetime-local" value="2026-12-30T20:53"><button>OK</button></form>');
  initRuDates();
  const text = await vi.waitUntil(() => document.querySelector<HTMLInputElement>(".rudate-edit"));
  const pen = document.createElement("canvas").getContext("2d");
  if (!pen) throw new Error("nothing to measure with");
  const { font, paddingLeft } = getComputedStyle(text);
  pen.font = font;
  // The text up to the hour is measured in the field's own font, so the press lands right behind
  // "20", inside the time. Typing "1530" must then change 20:53 and leave the date alone.
  const position = { x: Number.parseFloat(paddingLeft) + pen.measureText("30.12.2026 20").width, y: 5 };
  await userEvent.click(text);
  await userEvent.click(text, { position });
  await userEvent.keyboard("1530");
  expect(field.value).toBe("2026-12-30T15:30");

  field.value = "";
  await userEvent.click(text);
  await userEvent.keyboard("31122026");
  await userEvent.click(document.querySelector("form button") ?? text);
  // The date is complete but has no time, so pressing the form's button brings the focus back to
  // the text. The four digits typed next have to land in the time, with the date kept.
  await expect.poll(() => document.activeElement).toBe(text);
  await userEvent.keyboard("0930");
  expect(field.value).toBe("2026-12-31T09:30");
});

// By default a 5 is typed at the end, so "400" becomes "4005". Rows that end as they began expect
// Escape to take the typing back; the others expect it to be kept, because a button or a later
// sending decides there.
test.each([
  { in: "a sum that saves itself", markup: '<input inputmode="numeric" value="400">', ends: "400" },
  { in: "a note that saves itself", markup: "<textarea data-saves-itself>400</textarea>", ends: "400" },
  { in: "a time", markup: '<input type="time" value="09:00">', typed: "1130", ends: "09:00" },
  { in: "a message that waits to be sent", markup: "<textarea>400</textarea>", ends: "4005" },
  { in: "a form with a button", markup: '<form><input value="400"><button>Сохранить</button></form>', ends: "4005" },
  {
    in: "a form whose button stands beside it",
    markup: '<form id="card"><input value="400"></form><button form="card">Сохранить</button>',
    ends: "4005",
  },
])("Escape in $in ends with $ends", async ({ markup, typed = "{End}5", ends }) => {
  const { field, heard } = show(markup);
  field.focus();
  await userEvent.keyboard(`${typed}{Escape}`);
  expect(field.value).toBe(ends);
  // Typing and Escape may fire events of their own, so the log is emptied and holds only what
  // leaving the field causes. A change after a taken back edit would save something that nobody
  // wants.
  heard.splice(0);
  await userEvent.tab();
  if (ends !== "4005") expect(heard).toEqual([]);
});

// The last column holds the value after the first arrow and after the second one with Enter.
// Outside a form the first arrow leaves "Новый" standing; in a form with a button each arrow moves
// the value on.
test.each([
  ["saves itself", "<select><option>Новый<option>Не ответил<option>Отказ</select>", ["Новый", "Не ответил"]],
  [
    "stands in a form",
    "<form><select><option>Новый<option>Не ответил<option>Отказ</select><button>Сохранить</button></form>",
    ["Не ответил", "Отказ"],
  ],
  [
    "stands in a form whose button is beside it",
    "<form id=f><select><option>Новый<option>Не ответил<option>Отказ</select></form><button form=f>Сохранить</button>",
    ["Не ответил", "Отказ"],
  ],
])("an arrow key chooses nothing yet in a list that %s", async (_, markup, chosen) => {
  document.body.innerHTML = markup;
  const select = document.querySelector("select");
  select?.focus();
  await userEvent.keyboard("{ArrowDown}");
  const after = [select?.value];
  await userEvent.keyboard("{ArrowDown}{Enter}");
  expect([...after, select?.value]).toEqual(chosen);
});

// The first arrow opens the list, the second moves inside it. Escape must leave no change event at
// all and Enter exactly one, even after Tab has moved the focus away.
test.each([
  ["Escape", "{ArrowDown}{Escape}", "Новый", []],
  ["Enter", "{ArrowDown}{Enter}", "Не ответил", ["Не ответил"]],
])("a list that is closed by %s has chosen nothing else", async (_, keys, ends, saved) => {
  document.body.innerHTML = "<select><option>Новый<option>Не ответил<option>Отказ</select><button>Дальше</button>";
  const [select] = document.getElementsByTagName("select");
  const heard: unknown[] = [];
  select?.addEventListener("change", () => heard.push(select.value));
  select?.focus();
  await userEvent.keyboard(`{ArrowDown}${keys}`);
  await userEvent.tab();
  expect([select?.value, heard]).toEqual([ends, saved]);
});

test.each([
  ["lacks the way to open a list", undefined],
  [
    "refuses to open it",
    () => {
      throw new DOMException("", "NotAllowedError");
    },
  ],
])("nor does it choose where the browser %s", async (_, showPicker) => {
  document.body.innerHTML = "<select><option>Новый<option>Не ответил</select>";
  const [select] = document.getElementsByTagName("select");
  // A property on the element itself hides the browser's method for this one list. With no picker
  // to open, the arrow must still not move the value to the next option.
  Object.defineProperty(select, "showPicker", { value: showPicker });
  select?.focus();
  await userEvent.keyboard("{ArrowDown}");
  expect(select?.value).toBe("Новый");
});
