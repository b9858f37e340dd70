/*
 * Plays the payroll screen in a browser page against an in-process server: paying, overpaying,
 * lost replies, colleagues who act at the same time, the payslip and the payout history. Small
 * helpers read sums out of the page's text, and the tests hold them against each other or against
 * the server's own list of payouts. Many sums are read from the page first and compared after an
 * action, so the order of reading and pressing matters. A colleague is played by direct requests
 * to the server, which the open screen does not notice by itself.
 */
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PayoutHistory } from "../../contracts/payroll";
import { sleep } from "../../lib/async";
import { archiveCity } from "../../server/cities/archive.fixture";
import { cityByCode } from "../../server/ground/rights";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { knownPayouts } from "../../server/payroll/records";
import { dayOf } from "../../server/workday/days";
import { mountScreen } from "../../tests/support/mount-screen";
import { startClock } from "../../tests/support/running-clock";

/**
 * Spread into the switches that lose a reply, so that they hit the payout's POST and leave the
 * reads alone.
 */
const PAYOUT = { method: "POST", path: "/api/payroll/payout" };
const NAME = "Анна Ветрова";

const at = (selector: string) => document.querySelector<HTMLElement>(selector);
/**
 * Sums and dates may hold non-breaking spaces; folding them into plain ones lets the tests compare
 * with ordinary text.
 */
const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim();
/**
 * Keeps the digits alone, so «1 235 ₽» gives 1235. A minus sign is lost as well, text without
 * digits gives 0, and a missing element gives NaN.
 */
const amountIn = (selector: string) => Number(textOf(selector)?.replace(/\D/g, ""));
const cell = (column: string) => `#payrollTable tr[data-key="name ${NAME}"] [data-col="${column}"]`;
/**
 * Where the cell has a bold sum, that alone is read, since other digits in the cell would run into
 * the number.
 */
const owed = () => amountIn(`${cell("payout")}${at(`${cell("payout")} b`) ? " b" : ""}`);
/**
 * Exact, because «Выплатить» is also the beginning of the row buttons' names, which go on with the
 * person.
 */
const press = (name: string) => page.getByRole("button", { name, exact: true }).click();
const amountField = () => page.getByRole("textbox", { name: "Сумма выплаты" }).element() as HTMLInputElement;
const typeAmount = (text: string) => page.getByRole("textbox", { name: "Сумма выплаты" }).fill(text);

/**
 * Takes the data mark of a month or decade button and goes on once her status cell is on the page.
 */
async function choose(mark: string): Promise<void> {
  at(`#payrollPage [${mark}]`)?.click();
  await expect.poll(() => at(cell("status"))).not.toBeNull();
}

/**
 * What the manager of these tests has recorded for July, as the server lists it, newest first.
 * Payouts by the owner or from the prepared data are left out, so an empty list means that the
 * screen paid nothing.
 */
async function ownPayouts(server: InProcessServer): Promise<number[]> {
  const { body } = await server.api("owner").get<PayoutHistory>("/api/payroll/payouts?city=severogorsk&month=2026-07");
  return body.items.filter(({ paidByName }) => paidByName === "Ольга Громова").map(({ amount }) => amount);
}

test.each([
  ["on its first night, without a row yet", "2026-07-21T02:30:00+03:00", "21 июл", "11 июл. — 20 июл."],
  ["with people who have worked since", "2026-08-03T12:00:00+03:00", "01 авг", "21 июл. — 31 июл."],
])("a new period names what the last one owes, and leads there: %s", async (_when, now, shown, before) => {
  // The clock starts first, because the server is given its time from it; page and server then
  // stand at the same moment.
  startClock(Date.parse(now));
  await mountScreen("payroll", "manager", { server: startInProcess({ now: Date.now() }) });
  expect(textOf("#payrollSummary")).toContain(shown);
  const wayBack = page.getByRole("button", { name: `Не выплачено за ${before}: ` });
  // The button's name has the digits of its dates too, so the sum is taken from behind the colon.
  const left = Number(wayBack.element().textContent?.split(": ")[1]?.replace(/\D/g, ""));
  await wayBack.click();
  await expect.poll(() => textOf("#payrollSummary")).toContain(before);
  await expect.poll(() => amountIn("#payrollSummary b")).toBe(left);
});

test("a payout whose reply was lost is sent again and recorded once", async () => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  const due = owed();
  await press(`Выплатить ${NAME}`);
  await expect.element(page.getByRole("dialog", { name: `Выплата · ${NAME}`, exact: true })).toBeVisible();
  // The field opens with the whole rest filled in, which leaves nothing over.
  expect(amountIn("#payoutRemain")).toBe(0);
  // A letter among the digits and a comma before three digits are refused, while 1 234,6 further
  // down is accepted and recorded as 1235. A negative sum gets the message for a missing one.
  for (const [text, problem] of [
    ["5о0", "Введи сумму цифрами"],
    ["1,500", "Введи сумму цифрами"],
    ["−500", "Введи сумму выплаты"],
  ] as const) {
    await typeAmount(text);
    await press("Выплатить");
    expect(textOf("#payoutForm [data-form-problem]")).toBe(problem);
  }
  // The server records the payout and its answer is lost, so the dialog shows a failure though the
  // money is booked.
  server.switches.dropReply({ ...PAYOUT, times: 1 });
  await typeAmount("1 234,6");
  await press("Выплатить");
  await expect.poll(() => textOf("#payoutForm [data-form-problem]")).toContain("Не удалось провести выплату: ");
  // Retyping the comment does not make it a new payout: the key belongs to the opening of the
  // dialog, and both sends carry it.
  await userEvent.fill(page.getByRole("textbox", { name: "Комментарий" }), "аванс");
  await press("Выплатить");
  await expect.poll(() => toasts.at(-1)?.replace(/\s/g, " ")).toBe(`Выплата проведена: 1 235 ₽ · ${NAME}`);
  expect(await ownPayouts(server)).toEqual([1235]);
  await expect.poll(() => amountIn(cell("left"))).toBe(due - 1235);
});

test("Enter, once too often, does not pay the rest behind an advance; the next Tab is at the same person", async () => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  at(`[data-payout-emp="${NAME}"]`)?.focus();
  await userEvent.keyboard("{Enter}");
  await typeAmount("1000");
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => toasts.at(-1)).toContain("Выплата проведена");
  await expect.poll(() => textOf(cell("status"))).toContain("Частично");
  // The redrawn row offers the rest for payment. An Enter that reached its button would open the
  // dialog again, and the next one would pay that rest.
  await userEvent.keyboard("{Enter}");
  expect(at("#payoutDialog[open]")).toBeNull();
  await userEvent.keyboard("{Enter}");
  expect(await ownPayouts(server)).toEqual([1000]);
  // One Tab is enough to reach her button, so the focus waits just before it and not at the top of
  // the page.
  await userEvent.tab();
  expect(document.activeElement).toBe(at(`[data-payout-emp="${NAME}"]`));
});

test("sent again with another amount it is refused, and the list shows what was recorded", async () => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  server.switches.dropReply({ ...PAYOUT, times: 1 });
  await press(`Выплатить ${NAME}`);
  await typeAmount("1000");
  await press("Выплатить");
  await expect.poll(() => textOf("#payoutForm [data-form-problem]")).toContain("Не удалось");
  // Still the same opening and so the same key, under which the server already has 1000.
  await typeAmount("2000");
  await press("Выплатить");
  await expect
    .poll(() => toasts.at(-1))
    .toBe("Эта выплата уже записана на другую сумму — список обновлён. Проверь и повтори при необходимости.");
  // This refusal closes the dialog, as the sum it offered is outdated; the first 1000 stays the
  // one payout.
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([null, [1000]]);
  await expect.poll(() => textOf(cell("status"))).toContain("Частично");

  // A new opening brings a new key, so 2000 is now a second payout and not a repetition.
  await press(`Выплатить ${NAME}`);
  await typeAmount("2000");
  await press("Выплатить");
  await expect.poll(() => ownPayouts(server)).toEqual([2000, 1000]);
});

test("the payslip of a decade's row is the month's row, which counts the decades already paid", async () => {
  await mountScreen("payroll", "manager");
  await choose('data-month="2026-06"');
  // Changing the month leaves the second decade chosen, so the row pressed next is a decade's.
  expect(textOf("#payrollSummary")).toMatch(/11–20 · 11 июн/);
  await press(`Расчётный лист ${NAME}`);
  await expect.poll(() => textOf("#payslipDialog .chip")).toBe("Выплачено полностью");
  const total = amountIn(".payslip-total b");
  await userEvent.keyboard("{Escape}");
  await choose('data-decade="month"');
  expect([owed(), textOf(`${cell("status")} .chip`)]).toEqual([total, "Выплачено полностью"]);
  expect(textOf("#payrollRail")).toMatch(/Закрыто ?100 ?%/);
  await press(`Выплатить ${NAME}`);
  // June was paid decade by decade, so the month's dialog names the whole total as already paid
  // that way.
  expect(amountIn("#payoutFields .notice-row")).toBe(total);
});

test("what was paid under another period is not offered for paying again", async () => {
  const { toasts } = await mountScreen("payroll", "manager");
  // An empty field reads as 0 here, a missing form as NaN.
  const offered = () =>
    Number(document.querySelector<HTMLInputElement>("#payoutForm [name=amount]")?.value.replace(/\D/g, ""));
  const ofSecondDecade = owed();
  await choose('data-decade="month"');
  await press(`Выплатить ${NAME}`);
  // The rest of the month is exactly what the second decade still lacks, so the month offers that
  // sum and no more.
  expect([offered(), amountIn("#payoutRemain")]).toEqual([ofSecondDecade, 0]);
  await press("Выплатить");
  await expect.poll(() => toasts.at(-1)).toContain("Выплата проведена");
  await choose('data-decade="2"');
  await expect.poll(() => amountIn(cell("left"))).toBe(0);
  expect(textOf(`${cell("status")} .chip`)).toBe("Выплачено");
  await press(`Выплатить ${NAME}`);
  // Seen from the decade, the payment for the month covers it: nothing is offered, and the notice
  // names the sum.
  expect([offered(), amountIn("#payoutFields .notice-row")]).toEqual([0, ofSecondDecade]);
});

test("days that nobody has closed are named beside the sums that lack them", async () => {
  await mountScreen("payroll", "owner", { city: "aksai" });
  const leftOut = "Без незакрытых дней: 12 и 13 июля";
  await expect.poll(() => textOf("#payrollSummary")).toMatch(new RegExp(`к выплате [\\d ]+ ₸ · ${leftOut}`));
  // Whoever comes first will do, since the open days concern the city.
  at("[data-payout-emp]")?.click();
  // The comparison is exact: money already paid for those days would add a second part to the
  // notice.
  await expect.poll(() => textOf("#payoutFields .notice-row")).toBe(leftOut);
});

test("a month that lacks a day is not «Выплачено полностью», and its payslip names that day", async () => {
  const server = startInProcess();
  const reopening = { city: "severogorsk", date: "2026-06-25", reason: "сверка" };
  // Reopened before the screen mounts, so that its reads already lack the 25th.
  expect((await server.api("owner").post("/api/work-day/reopen", reopening)).status).toBe(200);
  await mountScreen("payroll", "manager", { server });
  await choose('data-month="2026-06"');
  await choose('data-decade="month"');
  expect(textOf(`${cell("status")} .chip`)).toBe("Выплачено");
  await press(`Расчётный лист ${NAME}`);
  await expect.poll(() => textOf("#payslipDialog .chip")).toBe("Выплачено");
  expect(textOf("#payslipDialog")).toContain("Без незакрытого дня: 25 июня");
});

test("too much is paid only when it is meant, and then counts for this person's other decade and for nobody else's", async () => {
  const { server } = await mountScreen("payroll", "manager");
  // The question appears after the server was asked where the surplus would go, hence the wait
  // before the button is looked for.
  const answer = async (button: string) => {
    await expect.poll(() => at("#confirmDialog[open]")).not.toBeNull();
    await page.elementLocator(at(button) ?? document.body).click();
  };
  // What is left for everybody in the list, not for her alone.
  const leftInAll = () =>
    Number(
      textOf("#payrollRail")
        ?.match(/Осталось ?([\d ]+)/)?.[1]
        ?.replace(/ /g, ""),
    );
  // Field and remainder together make what she is still owed. This holds as long as the remainder
  // is not negative, for the sign is lost in reading.
  const offered = () => amountIn("#payoutRemain") + Number(amountField().value.replace(/\D/g, ""));
  // Read while the second decade is still on show; both figures are needed again after the first
  // one has been overpaid.
  const [ofSecondDecade, ofAll] = [owed(), leftInAll()];
  await choose('data-decade="1"');
  const [due, ofColleagues] = [owed(), leftInAll()];
  await press(`Выплатить ${NAME}`);
  const [left, tooMuch] = [offered(), offered() + 2922];
  await typeAmount(String(tooMuch));
  await press("Выплатить");
  // The first decade is already settled, so the surplus of 2922 goes to the second one. «Отмена»
  // follows directly, which shows that no line about an overpayment was added.
  await expect
    .poll(() => textOf("#confirmDialog")?.replace(/\s/g, " "))
    .toMatch(/Осталось 0 ₽ 2 922 ₽ зачтётся за 11 июл\. — 20 июл\. Отмена/);
  await answer("#confirmCancelBtn");
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([expect.anything(), []]);
  // A declined question is not remembered as agreed, so the same sum is asked about again.
  await press("Выплатить");
  await answer("#confirmOkBtn");
  await expect.poll(() => textOf(`${cell("status")} .payroll-status`)).toBe("ВыплаченоПереплата 2 922 ₽");
  // What she earned stays as it was, and the total left drops by her own rest alone: the surplus
  // must not reduce what colleagues are owed.
  expect([await ownPayouts(server), owed(), leftInAll()]).toEqual([[tooMuch], due, ofColleagues - left]);

  await choose('data-decade="2"');
  await expect.poll(leftInAll).toBe(ofAll - 2922);
  await press(`Выплатить ${NAME}`);
  // The 2922 already received comes off the offer; paying the remainder settles the decade.
  expect(Number(amountField().value.replace(/\D/g, ""))).toBe(ofSecondDecade - 2922);
  await press("Выплатить");
  await expect.poll(() => textOf(`${cell("status")} .payroll-status`)).toBe("Выплачено");
  await choose('data-decade="month"');
  await press(`Выплатить ${NAME}`);
  // With the month settled the field is empty instead of showing a nought, and sending it as it is
  // gets refused.
  expect([amountField().value, amountIn("#payoutRemain")]).toEqual(["", 0]);
  await press("Выплатить");
  expect(textOf("#payoutForm [data-form-problem]")).toBe("Выплачивать нечего");

  // No unpaid decade is there to take this, so it becomes a plain overpayment. A further 400 would
  // raise it from 500 to 900, which the last question has to say.
  await typeAmount("500");
  await press("Выплатить");
  await answer("#confirmOkBtn");
  await expect.poll(() => textOf(`${cell("status")} .payroll-status`)).toContain("Переплата 500 ₽");
  await press(`Выплатить ${NAME}`);
  await typeAmount("400");
  await press("Выплатить");
  await expect.poll(() => textOf("#confirmDialog")).toContain("Переплата составит 900 ₽");
});

test("what was overpaid last month settles a decade, and as much of its month", async () => {
  const { server } = await mountScreen("payroll", "manager");
  // June's last decade gets as much as the July decade on show still owes, all of it too much, as
  // June is already paid.
  const payout = { city: "severogorsk", employee_name: NAME, from: "2026-06-21", to: "2026-06-30", amount: owed() };
  expect((await server.api("owner").post("/api/payroll/payout", payout)).status).toBe(200);
  await choose('data-decade="1"');
  // The payout went past the screen, so the decade is left and chosen again to have it read anew.
  await choose('data-decade="2"');
  await expect.poll(() => textOf(`${cell("status")} .payroll-status`)).toBe("Выплачено");
  await choose('data-decade="month"');
  await expect.poll(() => textOf(`${cell("status")} .payroll-status`)).toBe("Выплачено полностью");
  await press(`Расчётный лист ${NAME}`);
  await expect.poll(() => textOf("#payslipDialog .chip")).toBe("Выплачено полностью");
});

test("a held Enter and a double click open the payout and pay nothing", async () => {
  const { server } = await mountScreen("payroll", "manager");
  const opener = page.getByRole("button", { name: `Выплатить ${NAME}` });
  opener.element().focus();
  // Holds the key down so that it repeats. The first press opens the dialog, and the repeats that
  // follow must not submit it.
  await userEvent.keyboard("{Enter>4/}");
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([expect.anything(), []]);
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => at("#payoutDialog[open]")).toBeNull();
  // No sooner than a hand: a press right after the last one would pass for its second half.
  await sleep(400);
  await opener.dblClick();
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([expect.anything(), []]);
});

test("a colleague's payout since the dialog was opened is not paid a second time", async () => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  await press(`Выплатить ${NAME}`);
  const payout = { city: "severogorsk", employee_name: NAME, from: "2026-07-11", to: "2026-07-20", amount: 900 };
  expect((await server.api("owner").post("/api/payroll/payout", payout)).status).toBe(200);
  // The press sends the sums known at the opening, which lack the colleague's 900, and the server
  // refuses on that ground.
  await press("Выплатить");
  await expect.poll(() => toasts.at(-1)).toContain("этому сотруднику уже провели выплату — список обновлён");
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([null, []]);
  await expect.poll(() => textOf(cell("status"))).toContain("Частично");
});

const LAST_OF_JUNE = { employee_name: NAME, from: "2026-06-21", to: "2026-06-30", amount: 700 };

// Neither case pays her for the decade on show: one takes a day out of it, the other brings over
// 700 from June. The message is therefore about a changed sum, not about a payout already made.
test.each([
  ["correction of one of its days", "/api/work-day/reopen", { date: "2026-07-15", reason: "сверка" }],
  ["surplus for another decade", "/api/payroll/payout", LAST_OF_JUNE],
])("a sum that a colleague's %s has outdated is not paid", async (_what, path, body) => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  await press(`Выплатить ${NAME}`);
  expect((await server.api("owner").post(path, { city: "severogorsk", ...body })).status).toBe(200);
  await press("Выплатить");
  await expect.poll(() => toasts.at(-1)).toContain("сумма к выплате изменилась — список обновлён");
  expect([at("#payoutDialog[open]"), await ownPayouts(server)]).toEqual([null, []]);
});

test("a payout's comment is corrected in the history", async () => {
  const { toasts } = await mountScreen("payroll", "manager");
  await press("Выплаты");
  await press(`Изменить комментарий выплаты: ${NAME}`);
  // The tags are typed on purpose. They have to come back as visible text; taken as markup, they
  // would be missing from the text read below.
  await page.getByPlaceholder("Например: выплата за смены").and(page.getByRole("textbox")).fill("<b>наличными</b>");
  await press("Сохранить");
  await expect.poll(() => textOf("#payoutsBody")).toContain("<b>наличными</b>");
  expect(toasts).toEqual([expect.stringContaining("Комментарий выплаты сохранён · Анна Ветрова, ")]);
});

test("a colleague's comment on a payout is not replaced unseen, and what was typed is kept", async () => {
  const { server, toasts } = await mountScreen("payroll", "manager");
  const field = page.getByPlaceholder("Например: выплата за смены").and(page.getByRole("textbox"));
  await press("Выплаты");
  await press(`Изменить комментарий выплаты: ${NAME}`);
  // The id is read off the pencil, so the colleague's request concerns the very payout whose
  // prompt is open.
  const id = at(`[aria-label="Изменить комментарий выплаты: ${NAME}"]`)?.dataset.payoutNoteId;
  await server.api("owner").post("/api/payroll/payout/note", { city: "severogorsk", payout_id: id, note: "на карту" });
  await field.fill("наличными");
  await press("Сохранить");
  await expect.poll(() => toasts.at(-1)).toContain("Комментарий уже изменил другой руководитель");
  await expect.poll(() => textOf("#payoutsBody")).toContain("на карту");
  await press(`Изменить комментарий выплаты: ${NAME}`);
  // The list shows the colleague's words while the prompt brings back one's own. Saving now works,
  // because the refreshed entry supplies the text to be replaced.
  await expect.element(field).toHaveValue("наличными");
  await press("Сохранить");
  await expect.poll(() => textOf("#payoutsBody")).toContain("наличными");
});

test("a city in tenge shows its own sign, and an observer pays nobody", async () => {
  await mountScreen("payroll", "observer", { city: "aksai" });
  expect(textOf("#payrollPage")).toContain("₸");
  expect(textOf("#payrollPage")).not.toContain("₽");
  // An observer may read payslips, so the rows are there and just the payment buttons are absent.
  expect([at("[data-payslip-emp]") !== null, at("[data-payout-emp]")]).toEqual([true, null]);
});

test("a failed read shows no figures of the period before, and is tried again", async () => {
  const { server } = await mountScreen("payroll", "manager");
  server.switches.refuse({ path: "/api/payroll", times: 1 }, 500);
  // Clicked directly, because the helper waits for her row, and a failed read shows none.
  at('#payrollPage [data-decade="1"]')?.click();
  await expect.poll(() => textOf("#payrollNotice")).toContain("Не удалось загрузить расчёт");
  expect(textOf("#payrollPage")).not.toContain("₽");
  await press("Повторить");
  await expect.poll(() => textOf("#payrollRail")).toContain("₽");
});

test("an archived city still shows whom it owes, and pays them", async () => {
  const server = startInProcess();
  await archiveCity(server, "primorsk");
  const { toasts } = await mountScreen("payroll", "owner", { server, city: "primorsk" });
  // Kept from before the payment, as the list is drawn again afterwards and its first button may
  // then be another person's.
  const first = at("#payrollTable [data-payout-emp]");
  first?.click();
  await press("Выплатить");
  await expect.poll(() => toasts.at(-1)).toContain("Выплата проведена: ");
  // The city's records may hold prepared payouts too; the key marks those sent from the dialog.
  const made = knownPayouts(cityByCode(server.world, "primorsk")).filter(({ clientKey }) => clientKey);
  expect(made.map(({ name }) => name)).toEqual([first?.dataset.payoutEmp]);
});

test("a row without a person cannot be paid, and leads to the shift that lacks its trainer", async () => {
  const server = startInProcess();
  // A day without shifts stops the test here instead of failing later on an undefined shift.
  const shift = dayOf(cityByCode(server.world, "severogorsk"), "2026-07-14").shifts[0] ?? expect.unreachable();
  Object.assign(shift.fields, { level_code: "P", trainee_name: "", trainee_employee_id: "" });
  const rows = [{ employee: "", trainee: 500, payout: 500 }];
  // With status 200 the switch serves as a prepared answer: one row of 500 that belongs to nobody.
  server.switches.refuse({ method: "GET", path: "/api/payroll" }, 200, { ok: true, rows });
  const opened = vi.fn(async () => false);
  // Put in place before the screen mounts, so the press is recorded and no day is really opened.
  vi.stubGlobal("openBusinessDate", opened);
  await mountScreen("payroll", "manager", { server });
  await expect.poll(() => textOf("#payrollTable")).toContain(`нет стажировщика: ${shift.fields.employee_name}`);
  await press("Открыть выход");
  expect([opened.mock.lastCall, at("[data-payout-emp]")]).toEqual([["2026-07-14"], null]);
});
