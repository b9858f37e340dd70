/*
 * Runs the three dialogs in a real browser page, mostly through what a person does: clicks, keys
 * and pastes. Each ask function is wrapped as a host wraps it, so questions wait in line, and each
 * unanswered one is kept in `asked` for the cleanup between tests. Toasts are mocked and read back
 * through told(). The tests share one page, so those that change its address or take elements out
 * put them back.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { SendAnswer } from "../../../contracts/dialogs";
import { sleep } from "../../../lib/async";
import { endTyping, withFreeHands } from "../../../lib/screen/free-hands";
import { closeLeftQuestions } from "../../../lib/screen/kept-dialogs";
import { renderErrorState, skeletonHtml } from "../../../lib/screen/placeholders";
import { find, showPartials } from "../../../page/page.fixture.ts";
import { showToast } from "../../toast/toast";
import "../held-forms";
import * as confirmation from "./confirm";
import * as danger from "./danger";
import * as prompts from "./prompt";

/** Those that have no answer yet. */
const asked = new Set<Promise<unknown>>();

/** As every screen's host has them. */
function asInHost<About extends unknown[], Answer>(ask: (...about: About) => Promise<Answer>) {
  // The waiting in line comes from this wrapper. Called bare, askConfirm answers the question
  // before it with false, and openForm cancels the earlier one in the same dialog.
  const inTurn = withFreeHands(ask);
  return (...about: About) => {
    const answer = inTurn(...about);
    asked.add(answer);
    void answer.finally(() => asked.delete(answer));
    return answer;
  };
}
const askConfirm = asInHost(confirmation.askConfirm);
const askDangerAction = asInHost(danger.askDangerAction);
const askPrompt = asInHost(prompts.askPrompt);

// Vitest lifts this call above the imports, so the dialogs get the mocked toast as well.
vi.mock("../../toast/toast", () => ({ showToast: vi.fn() }));
const told = () => vi.mocked(showToast).mock.calls;

const openDialog = () => find<HTMLDialogElement>("dialog[open]");
const field = () => find<HTMLInputElement>("dialog[open] .app-prompt-input");

/**
 * Sets the value directly and presses the real button, so the form's own submit event runs the
 * handler.
 */
function submit(text: string): void {
  field().value = text;
  find("dialog[open] [type=submit]").click();
}

/**
 * Has to be called before the dialog closes, or the event may already have passed.
 */
function closeReport(dialog: HTMLDialogElement): Promise<Event> {
  return new Promise((resolve) => dialog.addEventListener("close", resolve, { once: true }));
}

/**
 * The target and the place are chosen apart, because a click on a backdrop reaches the dialog
 * element itself with coordinates outside its box. With the box's left edge at 100, "inside" is
 * 102 and "outside" 95.
 */
function pointer(target: Element, type: string, where: "inside" | "outside"): void {
  const { left, top } = openDialog().getBoundingClientRect();
  const offset = where === "inside" ? 2 : -5;
  target.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX: left + offset, clientY: top + offset }));
}

/**
 * The event bubbles from the field up to the dialog's listener and is cancelable, so the caller
 * can tell from defaultPrevented whether the dialog took the paste.
 */
function paste(file: File, text = ""): ClipboardEvent {
  const clipboardData = new DataTransfer();
  clipboardData.items.add(file);
  if (text) clipboardData.setData("text/plain", text);
  const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
  field().dispatchEvent(event);
  return event;
}

// The confirmation needs its markup in the page beforehand; the other dialogs make their own
// element at first use.
beforeAll(() => showPartials("confirm-dialog"));
beforeEach(() => {
  vi.mocked(showToast).mockClear();
  // Whatever the test before has pressed or typed: while a hand is busy no question comes.
  dispatchEvent(new PointerEvent("pointerup"));
  endTyping();
});
// A test that has failed leaves its question, and behind it those that wait for their turn.
afterEach(async () => {
  // Closing one question lets the next in line open, so this repeats with a short pause until none
  // is left without an answer.
  while (asked.size) {
    document.querySelector<HTMLDialogElement>("dialog[open]")?.close();
    await sleep(50);
  }
});

// Each row gives the question and the value that stands for "cancelled": false for a confirmation,
// null for the two forms.
test.each([
  ["a confirmation", () => askConfirm("Одобрить все?"), false],
  ["a prompt", () => askPrompt(), null],
  ["a question for the reason", () => askDangerAction(), null],
])("the next screen closes %s of the one before as cancelled, and leaves its own", async (_kind, ask, cancelled) => {
  const before = location.href;
  onTestFinished(() => history.replaceState(null, "", before));
  const answer = ask();
  // The address is still the one the question was asked at, so it has to stay open; the same call
  // after the change of address closes it.
  closeLeftQuestions();
  expect(openDialog().open).toBe(true);
  history.replaceState(null, "", "#another-screen");
  closeLeftQuestions();
  // The page is looked at before the await, so the dialog must be gone at once and not only after
  // the answer.
  expect([document.querySelector("dialog[open]"), await answer]).toEqual([null, cancelled]);
});

/** At a place, whatever lies there by then: the first tap closes the question. */
async function tapTwice(control: Element): Promise<void> {
  // Measured before the first tap, since the control may be hidden by the time of the second.
  const { x, y, width, height } = control.getBoundingClientRect();
  const position = { x: x + width / 2, y: y + height / 2 };
  for (const _tap of [1, 2]) await userEvent.click(document.documentElement, { position, force: true });
}

/**
 * Takes the first heading in document order, which is the right one while a single dialog is open.
 * With none open it is undefined, so a poll can wait for the next.
 */
const titleOnTop = () => document.querySelector("dialog[open] :is(h2, .title)")?.textContent?.trim();

// The focus starts on "cancel", so Tab leads to the other button, the first Enter confirms and the
// second is the one that must not reach the next question.
test.each([
  ["a double click", () => userEvent.dblClick(find("#confirmOkBtn"))],
  ["two taps", () => tapTwice(find("#confirmOkBtn"))],
  ["two Enters", () => userEvent.keyboard("{Tab}{Enter}{Enter}")],
])("questions that come by themselves wait in line, and %s on one answers no other", async (_what, press) => {
  const first = askConfirm("Одобрить все?");
  const others = [askDangerAction({ title: "Почему?" }), askPrompt({ title: "Сколько?" }), askConfirm("Записать моё?")];
  // Collects the answers of the waiting questions in the order they come, so an answer given by
  // accident shows up as an extra entry.
  const answered: unknown[] = [];
  for (const answer of others) void answer.then((value) => answered.push(value));
  await press();
  expect(await first).toBe(true);
  // Before each Escape one fewer than `count` is answered, and afterwards exactly `count`: with
  // the second question on top the list holds 1 entry, then 2. Each key press therefore ends one
  // question only.
  for (const count of [1, 2, 3]) {
    await expect.poll(titleOnTop, { timeout: 3000 }).toBeTruthy();
    expect(answered).toHaveLength(count - 1);
    await userEvent.keyboard("{Escape}");
    await expect.poll(() => answered).toHaveLength(count);
  }
});

test("a question of the next screen waits for none that an earlier one has asked", async () => {
  const before = location.href;
  onTestFinished(() => history.replaceState(null, "", before));
  const left = askDangerAction({ title: "Почему?" });
  // The change of address makes the open question one of an earlier screen; asking the next is
  // then enough to cancel it, without a call of closeLeftQuestions.
  history.replaceState(null, "", "#another-screen");
  const question = askConfirm("Закрыть без сохранения?");
  expect(await left).toBeNull();
  await expect.poll(titleOnTop).toBe("Закрыть без сохранения?");
  find("#confirmOkBtn").click();
  expect(await question).toBe(true);
});

test("whoever hears a question hears all of it", () => {
  // Follows aria-describedby as a screen reader does: a list of ids parted by spaces, each looked
  // up in the page.
  const texts = () =>
    (openDialog().getAttribute("aria-describedby") ?? "")
      .split(" ")
      .map((id) => document.getElementById(id)?.textContent?.trim());
  void askConfirm("Чьи данные оставить? Другие не изменятся.", {
    versions: [{ label: "На сервере", value: "6 000 ₽" }],
  });
  // The `s` flag lets the dot cross line breaks, which the markup of the versions contains.
  expect(texts().join()).toMatch(/Другие не изменятся.*6 000 ₽/s);
  find("#confirmCancelBtn").click();
  void askDangerAction({ title: "Уменьшить сбор выхода?", detail: "Анна Ветрова: 5 000 → 500" });
  // The whole list is compared, so the form must be described by its detail text and nothing else.
  expect(texts()).toEqual(["Анна Ветрова: 5 000 → 500"]);
  find("dialog[open] .danger-cancel").click();
});

describe("confirmation", () => {
  // Each row ends with what must be seen: title, detail or null when hidden, the label of the
  // confirming button, and whether it is marked as dangerous. "Очистить неделю?" has the word for
  // deleting only in its detail and so keeps the plain "Да". The row with tags shows that a
  // message is set as text, not as markup.
  test.each([
    [
      "Удалить фото? Это доказательство ревизии.",
      {},
      ["Удалить фото?", "Это доказательство ревизии.", "Удалить", true],
    ],
    ["Удалить шаблон?", { okLabel: "Убрать" }, ["Удалить шаблон?", null, "Убрать", true]],
    ["Выйти? Ответы пропадут.", { okLabel: "Выйти", danger: true }, ["Выйти?", "Ответы пропадут.", "Выйти", true]],
    ["Очистить неделю? Будет удалено смен: 3", {}, ["Очистить неделю?", "Будет удалено смен: 3", "Да", false]],
    ["<b>Без вопроса</b>", {}, ["<b>Без вопроса</b>", null, "Да", false]],
    [undefined, {}, ["Подтвердить действие?", null, "Да", false]],
  ])("%s", async (message, options, shown) => {
    const answer = askConfirm(message, options);
    const [detail, ok] = [find("#confirmDetail"), find("#confirmOkBtn")];
    const title = find("#confirmTitle").textContent;
    // A hidden detail counts as null, whatever text it holds.
    expect([title, detail.hidden ? null : detail.textContent, ok.textContent, ok.matches(".is-danger")]).toEqual(shown);
    ok.click();
    expect(await answer).toBe(true);
  });

  test("neither the next screen nor the next question takes a notice away unread", async () => {
    const before = location.href;
    onTestFinished(() => history.replaceState(null, "", before));
    const notice = askConfirm("Выход удалили", { notice: true });
    // Asked while the notice is open, so it waits behind it. It still comes after the notice is
    // read, although the address has changed meanwhile.
    const question = askConfirm("Закрыть смену?");
    history.replaceState(null, "", "#another-screen");
    closeLeftQuestions();
    expect(find("dialog[open] #confirmTitle").textContent).toBe("Выход удалили");
    find("#confirmOkBtn").click();
    await notice;
    await expect.poll(titleOnTop).toBe("Закрыть смену?");
    find("#confirmOkBtn").click();
    expect(await question).toBe(true);
  });

  test("a form that has opened over a notice can still ask: the notice comes to the top first", async () => {
    const notice = askConfirm("Остались неотправленные правки", { notice: true });
    // A bare modal dialog stands in front of the notice, so the notice can be clicked only if
    // asking brings it back to the top.
    const form = document.body.appendChild(document.createElement("dialog"));
    onTestFinished(() => form.remove());
    form.showModal();
    const question = askConfirm("Закрыть без сохранения?");
    // With real clicks: what lies under a modal dialog takes none.
    await userEvent.click(find("#confirmOkBtn"));
    await notice;
    await userEvent.click(find("#confirmOkBtn"));
    expect(await question).toBe(true);
  });

  test("Enter pays and deletes nothing; whoever means it goes on to the other button", async () => {
    /** A quicker one belongs to the press that has asked. */
    async function readAndEnter(): Promise<void> {
      await sleep(750);
      await userEvent.keyboard("{Enter}");
    }

    // Each question is answered before the next is asked. The first two get a plain Enter, which
    // meets the focused "cancel" and gives false.
    const payment = askConfirm("Отметить выплату 5 000 ₽?", { okLabel: "Выплатить" });
    await readAndEnter();
    const deletion = askConfirm("Удалить чек?");
    await readAndEnter();
    const escaped = askConfirm("Закрыть смену?");
    await userEvent.keyboard("{Escape}");
    // Tab moves on from "cancel" to the confirming button, so this Enter means yes.
    const meant = askConfirm("Закрыть смену?");
    await userEvent.keyboard("{Tab}{Enter}");
    // A notice hides its cancel button, which leaves the confirming one for Enter, so the answer
    // is true.
    const news = askConfirm("Чек не сохранён", { notice: true, okLabel: "Понятно" });
    await readAndEnter();
    expect(await Promise.all([payment, deletion, escaped, meant, news])).toEqual([false, false, false, true, true]);
  });

  test("a conflict shows both versions, and the next question none", async () => {
    const versions = [
      { label: "На сервере", value: "6 000 ₽", details: ["<i>Ольга</i>"] },
      { label: "На устройстве", value: "5 000 ₽" },
    ];
    askConfirm("Чьи данные оставить?", { versions, cancelLabel: "Позже" });
    // The tags are found in the text content, which shows that details are escaped and not read as
    // markup.
    expect(openDialog().textContent).toMatch(/6 000 ₽.*<i>Ольга<\/i>.*5 000 ₽.*Позже/s);
    find("#confirmCancelBtn").click();
    askConfirm("Дальше?");
    // The dialog element is the same for both questions, so versions and labels of the first would
    // still be there if show() did not write each part anew.
    expect(openDialog().textContent).not.toMatch(/₽|Позже/);
    find("#confirmCancelBtn").click();
  });

  test("without its dialog the answer is no", async () => {
    const dialog = find("#confirmDialog");
    dialog.remove();
    // Nothing can be shown, so the promise is already settled with false and no click is needed.
    expect(await askConfirm("Удалить?")).toBe(false);
    // Put back for the tests that follow, which use the same element.
    document.body.append(dialog);
  });
});

describe("prompt", () => {
  test("two in a row each get their own answer; blanks are the empty text", async () => {
    const title = askPrompt({ title: "Название" });
    // Listens before the submit, because the browser reports the close later than the answer
    // arrives.
    const report = closeReport(openDialog());
    submit("  Отчёт ");
    expect(await title).toBe("Отчёт");
    const address = askPrompt({ value: "https://" });
    // The first question's close is reported only after the second has been asked; the value
    // checked next shows that the report has not ended the second.
    await report;
    expect(field().value).toBe("https://");
    submit("   ");
    // Three blanks are trimmed to the empty text, which differs from the null of a cancel.
    expect(await address).toBe("");
  });

  test("only a click that begins and ends outside the box cancels", async () => {
    const answer = askPrompt();
    const dialog = openDialog();
    // Three attempts: a click inside, then a press that begins in the field and ends outside, as
    // when text is selected by dragging, and last a press wholly outside. Only the third may
    // cancel.
    pointer(dialog, "click", "inside");
    pointer(field(), "pointerdown", "inside");
    pointer(dialog, "click", "outside");
    expect(dialog.open).toBe(true);
    pointer(dialog, "pointerdown", "outside");
    pointer(dialog, "click", "outside");
    expect(await answer).toBeNull();
  });
});

describe("danger dialog", () => {
  test("questions wait in line, and nothing of one reaches the next", async () => {
    // All three are asked at once; the second and the third wait until the one before is answered.
    const answers = ["Первый", "Второй", "Третий"].map((title) => askDangerAction({ title }));
    const report = closeReport(openDialog());
    paste(new File(["x"], "a.png", { type: "image/png" }));
    // Waits until the file is read, so this test covers a proof that is ready before the submit.
    await expect.poll(() => find(".danger-proof-name").textContent).toBe("Прикреплено: a.png");
    submit("ошибка ввода");
    await report;
    await expect.poll(titleOnTop).toBe("Второй");
    // The forms share one dialog, and openForm replaces its content, so the earlier reason must be
    // gone. The null proof in the last answer shows the same for the file.
    expect(field().value).toBe("");
    await userEvent.keyboard("{Escape}");
    await expect.poll(titleOnTop).toBe("Третий");
    // After trimming three characters remain, which is just enough for a reason.
    submit(" да! ");
    expect(await Promise.all(answers)).toEqual([
      { reason: "ошибка ввода", proof: { name: "a.png", data: "data:image/png;base64,eA==" } },
      null,
      { reason: "да!", proof: null },
    ]);
  });

  test("a phone's photo is made small, also when the answer is given before that is done", async () => {
    const canvas = new OffscreenCanvas(4000, 3000);
    canvas.getContext("2d")?.fillRect(0, 0, 10, 10);
    const answer = askDangerAction();
    paste(new File([await canvas.convertToBlob()], "камера.png", { type: "image/png" }));
    // Submitted right after the paste, so the handler has to wait until the picture is shrunk.
    submit("скидка гостю");
    const { proof } = (await answer) ?? {};
    // The proof is a data URL; fetching and decoding it gives the real width of the picture, 2200
    // instead of 4000.
    const { width } = await createImageBitmap(await (await fetch(proof?.data ?? "")).blob());
    expect([proof?.name, width]).toEqual(["камера.jpg", 2200]);
  });

  test("an answer given while its photo is being read does not go without it when that fails", async () => {
    const answer = askDangerAction();
    // As a cloud's placeholder does whose picture cannot be fetched.
    vi.spyOn(FileReader.prototype, "readAsDataURL").mockImplementationOnce(function (this: FileReader) {
      this.dispatchEvent(new ProgressEvent("error"));
    });
    paste(new File(["x"], "cloud.png", { type: "image/png" }));
    submit("ошибка ввода");
    await expect.poll(told).toEqual([["Не удалось прочитать файл", "error"]]);
    // The submit found its file unreadable and stopped before deliver, so the question is still
    // open and its button free for another press.
    expect(openDialog().open).toBe(true);
    paste(new File(["x"], "a.png", { type: "image/png" }));
    submit("ошибка ввода");
    expect(await answer).toMatchObject({ proof: { name: "a.png" } });
  });

  test("an answer given while its photo is being read takes the one that is chosen in its place meanwhile", async () => {
    const answer = askDangerAction();
    paste(new File(["x"], "a.png", { type: "image/png" }));
    submit("ошибка ввода");
    // The submit is already waiting for a.png. That read ends as replaced, and the loop then waits
    // for b.png.
    paste(new File(["y"], "b.png", { type: "image/png" }));
    expect(await answer).toMatchObject({ proof: { name: "b.png" } });
  });

  // The last column is how often `send` may run: a second press adds none to the one under way,
  // and a cancel leaves none.
  test.each([
    ["pressed once more", "[type=submit]", 1],
    ["cancelled", ".danger-cancel", 0],
  ])("an answer that is %s while its photo is being read is sent so often", async (_what, pressed, times) => {
    const send = vi.fn(async () => true);
    const answer = askDangerAction({ send });
    paste(new File(["x"], "a.png", { type: "image/png" }));
    submit("ошибка ввода");
    // Lets the submit handler get as far as its wait for the file, while the file itself is not
    // yet read.
    await Promise.resolve();
    find(`dialog[open] ${pressed}`).click();
    expect(Boolean(await answer)).toBe(times > 0);
    // The photo may be ready only now.
    await sleep(50);
    expect(send).toHaveBeenCalledTimes(times);
  });

  test("a short reason, the backdrop and refused files leave the dialog and its proof as they were", async () => {
    const answer = askDangerAction();
    // An empty file name makes the dialog use its own, "скрин.png".
    paste(new File(["x"], "", { type: "image/jpeg" }));
    await expect.poll(() => find(".danger-proof-name").textContent).toBe("Прикреплено: скрин.png");
    // 20 × 1024 × 1024 is 20,971,520 bytes, and this file is one byte larger, so it just exceeds
    // the limit.
    paste(new File([new Uint8Array(20 * 1024 * 1024 + 1)], "big.png", { type: "image/png" }));
    paste(new File(["x"], "cat.gif", { type: "image/gif" }));
    // A clipboard that holds text beside the picture, as from a spreadsheet, counts as text: the
    // paste is left to the field and the proof stays.
    const withText = paste(new File(["x"], "cells.png", { type: "image/png" }), "текст ячейки");
    // Trimmed to two characters, one fewer than needed, so it is refused and the dialog stays
    // open.
    submit(" да ");
    pointer(openDialog(), "click", "outside");
    submit("дубль");

    expect(withText.defaultPrevented).toBe(false);
    // Three refusals in the order they were caused. The paste with text and the click on the
    // backdrop add no message.
    expect(told()).toEqual([
      ["Файл больше 20 МБ", "error"],
      ["Только PNG, JPG или PDF", "error"],
      ["Укажи причину изменения", "error"],
    ]);
    expect(await answer).toMatchObject({ reason: "дубль", proof: { name: "скрин.png" } });
  });
});

// The same checks run for both forms, since sending, retrying and the new title all come from
// deliver.
test.each([
  ["a prompt", (send: SendAnswer<unknown>) => askPrompt({ title: "Отклонить пост", multiline: true, send })],
  ["a question for the reason", (send: SendAnswer<unknown>) => askDangerAction({ title: "Удалить выход?", send })],
])(
  "%s keeps the words until they are taken, says anew what it is about, and what its write asks comes over it",
  async (_kind, ask) => {
    const isSure = vi.fn();
    // Three tries, three outcomes: a failure that is shown as a toast, an object whose title
    // replaces the heading, and a write that asks a question of its own. isSure returns undefined,
    // so `?? true` makes the third a success.
    const send = vi
      .fn<SendAnswer<unknown>>()
      .mockRejectedValueOnce(new Error("Нет сети"))
      .mockResolvedValueOnce({ title: "Сбор теперь 3 450 ₽" })
      .mockImplementationOnce(async () => isSure(await askConfirm("Пересчитать?")) ?? true);
    const answer = ask(send);
    submit("не вышел на смену");
    await expect.poll(told).toEqual([["Нет сети", "error"]]);
    find("dialog[open] [type=submit]").click();
    await expect.poll(titleOnTop).toBe("Сбор теперь 3 450 ₽");
    // Only heading and detail are replaced after such an answer, so the typed text is still in the
    // field.
    expect(field().value).toBe("не вышел на смену");
    find("dialog[open] [type=submit]").click();
    // The confirmation opens although the form below has no answer yet, because that answer is
    // just being sent. Waiting in line here would block both.
    await expect.poll(() => document.querySelector("#confirmDialog[open]")).toBeTruthy();
    await userEvent.click(find("#confirmOkBtn"));
    // expect.anything() accepts all but null and undefined, so this one check fits the text of the
    // prompt and the object of the other form.
    expect([await answer, isSure.mock.calls, document.querySelector("dialog[open]")]).toEqual([
      expect.anything(),
      [[true]],
      null,
    ]);
  },
);

// The second column is a function, so the rejected promise is made only when the test ends the
// write, and is handled at once.
test.each([
  ["has succeeded", async () => true, "не вышел на смену"],
  ["has failed", () => Promise.reject(new Error("Нет сети")), undefined],
])("whoever closes a question while its answer is being sent hears when the write %s", async (_what, end, reason) => {
  // Keeps the promise's resolve outside, so the test decides when the write ends. Handing it a
  // rejected promise makes the write fail.
  let finish: (write: Promise<boolean>) => void = () => {};
  const write = new Promise<boolean>((resolve) => {
    finish = resolve;
  });
  const heard = vi.fn();
  const answer = askDangerAction({ send: () => write });
  void answer.then(heard);
  submit("не вышел на смену");
  await userEvent.keyboard("{Escape}");
  await sleep(50);
  // The dialog is gone at once, but the answer is still open: closing settles it with the outcome
  // of the write that is under way.
  expect([document.querySelector("dialog[open]"), heard.mock.calls]).toEqual([null, []]);
  finish(end());
  // After a failed write the answer is null, so the reason read from it is undefined.
  expect((await answer)?.reason).toBe(reason);
});

test("the skeleton's widths cycle", () => {
  // The lookahead picks the numbers that stand before a percent sign. There are five widths, so of
  // seven lines the sixth and seventh repeat the first two.
  expect(skeletonHtml(7).markup.match(/\d+(?=%)/g)).toEqual(["62", "84", "46", "74", "58", "62", "84"]);
});

test("each failure's button retries once, also when the same failure repeats", () => {
  const retry = vi.fn();
  const host = document.body.appendChild(document.createElement("div"));
  // Two clicks for each rendering may add only one call: the count is 1 after the first round and
  // 2 after the second, although the message is the same.
  for (const calls of [1, 2]) {
    renderErrorState(host, "Нет сети", retry);
    find("[data-error-retry]").click();
    find("[data-error-retry]").click();
    expect(retry).toHaveBeenCalledTimes(calls);
  }
});

test("a reason that is still being sent stays when another one is asked for, and can be sent again", async () => {
  let fail: (error: Error) => void = () => {};
  // The first call hangs until the test makes it fail; a later one falls back to the default and
  // succeeds.
  const send = vi
    .fn<SendAnswer<unknown>>(async () => true)
    .mockImplementationOnce(
      () =>
        new Promise((_resolve, reject) => {
          fail = reject;
        }),
    );
  const first = askDangerAction({ title: "Удалить выход?", send });
  submit("не вышел на смену");
  const second = askDangerAction({ title: "Снизить сбор?" });
  // Both are open: ownDialog gives the second question an element of its own, since the first is
  // still being answered.
  await expect.poll(() => document.querySelectorAll("dialog[open]").length).toBe(2);
  await userEvent.keyboard("ошибка");
  await sleep(700);
  // The extra dialog was appended to the body after the first one, so its button is the last in
  // document order.
  await userEvent.click([...document.querySelectorAll("dialog[open] [type=submit]")].at(-1) as Element);
  expect((await second)?.reason).toBe("ошибка");
  // Fails only after the second question is answered, which shows that the first was left
  // untouched below it.
  fail(new Error("Нет сети"));
  await expect.poll(told).toEqual([["Нет сети", "error"]]);
  // The second dialog is closed by now, so both helpers read the first one, with its title and
  // text as they were.
  expect([titleOnTop(), field().value]).toEqual(["Удалить выход?", "не вышел на смену"]);
  find("dialog[open] [type=submit]").click();
  expect((await first)?.reason).toBe("не вышел на смену");
});
