/*
 * Invents the owners' books that a new world starts with: partners, expenses, payments and closed
 * months. Everything hangs on the start date, from which the list of months is counted back;
 * entries dated after it are dropped. Amounts come from a generator keyed by month or from the
 * cities' shifts, and the results are the initial contents of the stores in `records.ts`.
 */
import type { DirectorPartner } from "../../contracts/director";
import { addMonthsIso } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { isInNetworkCurrency } from "../../lib/domain/director";
import { sumOf } from "../../lib/domain/money";
import { HOUR_MS } from "../../lib/durations";
import { timestamp, utcTime, type World } from "../ground/world";
import { seededFile } from "../seed/files";
import { randomFor } from "../seed/random";
import type { DirectorExpense, MonthClosure, PayIn } from "./records";

/** The owners' books begin this many months before the start; nothing is carried over from earlier ones. */
const MONTHS_OF_BOOKS = 6;
const OWNER = "Виктор Лерант";

/** A little less than a shift really leaves the company in a month, so that something is always carried over. */
const PAID_OUT_PER_SHIFT = 53_000;

/** Day of the month, comment, least and most in thousands. */
const MONTHLY_EXPENSES = [
  ["03", "Аренда офиса", 45, 45],
  ["10", "Бухгалтерия", 18, 24],
  ["17", "Сервер и связь", 6, 9],
  ["22", "Ремонт техники", 8, 30],
] as const;

/**
 * The first city's seeded date decides; a world without cities falls back to the date on which the
 * server started.
 */
function startDate(world: World): string {
  return world.cities[0]?.seed.today ?? timestamp(world.startedAt).slice(0, 10);
}

export function firstMonthOfBooks(world: World): string {
  return addMonthsIso(startDate(world).slice(0, 7), -MONTHS_OF_BOOKS);
}

/** Oldest first; the last is the month in which the server started. */
function seededMonths(world: World): string[] {
  // The extra one is the starting month itself: a start in 2025-07 gives seven months, 2025-01 to
  // 2025-07.
  return Array.from({ length: MONTHS_OF_BOOKS + 1 }, (_unused, place) => addMonthsIso(firstMonthOfBooks(world), place));
}

/**
 * Capped at the server's start, so that an entry dated on the starting day is not stamped in the
 * future.
 */
function noonOf(world: World, date: string): number {
  return Math.min(Date.parse(`${date}T09:00Z`), world.startedAt);
}

/**
 * Shares are fractions that add up to 1. Each call returns new objects, so closures do not share
 * theirs with the current owners.
 */
export function seedPartners(): DirectorPartner[] {
  return [
    { key: "owner", label: "Лерант", pct: 0.6 },
    { key: "zorvik", label: "Зорвика", pct: 0.4 },
  ];
}

/**
 * The three picked fields are required; whatever else a line sets overrides the defaults in
 * `seedDirectorExpenses`.
 */
type ExpenseLine = Pick<DirectorExpense, "date" | "amount" | "comment"> & Partial<DirectorExpense>;

function expenseLines(world: World, month: string): ExpenseLine[] {
  const random = randomFor(`${month} director expenses`);
  // Only the first row, at place 0, gets a file; the others have none.
  const usual = MONTHLY_EXPENSES.map(([day, comment, least, most], place) => ({
    date: `${month}-${day}`,
    comment,
    amount: random.between(least, most) * 1000,
    files: place ? [] : [seededFile("pdf", 1, "Счёт", `${month}-${day}`)],
  }));
  // The last two months also get a refund and a voided expense. Both are dated the 1st and placed
  // before the usual lines, which keeps the books oldest first.
  if (!seededMonths(world).slice(-2).includes(month)) return usual;
  const date = `${month}-01`;
  const voided = { by: OWNER, at: noonOf(world, date), reason: "Внесено дважды" };
  return [
    { date, comment: "Возврат залога за стойку", amount: -5000 },
    { date, comment: "Печать баннеров", amount: 12_000, voided },
    ...usual,
  ];
}

export function seedDirectorExpenses(world: World): DirectorExpense[] {
  // Ids are given after the filter, so they run from 1 without gaps. The line is spread last,
  // letting its own `files` and `voided` win.
  return seededMonths(world)
    .flatMap((month) => expenseLines(world, month))
    .filter(({ date }) => date <= startDate(world))
    .map((line, place) => ({ id: String(place + 1), files: [], by: OWNER, at: noonOf(world, line.date), ...line }));
}

export function seedPayIns(world: World): PayIn[] {
  const cities = world.cities.filter(isInNetworkCurrency);
  // Adds the midpoint of each city's range: shifts from 4 to 6 a day count as 5.
  const shifts = sumOf(cities, ({ seed: { shiftsPerDay } }) => (shiftsPerDay[0] + shiftsPerDay[1]) / 2);
  // Two payments per month, the second on the 2nd of the next month. Listed this way the dates
  // already ascend, as the store requires.
  const instalments = seededMonths(world).flatMap((month) => [
    { month, date: `${month}-16`, comment: "Аванс" },
    { month, date: `${addMonthsIso(month, 1)}-02`, comment: "Остаток за месяц" },
  ]);
  const payIns = instalments
    .filter(({ date }) => date < startDate(world))
    .flatMap((instalment) => seedPartners().map((partner) => ({ ...instalment, partner })))
    .map(({ month, date, comment, partner }, place): PayIn => {
      // Half the partner's share, rounded to 10,000. With 20 shifts and 0.6 it is 636,000 / 2 =
      // 318,000, which becomes 320,000.
      const amount = Math.round((shifts * PAID_OUT_PER_SHIFT * partner.pct) / 2 / 10_000) * 10_000;
      // With two partners per instalment, even places belong to the first, so only that partner's
      // payments have a receipt.
      const receipt = place % 2 ? undefined : seededFile("picture", 1, "Перевод", date);
      const made = { by: OWNER, at: noonOf(world, date), changes: [] };
      return { id: place + 1, partner: partner.key, month, amount, comment, receipt, ...made };
    });
  // One payment for the month before the start shows a correction. Its amount is already the
  // corrected one; the history records 10,000 more as the earlier value.
  const corrected = payIns.find(({ month }) => month === seededMonths(world).at(-2));
  corrected?.changes.push({
    by: OWNER,
    at: utcTime(corrected.at + HOUR_MS),
    beforeAmount: corrected.amount + 10_000,
    afterAmount: corrected.amount,
    beforeComment: "",
    afterComment: corrected.comment,
  });
  return payIns;
}

/** Last month is left for the owner to close. */
export function seedClosures(world: World): Map<string, MonthClosure> {
  // The 3rd of the following month, a day after the second payment: 2025-03 closes on 2025-04-03.
  const closedAt = (month: string) => noonOf(world, addDaysIso(`${addMonthsIso(month, 1)}-01`, 2));
  const months = seededMonths(world).slice(0, -2);
  const terms = { closedBy: OWNER, partners: seedPartners() };
  return new Map(months.map((month) => [month, { closedAt: closedAt(month), ...terms }]));
}
