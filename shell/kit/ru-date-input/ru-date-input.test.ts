/*
 * Checks the date field in a browser, from the pure mask functions up to whole forms. Many tests
 * build a one-field form through dateForm and then compare the visible text, the ISO value of the
 * native input and the events that reach the form. A mutation observer enhances the fields, so a
 * test writes its markup first and polls until the wrapper is there. Messages are compared word
 * for word, so a changed wording fails here.
 */
import { afterEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../../lib/async";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { createForm } from "../../../lib/screen/form";
import { listen } from "../../../tests/support/ear";
import { initRuDates } from ".";
import { applyEdit, maskText, readSlots, ruDateToIso } from "./mask";

// Only the markup goes between tests. The observer on the body is created once for the module and
// carries over into the next test.
afterEach(() => document.body.replaceChildren());

/**
 * The observer's callback runs after the current script, hence the poll for the wrapper. What is
 * returned includes heard, the list of input, change and submit events that reached the form, each
 * with the form's value at that moment.
 */
async function dateForm(attributes = "", type = "date") {
  initRuDates();
  document.body.innerHTML = `<form><fieldset><input type="${type}" name="day" ${attributes}></fieldset><button>OK</button></form>`;
  await expect.poll(() => document.querySelector(".rudate")).not.toBeNull();
  const [form] = document.forms;
  // The wrapper holds the native input before the text field, so document order tells the two
  // apart.
  const [native, text] = document.querySelectorAll("input");
  const message = document.querySelector("small");
  if (!form || !native || !text || !message) throw new Error("The date field was not built");
  const heard: string[] = [];
  for (const type of ["input", "change", "submit"]) {
    form.addEventListener(type, (event) => {
      event.preventDefault();
      // The text field has no name, so the form data carries the native input's ISO value.
      heard.push(`${type} ${new FormData(form).get("day")}`);
    });
  }
  text.focus();
  // Digits overwrite slots from the caret on, so a date typed over an existing one has to start at
  // 0.
  text.setSelectionRange(0, 0);
  return { form, native, text, heard, shown: () => (message.hidden ? "" : message.textContent) };
}

// The indent is the left border plus the left padding: 1 + 0, then 1 + 12. With border-box and a
// fixed width the outer size stays the same, but the content box shrinks, and that is what the
// ResizeObserver reports.
test("the date stands where the field's own text would, also after the field came into another bar", async () => {
  const { native, text } = await dateForm(
    'style="box-sizing: border-box; width: 150px; border: 1px solid; padding-left: 0"',
  );
  const indent = () => text.style.getPropertyValue("--rudate-indent");
  await expect.poll(indent).toBe("1px");
  native.style.paddingLeft = "12px";
  await expect.poll(indent).toBe("13px");
});

// Outer spaces are trimmed, but day and month need two digits each. The year 2100 is still in
// range, so 29.02.2100 fails only because that year has no leap day. 31.12.1999 fails on the
// default first year, 2000.
test.each([
  [" 14.07.2026 ", "2026-07-14"],
  ["29.02.2028", "2028-02-29"],
  ["29.02.2027", null],
  ["29.02.2100", null],
  ["00.01.2026", null],
  ["01.13.2026", null],
  ["31.12.1999", null],
  ["01.01.2101", null],
  ["1.07.2026", null],
])("%s is the date %s", (text, iso) => {
  expect(ruDateToIso(text)).toBe(iso);
});

// Each row gives the text before, the selection, the edit, then the text and caret after.
// Backspace at 3, just behind the dot, clears slot 1 and puts the caret at 1. A separator at 1 in
// "5_.__.____" pads the day to 05 and moves the caret to 3; in the last row the second digit is
// already there, so nothing changes.
test.each([
  ["14.07.2026", 0, 0, "insertText", "2", "24.07.2026", 1],
  ["1_.__.____", 1, 1, "insertText", "４", "14.__.____", 3],
  ["14.07.2026", 2, 2, "insertText", ".", "14.07.2026", 3],
  ["14.07.2026", 10, 10, "insertText", "9", "14.07.2026", 10],
  ["14.07.2026", 0, 10, "insertText", "0", "0_.__.____", 1],
  ["14.07.2026", 10, 10, "deleteContentBackward", "", "14.07.202_", 9],
  ["14.07.2026", 3, 3, "deleteContentBackward", "", "1_.07.2026", 1],
  ["14.07.2026", 0, 0, "deleteContentBackward", "", "14.07.2026", 0],
  ["14.07.2026", 0, 0, "deleteContentForward", "", "_4.07.2026", 0],
  ["14.07.2026", 0, 10, "deleteByCut", "", "", 0],
  ["14.07.2026", 4, 4, "insertFromPaste", "2027-01-02", "02.01.2027", 10],
  ["", 0, 0, "insertFromPaste", "1.2.2026", "01.02.2026", 10],
  ["5_.__.____", 1, 1, "insertText", ".", "05.__.____", 3],
  ["05.1_.____", 4, 4, "insertText", "/", "05.01.____", 6],
  ["14.07.2026", 1, 1, "insertText", ".", "14.07.2026", 1],
])("%s at %i–%i: %s %s", (before, start, end, inputType, data, after, caret) => {
  // An empty text reads as eight blank slots, not as null, so the paste into an empty field also
  // starts from a full mask.
  const result = applyEdit(readSlots(before) ?? "", { inputType, data, start, end });
  expect([maskText(result?.slots ?? ""), result?.caret]).toEqual([after, caret]);
});

test("the typed field is called by its label", async () => {
  initRuDates();
  document.body.innerHTML = `<label><span class="field-label">Дата найма</span><input type="date" name="hired_at"></label>`;
  await expect.poll(() => document.querySelector(".rudate-edit")?.getAttribute("aria-label")).toBe("Дата найма");
});

// The live region is added after dateForm, which replaces the whole body. The wait of 300 ms gives
// a wrongly early announcement time to show up before the list is compared with an empty one.
test("of an unfinished date is spoken only when it is left", async () => {
  await dateForm('value="2026-07-01"');
  document.body.insertAdjacentHTML("beforeend", `<p id="spokenLine" aria-live="polite"></p>`);
  const { heard, stop } = listen();
  onTestFinished(stop);
  await userEvent.keyboard("{Control>}a{/Control}14");
  await sleep(300);
  expect(heard).toEqual([]);
  await userEvent.tab();
  await expect.poll(() => heard).toEqual(["Введите дату полностью: дд.мм.гггг"]);
});

// The x is refused by the mask and dropped, so the digits around it join up. The native value
// follows the typing at once, while input and change wait for Enter; leaving the field again
// afterwards must not repeat them.
test("the page hears a typed date once, when it is committed", async () => {
  const { native, text, heard } = await dateForm();
  await userEvent.keyboard("14x072026");
  expect([text.value, native.value, heard]).toEqual(["14.07.2026", "2026-07-14", []]);
  await userEvent.keyboard("{Enter}");
  text.focus();
  text.blur();
  expect(heard).toEqual(["input 2026-07-14", "change 2026-07-14"]);
});

// The first requestSubmit is stopped by the browser's own validation, so no submit event fires.
// With noValidate the event does fire, and the capturing listener at the window has to stop it and
// focus the text. The last check makes sure that the earlier date does not stay behind a refused
// text, where it could be sent.
test.each([
  ['value="2026-07-01"', "{Control>}a{/Control}1407", "Введите дату полностью: дд.мм.гггг"],
  ['value="2026-07-01"', "31022027", "Укажите существующую дату: дд.мм.гггг"],
  ['min="2026-07-15"', "14072026", "Дата не раньше 15.07.2026"],
  ['max="2026-07-13"', "14072026", "Дата не позже 13.07.2026"],
  ['required value="2026-07-01"', "{Control>}a{/Control}{Delete}", "Укажите дату"],
])("with %s, %s is refused even by a form that skips validation", async (attributes, keys, message) => {
  const { form, native, text, heard, shown } = await dateForm(attributes);
  await userEvent.keyboard(keys);
  text.blur();
  form.requestSubmit();
  form.noValidate = true;
  form.requestSubmit();
  expect([shown(), heard, document.activeElement]).toEqual([message, [], text]);
  expect(native.value).not.toBe("2026-07-01");
});

// The first submit is refused because the text is still rendered. Once the fieldset is hidden, the
// field goes back to its former date and the second submit passes, so exactly one value is sent.
test("half a date that another choice has hidden holds up nothing", async () => {
  const { form, native, text } = await dateForm('value="2026-07-01"');
  const sent: string[] = [];
  form.noValidate = true;
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    sent.push(native.value);
  });
  await userEvent.keyboard("{Control>}a{/Control}1407");
  form.requestSubmit();
  text.closest("fieldset")?.toggleAttribute("hidden", true);
  form.requestSubmit();
  expect(sent).toEqual(["2026-07-01"]);
});

test("a date of birth before 2000 can be typed", async () => {
  const { native, shown } = await dateForm('min="1900-01-01"');
  await userEvent.keyboard("29021996{Enter}");
  expect([native.value, shown()]).toEqual(["1996-02-29", ""]);
});

// Each dot completes a lone digit: 5 and a dot become 05, 1 and a dot become 01, and the year's
// digits then fill the last four slots.
test("a date is typed as people write it", async () => {
  const { native, shown } = await dateForm('min="1900-01-01" value="2026-07-01"');
  await userEvent.keyboard("{Control>}a{/Control}5.1.1999{Enter}");
  expect([native.value, shown()]).toEqual(["1999-01-05", ""]);
});

// The comma and the «в» shrink to one space, an hour of one digit is padded, and the ISO form is
// turned round first, so all three end in the same twelve slots.
test.each(["31.12.2026, 09:30", "31.12.2026 в 9:30", "2026-12-31T09:30"])("%s can be pasted", (data) => {
  const { slots } = applyEdit("_".repeat(12), { inputType: "insertFromPaste", data, start: 0, end: 0 }) ?? {};
  expect(maskText(slots ?? "")).toBe("31.12.2026 09:30");
});

// Here the message appears during typing, and leaving the field restores the old date without any
// event.
test("an unfinished date that is left in a filter gives way to the one before", async () => {
  const { native, text, heard, shown } = await dateForm('data-date-filter value="2026-07-01"');
  await userEvent.keyboard("{Control>}a{/Control}14.07");
  expect(shown()).toBe("Введите дату полностью: дд.мм.гггг");
  text.blur();
  expect([text.value, native.value, heard, shown()]).toEqual(["01.07.2026", "2026-07-01", [], ""]);
});

// In the third row only a date is typed, so the time 20:23 is taken from the value before. The
// fourth row has no earlier time to fall back on, and hour 25 is no time at all, so both stay
// without a value and without events.
test.each([
  ["", "311220260930", "31.12.2026 09:30", "2026-12-31T09:30", ""],
  ["2026-12-30T20:23", "31.12.2026 9:05", "31.12.2026 09:05", "2026-12-31T09:05", ""],
  ["2026-12-30T20:23", "31122026", "31.12.2026 20:23", "2026-12-31T20:23", ""],
  ["", "31122026", "31.12.2026 __:__", "", "Укажите дату и время: дд.мм.гггг чч:мм"],
  ["", "311220262500", "31.12.2026 25:00", "", "Укажите дату и время: дд.мм.гггг чч:мм"],
])("in a date-and-time field over %j a typed %s reads %s", async (before, keys, shown, value, problem) => {
  const field = await dateForm(`value="${before}"`, "datetime-local");
  field.text.select();
  await userEvent.keyboard(`${keys}{Enter}`);
  expect([field.text.value, field.native.value, field.shown()]).toEqual([shown, value, problem]);
  expect(field.heard).toEqual(value ? [`input ${value}`, `change ${value}`] : []);
  // A script's write goes through the value property defined on this one element, which updates
  // the text in the same call.
  field.native.value = "2026-08-02T07:45";
  expect(field.text.value).toBe("02.08.2026 07:45");
});

// The window's capturing listener runs before the form's own, so input and change come first and
// the submit handler already reads the new date.
test("a submit commits the typed date before the form's own handlers", async () => {
  const { form, heard } = await dateForm();
  await userEvent.keyboard("14072026");
  form.requestSubmit();
  expect(heard).toEqual(["input 2026-07-14", "change 2026-07-14", "submit 2026-07-14"]);
});

// A write shows at once, but the other two need polling. The reset event fires before the browser
// resets the values, so the text is synchronised in a later task, and the disabled fieldset is
// noticed by a mutation observer.
test("the text follows a script's write, a reset and a disabled fieldset, silently", async () => {
  const { form, native, text, heard, shown } = await dateForm('value="2026-07-01"');
  await userEvent.keyboard("9");
  native.value = "2026-08-02";
  expect([text.value, shown()]).toEqual(["02.08.2026", ""]);
  form.reset();
  await expect.poll(() => text.value).toBe("01.07.2026");
  form.querySelector("fieldset")?.setAttribute("disabled", "");
  await expect.poll(() => text.disabled).toBe(true);
  expect(heard).toEqual([]);
});

// A dispatched paste event inserts nothing by itself, so the text comes from the handler alone.
// Words make the mask refuse the paste; the text is then cut to ten characters, which leaves
// exactly the date in the first case.
test("pasted words are shown and judged; a date in front of them is kept", async () => {
  const { native, text, shown } = await dateForm();
  for (const [pasted, expected] of [
    ["14.07.2026 утром", ["14.07.2026", "2026-07-14", ""]],
    ["завтра", ["завтра", "", "Укажите существующую дату: дд.мм.гггг"]],
  ] as const) {
    const clipboardData = new DataTransfer();
    clipboardData.setData("text/plain", pasted);
    text.dispatchEvent(new ClipboardEvent("paste", { clipboardData, cancelable: true }));
    expect([text.value, native.value, shown()]).toEqual(expected);
  }
});

// The beforeinput here cannot be cancelled, so the browser's result, "214.07.2026", does get into
// the field. The input event then replays the remembered edit on the old slots: a 2 over the first
// digit gives 24.07.2026.
test("edits that the browser makes itself are put back into the mask", async () => {
  const { native, text, shown } = await dateForm('value="2026-07-14"');
  text.dispatchEvent(new InputEvent("beforeinput", { inputType: "insertText", data: "2", cancelable: false }));
  text.value = "214.07.2026";
  text.dispatchEvent(new InputEvent("input"));
  expect(text.value).toBe("24.07.2026");

  // While a composition runs, the text counts as unfinished and the native value is empty. Its end
  // replays the full-width 5 at the caret, now at 1, over the slots of 24.07.2026.
  text.dispatchEvent(new CompositionEvent("compositionstart"));
  text.value = "2５4.07.2026";
  text.dispatchEvent(new InputEvent("input"));
  expect([native.value, shown()]).toEqual(["", "Завершите ввод даты"]);
  text.dispatchEvent(new CompositionEvent("compositionend", { data: "５" }));
  expect([text.value, native.value]).toEqual(["25.07.2026", "2026-07-25"]);
});

// The picker is mocked because browsers open it only on a user's own gesture. The first digit
// pressed at the native input moves the focus during keydown, so that same digit already lands in
// the text.
test("the calendar button opens the picker, and digits typed at the native field reach the text", async () => {
  const { native, text } = await dateForm('data-calendar-button="1"');
  const picker = vi.spyOn(native, "showPicker").mockReturnValue();
  document.querySelector<HTMLElement>(".rudate-picker-button")?.click();
  expect(picker).toHaveBeenCalledOnce();
  native.focus();
  await userEvent.keyboard("14072026");
  expect(text.value).toBe("14.07.2026");
});

// Shift+Tab goes from the button to the text and then out of the field; the native input must not
// be a stop on the way.
test("the field is one stop for Tab, and Alt with the down arrow opens its calendar", async () => {
  const { native } = await dateForm();
  const picker = vi.spyOn(native, "showPicker").mockReturnValue();
  await userEvent.keyboard("{Alt>}{ArrowDown}{/Alt}");
  expect(picker).toHaveBeenCalledOnce();
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe("OK");
  await userEvent.tab({ shift: true });
  await userEvent.tab({ shift: true });
  expect(document.activeElement).not.toBe(native);
});

// The patched markup knows only a bare input, while the page holds it inside a wrapper with a
// second input. The caption comes and goes in front of it, so the field's place among its siblings
// shifts, and both values must survive that.
test("a field in patched markup stays one field with its date, and leaves with its wrapper", async () => {
  const host = document.createElement("div");
  document.body.replaceChildren(host);
  initRuDates();
  const paintForm = (caption: string, hasField = true) =>
    patch(host, html`<label>${caption && html`<b>${caption}</b>`}${hasField && html`<input type="date">`}</label>`);
  const values = () => [...host.querySelectorAll("input")].map(({ value }) => value);
  paintForm("С");
  await expect.poll(values).toEqual(["", ""]);
  await userEvent.type(host.querySelector(".rudate-edit") ?? host, "16072026");

  for (const caption of ["По", "", "С"]) {
    paintForm(caption);
    expect(values()).toEqual(["2026-07-16", "16.07.2026"]);
  }
  paintForm("", false);
  expect(host.innerHTML).toBe("<label></label>");
});

// The form is created before the observer's callback adds the text fields, so a filled text
// appearing later must not count as an edit. The typed "12" is no whole date and gives the native
// input no value, yet it has to make the form dirty.
test("a date that gets its text field after it was filled is nobody's input; a half typed one is", async () => {
  initRuDates();
  document.body.innerHTML = `<form><input type="date" value="2026-07-16"><input type="date"></form>`;
  const [element] = document.forms;
  if (!element) throw new Error("The form was not built");
  const host = { toast() {}, signal: new AbortController().signal };
  const form = createForm(host, element, { read: () => ({}), send: async () => undefined });
  await expect.poll(() => element.querySelectorAll(".rudate-edit").length).toBe(2);
  expect(form.isDirty()).toBe(false);
  await userEvent.type(element.querySelectorAll(".rudate-edit")[1] ?? element, "12");
  expect(form.isDirty()).toBe(true);
});
