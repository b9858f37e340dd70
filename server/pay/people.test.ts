/*
 * Checks that what people are owed agrees with what a city's days cost, and that reading a period
 * leaves no day in memory. Each test opens its own city, changes it by requests or straight in its
 * records, and then reads the people's rows. Those reads leave out open days unless told
 * otherwise, so closing or reopening a date changes the result even when no shift changes.
 */
import { expect, test } from "vitest";
import { sumOf } from "../../lib/domain/money";
import { asRecord } from "../../lib/parse";
import { cityByCode } from "../ground/rights";
import { TEST_DATE } from "../in-process";
import { sumsBetween } from "../summary/periods";
import { openCity } from "../summary/summary.fixture";
import { cardOf } from "../team/cards";
import { dayOf, knownDates, openedDay } from "../workday/days";
import { financeOf } from "../workday/finance";
import { addShift, blankShiftFields } from "../workday/records";
import { awardsOf } from "./awards";
import { totalOf } from "./payout";
import { daysInEveryCity, daysOfEmployee, peopleOn, personDays, totalsByPerson } from "./people";
import { duelPostingsOf } from "./postings";

const EVER = { from: "2000-01-01", to: TEST_DATE };
const JULY = { from: "2026-07-01", to: "2026-07-31" };

test.each(["severogorsk", "zarechye", "aksai"])(
  "the people of %s are paid exactly what its days cost, and their awards",
  (code) => {
    const { city } = openCity(code);
    const days = sumsBetween(city, EVER).total;
    // A part that came to zero would agree without proving anything, so the smallest of the three
    // has to be above zero.
    expect(Math.min(days.traineeSalary, days.referralBonus, days.bonus)).toBeGreaterThan(0);
    // Awards are added apart because the days' own bonus sum does not hold them, while a person's
    // payout does. `awardsOf` is not cut to a period here, so the sums agree only while no award
    // lies outside EVER.
    expect(totalOf(totalsByPerson(city, EVER, { withOpenDays: true }))).toMatchObject({
      shifts: days.exits,
      revenue: days.baseSum,
      addonSales: days.addonSales,
      salary: days.basePhotoSalary,
      trainee: days.traineeSalary,
      payout:
        days.photoSalary +
        days.traineeSalary +
        days.referralBonus +
        days.bonus +
        sumOf(awardsOf(city), ({ amount }) => amount),
    });
  },
);

test("history is read without keeping its days, and what is kept equals the days themselves", () => {
  const { city } = openCity();
  const first = personDays(city, EVER);
  // The first read must have left no day in memory, or the second one would no longer go the way
  // of unopened days.
  expect(knownDates(city, EVER).filter((date) => openedDay(city, date))).toEqual([]);
  expect(personDays(city, EVER)).toEqual(first);
  // From here on each date is in memory, so whether it counts is read from the opened day and no
  // longer from its place before the server's start.
  for (const date of knownDates(city, EVER)) dayOf(city, date);
  expect(personDays(city, EVER)).toEqual(first);
});

test("a check raises the takings of a first day, and three people are owed their part once the day is closed", async () => {
  const { city, post } = openCity();
  const date = "2026-07-20";
  const people = { trainee_employee_id: "101", referral_enabled: true, referrer_employee_id: "102" };
  const newcomer = { employee_name: "Новичок", level_code: "P", revenue: 5000, location_name: "Причал", ...people };
  const shift = await post("/api/work-day/shift", { date, ...newcomer });
  const { id } = asRecord(shift.body.shift);
  await post("/api/checks/manual", { date, shift_id: id, employee_id: "", amount: 350 });
  // The manager says that it comes on top of the typed total.
  await post("/api/work-day/shift", { date, id, revenue: 5350 });
  // The three pays come off the takings: 1338 + 535 + 268 = 2141, and 5350 - 2141 = 3209.
  expect(financeOf(dayOf(city, date)).net).toBe(3209);

  const owed = () => personDays(city, { from: date, to: date }).map(({ revenue, payout }) => [revenue, payout]);
  // The rows exist already, but `personDays` drops those of an open day.
  expect(owed()).toEqual([]);
  await post("/api/work-day/commit", { date, status: "closed", plan: 10_000 });
  expect(owed()).toEqual([
    [5350, 1338],
    [0, 535],
    [0, 268],
  ]);
});

test("trainer and referrer are paid without a shift; two shifts are one exit; a typed name finds its card", async () => {
  const { city, post } = openCity();
  const date = "2026-07-20";
  const firstDay = { employee_name: "Новичок", level_code: "P", revenue: 5350 };
  const helpers = { trainee_employee_id: "101", referral_enabled: true, referrer_employee_id: "102" };
  // The second name differs from the first by a leading space and a small letter and must join it.
  // The third has small letters and a double space, and must still land on card 103.
  for (const shift of [
    { ...firstDay, ...helpers, trainee_name: "Анна Ветрова" },
    { ...firstDay, employee_name: " новичок", revenue: 1000, bonus: 200 },
    { employee_name: "марья  ёлкина", level_code: "SH", revenue: 5350 },
  ]) {
    expect((await post("/api/work-day/shift", { date, ...shift })).status).toBe(200);
  }
  // `peopleOn` answers although the day is open. The newcomer gets 1338 + 250 for two shifts and
  // the bonus of 200, so 1788.
  expect(peopleOn(city, date)).toMatchObject([
    { name: "Новичок", employeeId: "", shifts: 2, exits: 1, revenue: 6350, salary: 1338 + 250, payout: 1788 },
    { employeeId: "101", exits: 0, trainee: 535, payout: 535 },
    { employeeId: "102", name: "Тимур Садыков", exits: 0, referralBonus: 268, payout: 268 },
    { employeeId: "103", salary: 1873, payout: 1873 },
  ]);
});

test("work in two cities on one date is one exit with the takings of both", async () => {
  const { city, server } = openCity();
  const there = cityByCode(server.world, "primorsk");
  const [one] = daysOfEmployee(city, "101", JULY);
  const { date = "", revenue = 0 } = one ?? {};
  // Written straight into the record, which also opens the day there. `daysInEveryCity` finds the
  // second city through its opened days.
  addShift(dayOf(there, date), {
    ...blankShiftFields(),
    employee_id: "101",
    employee_name: "Анна Ветрова",
    revenue: 700,
  });
  const card = cardOf(server.world, "101");
  const [row] = card ? daysInEveryCity(card, { from: date, to: date }) : [];
  // Shifts and takings are added up, while exits take the larger of the two cities' values, so 1
  // and 1 stay 1.
  expect(row).toMatchObject({ exits: 1, shifts: 2, revenue: revenue + 700 });
});

test("a day counts while it is closed, also when its figures had been kept", async () => {
  const { city, post } = openCity();
  // Rows without a shift are passed over, since an award has a row even on a date that is not
  // closed.
  const dates = () => new Set(personDays(city, JULY).flatMap(({ date, shifts }) => (shifts ? date : [])));
  // This read comes before the changes on purpose: figures kept by it must not outlive the
  // reopening below.
  expect([dates().has("2026-07-15"), dates().has(TEST_DATE)]).toEqual([true, false]);
  await post("/api/work-day/reopen", { date: "2026-07-15", reason: "сверка" });
  await post("/api/work-day/commit", { date: TEST_DATE, status: "closed" });
  expect([dates().has("2026-07-15"), dates().has(TEST_DATE)]).toEqual([false, true]);
});

test("a duel moves money between two payouts and leaves the city's alone", () => {
  const { city } = openCity();
  const payouts = () => ["101", "114"].map((id) => totalOf(daysOfEmployee(city, id, JULY)).payout);
  const whole = () => [sumOf(totalsByPerson(city, JULY), ({ payout }) => payout), sumsBetween(city, JULY)];
  // Both readings are taken before the push, because the functions read the postings anew at each
  // call.
  const [[winner = 0, loser = 0], before] = [payouts(), whole()];
  duelPostingsOf(city).push(
    { date: "2026-07-10", employeeId: "101", name: "", amount: 300 },
    { date: "2026-07-10", employeeId: "114", name: "", amount: -300 },
  );
  expect(payouts()).toEqual([winner + 300, loser - 300]);
  expect(whole()).toEqual(before);
});
