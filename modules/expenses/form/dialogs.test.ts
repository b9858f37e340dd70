/*
 * Checks that an expense and its receipts reach the book once, whatever happens to the request,
 * the form, the page or the device in between. A typical test mounts the dialogs, arms a fault on
 * the server's switches, types and drops files, presses, and compares added() with what was
 * entered. Awaiting a fault's hit and later calling off() fixes the moment at which a form is
 * closed or a file added. Mounting again with the same server plays the next page on the same
 * device, where the outbox and the kept draft must finish the work.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { ExpenseListReply } from "../../../contracts/expenses";
import { globals } from "../../../lib/globals";
import { onExpenseNotice } from "../../../lib/net/expense-notice";
import { keptReceipts } from "../../../lib/screen/files/kept-receipts";
import { expenseRecord } from "../../../server/expenses/records";
import { type InProcessServer, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { isReloadAsked } from "../../../tests/support/on-page";
import {
  answer,
  CREATE,
  drop,
  field,
  find,
  isOpen,
  mountDialogs,
  pdf,
  pdfs,
  press,
  save,
  type,
  UPLOAD,
} from "./dialogs.fixture";
import { isHiringExpenseCategory } from "./hiring-category";

const problem = () => find("#expenseForm [data-form-problem]").textContent;
/**
 * Counts child elements, so it relies on the staged list holding one element per file and nothing
 * else.
 */
const stagedCount = () => find("#expenseStaged").children.length;

test("what is no sum is refused, and a refund with a true minus stays a refund", async () => {
  const { added, toasts } = await mountDialogs();
  await globals.openExpenseDialog("income");
  const refusals = [];
  // Zero has its own message. The letter inside "5о0" and the comma in "1,500" both count as not
  // being digits, so neither is quietly read as some other sum.
  for (const amount of ["0", "5о0", "1,500"]) {
    type({ amount });
    await save();
    refusals.push(problem());
  }
  expect(refusals).toEqual([
    "Сумма не может быть 0 (минус — это возврат)",
    "Введи сумму цифрами",
    "Введи сумму цифрами",
  ]);
  // The typographic minus and the space in the thousands have to be understood: "−1 500" is stored
  // as -1500. The comment loses its outer spaces, and the untouched category becomes «Прочее».
  type({ amount: "−1 500", comment: " Возврат " });
  await save();
  expect(added()).toMatchObject([
    { kind: "expense", amount: -1500, date: TEST_DATE, comment: "Возврат", category: "Прочее" },
  ]);
  // The toast shows the date the other way round: split at the hyphens, reversed and joined by
  // dots, 2024-05-07 would read 07.05.2024.
  expect([toasts, isOpen()]).toEqual([[`Расход добавлен на ${TEST_DATE.split("-").reverse().join(".")}`], false]);
});

test("the create's reply is lost, then an upload's: one expense, each file once", async () => {
  const { added, toasts, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "1000" });
  drop(pdfs(3));
  // A dropped reply means that the server has done the work and the form never hears of it. The
  // first save therefore shows a problem while the book already holds one expense.
  switches.dropReply({ ...CREATE, times: 1 });
  switches.dropReply({ ...UPLOAD, nth: 2 });
  await save();
  expect([problem(), added().length]).toEqual([expect.stringMatching(/\S/), 1]);
  await save();
  // The outbox sends the files, too, and speaks of that whenever it is done.
  expect(toasts).toContain("Расход сохранён; подтверждение файла не получено — файлы оставлены");
  // Only one upload went without an answer, yet the three files stay staged. The third save must
  // then settle them without attaching a file twice.
  expect(stagedCount()).toBe(3);
  await save();
  expect(added()).toMatchObject([{ amount: 1000, files: ["1.pdf", "2.pdf", "3.pdf"] }]);
  expect(toasts).toContainEqual(expect.stringMatching(/^Расход добавлен на .* · 3 файла$/));
});

test.each(["refuses", "answers with that expense"])(
  "a sum that is changed after a lost reply corrects the expense that got in, where the server %s the used key",
  async (what) => {
    const { added, server, switches } = await mountDialogs();
    await globals.openExpenseDialog();
    type({ amount: "1000" });
    switches.dropReply({ ...CREATE, times: 1 });
    await save();
    const list = "/api/expenses?city=severogorsk&kind=expense";
    // The list is read through the API because the substituted reply below needs the item in the
    // form in which the server sends it. The check on 1000 makes sure that this is the expense
    // just made.
    const [first] = (await server.api("manager").get<ExpenseListReply>(list)).body.items;
    expect(first?.amount).toBe(1000);
    // In this case the repeated create is answered with the stored item, still at 1000, as if it
    // had succeeded. The form has to notice that 1000 is not the typed 1200 and correct the
    // expense. In the other case the server answers the used key by itself.
    if (what !== "refuses") switches.refuse({ ...CREATE, times: 1 }, 200, { ok: true, item: first });
    type({ amount: "1200" });
    await save();
    expect([added(), isOpen()]).toMatchObject([[{ amount: 1200 }], false]);
  },
);

test("only a refused file stays in the dialog, and only it is sent again", async () => {
  const { added, toasts, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop(pdfs(2));
  // The first upload is refused and the second goes through, so 1.pdf remains staged. Sent again,
  // it lands behind the other: the order becomes 2.pdf, 1.pdf.
  switches.refuse({ ...UPLOAD, nth: 1 });
  await save();
  expect([toasts[0], stagedCount()]).toEqual([expect.stringContaining("не загрузилось файлов: 1"), 1]);
  await save();
  expect(added()).toMatchObject([{ files: ["2.pdf", "1.pdf"] }]);
  // Two uploads in the first save and one in the second. A fourth would mean that the accepted
  // file was sent again.
  expect(switches.requests(UPLOAD)).toHaveLength(3);
});

test("an expense that is saved closes without a question although one of its files was refused", async () => {
  const { added, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop(pdfs(2));
  switches.refuse({ ...UPLOAD, nth: 1 }, 422);
  await save();
  expect(stagedCount()).toBe(1);
  // No answer is given to any question here, so if the form asked before closing, the poll below
  // would run out.
  find("#cancelExpenseButton").click();
  await expect.poll(isOpen).toBe(false);
  expect(added()).toMatchObject([{ amount: 700, files: ["2.pdf"] }]);
});

/** The next page on the device, whose outbox has waited for its turn. */
async function reopen(server: InProcessServer) {
  // The same server is passed on, so its book and switches survive while the screen is built anew.
  await mountScreen("expenses.dialogs", "manager", { server });
  const left = async () => {
    // Every poll moves the clock five seconds further, so entries that are put off until a later
    // time come due without real waiting.
    vi.setSystemTime(Date.now() + 5000);
    await globalThis.TarkelPWA?.flushQueue();
    // Status and error are joined into one string per entry. An empty list therefore means that
    // nothing waits and nothing has failed.
    return (await globalThis.TarkelPWA?.queuedEntries())?.map(({ status, lastError }) => `${status} ${lastError}`);
  };
  return { left };
}

/**
 * Written the way left() reports an entry: the status, a space, then the error.
 */
const UNSAVED = "failed Расход не сохранился, поэтому чек не прикреплён. Добавь расход заново";
/**
 * Waits for a running save without pressing, for tests that have to do something between the press
 * and the end.
 */
const answered = () => expect.poll(() => globals.expenseFormIsSaving?.()).toBe(false);

// hold and cut keep the create from the server, holdReply and dropReply let it in and withhold the
// answer. With the two holds the page goes while the save is still running, so there is no end to
// wait for; with the other two the form has first seen its failure.
test.each([
  ["was on its way and had arrived", "holdReply", undefined, ["1.pdf"], []],
  ["was on its way and had not arrived", "hold", undefined, undefined, [UNSAVED]],
  ["had got in without an answer", "dropReply", answered, ["1.pdf"], []],
  ["had not got in", "cut", answered, undefined, [UNSAVED]],
] as const)("the page goes while its expense %s: the receipt says so", async (...[, fault, before, files, left]) => {
  const { added, server, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop([pdf("1.pdf")]);
  const creation = switches[fault](CREATE);
  press();
  await creation.hit;
  await before?.();
  const next = await reopen(server);
  await expect.poll(next.left).toEqual(left);
  // One inner list per expense: [["1.pdf"]] when the create had got in, and an empty outer list
  // when it had not. In the second case the receipt has no expense to go to and stays in the queue
  // as failed.
  expect(added().map((expense) => expense.files)).toEqual(files ? [files] : []);
});

test("the page goes while its form has been changed since the press: the receipt still follows its expense", async () => {
  const { added, server, switches, toasts } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop(pdfs(2));
  const creation = switches.holdReply(CREATE);
  press();
  await creation.hit;
  // Taking out 1.pdf while the create's reply is held turns the form into a changed draft. The
  // save then ends without closing it, and 2.pdf is still staged when the page goes.
  find("[data-exp-unstage='0']").click();
  creation.off();
  await expect.poll(() => toasts).toEqual(["Расход сохранён; изменённый черновик и файлы оставлены"]);
  await answered();
  const next = await reopen(server);
  // Nobody presses save on the new page, so 2.pdf can reach its expense only through the outbox.
  await expect.poll(next.left).toEqual([]);
  expect(added()).toMatchObject([{ amount: 700, files: ["2.pdf"] }]);
});

test("the page goes after a gateway has turned its receipt away: the receipt still follows its expense", async () => {
  const { added, server, switches, toasts } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop(pdfs(1));
  // The upload gets an unreadable answer, which the form counts as a file that did not load. The
  // entry in the queue must survive that, because the next page sends the receipt from there.
  switches.garble({ ...UPLOAD, times: 1 });
  await save();
  expect(toasts[0]).toContain("не загрузилось файлов: 1");
  const next = await reopen(server);
  await expect.poll(next.left).toEqual([]);
  expect(added()).toMatchObject([{ amount: 700, files: ["1.pdf"] }]);
});

test("a form that is given up after a lost answer leaves its receipt to the expense that got in", async () => {
  const { added, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop([pdf("1.pdf")]);
  switches.dropReply({ ...CREATE, times: 1 });
  await save();
  find("#cancelExpenseButton").click();
  // The person agrees to close without saving, but the create had got in. The receipt therefore
  // goes to that expense after the form is gone, which is why the result is polled.
  await answer("Закрыть без сохранения?");
  await expect.poll(added).toMatchObject([{ amount: 700, files: ["1.pdf"] }]);
});

test("a receipt that is taken out while another is sent waits nowhere and never arrives", async () => {
  const { added, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop(pdfs(2));
  // Holding the first upload keeps 1.pdf on its way, so that 2.pdf, at index 1, is taken out
  // before its own turn comes.
  const held = switches.hold({ ...UPLOAD, times: 1 });
  press();
  await held.hit;
  find("[data-exp-unstage='1']").click();
  const waiting = async () => (await globalThis.TarkelPWA?.queuedEntries())?.map(({ meta }) => meta.fileName);
  // The queue is checked while the upload is still held. A 2.pdf left in it would be sent by the
  // outbox later, even if the form itself skipped it.
  await expect.poll(waiting).toEqual(["1.pdf"]);
  held.off();
  await expect.poll(waiting).toEqual([]);
  expect(added()).toMatchObject([{ files: ["1.pdf"] }]);
});

// The two requests stop the save at different moments: at the create, or at the reading of the
// book that comes before it.
test.each([
  ["during the create", CREATE],
  ["before it has left", { method: "GET", path: "/api/expenses" }],
])("a dialog closed %s still announces it and attaches its files, and spares the next one", async (_when, request) => {
  const { added, toasts, switches, host } = await mountDialogs();
  const notices: unknown[] = [];
  onExpenseNotice((notice) => notices.push(notice), host.signal);
  await globals.openExpenseDialog();
  type({ amount: "300" });
  drop([pdf("первый.pdf")]);
  const held = switches.holdReply(request);
  // Two presses in a row must still make one expense, as the final comparison of the whole list
  // shows.
  press();
  press();
  await held.hit;
  find("#cancelExpenseButton").click();
  // A second form is opened and typed into while the first save still waits. When that save ends
  // it may announce itself, but must not close this form, change its 55 or leave its file here.
  await globals.openExpenseDialog("ad");
  type({ amount: "55" });
  held.off();
  await expect.poll(() => toasts).toEqual(["Расход сохранён; текущий черновик не изменён"]);
  expect(notices[0]).toMatchObject({ action: "create", id: added()[0]?.id });
  expect([isOpen(), field("amount").value, stagedCount()]).toEqual([true, "55", 0]);
  await save();
  expect(added()).toMatchObject([
    { amount: 300, files: ["первый.pdf"] },
    { amount: 55, kind: "ad", files: [] },
  ]);
});

test.each([
  ["before the expense has left", { method: "GET", path: "/api/expenses" }],
  ["during the create", CREATE],
  ["during the upload", UPLOAD],
])("a receipt that is added %s still follows it when the form is closed", async (_when, request) => {
  const { added, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop([pdf("1.pdf")]);
  // With times: 1 the hold catches the first matching request alone. In the upload case the later
  // upload of 2.pdf must pass freely.
  const held = switches.holdReply({ ...request, times: 1 });
  press();
  await held.hit;
  drop([pdf("2.pdf")]);
  find("#cancelExpenseButton").click();
  held.off();
  await answered();
  await expect.poll(added).toMatchObject([{ amount: 700, files: ["1.pdf", "2.pdf"] }]);
});

const closeForm = () => find("#cancelExpenseButton").click();

/** Its form is closed while it is being saved, and then no answer comes. It has got in. */
async function loseClosed(switches: InProcessServer["switches"], amount: string): Promise<void> {
  await globals.openExpenseDialog();
  type({ amount });
  drop(pdfs(1));
  // Two faults meet on one create: its reply is first held, which gives time to close the form,
  // and then lost once the hold is lifted. The failure thus comes when no form is left to show it.
  const lost = switches.dropReply({ ...CREATE, times: 1 });
  const held = switches.holdReply({ ...CREATE, times: 1 });
  press();
  await held.hit;
  find("#cancelExpenseButton").click();
  held.off();
  await lost.hit;
  await answered();
}

test("an expense that fails after its form was closed is named, and stands in the next form with its receipt", async () => {
  const { added, toasts, switches } = await mountDialogs();
  await loseClosed(switches, "3 400");
  // The pattern uses \s because the formatted sum may have no-break spaces, which a plain space
  // would not match.
  await expect.poll(() => toasts.join()).toMatch(/Сохранение расхода на 3\s400\s₽ не подтверждено/);
  await globals.openExpenseDialog();
  // The sum comes back as the bare number, "3400", although it was typed with a space.
  expect([field("amount").value, stagedCount()]).toEqual(["3400", 1]);
  await save();
  expect(added()).toMatchObject([{ amount: 3400, files: ["1.pdf"] }]);
});

test.each([
  ["an expense without an answer", () => type({ amount: "3400" }), true],
  ["a typed sum", () => type({ amount: "3400" }), false],
  ["a receipt", () => drop(pdfs(1)), false],
])("%s that is left for another city comes first in a form from «+», and in no other city's book", async (...left) => {
  const [, enter, isSaved] = left;
  const { server, switches } = await mountDialogs("regional2");
  const shown = () => [find("#expenseDialogKind").textContent, field("amount").value, stagedCount()];
  await globals.openExpenseDialog("expense", { cityInView: "aksai" });
  enter();
  const form = shown();
  switches.dropReply({ ...CREATE, times: 1 });
  if (isSaved) await save();
  await mountScreen("expenses.dialogs", "regional2", { server });
  await globals.openExpenseDialog();
  // Opened without a from object, the form belongs to another city and must be empty: what was
  // left for the first city may not slip into this one.
  expect(shown()).toEqual([expect.stringContaining("Приморск"), "", 0]);
  closeForm();
  // An object with an undefined city is not the same as no object: the entry takes it to
  // openWhereLeft, which brings back the form that was left, with its city, sum and receipts.
  await globals.openExpenseDialog("expense", { cityInView: undefined });
  await expect.poll(shown).toEqual(form);
});

const GONE = ["forms", "page", "page (and the outbox is faster than their person)"];
test.each(GONE)("of two expenses that fail after their %s had gone, both come back", async (gone) => {
  const { added, server, switches } = await mountDialogs();
  // Both creates are first held and then cut, so neither reaches the book, and both failures come
  // after the forms or the page have gone.
  const held = switches.hold(CREATE);
  const lost = switches.cut(CREATE);
  for (const [place, amount] of ["3400", "700"].entries()) {
    await globals.openExpenseDialog();
    type({ amount, comment: `Такси ${amount}` });
    drop([pdf(`${amount}.pdf`)]);
    press();
    // The count of creates must reach 1, then 2, before the form is closed. Closing earlier could
    // end a form whose expense had not left yet.
    await expect.poll(() => switches.requests(CREATE).length).toBe(place + 1);
    closeForm();
  }
  if (gone !== "forms") await mountScreen("expenses.dialogs", "manager", { server });
  held.off();
  await answered();
  lost.off();
  // In the last case the outbox runs before anybody opens a form. It finds no expense for either
  // receipt and marks both as failed, and they must still come back with their forms.
  if (gone === GONE[2]) {
    const refused = async () => (await globalThis.TarkelPWA?.queuedEntries())?.map(({ status }) => status);
    await globalThis.TarkelPWA?.flushQueue();
    await expect.poll(refused).toEqual(["failed", "failed"]);
  }
  // Every opening brings back one of the two expenses, and saving it adds one to the book: first
  // 1, then 2. The order in which they return is left open.
  for (const count of [1, 2]) {
    await globals.openExpenseDialog();
    await save();
    expect(added()).toHaveLength(count);
  }
  const receipts = async () => {
    vi.setSystemTime(Date.now() + 5000);
    await globalThis.TarkelPWA?.flushQueue();
    return added()
      .map(({ amount, comment, files }) => [amount, comment, ...files])
      .sort();
  };
  await expect.poll(receipts).toEqual([
    [3400, "Такси 3400", "3400.pdf"],
    [700, "Такси 700", "700.pdf"],
  ]);
  await globals.openExpenseDialog();
  expect([field("amount").value, stagedCount()]).toEqual(["", 0]);
});

test("an unconfirmed expense can be saved again after the outbox has attached its receipt", async () => {
  const { added, switches } = await mountDialogs();
  await loseClosed(switches, "700");
  // The outbox has delivered the receipt while the expense is still unconfirmed for the form. The
  // save below must neither make a second expense nor attach 1.pdf again.
  await expect.poll(added).toMatchObject([{ files: ["1.pdf"] }]);
  await globals.openExpenseDialog();
  await save();
  expect([isOpen(), added()]).toMatchObject([false, [{ amount: 700, files: ["1.pdf"] }]]);
});

const BOOK = { method: "GET", path: "/api/expenses" };

// The first row fails the reading of the book that comes before the correction, the second the
// correction itself. Either way the form is already closed when the failure arrives.
test.each([
  ["cannot be checked", BOOK, 503],
  ["is refused", { method: "PATCH" }, 422],
])(
  "a correction that %s after its form was closed stands in its next form with the receipts",
  async (_why, request, status) => {
    const { rejected, city, toasts, switches } = await mountDialogs();
    // The seed expense may have files of its own, so new receipts are counted from here.
    const before = rejected.files.length;
    await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
    type({ comment: "Чек приложен" });
    drop([pdf("новый.pdf")]);
    // The hold gives time to add a second receipt and close the form in the middle of the save.
    // The refusal is armed before the press too, so it is in place when the hold ends.
    const book = switches.hold({ ...BOOK, times: 1 });
    const refused = switches.refuse(request, status);
    press();
    await book.hit;
    drop([pdf("ещё.pdf")]);
    closeForm();
    book.off();
    await answered();
    refused.off();
    await expect.poll(() => toasts.join()).toMatch(/Расход на .* не сохранён/);
    // The outbox gets its chance to send, yet the receipts must stay off the expense: its file
    // count is still the old one while both files stand in the form.
    await globalThis.TarkelPWA?.flushQueue();
    await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
    expect([rejected.files.length, stagedCount(), field("comment").value]).toEqual([before, 2, "Чек приложен"]);
    await save();
    const names = rejected.files.slice(before).map(({ name }) => name);
    expect([rejected.comment, names]).toEqual(["Чек приложен", ["новый.pdf", "ещё.pdf"]]);
  },
);

test("a correction that comes back stands over a colleague's newer sum, and closing it asks", async () => {
  const { rejected, city, switches } = await mountDialogs();
  const { amount } = rejected;
  await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
  type({ comment: "Чек приложен" });
  switches.refuse({ method: "PATCH", times: 1 }, 422);
  const book = switches.hold({ ...BOOK, times: 1 });
  press();
  await book.hit;
  closeForm();
  book.off();
  await answered();
  // The record in the server's book is changed directly, as if a colleague had lowered the sum by
  // 10 in the meantime.
  rejected.amount = amount - 10;
  await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
  // The form merges the two: the untouched sum is the colleague's, the typed comment is the
  // person's.
  expect([field("amount").value, field("comment").value]).toEqual([String(amount - 10), "Чек приложен"]);
  closeForm();
  // The returned comment counts as an unsaved change, so closing asks, and a no keeps the form for
  // the rest of the test.
  await answer("Закрыть без сохранения?", "#confirmCancelBtn");
  type({ amount: String(amount) });
  await save();
  expect([rejected.amount, rejected.comment]).toEqual([amount, "Чек приложен"]);
});

test("an expense like one in the book is stored a second time only after a yes", async () => {
  const { added } = await mountDialogs();
  async function enter(comment: string) {
    await globals.openExpenseDialog();
    type({ amount: "700", comment });
  }
  // Equal sums alone raise no question: two expenses of 700 with different comments go in one
  // after the other. The third repeats the comment as well and is asked about.
  for (const comment of ["Такси", "Батарейки"]) {
    await enter(comment);
    await save();
  }
  await enter("Такси");
  press();
  await answer("Такой же расход", "#confirmCancelBtn");
  await answered();
  // After a no the form stays open and the book still holds two, so the same form can be pressed
  // again and answered with a yes.
  expect([isOpen(), added().length]).toEqual([true, 2]);
  press();
  await answer("Такой же расход");
  await answered();
  expect(added().map(({ comment }) => comment)).toEqual(["Такси", "Батарейки", "Такси"]);
});

test("a rejected twin's correction that is refused after the form was closed comes back as a new expense", async () => {
  const { rejected, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: String(rejected.amount), date: rejected.date, comment: "Чек приложен" });
  drop(pdfs(1));
  // The refusal hits the correction that follows the yes, not a create. The form was opened for a
  // new expense, and so openExpenseDialog must bring it back rather than the editor of the
  // rejected one.
  switches.refuse({ method: "PATCH" }, 422);
  const book = switches.hold({ ...BOOK, times: 1 });
  press();
  await book.hit;
  // The form is closed while the book is being read, so the question about the rejected twin comes
  // up with no form behind it.
  closeForm();
  book.off();
  await answer("Уже есть отклонённый расход");
  await answered();
  await globals.openExpenseDialog();
  expect([stagedCount(), field("comment").value]).toEqual([1, "Чек приложен"]);
});

// The yes means the expense already stored, so 700 becomes 900 and one record remains. The no
// means another expense, so 700 stays and 900 is added.
test.each([
  ["#confirmOkBtn", [900]],
  ["#confirmCancelBtn", [700, 900]],
])(
  "typed over an unconfirmed expense that had got in, the next one replaces it only if that is meant: %s",
  async (...[choice, amounts]) => {
    const { added, server, switches } = await mountDialogs();
    await globals.openExpenseDialog();
    type({ amount: "700" });
    switches.dropReply({ ...CREATE, times: 1 });
    await save();
    await mountScreen("expenses.dialogs", "manager", { server });
    await globals.openExpenseDialog();
    // The new page offers the unconfirmed 700 again. Typing 900 over it makes it unclear whether
    // the person corrects that expense or enters the next one.
    expect(field("amount").value).toBe("700");
    type({ amount: "900" });
    drop(pdfs(1));
    press();
    await answer("уже сохранён", choice);
    await expect.poll(() => isOpen()).toBe(false);
    expect(added().map(({ amount }) => amount)).toEqual(amounts);
    // The new receipt belongs to the 900 in both cases, and that is the last expense in the book
    // either way.
    expect(added().at(-1)?.files).toEqual(["1.pdf"]);

    // Neither is offered again.
    await mountScreen("expenses.dialogs", "manager", { server });
    await globals.openExpenseDialog();
    expect(field("amount").value).toBe("");
  },
);

test.each([[[]], [["ещё.pdf"]]])(
  "the next expense, typed over one that had got in, leaves it its receipt and keeps its own: %j",
  async (later) => {
    const { added, switches } = await mountDialogs();
    await loseClosed(switches, "700");
    await globals.openExpenseDialog();
    type({ amount: "900" });
    drop([pdf("новый.pdf")]);
    // The create is held so that a file can be added in the middle of the save. In the row without
    // one the form is left as it was pressed.
    const next = switches.hold({ ...CREATE, times: 1 });
    press();
    await next.hit;
    if (later.length) drop(later.map(pdf));
    next.off();
    await answer("уже сохранён", "#confirmCancelBtn");
    await answered();
    // A file dropped during the save leaves a changed draft, so a second save is needed to send
    // it. It must go to the 900 and not make a third expense.
    if (later.length) await save();
    const receipts = async () => {
      await globalThis.TarkelPWA?.flushQueue();
      return added().map(({ amount, files }) => [amount, ...files]);
    };
    await expect.poll(receipts).toEqual([
      [700, "1.pdf"],
      [900, "новый.pdf", ...later],
    ]);
  },
);

/** With a real key: without one since the form was opened, Escape would close the form together with the question. */
async function pressEnter(): Promise<void> {
  field("amount").focus();
  await userEvent.keyboard("{Enter}");
}

const pressEscape = () => userEvent.keyboard("{Escape}");

async function goBack(): Promise<void> {
  // A random hash differs from the current one, so the address really changes; setting the same
  // hash again would do nothing. The question this raises is answered with a no, and the form
  // stays.
  location.hash = crypto.randomUUID();
  await answer("Закрыть без сохранения?", "#confirmCancelBtn");
}

test.each([
  ["Escape", pressEscape],
  ["Back", goBack],
])("%s does not say which expense is meant: nothing is written, and it is asked again", async (_way, close) => {
  const { added, switches } = await mountDialogs();
  await loseClosed(switches, "700");
  await globals.openExpenseDialog();
  type({ amount: "900" });
  drop([pdf("новый.pdf")]);
  await pressEnter();
  await expect.poll(() => isOpen("confirmDialog")).toBe(true);
  await close();
  await answered();
  // Two files are staged: 1.pdf, which came back with the unconfirmed 700, and the new one. The
  // book still holds one expense, as neither way of closing the question counts as an answer.
  expect([isOpen(), field("amount").value, stagedCount(), added().length]).toEqual([true, "900", 2, 1]);
  press();
  // Now a clear no is given, and the two staged files part: 1.pdf goes to the 700 and новый.pdf to
  // the 900.
  await answer("уже сохранён", "#confirmCancelBtn");
  await answered();
  const receipts = async () => {
    await globalThis.TarkelPWA?.flushQueue();
    return added().map(({ amount, files }) => [amount, ...files]);
  };
  await expect.poll(receipts).toEqual([
    [700, "1.pdf"],
    [900, "новый.pdf"],
  ]);
});

/** 700 ₽ with its receipt has got in unanswered, and 900 ₽ with another stands typed over it. */
async function typeOver(switches: InProcessServer["switches"]): Promise<void> {
  await loseClosed(switches, "700");
  await globals.openExpenseDialog();
  type({ amount: "900" });
  drop([pdf("новый.pdf")]);
}

// The second row arms its fault after typeOver, so it catches the next create and not the one that
// typeOver itself has lost.
test.each([
  ["nobody says which is meant", () => {}],
  ["no answer comes", (switches: InProcessServer["switches"]) => void switches.dropReply({ ...CREATE, times: 1 })],
])("the next expense is given up after %s: its receipt does not go to the earlier one", async (_when, prepare) => {
  const { added, switches } = await mountDialogs();
  await typeOver(switches);
  prepare(switches);
  await pressEnter();
  // One row ends at a question and the other at a message in the form, so the wait accepts
  // whichever comes. Escape is pressed only if there is a question.
  await expect.poll(() => isOpen("confirmDialog") || problem()).toBeTruthy();
  if (isOpen("confirmDialog")) await pressEscape();
  await answered();
  closeForm();
  await answer("Закрыть без сохранения?");
  const waiting = async () => {
    await globalThis.TarkelPWA?.flushQueue();
    return (await globalThis.TarkelPWA?.queuedEntries())?.length;
  };
  // An empty queue alone does not tell where the receipts went, so the book is compared
  // afterwards: новый.pdf must not be attached to the 700.
  await expect.poll(waiting).toBe(0);
  expect(added().map(({ amount, files }) => [amount, ...files])).toEqual([[700, "1.pdf"]]);
});

test.each(["form", "page"])(
  "the %s is gone before anybody says which expense is meant: the next one comes back with its own receipt",
  async (gone) => {
    const { added, server, switches } = await mountDialogs();
    await typeOver(switches);
    // Holding the create lets the form be closed before its reply raises the question. In the page
    // row the form stays open until the remount.
    const next = switches.hold({ ...CREATE, times: 1 });
    await pressEnter();
    await next.hit;
    if (gone === "form") closeForm();
    next.off();
    await expect.poll(() => isOpen("confirmDialog")).toBe(true);
    if (gone === "form") {
      await pressEscape();
      await answered();
    } else {
      // The page is replaced while its question is still open, so nobody has answered it. The next
      // form must know without an answer that новый.pdf belongs to the 900.
      await mountScreen("expenses.dialogs", "manager", { server });
    }
    await globals.openExpenseDialog();
    await expect.poll(() => find("#expenseStaged").textContent).toContain("новый.pdf");
    press();
    // The question is put again after the return, and the no must still tell the receipts apart:
    // one for the 700, one for the 900.
    await answer("уже сохранён", "#confirmCancelBtn");
    await answered();
    const receipts = async () => {
      vi.setSystemTime(Date.now() + 5000);
      await globalThis.TarkelPWA?.flushQueue();
      return added().map(({ amount, files }) => [amount, ...files]);
    };
    await expect.poll(receipts).toEqual([
      [700, "1.pdf"],
      [900, "новый.pdf"],
    ]);
  },
);

test("the earlier expense is meant, but its correction fails after the form is closed: it still gets the receipt", async () => {
  const { added, switches } = await mountDialogs();
  await typeOver(switches);
  const next = switches.hold({ ...CREATE, times: 1 });
  press();
  await next.hit;
  closeForm();
  next.off();
  await expect.poll(() => isOpen("confirmDialog")).toBe(true);
  // Armed only when the question is already open, so the reading of the book fails after the yes.
  // The sum therefore stays 700, but the yes has settled whose receipt it is, and новый.pdf joins
  // 1.pdf there.
  switches.refuse({ method: "GET", path: "/api/expenses" });
  await answer("уже сохранён");
  await answered();
  await expect.poll(added).toMatchObject([{ amount: 700, files: ["1.pdf", "новый.pdf"] }]);
});

/** As browsers do, it ends the transaction and throws nothing. */
function fillDevice(): void {
  vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore) {
    const request = this.getKey(0) as IDBRequest<IDBValidKey>;
    this.transaction.abort();
    return request;
  });
}

test("on a full device the earlier expense still gets its receipt when the next one is recorded", async () => {
  const { added, switches } = await mountDialogs();
  // Filled before the first expense is entered, so neither the drafts nor the receipts can be
  // written to the device. The files have to come from the page's memory.
  fillDevice();
  await typeOver(switches);
  press();
  await answer("уже сохранён", "#confirmCancelBtn");
  await answered();
  // The book is read at once, without running the outbox: on a full device the save itself must
  // have sent both receipts by its end.
  expect(added().map(({ amount, files }) => [amount, ...files])).toEqual([
    [700, "1.pdf"],
    [900, "новый.pdf"],
  ]);
});

test("an expense is saved on a device whose storage cannot even be read", async () => {
  const { added } = await mountDialogs();
  // Unlike fillDevice, this throws at the call itself, for reads as well as writes. It is set
  // after the mount, so the form meets a database that breaks while it is in use.
  vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(() => {
    throw new DOMException("broken", "UnknownError");
  });
  await globals.openExpenseDialog();
  type({ amount: "700" });
  await save();
  await answered();
  expect(added()).toMatchObject([{ amount: 700 }]);
});

test("on a full device a receipt that is added during the save follows it when the form is closed", async () => {
  const { added, switches } = await mountDialogs();
  fillDevice();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  const held = switches.holdReply({ ...CREATE, times: 1 });
  press();
  await held.hit;
  // The receipt comes after the press and cannot be written to the device, and then the form
  // closes. The running save is the one place left that can still send it.
  drop(pdfs(1));
  closeForm();
  held.off();
  await answered();
  expect(added()).toMatchObject([{ amount: 700, files: ["1.pdf"] }]);
});

test("a receipt that is added after a lost answer outlives the page as well", async () => {
  const { added, server, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "700" });
  drop([pdf("первый.pdf")]);
  switches.dropReply({ ...CREATE, times: 1 });
  await save();
  // Dropped after the failed save, so this receipt was no part of it and has to be kept for the
  // expense separately.
  drop([pdf("второй.pdf")]);
  const next = await reopen(server);
  await globals.openExpenseDialog();
  // One file is expected in the form, not two. The other reaches the expense as well, as the
  // comparison at the end shows.
  await expect.poll(stagedCount).toBe(1);
  await save();
  await expect.poll(next.left).toEqual([]);
  // The files are sorted first, because the order in which the two receipts arrive is not part of
  // the rule.
  expect(added().map(({ amount, files }) => [amount, ...files.toSorted()])).toEqual([
    [700, "второй.pdf", "первый.pdf"],
  ]);
});

test("a half-typed expense outlives the page that a phone ends for its camera, a saved one is not offered again", async () => {
  const { server, switches } = await mountDialogs();
  const typeSum = () => {
    type({ amount: "700" });
    // type ends with a change event. One more input after it leaves the field as it is in the
    // middle of typing, with no change to follow.
    field("amount").dispatchEvent(new Event("input", { bubbles: true }));
  };
  await globals.openExpenseDialog();
  typeSum();
  drop(pdfs(2));
  // Taking out 1.pdf before the page goes checks that the kept draft follows removals too: the
  // next page must show 2.pdf first.
  find("[data-exp-unstage='0']").click();
  await mountScreen("expenses.dialogs", "manager", { server });
  await globals.openExpenseDialog();
  await expect.poll(() => field("amount").value).toBe("700");
  await expect.poll(() => find("#expenseStaged").textContent).toMatch(/^\s*2\.pdf/);

  // The held upload shows that the expense is stored and its receipt on the way. From here the
  // draft is done with, so the page opened next must start empty.
  const upload = switches.hold(UPLOAD);
  press();
  await upload.hit;
  await mountScreen("expenses.dialogs", "manager", { server });
  await globals.openExpenseDialog();
  // Read after the form has looked for its own.
  await keptReceipts("");
  expect([field("amount").value, stagedCount()]).toEqual(["", 0]);
});

test("a rejected expense needs a change, and lowering it a reason", async () => {
  const { rejected, city, toasts } = await mountDialogs();
  await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
  // Nothing has been changed yet, so the correction is turned down with a toast and the form stays
  // open for the next step.
  await save();
  expect(toasts).toEqual(["Измени сумму, дату, категорию, описание или добавь чек"]);
  type({ amount: "100" });
  press();
  // 100 is less than the seed's sum, and lowering asks for a written reason in a dialog of its
  // own, not in the usual confirm dialog.
  await expect.element(page.getByText("Уменьшить расход?")).toBeVisible();
  await userEvent.fill(find(".danger-action-dialog textarea"), "Ошибка в сумме");
  await page.getByRole("button", { name: "Уменьшить и отправить" }).click();
  await expect.poll(() => toasts.at(-1)).toBe("Расход исправлен и отправлен повторно");
  // The record found at the mount is the one the server changes, so it shows the new sum and state
  // without being read again.
  expect(rejected).toMatchObject({ amount: 100, approval: "pending" });
});

test("a correction leaves a colleague's newer comment, and replaces their newer sum only when it is pressed again", async () => {
  const { rejected, city, toasts, switches } = await mountDialogs();
  await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
  const { amount, date, kind } = rejected;
  // Changed after the form was opened, so the form still holds the old values. If the sum was
  // 1000, the book now says 1010 while the person types 1050.
  Object.assign(rejected, { amount: amount + 10, comment: "Уточнили" });
  type({ amount: String(amount + 50) });
  await save();
  // The form reads the book anew before it says so.
  const said = () => toasts.at(-1) ?? find("#expenseForm").textContent;
  await expect.poll(said).toContain("уже исправил другой руководитель");
  expect(isOpen()).toBe(true);
  // The second press is the consent to replace the colleague's sum. The comment was never touched
  // in this form, so «Уточнили» must survive.
  await save();
  expect([rejected.amount, rejected.comment, isOpen()]).toEqual([amount + 50, "Уточнили", false]);
  const whole = { city: city.code, kind, date, comment: "Уточнили", amount: amount + 50 };
  // The correction carries the whole expense, and the comment in it must be the colleague's: an
  // old one sent along would overwrite theirs.
  expect(switches.requests({ method: "PATCH" }).at(-1)?.body).toMatchObject(whole);
});

test("a new expense like a rejected one may correct that instead, and a receipt is correction enough", async () => {
  const { rejected, added } = await mountDialogs();
  await globals.openExpenseDialog();
  const { amount, date, comment, category } = rejected;
  // Sum, date, comment and category are copied from the rejected expense, which leaves the dropped
  // receipt as the single difference.
  type({ amount: String(amount), date, comment, category });
  drop([pdf("новый.pdf")]);
  press();
  await answer("Уже есть отклонённый расход");
  await expect.poll(() => isOpen()).toBe(false);
  // Nothing is added to the book: the rejected expense itself goes back to pending, with the new
  // receipt as its last file.
  expect([added(), rejected.approval, rejected.files.at(-1)?.name]).toEqual([[], "pending", "новый.pdf"]);
});

test("Escape is no answer to whether a rejected expense is meant, whether its form is still open or not", async () => {
  const { rejected, added, toasts, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  const amount = String(rejected.amount);
  type({ amount, date: rejected.date });
  drop(pdfs(1));
  await pressEnter();
  await expect.poll(() => isOpen("confirmDialog")).toBe(true);
  await pressEscape();
  await answered();
  // Without a choice the form stays open with its receipt and asks the person to choose. Neither a
  // new expense nor a correction is written.
  expect([isOpen(), stagedCount(), problem()]).toEqual([true, 1, expect.stringContaining("выбери")]);

  // The same again, but the form is closed while the book is being read, so the question stands
  // alone. Escape then leaves no form to show a message in, and a toast has to tell of the unsaved
  // expense.
  const book = switches.holdReply({ method: "GET", path: "/api/expenses" });
  press();
  await book.hit;
  find("#cancelExpenseButton").click();
  book.off();
  await expect.poll(() => isOpen("confirmDialog")).toBe(true);
  await pressEscape();
  await expect.poll(() => toasts.join()).toMatch(/Расход на .* не сохранён/);
  expect([added(), rejected.approval]).toEqual([[], "rejected"]);
  // The entry is not lost with its form: the next one opens with the same sum and receipt.
  await globals.openExpenseDialog();
  expect([field("amount").value, stagedCount()]).toEqual([amount, 1]);
});

test("advertising for hiring names its source, and other advertising sends none", async () => {
  const { added } = await mountDialogs();
  for (const [category, amount] of [
    ["Набор фотографов", "500"],
    ["Реклама", "600"],
  ] as const) {
    await globals.openExpenseDialog("ad");
    // Assigning a value that a select does not offer leaves it empty, so the test waits for the
    // options to appear first, here and for the sources.
    await expect.poll(() => field("category").textContent).toContain("Набор фотографов");
    type({ amount, category: "Набор фотографов" });
    await expect.poll(() => field("hiringSourceCode").textContent).toContain("Соцсети");
    // The category is typed last. In the second round the source and campaign are thus already
    // filled when it changes to «Реклама», and they must still be sent empty.
    type({ hiringSourceCode: "social", hiringCampaign: "Июль", category });
    await save();
  }
  expect(added()).toMatchObject([
    { hiringSourceCode: "social", hiringCampaign: "Июль" },
    { hiringSourceCode: "", hiringCampaign: "" },
  ]);
  const names = ["Набор", "Набор стажёров", "Найм", "агронабор", "Набор инструментов", "Наём", ""];
  // The first four names count as hiring, whatever stands around the word. «Набор инструментов»,
  // «Наём» and an empty name do not.
  expect(names.filter(isHiringExpenseCategory)).toEqual(names.slice(0, 4));
});

test("an eleventh file and a huge one are named, and staged files are not thrown away unasked", async () => {
  const { toasts } = await mountDialogs();
  await globals.openExpenseDialog();
  drop([new File([new Uint8Array(21 * 1024 * 1024)], "скан.pdf", { type: "application/pdf" }), ...pdfs(11)]);
  // The 21 MB scan is left out for its size and the eleventh small file for the count: 12 dropped,
  // 10 staged. Both reasons share one toast.
  expect([stagedCount(), toasts]).toEqual([10, ["«скан.pdf» больше 20 МБ · Максимум 10 файлов за раз"]]);
  find("#cancelExpenseButton").click();
  await answer("Закрыть без сохранения?", "#confirmCancelBtn");
  expect(isOpen()).toBe(true);
});

test("the page asks before it goes while it alone holds a receipt", async () => {
  const { rejected, switches } = await mountDialogs();
  await globals.openExpenseDialog();
  type({ amount: "1000" });
  drop(pdfs(1));
  await expect.poll(isReloadAsked).toBe(true);
  await save();
  // Once the save is over the server has the receipt, so the page may go without asking.
  expect(isReloadAsked()).toBe(false);

  const slow = switches.hold(UPLOAD);
  // Not awaited yet, because the upload is held and the promise could not settle before off(). The
  // guard has to work for files sent outside the expense form as well.
  const uploading = globals.finbUploadFiles(rejected.id, pdfs(1));
  await expect.poll(isReloadAsked).toBe(true);
  slow.off();
  await uploading;
  expect(isReloadAsked()).toBe(false);
});

test("a colleague's expense from the same receipt is asked about, whatever its category", async () => {
  const { added, server } = await mountDialogs();
  const receipt = { amount: 700, comment: "Такси" };
  // The category differs from the one the form has by itself, so the question must rest on the
  // other fields.
  const theirs = { city: "severogorsk", kind: "expense", date: TEST_DATE, category: "Реклама", ...receipt };
  await server.api("owner").post("/api/expenses", theirs);
  await globals.openExpenseDialog();
  type({ amount: "700", comment: "Такси" });
  press();
  await answer("Такой же расход", "#confirmCancelBtn");
  await expect.poll(() => find("#expenseForm").ariaBusy).toBeNull();
  // The one expense counted is the colleague's. After the no, nothing of the person's own is
  // stored.
  expect([isOpen(), added().length]).toEqual([true, 1]);
});

test("a colleague's equal expense that comes during the save is shown and asked about, once", async () => {
  const { added, server, switches } = await mountDialogs();
  const theirs = { city: "severogorsk", kind: "expense", date: TEST_DATE, amount: 700, comment: "Такси" };
  async function meetDuring(pattern: object, button: string) {
    // The login limits the hold to the manager's request, so the owner's equal expense passes it
    // and is in the book first.
    const leaving = switches.hold({ ...pattern, login: "manager", times: 1 });
    press();
    await leaving.hit;
    await server.api("owner").post("/api/expenses", theirs);
    leaving.off();
    await answer(`уже записан (${server.account("owner").fullName}, `, button);
    await answered();
  }
  await globals.openExpenseDialog();
  type({ amount: "700", comment: "Такси" });
  await meetDuring(CREATE, "#confirmCancelBtn");
  expect([isOpen(), added().length]).toEqual([true, 1]);

  // The first one is in the book by now, and the yes to it is not asked for again after a lost answer.
  press();
  // Set before the yes is given, so it catches the create that follows the answer.
  switches.dropReply({ ...CREATE, login: "manager", times: 1 });
  await answer("Такой же расход");
  await answered();
  // save gives no answers, so if the question came up a second time the wait would run out here.
  await save();
  expect([isOpen(), added().length]).toEqual([false, 2]);
});

test("a rejected expense is not sent again beside the same one that a colleague has entered anew", async () => {
  const { added, city, rejected, server } = await mountDialogs();
  const { kind, date, amount } = rejected;
  await globals.openRejectedExpenseEditor(expenseRecord(city, rejected));
  type({ comment: "Чек приложен" });
  await server.api("owner").post("/api/expenses", { city: city.code, kind, date, amount, comment: "Чек приложен" });
  press();
  await answer("Такой же расход", "#confirmCancelBtn");
  await answered();
  // After the no the rejected expense is untouched, and the single addition is the colleague's.
  expect([rejected.approval, added().length]).toEqual(["rejected", 1]);
  press();
  await answer("Такой же расход");
  await answered();
  // A yes sends the same correction through: the expense is pending again and the form closes.
  expect([rejected.approval, isOpen()]).toEqual(["pending", false]);
});
