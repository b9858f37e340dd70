/*
 * Checks the summary's money against amounts worked out by hand and against the other replies that
 * show the same money. The tests open a city with openCity, change it through API calls or by
 * pushing records straight into its lists, and read the figures back. Exact sums pin down the
 * rounding and what each figure includes, while the table of cities and months checks that days,
 * decades, totals, workdays and expenses agree. The last tests cover closed days, the change of
 * month at eight in the morning and locked months.
 */
import { describe, expect, test } from "vitest";
import type { ExpenseListReply } from "../../contracts/expenses";
import type { ObzvonProgress, SummaryMonthPayload } from "../../contracts/summary";
import type { WorkDayReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { lockMonth } from "../closure/closure.fixture";
import { expensesOf } from "../expenses/records";
import { TEST_DATE } from "../in-process";
import { penaltiesOf } from "../penalties/records";
import { FIRST_RULE } from "../penalties/rule";
import { dayOf, knownDates, openedDay } from "../workday/days";
import { sumsBetween } from "./periods";
import { expense, MONTH, openCity } from "./summary.fixture";

/**
 * The exact sums below hold only while the fixture has no shifts or expenses of its own on this
 * date.
 */
const EMPTY_DATE = "2026-07-20";

test("a day counted by hand", async () => {
  const { city, post, day } = openCity("primorsk");
  const date = EMPTY_DATE;
  const referred = { referral_enabled: true, referrer_employee_id: "201" };
  await post("/api/work-day/shift", { date, level_code: "SH", revenue: 5350, bonus: 300 });
  await post("/api/work-day/shift", { date, level_code: "P", revenue: 6010, trainee_name: "Тренер", ...referred });
  // Minor units are hundredths: 35_000 is 350 a line, so two lines make the 700 of addonSales, and
  // a unit cost of 9000 makes 180 for both.
  const line = { product_id: "1", name: "", quantity: 1, line_total_minor: 35_000, commission_pct: 25 };
  const sold = {
    ...line,
    category: "keychain" as const,
    unit_cost_minor: 9000,
    recommended_total_minor: 0,
    alert_total_minor: 0,
  };
  dayOf(city, date).shifts[0]?.sales.push({ id: "sale", lines: [sold, sold], corrections: [] });
  // A pending expense counts and a negative one is subtracted: 1000 - 240 = 760. The rejected and
  // the deleted one add nothing, and the ad's 4000 goes to a figure of its own.
  expensesOf(city).push(
    expense(date, 1000, { approval: "pending" }),
    expense(date, -240),
    expense(date, 7000, { approval: "rejected" }),
    expense(date, 9000, { deleted: { by: "", reason: "", at: 0 } }),
    expense(date, 4000, { kind: "ad" }),
  );
  penaltiesOf(city).push({
    id: "1",
    sourceDate: date,
    steps: [{ date, amount: 150, at: 0 }],
    rule: FIRST_RULE,
  });

  // Net is 12,060 less 3852 for photographers (3676 on shifts and 176 on add-ons), 601 for the
  // trainee, 301 for the referral, the bonus of 300 and expenses of 760, which leaves 6246. The
  // cost of goods, ads and the penalty do not touch it. The transfer then takes off the three
  // shares and the ads and adds the penalty, ending at -414.
  expect(await day(date)).toEqual({
    date,
    exits: 2,
    baseSum: 11_360,
    addonSales: 700,
    sum: 12_060,
    // 87.50 a line, each rounded by itself.
    addonSalary: 176,
    addonCompany: 524,
    addonCost: 180,
    // 35% of 5350 is 1872.50; 6010 is in the second bracket of a first day, 30%.
    basePhotoSalary: 1873 + 1803,
    photoSalary: 3852,
    traineeSalary: 601,
    referralBonus: 301,
    bonus: 300,
    expense: 760,
    adExpense: 4000,
    penalty: 150,
    net: 6246,
    adminShare: 2186,
    regionalShare: 312,
    regionalDirectorEnabled: true,
    regionalDirectorShare: 312,
    transfer: 6246 - 2186 - 312 - 312 - 4000 + 150,
    comment: "",
  });
});

test("nobody has a share of a loss, and an expense counts on a date without a workday", async () => {
  const { city, day, summary } = openCity();
  expensesOf(city).push(expense(EMPTY_DATE, 900));
  // Shares stop at zero when net is negative, so the whole loss of 900 stays in the transfer.
  expect(await day(EMPTY_DATE)).toMatchObject({ net: -900, adminShare: 0, regionalShare: 0, transfer: -900 });
  const { totals, activeDayCount } = await summary();
  expect(activeDayCount).toBe(16);
  // A period that covers the whole month has to give the same total as the month's own summary.
  expect(sumsBetween(city, { from: "2026-07-01", to: "2026-07-31" }).total).toEqual(totals.total);
});

describe.each([
  ["severogorsk", MONTH, 31],
  ["primorsk", "2026-02", 28],
  ["zarechye", "2026-06", 30],
  ["aksai", MONTH, 31],
])("%s in %s", (code, month, length) => {
  test("every workday shows the summary's figures", async () => {
    const { owner, summary } = openCity(code);
    // The length is that of the calendar month, so dates without work must have a row too.
    const { days, totals } = await summary(month);
    expect(days).toHaveLength(length);
    // The names taken out here are those the workday calls otherwise or that are checked apart.
    // Its `sum` is the summary's baseSum and its `oborot` is the summary's sum, so comparing them
    // by name would match the wrong amounts.
    for (const { sum, baseSum, addonSales, basePhotoSalary, addonCost, exits, comment, ...same } of days) {
      const { body } = await owner.get<WorkDayReply>(`/api/work-day?city=${code}&date=${same.date}`);
      const renamed = { sum: baseSum, oborot: sum, addonGross: addonSales };
      expect(body.finance).toMatchObject({ ...same, ...renamed });
      expect([body.shifts.length, sumOf(body.shifts, ({ revenue }) => revenue)]).toEqual([exits, baseSum]);
    }
    // The days are opened now, and no longer read from what was kept of them.
    expect(await summary(month)).toMatchObject({ days, totals });
  });

  test("days, decades, month, target and the expense book add up", async () => {
    const { owner, summary, query } = openCity(code);
    const { days, totals, todayDate } = await summary(month);
    // The running day is part of the totals but not of the average. An idle finished day still
    // adds its expenses to the amount being divided, though it does not count as a day: ten
    // finished days with takings on eight are divided by eight.
    const finished = days.filter(({ date }) => date < todayDate);
    const worked = finished.filter(({ sum }) => sum > 0).length;
    // The third decade takes whatever is left after day 20: 8 days in February, 10 in June, 11 in
    // July.
    const parts = { total: days, decade1: days.slice(0, 10), decade2: days.slice(10, 20), decade3: days.slice(20) };
    const amounts = (record: object) => new Map<string, number>(Object.entries(record));
    // The figures come from the reply itself, so a new one is checked without a change here. One
    // that the days lack becomes NaN and fails instead of passing as zero.
    for (const figure of amounts(totals.total).keys()) {
      const sums = Object.entries(parts).map(([name, part]) => [
        name,
        { [figure]: sumOf(part, (day) => amounts(day).get(figure) ?? Number.NaN) },
      ]);
      const onFinished = sumOf(finished, (day) => amounts(day).get(figure) ?? Number.NaN);
      expect(totals).toMatchObject({
        ...Object.fromEntries(sums),
        average: { [figure]: Math.round(onFinished / worked) },
      });
    }
    expect((await owner.get(`/api/targets?${query(month)}`)).body.mtdActual).toBe(totals.total.sum);
    for (const [kind, figure] of Object.entries({ expense: totals.total.expense, ad: totals.total.adExpense })) {
      const { items } = (await owner.get<ExpenseListReply>(`/api/expenses?city=${code}&kind=${kind}`)).body;
      // The reply can list rejected expenses and those of other months, neither of which belongs
      // in the figure. Pending ones stay in.
      const counted = items.filter(({ date, approval }) => date.startsWith(month) && approval !== "rejected");
      expect(sumOf(counted, ({ amount }) => amount)).toBe(figure);
      // Without this, two empty sums would agree and prove nothing.
      expect(figure).toBeGreaterThan(0);
    }
  });
});

test("new shares, rates and levels move only days that are open", async () => {
  // The untouched city is the yardstick: it starts from the same data and gets none of the
  // changes.
  const [untouched, { city, owner, post, day, summary }] = [openCity(), openCity()];
  // The day has to be closed before the settings change, or it would take them on and the totals
  // would differ.
  await post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  await owner.send("PATCH", `/api/cities/${city.id}`, { admin_pct: 0.5 });
  city.salaryRates = { ...city.salaryRates, trainee: 0.2 };
  for (const employee of city.employees) employee.level = "PRO";
  expect((await summary()).totals).toEqual((await untouched.summary()).totals);

  await post("/api/work-day/reopen", { date: TEST_DATE, reason: "сверка" });
  // Once reopened, the day pays the trainee at the new rate, which lowers net by 190, and the
  // admin share is half of what remains. The new employee levels bring no further drop.
  const net = ((await untouched.day(TEST_DATE))?.net ?? 0) - 190;
  expect(await day(TEST_DATE)).toMatchObject({ traineeSalary: 380, net, adminShare: Math.round(net / 2) });
});

test("a month of the large world, and its drawers' shifts, keep no days", async () => {
  const { city, owner, summary } = openCity("primorsk", { size: "large" });
  const { totals } = await summary("2025-03");
  const { body } = await owner.get("/api/work-day/range?city=primorsk&from=2025-03-01&to=2025-03-31");
  expect([body.totalExits, body.totalRevenue]).toEqual([totals.total.exits, totals.total.baseSum]);
  // Guards against an empty month, in which the two replies would agree on zero.
  expect(totals.total.exits).toBeGreaterThan(1500);
  // Looked up after both reads, so any day of March 2025 that they had opened and kept would show
  // in this list.
  const opened = knownDates(city, { from: "2000-01-01", to: TEST_DATE }).filter((date) => openedDay(city, date));
  expect(opened).toEqual([TEST_DATE]);
});

test("before eight on the first, the month is still the last one", async () => {
  // The business day changes at 08:00, so at 07:30 on 1 August it is still 31 July. The request
  // names no month and must get the one of that day.
  const { owner } = openCity("severogorsk", { now: Date.parse("2026-08-01T07:30+03:00") });
  const { body } = await owner.get<SummaryMonthPayload>("/api/summary?city=severogorsk");
  expect(body).toMatchObject({ city: "severogorsk", month: MONTH, monthLabel: "Июль 2026", todayDate: "2026-07-31" });
});

test("the call centre's amounts stand against the takings, and what remains is never negative", async () => {
  const { city, owner, post } = openCity();
  const today = async () => (await owner.get<ObzvonProgress>("/api/obzvon-summary?city=severogorsk")).body.today;
  const [first, ...others] = dayOf(city, TEST_DATE).shifts;
  // The other shifts are set to zero so that the day's amount is the first shift's alone.
  for (const { id } of others) await post("/api/work-day/shift", { date: TEST_DATE, id, obzvon: 0 });
  await post("/api/work-day/shift", { date: TEST_DATE, id: first?.id, obzvon: 60_000 });
  // 60,000 - 40,250 leaves 19,750, and 40,250 of 60,000 is 67.08%, shown as 67.1.
  expect(await today()).toEqual({ obzvon: 60_000, revenue: 40_250, remaining: 19_750, percent: 67.1 });
  await post("/api/work-day/shift", { date: TEST_DATE, id: first?.id, obzvon: 20_000 });
  // This save does not mention obzvon, and the 20,000 must survive it. The takings are now 20,250
  // above that amount, so `remaining` stops at 0 while the percentage goes past 100.
  await post("/api/work-day/shift", { date: TEST_DATE, id: first?.id, camera: "другая" });
  expect(await today()).toMatchObject({ obzvon: 20_000, remaining: 0, percent: 201.3 });
});

test("a lock stops every change of a date's money, and no mark or report", async () => {
  const { server, city, owner, post } = openCity();
  const day = dayOf(city, TEST_DATE);
  const [seller, idle] = [day.shifts[0], day.shifts[6]];
  const [date, reason] = [TEST_DATE, "проверка"];
  const refusal = lockMonth(server.world, MONTH);
  // A deep copy is needed because the records are changed in place; a plain reference would be
  // compared with itself.
  const before = structuredClone([day.shifts, day.checks, day.revision]);
  // Reopening 15 July is refused as well, because the lock covers the month and not just the
  // running day.
  const refused = [
    await post("/api/work-day/shift", { date, employee_name: "Новый" }),
    await post("/api/work-day/shift", { date, id: seller?.id, bonus: 100 }),
    await post(`/api/work-day/shift/${idle?.id}/cancel`, { reason }),
    await post("/api/checks/manual", { date, shift_id: seller?.id, employee_id: "101", amount: 500 }),
    await owner.send("DELETE", `/api/addon-sales/${seller?.sales[0]?.id}`, { reason }),
    await post("/api/work-day/commit", { date, status: "closed" }),
    await post("/api/work-day/reopen", { date: "2026-07-15", reason }),
  ];
  expect(refused.map(({ status, body }) => [status, body.error])).toEqual(refused.map(() => [409, refusal]));
  expect([day.shifts, day.checks, day.revision]).toEqual(before);
  // Marks and reports stay possible on the locked date itself. The reopening succeeds because its
  // date is in June, outside the locked month.
  const taken = [
    await post("/api/shipment-marks", { date, sent: true }),
    await post("/api/work-day/report", { business_day_id: day.id, cash: 1 }),
    await post("/api/work-day/reopen", { date: "2026-06-15", reason }),
  ];
  expect(taken.map(({ status }) => status)).toEqual([200, 200, 200]);
});
