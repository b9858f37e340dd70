/*
 * Drives the payroll view in a browser against a test server and checks what the page shows and
 * what the server keeps. Most tests open the view under a login, press a card's button, confirm
 * the dialog and wait for the toast; the `server` handle delays or drops replies and changes data
 * behind the open page. Values that appear after a reply or repaint are polled, since reading them
 * at once could see the old card. The last table calls the message function directly, without a
 * page.
 */
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DirectorPayrollReply } from "../../../contracts/director";
import { dirbLeaderSalaryMessage } from "../../../lib/domain/leader-salary";
import { leaderOf } from "../../../server/cities/leaders";
import { cityByCode } from "../../../server/ground/rights";
import { cityDuelPostingsOf } from "../../../server/pay/postings";
import { agree, element, openView, press, textOf } from "../view.fixture";

const MARK = { method: "POST", path: "/api/director/city-leader-salary/mark" };
const card = (city: string) => `[data-leader-city="${city}"]`;
const payButton = (city: string) => `${card(city)} [data-dirb-leader-salary-mark]`;
/**
 * Undefined both when the button is missing and when it has no date, which is how the tests tell
 * that nothing is offered for payment.
 */
const offeredDay = (city: string) => element(payButton(city))?.dataset.date;

test("a leader is named and paid day by day; no repaint offers a payment that is under way", async () => {
  const { server, lastToast, reload } = await openView("payroll", "director");
  await expect.poll(() => textOf(card("kedrovsk"))).toContain("Несколько администраторов · 2");
  expect(offeredDay("kedrovsk")).toBeUndefined();
  await userEvent.selectOptions(element(`${card("kedrovsk")} select`) ?? document.body, "Инна Ракитина");
  // The hold has to stand before the press, or the request could pass through. Waiting for `hit`
  // then makes sure that it is under way when the disabled button is checked.
  const slow = server.switches.hold({ path: "/api/director/appointment" });
  await press(`${card("kedrovsk")} [data-dirb-leader-assign]`);
  await slow.hit;
  expect(element(`${card("kedrovsk")} [data-dirb-leader-assign]`)).toBeDisabled();
  slow.off();
  const due =
    /получит и доли за дни, на которые никто не был назначен: с 01\.01\.2026 это [\d\s]+₽\. Доля за 16\.07 чт перейдёт целиком/;
  await expect.poll(() => textOf("#confirmDialog")).toMatch(due);
  await agree();
  await expect.poll(lastToast).toBe("Руководитель города: Инна Ракитина");

  const held = server.switches.hold(MARK);
  await press(payButton("kedrovsk"));
  await expect.poll(() => textOf("#confirmDialog")).toMatch(/^Отметить выплату: Инна Ракитина, .* за 15\.07/);
  await agree();
  await expect.poll(() => server.switches.requests(MARK)).toHaveLength(1);
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  // The reload draws the card anew while the payment is still held, so the disabled state has to
  // outlast the old button element.
  expect(element(payButton("kedrovsk"))).toBeDisabled();
  held.off();
  await expect.poll(lastToast).toBe("Выплата руководителю записана");
  // Days are offered from the latest back: once 15.07 is paid, 14.07 comes next.
  await expect.poll(() => offeredDay("kedrovsk")).toBe("2026-07-14");
  expect(textOf(`${card("kedrovsk")} .dirb-leader-paid`)).toMatch(/^Выплачено .+ ₽ · 1 дн\.$/);
});

test("a former leader's pay stands under their own name, and is paid there", async () => {
  const { server, lastToast, reload } = await openView("payroll", "director");
  const { id: tgId } = server.account("admin");
  await server.api("owner").post("/api/director/city-leader", { city: "severogorsk", tgId });
  await reload();
  const former = "#dirbLeaderPayroll [aria-label='Ольга Громова']";
  await expect.poll(() => textOf(former)).toContain("Прежний руководитель · Северогорск");
  expect(textOf(card("severogorsk"))).toMatch(/Оксана Селезнёва.*Выплат пока нет/s);
  // Drops everything but digits, so "12 500 ₽" reads as 12500. A minus sign or a decimal separator
  // would be lost too, so it suits whole, non-negative figures.
  const due = () => Number(textOf(`${former} .dirb-rp-salary .figure`)?.replace(/\D/g, ""));
  // Both are read before the press, because the payment changes them. The button carries minor
  // units, hence the division before it is compared with the figure.
  const [before, paid] = [
    due(),
    Number(element(`${former} [data-dirb-leader-salary-mark]`)?.dataset.amountMinor) / 100,
  ];
  await press(`${former} [data-dirb-leader-salary-mark]`);
  await agree();
  await expect.poll(lastToast).toBe("Выплата руководителю записана");
  await expect.poll(due).toBe(before - paid);
});

test("what a former leader got too much is marked as returned by the same button", async () => {
  const { server, lastToast, reload } = await openView("payroll", "director");
  const post = (path: string, body: object) => server.api("owner").post(path, { city: "severogorsk", ...body });
  await post("/api/director/city-leader", { tgId: server.account("admin").id });
  const { byCity } = (await server.api("owner").get<DirectorPayrollReply>("/api/dir-payroll?month=2026-07")).body;
  const days = byCity.find(({ city }) => city === "severogorsk")?.leaderSalaryDays ?? [];
  // Unpaid days are settled one at a time, each with the amount just read as the expected one.
  // This must come before the expense below, which would otherwise merely lower a day that is
  // still to be paid.
  for (const { date, salaryMinor: expectedAmountMinor } of days.filter(({ paid }) => !paid))
    await post("/api/director/city-leader-salary/mark", { date, paid: true, expectedAmountMinor });
  // Lowers the pay of a day that is already paid: an expense of 10 000 leaves 3 000 too much,
  // which the button then offers as a return.
  await post("/api/expenses", { kind: "expense", date: "2026-07-15", amount: 10_000, category: "Прочее" });
  await reload();
  const former = "#dirbLeaderPayroll [aria-label='Ольга Громова']";
  const button = () => element(`${former} [data-dirb-leader-salary-mark]`);
  await expect.poll(() => textOf(`${former} [data-dirb-leader-salary-mark]`)).toMatch(/^Отметить возврат 3 000 ₽/);
  button()?.click();
  await expect.poll(() => textOf("#confirmDialog")).toMatch(/возврат: Ольга Громова, .+ за/);
  await agree();
  await expect.poll(lastToast).toBe("Возврат записан");
  await expect.poll(() => textOf(`${former} .dirb-rp-salary .figure`)).toBe("0 ₽");
  expect(button()).toBeNull();
});

test("a leader whom a partner has named meanwhile is replaced only knowingly", async () => {
  const { server, lastToast } = await openView("payroll", "director");
  const select = `${card("kedrovsk")} select`;
  await expect.poll(() => element(select)).not.toBeNull();
  // Asks the server's own state, so the final check shows that the appointment itself was kept and
  // not just the text on the card.
  const leader = () => leaderOf(cityByCode(server.world, "kedrovsk"))?.login;
  await userEvent.selectOptions(element(select) ?? document.body, "Инна Ракитина");
  const { id: tgId } = server.account("regional2");
  // Made from another account while the page is not reloaded, so the choice on screen rests on the
  // earlier state.
  await server.api("owner").post("/api/director/city-leader", { city: "kedrovsk", tgId });
  await press(`${card("kedrovsk")} [data-dirb-leader-assign]`);
  // Confirms the first dialog. The second one names who was appointed meanwhile, and cancelling it
  // must leave that leader in place and show no toast.
  await agree();
  await expect.poll(() => textOf("#confirmDialog")).toContain("Виктор Лерант: «Айгуль Сарсенова»");
  await press("#confirmCancelBtn");
  await expect.poll(() => textOf(`${card("kedrovsk")} .person`)).toContain("Айгуль Сарсенова");
  expect([leader(), lastToast()]).toEqual(["regional2", undefined]);
});

test("an amount that changed meanwhile is refused and read again; a lost reply does not pay twice", async () => {
  const { server, lastToast } = await openView("payroll", "director");
  await press(payButton("aksai"));
  await expect.poll(() => textOf("#confirmDialog")).toContain("₸");
  const offered = () => Number(element(payButton("aksai"))?.dataset.amountMinor);
  const [before, date] = [offered(), offeredDay("aksai")];
  // Sent while the dialog is open: the amount being confirmed is then out of date, and the server
  // has to refuse it.
  await server
    .api("owner")
    .post("/api/expenses", { city: "aksai", kind: "expense", date, amount: 2000, category: "Прочее" });
  await agree();
  await expect.poll(lastToast).toBe("Сумма изменилась — обнови расчёт");
  // In minor units: the expense of 2000 takes 700 off the leader's pay.
  await expect.poll(offered).toBe(before - 70_000);

  // Just one reply is lost. The counts begin at 2 because the refused attempt was the first
  // request; the second is recorded without the page learning of it, and the third is told that
  // the payment already exists.
  server.switches.dropReply({ ...MARK, times: 1 });
  for (const sent of [2, 3]) {
    await press(payButton("aksai"));
    await agree();
    await expect.poll(() => server.switches.requests(MARK)).toHaveLength(sent);
  }
  await expect.poll(lastToast).toBe("Выплата уже была записана");
});

test("an equal rest after a correction is another payment, also when the first one's reply was lost", async () => {
  const { server, lastToast, reload } = await openView("payroll", "director");
  function offer() {
    // Without a button the date is empty and the amount is NaN, so the poll below waits for a date
    // before `first` is taken.
    const { date = "", amountMinor } = element(payButton("aksai"))?.dataset ?? {};
    return { date, amount: Number(amountMinor) / 100 };
  }
  await expect.poll(() => offer().date).not.toBe("");
  const first = offer();
  async function pay(): Promise<void> {
    await press(payButton("aksai"));
    await agree();
  }
  server.switches.dropReply({ ...MARK, times: 1 });
  await pay();
  await expect.poll(lastToast).toBeDefined();
  // Adds a posting with the date and amount of the payment just made. The day's pay grows by
  // exactly what was paid, so the rest equals the first offer.
  cityDuelPostingsOf(cityByCode(server.world, "aksai")).push({ accountId: 0, ...first });
  server.switches.deliverCheck({ employee: "Вера Зимина", amount: 500 });
  await reload();
  expect(offer()).toEqual(first);
  // Date and amount match the earlier payment, yet this one must be recorded as new and not
  // answered as a repeat.
  await pay();
  await expect.poll(lastToast).toBe("Выплата руководителю записана");
  await expect.poll(() => offer().date).not.toBe(first.date);
});

test.each([
  ["owner", ["Команда и доступы"], true],
  ["observer", [], false],
])("%s gets no list of leaders, and tenge stand beside roubles", async (login, assigning, pays) => {
  await openView("payroll", login);
  // Amounts are ordered by currency code, so KZT stands before RUB.
  await expect.poll(() => textOf("#dirbLeaderPayroll .dirb-rp-total")).toMatch(/^Всего начислено[\d ]+₸ · [\d ]+₽$/);
  const controls = document.querySelectorAll(`${card("primorsk")} .dirb-leader-assign > *`);
  expect([...controls].map(({ textContent }) => textContent?.trim())).toEqual(assigning);
  expect(offeredDay("primorsk") !== undefined).toBe(pays);
});

// Spaces around a code are ignored, and a Russian text sent as the code wins over the message.
// "constructor" guards against finding an inherited object property in place of a known code; an
// English message gives way to the general advice.
test.each([
  [" SALARY_CHANGED ", "", "Сумма изменилась — обнови расчёт"],
  [" День закрыт ", "Другое", "День закрыт"],
  ["constructor", "Сервер занят", "Сервер занят"],
  ["oops", "Bad gateway", "Выплату пока нельзя отметить — обнови расчёт или проверь назначение руководителя"],
])("the refusal %j with %j reads %j", (code, message, text) => {
  expect(dirbLeaderSalaryMessage(code, message)).toBe(text);
});
