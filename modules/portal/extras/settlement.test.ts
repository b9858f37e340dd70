/*
 * Checks that the pay a photographer reads on the phone agrees with the manager's payroll. The
 * tests run against an in-process server: manage gives the steps of a month, such as working,
 * closing, paying and correcting, and sends them through the api. inChecks and inStats then open a
 * tab of the mounted cabinet and wait for its text. The steps of a test build on each other, in
 * the server's data as well as on its clock, so their order cannot be changed freely.
 */
import { expect, test, vi } from "vitest";
import type { PayrollReport } from "../../../contracts/payroll";
import type { PortalStatsReply } from "../../../contracts/portal-today";
import type { WorkDayReply } from "../../../contracts/workday-api";
import { payrollRange } from "../../../lib/domain/calendar";
import { leftToPay, overpaidOf, takenOff } from "../../../lib/domain/payouts";
import { globals } from "../../../lib/globals";
import { lockMonth } from "../../../server/closure/closure.fixture";
import { cityByCode } from "../../../server/ground/rights";
import { startInProcess, TEST_DATE, TEST_NOW } from "../../../server/in-process";
import { duelPostingsOf } from "../../../server/pay/postings";
import { startClock } from "../../../tests/support/running-clock";
import { mountCabinet } from "../cabinet.fixture";
import { textOf } from "../checks/checks.fixture";

const CITY = { city: "severogorsk" };
/**
 * It falls in the third decade of July, so a change to it in August touches pay that may already
 * have left.
 */
const LAST_DAY = "2026-07-31";

/** Anna Vetrova's month, as her manager keeps it, with the payroll to compare it with. */
function manage() {
  const server = startInProcess();
  const { api, switches, account } = server;
  // Shifts and payouts are addressed by employeeId, but rowOf finds the payroll row by the full
  // name.
  const { employeeId = "", fullName } = account("photographer");
  // The path and the reply stand beside the status in the comparison, so a refused step shows
  // which call failed and what the server said.
  async function post(path: string, body: object): Promise<void> {
    const { status, body: reply } = await api("owner").post(path, { ...CITY, ...body });
    expect([path, status, reply]).toEqual([path, 200, reply]);
  }
  const close = (date: string) => post("/api/work-day/commit", { date, status: "closed", plan: 12_000 });
  async function rowOf(month: string, decade: string) {
    const query = new URLSearchParams({ ...CITY, ...payrollRange(month, decade) });
    const { rows } = (await api("owner").get<PayrollReport>(`/api/payroll?${query}`)).body;
    // A missing row fails the test right here, and the callers need no check for undefined.
    return rows.find(({ employee }) => employee === fullName) ?? expect.unreachable();
  }
  return {
    server,
    post,
    close,
    rowOf,
    // Asks as the photographer, while rowOf asks as the owner: the two sides that must agree.
    async settledFor(month: string, decade: string) {
      const query = new URLSearchParams({ ...payrollRange(month, decade) });
      return (await api("photographer").get<PortalStatsReply>(`/api/my/stats?${query}`)).body.settlement;
    },
    // The clock is set to 20:00 of that day first, after the shift's end at 18:00, and the day is
    // closed last.
    async work(date: string, revenue: number): Promise<void> {
      switches.setClock(`${date}T20:00:00+03:00`);
      const hours = { start_time: "10:00", end_time: "18:00" };
      await post("/api/work-day/shift", { date, employee_id: employeeId, level_code: "SH", revenue, ...hours });
      await close(date);
    },
    async pay(month: string, decade: string, amount?: number): Promise<void> {
      // Without an amount it pays what the payroll says is left. When that is 0, no payout is
      // posted.
      const sum = amount ?? leftToPay(await rowOf(month, decade));
      if (sum)
        await post("/api/payroll/payout", { ...payrollRange(month, decade), employee_id: employeeId, amount: sum });
    },
    // Changes the revenue of the shift that is there, found by its employee. The first test
    // reopens the day before this and closes it again afterwards.
    async correct(date: string, revenue: number): Promise<void> {
      const { shifts } = (await api("owner").get<WorkDayReply>(`/api/work-day?city=${CITY.city}&date=${date}`)).body;
      const id = shifts.find(({ employee_id }) => employee_id === employeeId)?.id;
      await post("/api/work-day/shift", { date, id, revenue, reason: "сверка" });
    },
  };
}

/**
 * Hence the two awaits of the callers: the first opens the tab and gives the polling check, the
 * second waits until the text matches.
 */
async function inChecks() {
  await globals.setPortalTab("checks");
  await globals.loadCheckExtras?.();
  return expect.poll(() => textOf("#monthEarnChip"));
}

/**
 * The month and decade go into the state before the tab opens, so that it opens on them.
 */
async function inStats(month: string, decade: string) {
  Object.assign(globals.state, { portalMonth: month, portalDecade: decade });
  await globals.setPortalTab("stats");
  return expect.poll(() => textOf("#portalStatCards .is-accent"));
}

test("the phone says what was paid, what was taken off and what is left at each step, as the payroll has it", async () => {
  startClock(TEST_NOW);
  const { server, post, close, rowOf, work, pay, correct } = manage();
  await close(TEST_DATE);
  await work(LAST_DAY, 8000);
  // Moves both clocks, the page's and the server's. The server takes Date.now(), so the system
  // time has to be set first.
  const noon = (date: string) => {
    vi.setSystemTime(`${date}T12:00:00+03:00`);
    server.switches.setClock(Date.now());
  };
  noon("2026-08-01");
  // With the first two decades paid, what July still owes comes from the third alone.
  for (const decade of ["1", "2"]) await pay("2026-07", decade);
  await mountCabinet("checks", "photographer", { server });

  // The 8 000 taken on the last day make 3 200 of pay, so 1 200 is left after this part.
  await pay("2026-07", "3", 2000);
  await (await inChecks()).toMatch(/^Ещё выплатят за июль 1 200 ₽ За месяц: 0 ₽/);
  await (await inStats("2026-07", "3")).toBe("К выплате3 200 ₽Выплата 1 авг. 2 000 ₽ Осталось 1 200 ₽");
  expect(leftToPay(await rowOf("2026-07", "3"))).toBe(1200);

  // Pays the remaining 1 200. With nothing left and no open day the July line goes away.
  await pay("2026-07", "3");
  await (await inChecks()).toMatch(/^За месяц: 0 ₽/);
  // The reopened day no longer counts, so the line for July is back with 0 ₽ and the date that is
  // missing.
  await post("/api/work-day/reopen", { date: LAST_DAY, reason: "сверка" });
  await (await inChecks()).toMatch(/^Ещё выплатят за июль 0 ₽ пока без 31 июля/);
  await (await inStats("2026-07", "3")).toMatch(/пока без 31 июля/);
  expect(textOf("#portalDays")).toMatch(/^31 июля, пт ?День ещё открыт$/);
  // With 6 000 taken the pay falls to 2 400 while 3 200 has been paid, so 800 goes towards the
  // next payout.
  await correct(LAST_DAY, 6000);
  await close(LAST_DAY);
  await (await inStats("2026-07", "3")).toBe(
    "К выплате2 400 ₽Выплаты по 1 авг. 3 200 ₽ Из них в счёт следующей 800 ₽ Осталось 0 ₽",
  );
  expect(overpaidOf(await rowOf("2026-07", "3"))).toBe(800);
  lockMonth(server.world, LAST_DAY);

  await work("2026-08-02", 6000);
  noon("2026-08-03");
  const row = await rowOf("2026-08", "1");
  // The shift of 2 August earns 2 400; the 800 from July comes off, and 1 600 is left to pay.
  expect([takenOff(row), leftToPay(row)]).toEqual([800, 1600]);
  await (await inChecks()).toMatch(/^За месяц: 2 400 ₽ .* Удержано за июль 800 ₽ Осталось 1 600 ₽$/);
  await pay("2026-08", "1");
  const settled = "Выплата 3 авг. 1 600 ₽ Удержано за июль 800 ₽ Осталось 0 ₽";
  await (await inChecks()).toMatch(new RegExp(`${settled}$`));
  // That shift is August's single worked day here, so the first decade and the whole month must
  // read the same.
  for (const part of ["1", "month"]) await (await inStats("2026-08", part)).toBe(`К выплате2 400 ₽${settled}`);
  expect(leftToPay(await rowOf("2026-08", "month"))).toBe(0);
});

// Counts the requests for the payslip, which refreshCheckExtras sends after the day's earnings
// have been painted anew.
test("a phone that stays on the checks learns that a day was closed or paid, and asks for the month only then", async () => {
  const { server, post, close, pay } = manage();
  const { body } = await server.api("owner").get<WorkDayReply>(`/api/work-day?city=${CITY.city}&date=${TEST_DATE}`);
  const own = body.shifts.find(({ employee_id }) => employee_id === server.account("photographer").employeeId);
  await post("/api/work-day/shift", { date: TEST_DATE, id: own?.id, end_time: "18:30" });
  await mountCabinet("checks", "photographer", { server });
  await expect.poll(() => textOf("#monthEarnChip")).toMatch(/^За месяц: 56 361 ₽/);
  const asked = () => server.switches.requests({ path: "/api/my/payslip" }).length;
  const refresh = () => globals.refreshCheckExtras?.({ canContinue: () => true });
  const before = asked();
  await refresh();
  // Nothing has changed since the mount, so the earnings are asked and the payslip is not.
  expect(asked()).toBe(before);
  // Closing the day adds its pay to the month: 62 451 less 56 361 is 6 090.
  await close(TEST_DATE);
  await refresh();
  expect(textOf("#monthEarnChip")).toMatch(/^За месяц: 62 451 ₽.* Осталось 23 100 ₽$/);
  await pay("2026-07", "2");
  await refresh();
  expect(textOf("#monthEarnChip")).toMatch(/ Осталось 0 ₽$/);
  await refresh();
  // Three refreshes followed the first one, and two asked for the month: after the closing and
  // after the payout. The last found nothing new.
  expect(asked()).toBe(before + 2);
});

// The first decade keeps the date of its earlier payout, 12 July, although the later payout covers
// the whole month. The second gets the date of that payout.
test("a payout for the whole month gives its date only to the decades that it paid", async () => {
  const { settledFor, pay } = manage();
  await pay("2026-07", "month");
  expect(await settledFor("2026-07", "1")).toMatchObject({ payouts: 1, paidAt: "2026-07-12" });
  expect(await settledFor("2026-07", "2")).toMatchObject({ payouts: 1, paidAt: TEST_DATE });
});

test("what a lost duel takes off the next pay is no part of a payout that there never was", async () => {
  const { server, settledFor, work, pay } = manage();
  const { employeeId = "", fullName: name } = server.account("photographer");
  // The lost duel is written straight into the server's postings, without a match being played.
  // Its date lies in the second decade, where the test expects no payout, no rest and no advance.
  duelPostingsOf(cityByCode(server.world, CITY.city)).push({ employeeId, name, date: "2026-07-15", amount: -20_000 });
  await work(LAST_DAY, 20_000);
  await pay("2026-07", "3");
  expect(await settledFor("2026-07", "2")).toMatchObject({ paid: 0, left: 0, advance: 0 });
  // The loss shows up in the third decade, which has pay to take it from. Without a settlement
  // takenOff is undefined and the check below fails.
  const { takenOff } = (await settledFor("2026-07", "3")) ?? {};
  expect(takenOff).toBeGreaterThan(0);
});
