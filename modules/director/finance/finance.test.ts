/*
 * Drives the director's finance view in a browser against an in-process server, and compares what
 * the screen shows with the records that server holds. Tests mount a page through openFinance, act
 * through press, type and choose, and wait with until or shown, since replies and repaints come
 * later than the click. The switches lose, cut or hold chosen requests, which is how the tests
 * reach the states between sending and confirmation. Direct API calls play a colleague whose
 * changes the page has not read yet.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { directorExpensesOf, payInsOf } from "../../../server/director/records";
import type { InProcessServer } from "../../../server/in-process";
import { debtEntriesOf } from "../../../server/owners/debt-records";
import { mountScreen } from "../../../tests/support/mount-screen";

const PAY_IN = { method: "POST", path: /\/api\/dir-settlement$/ };
const NEW_EXPENSE = { method: "POST", path: "/api/dir-expenses" };
const OWNER_AMOUNT = "[data-dirb-settle-input=owner]";
const OWNER_SAVE = "[data-dirb-settle-save=owner]";
const SLOW = { timeout: 20_000 };

const at = <Found extends HTMLElement = HTMLInputElement>(selector: string) => document.querySelector<Found>(selector);
/**
 * Formatted sums contain non-breaking spaces. Folding all whitespace to plain spaces lets the
 * expected texts be typed with an ordinary one.
 */
const plain = (text = "") => text.replace(/\s+/g, " ").trim();
const textOf = (selector: string) => plain(at(selector)?.textContent ?? "");
/**
 * Reads whole roubles: "−1 500 ₽" becomes -1500. The typographic minus must be replaced first, or
 * the second step would strip it and the sum would turn positive. A decimal comma would be
 * stripped as well, and missing text gives 0.
 */
const amountIn = (selector: string) =>
  Number(
    textOf(selector)
      .replace("−", "-")
      .replace(/[^\d-]/g, ""),
  );
const figure = (partner: string, caption: string) =>
  amountIn(`.dirb-partner[data-key=${partner}] [data-key=${caption}] dd`);
const until = (read: () => unknown) => expect.poll(read, SLOW);
const pdf = (name: string) => new File(["%PDF-1.4\n%%EOF"], name, { type: "application/pdf" });

/**
 * Waits for an element that is neither disabled nor busy, but does not ask whether it is visible.
 * In a comma-separated selector the added condition binds to the last alternative alone.
 */
function shown(selector: string): Promise<HTMLElement> {
  return vi.waitUntil(() => at(`${selector}:not(:disabled, [aria-busy=true])`), SLOW);
}

const press = async (selector: string) => (await shown(selector)).click();
const type = async (selector: string, text: string) => userEvent.fill(await shown(selector), text);
const agree = () => press("#confirmDialog[open] #confirmOkBtn");

async function choose(selector: string, ...files: File[]): Promise<void> {
  // Stands in for the system's file picker, which a test cannot operate: clicking the input fills
  // it and fires its change event at once. It has to be a function and not an arrow, because the
  // input arrives as "this".
  const picker = vi.spyOn(HTMLInputElement.prototype, "click").mockImplementation(function (this: HTMLInputElement) {
    const transfer = new DataTransfer();
    for (const file of files) transfer.items.add(file);
    this.files = transfer.files;
    this.dispatchEvent(new Event("change"));
  });
  // The replacement lasts until the test ends, so a later click on a file input in the same test
  // picks the same files again.
  onTestFinished(() => picker.mockRestore());
  await press(selector);
}

async function showMonth(step: "prev" | "next", title: string): Promise<void> {
  await press(`[data-dirb-${step}]`);
  // The heading changes with the month, while the total line is drawn once that month's list is
  // confirmed. Waiting for the heading first keeps the old month's total from passing for the new
  // one.
  await until(() => textOf("#dirbDirExpenseHead")).toContain(title);
  await shown(".dirb-direxp-total");
}

/**
 * Passing a known server mounts another page over the same records, as if the person had opened
 * the view again.
 */
async function openFinance(login = "owner", known?: InProcessServer) {
  const mounted = await mountScreen("dir", login, { server: known });
  await press("[data-ddbt-view=finance]");
  await shown("[data-dir-payment-id], .dirb-settle-history > p:not([data-key=loading])");
  const { world, switches } = mounted.server;
  return { ...mounted, world, switches, lastToast: () => plain(mounted.toasts.at(-1)) };
}

test("an expense whose reply was lost is recorded once and shared out; voided, it gives the shares back", async () => {
  const { world, switches, lastToast } = await openFinance();
  const accrued = () => [figure("owner", "Начислено"), figure("zorvik", "Начислено")];
  // The figures and the record count are taken before anything is entered, so the checks below
  // compare differences and do not depend on the seeded data.
  const [[owner = 0, zorvik = 0], count] = [accrued(), directorExpensesOf(world).length];
  await press("[data-dirb-direxp-add]");
  await type("#dirExpenseAmount", "1500,50");
  await press("#dirExpenseSubmit");
  expect(lastToast()).toBe("Укажи ненулевую сумму. Минус означает возврат в кассу.");

  await type("#dirExpenseAmount", "10 000");
  // The request still reaches the server and just its answer is lost. That is why the page can
  // find the record afterwards and the count grows by one.
  switches.dropReply({ ...NEW_EXPENSE, times: 1 });
  await press("#dirExpenseSubmit");
  await until(lastToast).toBe("Сервер не ответил, но запись дошла. Дир-расход добавлен");
  // The expense is shared 60 to 40: of 10,000 the first partner's accrual falls by 6,000 and the
  // other's by 4,000.
  await until(accrued).toEqual([owner - 6000, zorvik - 4000]);
  expect([directorExpensesOf(world).length, at("#dirExpenseAmount")?.value]).toEqual([count + 1, ""]);

  const row = `[data-dir-expense-id="${directorExpensesOf(world).at(-1)?.id}"]`;
  await press(`${row} [data-dir-expense-delete]`);
  // Four characters with the spaces but two without them, so the reason falls short of the minimum
  // of three.
  await type("#dirFinanceVoidDialog textarea", " ой ");
  await press("#dirFinanceVoidSubmit");
  expect(textOf("#dirFinanceVoidError")).toBe("Укажите причину отмены: от 3 до 1000 символов.");
  await type("#dirFinanceVoidDialog textarea", "Ошибка в сумме");
  await press("#dirFinanceVoidSubmit");
  await until(() => textOf(`${row}.is-reversed`)).toContain("Ошибка в сумме");
  // Voiding keeps the row, marked as reversed, and brings both accruals back to the starting
  // figures.
  expect(accrued()).toEqual([owner, zorvik]);
});

test("on the next page, too, an expense whose reply was lost is looked for before anything is sent again", async () => {
  const { server, switches, lastToast } = await openFinance();
  async function enter() {
    await press("[data-dirb-direxp-add]");
    await type("#dirExpenseAmount", "700");
    await press("#dirExpenseSubmit");
  }
  switches.dropReply({ ...NEW_EXPENSE, times: 1 });
  // With the list unreadable too, the page cannot find out whether the expense was saved, and the
  // doubt outlives this page.
  const unread = switches.cut({ method: "GET", path: "/api/dir-expenses" });
  await enter();
  await until(lastToast).toMatch(/проверить запись не удалось/);
  unread.off();
  const next = await openFinance("owner", server);
  await enter();
  await until(next.lastToast).toMatch(/^Такая запись уже была сохранена/);
  // Counted over both pages: the second one found the record by reading and sent no second POST.
  expect(switches.requests(NEW_EXPENSE)).toHaveLength(1);
});

test("an expense whose reply was lost and which a colleague has voided is recorded anew, with its receipt", async () => {
  const { world, server, switches, reload, lastToast } = await openFinance();
  await press("[data-dirb-direxp-add]");
  await type("#dirExpenseAmount", "700");
  await choose("#dirExpenseReceipts", pdf("a.pdf"));
  const count = directorExpensesOf(world).length;
  // The expense is saved on the server, but the page learns neither that nor the new id, so the
  // chosen receipt stays unsent.
  switches.dropReply({ ...NEW_EXPENSE, times: 1 });
  const unread = switches.cut({ method: "GET", path: "/api/dir-expenses" });
  await press("#dirExpenseSubmit");
  await until(lastToast).toBe("Сервер не ответил, и проверить запись не удалось. Сверь список, прежде чем повторять");
  unread.off();
  const id = directorExpensesOf(world).at(-1)?.id;
  await server.api("director").send("DELETE", `/api/dir-expenses/${id}`, { reason: "Уже внесено" });
  await reload();
  // The list must show the voided row before the next press, for the point is that a voided match
  // does not count as the expense being there.
  await shown(`[data-dir-expense-id="${id}"].is-reversed`);
  await press("#dirExpenseSubmit");
  await until(lastToast).toBe("Дир-расход и чек сохранены");
  const recorded = directorExpensesOf(world).slice(count);
  // The first record stays voided and without files. The second is live and has the receipt, so
  // the file followed the entry that counts.
  expect(recorded.map(({ voided, files }) => [Boolean(voided), files.length])).toEqual([
    [true, 0],
    [false, 1],
  ]);
});

test("the entry form of a page that stayed open offers the new day, but keeps a begun entry's", async () => {
  await openFinance();
  const date = () => at("#dirExpenseDate")?.value;
  const nextMorning = () => vi.setSystemTime(Date.now() + 86_400_000);
  await press("[data-dirb-direxp-add]");
  const days = [date()];
  // Two mornings pass here. On the 17th the form was still empty, so typing 500 moves its date
  // from the 16th to the 17th. On the 18th the entry had been begun, so clearing the amount leaves
  // the 17th in place.
  for (const typed of ["500", ""]) {
    nextMorning();
    await type("#dirExpenseAmount", typed);
    days.push(date());
  }
  // The form was left empty, so on the 19th the next typing takes the new day again.
  nextMorning();
  await type("#dirExpenseAmount", "700");
  expect([...days, date()]).toEqual(["2026-07-16", "2026-07-17", "2026-07-17", "2026-07-19"]);
  // What is half typed, too: an older bill's money would be booked into today.
  await type("#dirExpenseDate", "");
  await type("#dirExpenseAmount", "");
  expect(date()).toBe("");
});

test("a receipt that fails leaves the expense saved and is sent again, once, from its dialog", async () => {
  const { world, switches, lastToast } = await openFinance();
  await press("[data-dirb-direxp-add]");
  await type("#dirExpenseAmount", "700");
  await choose("#dirExpenseReceipts", pdf("a.pdf"), pdf("b.pdf"), new File(["GIF"], "c.gif", { type: "image/gif" }));
  // The unsuitable file is refused when it is picked, and the two PDFs chosen along with it stay.
  await until(lastToast).toBe("c.gif: PNG/JPEG/PDF, до 20 МБ");
  // Files go one after another, so the lost answer belongs to a.pdf: the server has the file,
  // while the page counts it as failed and b.pdf goes through.
  switches.dropReply({ method: "POST", path: "/api/dir-expense-receipt", times: 1 });
  await press("#dirExpenseSubmit");
  await until(lastToast).toContain("Дир-расход сохранён, но чек не загрузился: 1 файл.");
  await press("[data-unsent]");
  await until(() => at("#receiptsDialog[open][data-busy=false]")).not.toBeNull();
  // The dialog sends a.pdf again, yet it is listed once, because the repeated upload carries the
  // same client key.
  expect(
    directorExpensesOf(world)
      .at(-1)
      ?.files.map(({ name }) => name),
  ).toEqual(["a.pdf", "b.pdf"]);
});

test("last month's pay-in with a receipt lowers the carry-over, and can be corrected and voided minutes later", async () => {
  const { world, switches, reload, lastToast } = await openFinance();
  const carried = figure("owner", "Перенос");
  // This sum is typed for July and left unsent. The empty field in June, and the 77 found again in
  // July, show that a draft belongs to its month.
  await type(OWNER_AMOUNT, "77");
  await showMonth("prev", "Июнь");
  expect(at(OWNER_AMOUNT)?.value).toBe("");
  const paid = figure("owner", "Отдано");
  await type(OWNER_AMOUNT, "5 000");
  await choose("[data-dirb-settle-receipt-pick=owner]", pdf("перевод.pdf"));
  await shown(".dirb-partner .has-file");
  await press(OWNER_SAVE);
  await agree();
  await until(() => figure("owner", "Отдано")).toBe(paid + 5000);
  // The expected text goes through plain as well, since toLocaleString puts non-breaking spaces
  // between the thousands.
  expect(lastToast()).toBe(plain(`Доплата и чек записана · всего отдано ${(paid + 5000).toLocaleString("ru-RU")} ₽`));
  await showMonth("next", "Июль");
  // Money paid for June lowers what June passes on, so July's carry-over falls by the same 5,000.
  expect([figure("owner", "Перенос"), at(OWNER_AMOUNT)?.value]).toEqual([carried - 5000, "77"]);

  await showMonth("prev", "Июнь");
  const row = `[data-dir-payment-id="${payInsOf(world).at(-1)?.id}"]`;
  await press(`${row}:has(a) [data-dirb-settle-edit]`);
  await type("#dirbSettleEditAmount", "4000");
  await press("#dirbSettleEditSubmit");
  await until(() => textOf(`${row} .dirb-changes`)).toContain("5 000 ₽ → 4 000 ₽");

  await press(`${row} [data-dirb-settle-void]`);
  await type("#dirFinanceVoidDialog textarea", "Не тот месяц");
  // Two minutes pass and the month is read again while the void dialog is open. The dialog and the
  // typed reason must survive that.
  switches.setClock(world.now() + 120_000);
  switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  await press("#dirFinanceVoidSubmit");
  await shown(`${row}.is-voided`);
  expect([lastToast(), figure("owner", "Отдано")]).toEqual(["Выплата отменена", paid]);
});

test("whoever pays an owner more than is left, or corrects a payment to that, reads by how much", async () => {
  const { world } = await openFinance();
  const question = () => textOf("#confirmDialog[open]");
  const left = figure("owner", "Остаток");
  await type(OWNER_AMOUNT, String(left));
  await press(OWNER_SAVE);
  await until(question).toContain("Доплатить");
  // Paying exactly what is left is no excess, so the question carries no warning.
  expect(question()).not.toContain("больше остатка");
  await agree();
  await until(() => figure("owner", "Остаток")).toBe(0);
  await press(`[data-dir-payment-id="${payInsOf(world).at(-1)?.id}"] [data-dirb-settle-edit]`);
  await type("#dirbSettleEditAmount", String(left + 1500));
  await press("#dirbSettleEditSubmit");
  // The correction is measured against the balance without this payment: left + 1,500 against left
  // gives 1,500, although the balance on screen is 0.
  await until(question).toContain("Это на 1 500 ₽ больше остатка.");
  await agree();
  await until(() => figure("owner", "Остаток")).toBe(-1500);
  await type(OWNER_AMOUNT, "500");
  await press(OWNER_SAVE);
  // The balance is already -1,500, so another 500 goes beyond it by 500 - (-1,500) = 2,000.
  await until(question).toContain("Это на 2 000 ₽ больше остатка.");
  await press("#confirmDialog[open] #confirmCancelBtn");
  // Cancelling sent nothing: the last pay-in is still the corrected one.
  expect(payInsOf(world).at(-1)?.amount).toBe(left + 1500);
});

test("a rest that the next month has paid is not paid again unasked, until that payment is voided", async () => {
  const { world, server } = await openFinance();
  const api = server.api("director");
  // Opens the confirmation, reads it and cancels, so asking records no payment and can be
  // repeated.
  const question = async () => {
    await press(OWNER_SAVE);
    const text = plain((await shown("#confirmDialog[open]")).textContent ?? "");
    await press("#confirmDialog[open] #confirmCancelBtn");
    return text;
  };
  // June's payments to the owner are voided first, so that a large rest remains to be paid.
  for (const { id, month, partner } of payInsOf(world))
    if (month === "2026-06" && partner === "owner")
      await api.post("/api/dir-settlement/void", { id, reason: "не ушло" });
  await showMonth("prev", "Июнь");
  const left = figure("owner", "Остаток");
  expect(left).toBeGreaterThan(100_000);
  await type(OWNER_AMOUNT, String(left));
  expect(await question()).not.toContain("больше остатка");

  await api.post("/api/dir-settlement", { partner: "owner", month: "2026-07", paid: left - 1000, mode: "add" });
  // The payment was posted past the page. Leaving June and coming back makes the page read the
  // month with it.
  await showMonth("next", "Июль");
  await showMonth("prev", "Июнь");
  const paid = `следующих месяцах выплачено ${(left - 1000).toLocaleString("ru-RU")} ₽`.replace(/\s+/g, " ");
  // June's own balance does not change. The payment made in July appears beside it, as a note that
  // 1,000 is still to be paid.
  expect([figure("owner", "Остаток"), textOf(".dirb-partner[data-key=owner]")]).toEqual([
    left,
    expect.stringContaining(`${paid}, осталось 1 000 ₽`),
  ]);
  // The draft in the field is still the full rest. Of that, 1,000 remains unpaid, so the excess
  // equals the sum paid later, left - 1,000.
  expect(await question()).toContain(`больше остатка: в ${paid}.`);
  // Exactly what remains after the later payment, so the warning goes away.
  await type(OWNER_AMOUNT, "1000");
  expect(await question()).not.toContain("больше остатка");

  await api.post("/api/dir-settlement/void", { id: payInsOf(world).at(-1)?.id, reason: "не тот месяц" });
  await showMonth("next", "Июль");
  await showMonth("prev", "Июнь");
  await type(OWNER_AMOUNT, String(left));
  expect(await question()).not.toContain("больше остатка");
  expect(textOf(".dirb-partner[data-key=owner]")).not.toContain("следующих месяцах");
});

test("a pay-in that a colleague has corrected shows its new sum before it is voided", async () => {
  const { world, server } = await openFinance();
  const api = server.api("director");
  await api.post("/api/dir-settlement", { partner: "owner", month: "2026-07", paid: 5000, mode: "add" });
  await showMonth("prev", "Июнь");
  await showMonth("next", "Июль");
  // This is the server's own record and not a copy, so its voided field can be polled below after
  // the page acts.
  const [payIn] = payInsOf(world).slice(-1);
  const row = `[data-dir-payment-id="${payIn?.id}"]`;
  await press(`${row} [data-dirb-settle-void]`);
  await type("#dirFinanceVoidDialog textarea", "наличными");
  // The page still shows 5,000 when the sum becomes 7,000. The first submit is therefore refused
  // and shows the new sum, and nothing is voided until the person presses again.
  await api.post("/api/dir-settlement/edit", { id: payIn?.id, amount: 7000, comment: "" });
  await press("#dirFinanceVoidSubmit");
  await until(() => textOf("#dirFinanceVoidRecord .figure")).toBe("7 000 ₽");
  expect([textOf("#dirFinanceVoidError"), payIn?.voided]).toEqual([
    "Запись тем временем исправили. Сверь её и повтори.",
    undefined,
  ]);
  // The reason is not typed again: it has to survive the refusal.
  await press("#dirFinanceVoidSubmit");
  await until(() => payIn?.voided?.reason).toBe("наличными");
});

test("a pay-in that is recorded during a live read and a view switch is finished, and its button stays held", async () => {
  const { world, switches, reload, lastToast } = await openFinance();
  await type(OWNER_AMOUNT, "5000");
  await choose("[data-dirb-settle-receipt-pick=owner]", pdf("перевод.pdf"));
  await shown(".dirb-partner .has-file");
  // The hold is set before the press, so the payment stays in flight while the month is reread and
  // the view changes.
  const held = switches.hold(PAY_IN);
  await press(OWNER_SAVE);
  await agree();
  await until(() => at(OWNER_SAVE)?.ariaBusy).toBe("true");
  switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  // The reread repaints the partner's card, and the button must come out of it still busy, or the
  // same payment could be pressed twice.
  expect(at(OWNER_SAVE)?.ariaBusy).toBe("true");
  await press("[data-ddbt-view=cities]");
  held.off();
  await until(lastToast).toContain("Доплата и чек записана");
  await press("[data-ddbt-view=finance]");
  await shown(OWNER_SAVE);
  // The payment was finished from another view: the receipt is attached and the field emptied,
  // though the card was off screen when the answer came.
  expect([at(OWNER_AMOUNT)?.value, payInsOf(world).at(-1)?.receipt?.name]).toEqual(["", "перевод.pdf"]);
});

test("a pay-in without an answer is looked for in the history, and the person told whether it is there", async () => {
  const { world, switches, lastToast } = await openFinance();
  const count = payInsOf(world).length;
  await press(OWNER_SAVE);
  await until(() => textOf("[data-dirb-settle-error]")).toBe("Введите сумму выплаты больше 0");
  await type(OWNER_AMOUNT, "5000");
  // Lost after it was recorded: the page finds the payment in the history, reports success and
  // empties the field.
  switches.dropReply({ ...PAY_IN, times: 1 });
  await press(OWNER_SAVE);
  await agree();
  await until(lastToast).toMatch(/^Сервер не ответил, но запись дошла. Доплата записана · всего отдано/);
  await until(() => textOf("[data-payh-partner=owner]")).toContain("+5 000 ₽");
  expect([payInsOf(world).length, at(OWNER_AMOUNT)?.value]).toEqual([count + 1, ""]);

  await type(OWNER_AMOUNT, "5000");
  // Here the request itself is cut. The history shows no new payment, so the sum stays in the
  // field for another try.
  switches.cut({ ...PAY_IN, times: 1 });
  await press(OWNER_SAVE);
  await agree();
  await until(lastToast).toBe("Сервер не ответил. Записи в списке нет — можно повторить");
  expect([payInsOf(world).length, at(OWNER_AMOUNT)?.value]).toEqual([count + 1, "5000"]);
});

test("a request that the browser repeats by itself is one record, and the same sum pressed again is another", async () => {
  const { world, switches } = await openFinance();
  // The real fetch is taken before the spy is set. Calling the global one inside the replacement
  // would call the replacement again.
  const send = globalThis.fetch;
  const repeating = vi.spyOn(globalThis, "fetch").mockImplementation(async (address, init) => {
    // The first of the two identical sends may lose its reply, and that failure is swallowed. The
    // page sees the answer to the second alone.
    if (init?.method === "POST") await send(address, init).catch(() => undefined);
    return send(address, init);
  });
  onTestFinished(() => repeating.mockRestore());
  const [paid, debts] = [figure("owner", "Отдано"), debtEntriesOf(world).length];
  switches.dropReply({ ...PAY_IN, times: 1 });
  // Each press adds 5,000 although it goes out twice, and the second press with the same sum
  // counts anew: first +5,000, then +10,000.
  for (const added of [5000, 10_000]) {
    await type(OWNER_AMOUNT, "5000");
    await press(OWNER_SAVE);
    await agree();
    await until(() => figure("owner", "Отдано")).toBe(paid + added);
  }
  await press("#dirDebtsBoard > summary");
  await type("#ddbtAmount", "5000");
  await press("#ddbtAdd");
  await until(() => at("#ddbtAmount")?.value).toBe("");
  // Two presses, each sent twice, make four pay-in requests. The debt was also sent twice and left
  // one entry.
  expect([switches.requests(PAY_IN).length, debtEntriesOf(world).length]).toEqual([4, debts + 1]);
});

test("a pay-in is not sent when the month was read anew under its question", async () => {
  const { world, server, reload, lastToast } = await openFinance();
  await type(OWNER_AMOUNT, "5000");
  await press(OWNER_SAVE);
  // A colleague pays in while the question is open. The agreement was given to figures that no
  // longer hold, so after the reread the page refuses to send.
  await server
    .api("director")
    .post("/api/dir-settlement", { partner: "owner", month: "2026-07", paid: 1, mode: "add" });
  await reload();
  await agree();
  await until(lastToast).toBe("Месяц или доступ изменились. Откройте выплату заново.");
  expect(payInsOf(world).at(-1)?.amount).toBe(1);
});

test("an expense that a partner has just entered is asked about once, and then stands beside theirs", async () => {
  const { world, server, switches, lastToast } = await openFinance();
  await press("[data-dirb-direxp-add]");
  // The colleague's expense takes its date from the form, because it must match in date, amount
  // and comment to raise the question.
  const date = at("#dirExpenseDate")?.value;
  await server.api("director").post("/api/dir-expenses", { date, amount: 7300, comment: "Реклама" });
  const count = () => directorExpensesOf(world).filter(({ amount }) => amount === 7300).length;
  await type("#dirExpenseAmount", "7 300");
  await type("#dirExpenseComment", "Реклама");
  await press("#dirExpenseSubmit");
  await until(() => textOf("#confirmDialog[open]")).toMatch(/^.*Такая запись уже есть: .*, .*\. Записать ещё одну\?/);
  await press("#confirmDialog[open] #confirmCancelBtn");
  await until(() => textOf("#dirbDirExpenseBody")).toContain("7 300");
  // Declining records nothing and keeps the typed sum, while the list now shows the colleague's
  // expense.
  expect([count(), at("#dirExpenseAmount")?.value]).toEqual([1, "7 300"]);

  await press("#dirExpenseSubmit");
  await shown("#confirmDialog[open]");
  // The second expense is saved beside the colleague's, but neither the reply nor the list comes
  // back.
  switches.dropReply({ ...NEW_EXPENSE, times: 1 });
  const unread = switches.cut({ method: "GET", path: "/api/dir-expenses" });
  await agree();
  await until(lastToast).toMatch(/проверить запись не удалось/);
  unread.off();
  await press("#dirExpenseSubmit");
  await until(lastToast).toMatch(/^Такая запись уже была сохранена/);
  // The repeat is recognised as the person's own saved entry and not as another match to ask
  // about, so there are two expenses and not three.
  expect(count()).toBe(2);
});

test("new shares are saved whatever their sum, and a removed partner's row takes its typing along", async () => {
  await openFinance();
  await press("[data-dirb-pedit-toggle]");
  await press("[data-dirb-pedit-add]");
  await type("[data-dirb-pedit-label='2']", "Иван");
  await type("[data-dirb-pedit-pct='2']", "39.5");
  await type("[data-dirb-pedit-label='1']", "Лишний");
  await press("[data-dirb-pedit-del='1']");
  // Removing row 1 moves the new partner from index 2 to 1, with the typed name and share. The sum
  // is 60 + 39.5 = 99.5.
  expect([textOf(".dirb-pedit-sum"), at("[data-dirb-pedit-label='1']")?.value]).toEqual(["Σ 99,5% — не 100%", "Иван"]);
  await press("[data-dirb-pedit-save]");
  await until(() => textOf("#confirmDialog[open]")).toContain("0,5% не достанется никому.");
  await agree();
  await until(() => textOf(".dirb-partner[data-key=ivan] header")).toBe("Иван39,5%");
});

test("a typed minus is a payoff, whatever the switch says", async () => {
  const { lastToast } = await openFinance();
  await press("#dirDebtsBoard > summary");
  await shown(".ddbt-row");
  const total = amountIn("#ddbtTotal");
  // The sign is the typographic minus, and the switch is not touched, so the payoff follows from
  // the typed sign alone.
  await type("#ddbtAmount", "−20 000");
  await press("#ddbtAdd");
  await until(() => amountIn("#ddbtTotal")).toBe(total - 20_000);
  expect(lastToast()).toBe("Погашение записано");
});

test("a debt's payoff without an answer shows at once; a doubtful sum is refused, and a start keeps the other", async () => {
  const { world, switches, reload, lastToast } = await openFinance();
  await press("#dirDebtsBoard > summary");
  await shown(".ddbt-row");
  const [total, count] = [amountIn("#ddbtTotal"), debtEntriesOf(world).length];
  // Could be read as five or as five thousand, so it is refused and not guessed.
  await type("#ddbtAmount", "5,000");
  await press("#ddbtAdd");
  expect(lastToast()).toBe("Введи сумму операции (целые рубли)");

  await press("#ddbtSignBtn");
  await type("#ddbtAmount", "5 000");
  await type("#ddbtComment", "северогорск");
  switches.dropReply({ method: "POST", path: "/api/dir/debts", times: 1 });
  await press("#ddbtAdd");
  await until(() => amountIn("#ddbtTotal")).toBe(total - 5000);
  expect([textOf(".ddbt-row .dirb-record-comment"), at("#ddbtAmount")?.value]).toEqual(["Северогорск", ""]);
  expect([lastToast(), debtEntriesOf(world).length]).toEqual([
    "Сервер не ответил, но запись дошла. Погашение записано",
    count + 1,
  ]);

  // Lost again with the list, and deleted before the second press: then it is wanted anew.
  await type("#ddbtAmount", "700");
  switches.dropReply({ method: "POST", path: "/api/dir/debts", times: 1 });
  const unread = switches.cut({ method: "GET", path: "/api/dir/debts" });
  await press("#ddbtAdd");
  await until(lastToast).toContain("проверить запись не удалось");
  unread.off();
  await reload();
  // Both payoffs are on the server: 5,000 and the 700 whose answer was lost give 5,700 in all.
  await until(() => amountIn("#ddbtTotal")).toBe(total - 5700);
  // Deletes the topmost entry, which is the newest, and waits for the total so that the next step
  // does not act on the old list.
  const removeLast = async (left: number) => {
    await press("[data-ddbt-del]");
    await agree();
    await until(() => amountIn("#ddbtTotal")).toBe(left);
  };
  await removeLast(total - 5000);
  // The form still holds 700 from the doubtful attempt. As that entry has been deleted, the press
  // records a new one and does not report the old one as saved.
  await press("#ddbtAdd");
  await until(() => amountIn("#ddbtTotal")).toBe(total - 5700);
  await removeLast(total - 5000);
  await removeLast(total);
  await press("[data-ddbt-start=kardo]");
  await type("dialog[open] input", "400 000");
  await userEvent.keyboard("{Enter}");
  // The new start replaces the former one and is not added to it: the total falls by 50,000 and
  // does not rise by 400,000.
  await until(() => amountIn("#ddbtTotal")).toBe(total - 50_000);
});

test("an observer reads everything and can change nothing", async () => {
  await openFinance("observer");
  // The add button is in the document but hidden, which works here because shown does not ask
  // about visibility.
  expect((await shown("[data-dirb-direxp-add]")).checkVisibility()).toBe(false);
  await showMonth("prev", "Июнь");
  // A payment row has to be there before the absence of controls is checked, or an empty list
  // would pass as well.
  await shown("[data-dir-payment-id]");
  expect(at("[data-dir-expense-edit], [data-dirb-settle-void], [data-ddbt-del], [data-ddbt-start]")).toBeNull();
});
