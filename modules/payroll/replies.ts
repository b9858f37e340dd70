/*
 * Turns loosely typed server replies into the payroll contracts that the screens rely on. Fields
 * are picked by name and passed through the converters of the parse library, so a field not named
 * here does not get through. Table rows and totals share one figure parser, rows and payslips
 * share the surplus parser, and payout history and payslips share the payout parser. Where the
 * server leaves out a total of the table or the history, it is summed from the parsed entries.
 */
import type {
  PayoutCredits,
  PayoutEntry,
  PayoutHistory,
  PayrollFigures,
  PayrollReport,
  PayslipReport,
  SurplusBeside,
} from "../../contracts/payroll";
import type { Reply } from "../../contracts/reply";
import { sumOf } from "../../lib/domain/money";
import { asNumber, asRecord, asRecords, asText, asTexts, numbersIn } from "../../lib/parse";

type Fields = Record<string, unknown>;

/**
 * The result's keys also serve `totalsOf` as the list of figures to sum, so a figure added here is
 * totalled as well.
 */
function parseFigures(row: Fields): PayrollFigures {
  return {
    exits: asNumber(row.exits),
    revenue: asNumber(row.revenue),
    salary: asNumber(row.salary),
    addonRevenue: asNumber(row.addonRevenue),
    addonInstantPhoto: asNumber(row.addonInstantPhoto),
    addonKeychain: asNumber(row.addonKeychain),
    addonSalary: asNumber(row.addonSalary),
    bonus: asNumber(row.bonus),
    trainee: asNumber(row.trainee),
    referralBonus: asNumber(row.referralBonus),
    duelAdjustment: asNumber(row.duelAdjustment),
    payout: asNumber(row.payout),
    paid: asNumber(row.paid),
  };
}

const parsePeriod = ({ from, to, city }: Fields) => ({ from: asText(from), to: asText(to), city: asText(city) });

export function parseCredits({ credits, openPaid, overpaid }: Reply): PayoutCredits {
  return {
    credits: asRecords(credits).map((credit) => ({ ...parsePeriod(credit), amount: asNumber(credit.amount) })),
    openPaid: asNumber(openPaid),
    overpaid: asNumber(overpaid),
  };
}

/**
 * These fields lie flat beside the others in a row or payslip, so the callers spread the result
 * into their own object.
 */
function parseSurplus({ surplusBeside, surplusPeriods, openPaid }: Fields): SurplusBeside {
  const periods = asRecords(surplusPeriods).map(parsePeriod);
  return { surplusBeside: asNumber(surplusBeside), surplusPeriods: periods, openPaid: asNumber(openPaid) };
}

/** A total that the server leaves out is the sum of the rows: 0 would say that nothing is owed. */
function totalsOf(told: unknown, rows: readonly PayrollFigures[]): PayrollFigures {
  // An empty record is parsed just for its keys, which saves a second list of figure names.
  const names = Object.keys(parseFigures({})) as (keyof PayrollFigures)[];
  const sums = Object.fromEntries(names.map((name) => [name, sumOf(rows, (row) => row[name])]));
  // The server's figures are spread last and win over the sums. With rows paying out 100 and 200
  // and a told `{ paid: 50 }`, `payout` becomes 300 while `paid` is 50 whatever the rows add up
  // to.
  return parseFigures({ ...sums, ...numbersIn(told) });
}

/** Largest pay first; equal ones keep the server's order. */
export function parsePayroll(reply: Reply): PayrollReport {
  // `paidOverlapping` is kept outside the shared figures, so it never enters the totals; the paid
  // block of the rail sums it from the rows itself.
  const rows = asRecords(reply.rows).map((row) => ({
    employee: asText(row.employee),
    paidOverlapping: asNumber(row.paidOverlapping),
    ...parseSurplus(row),
    ...parseFigures(row),
  }));
  // The sort works in place, which is harmless as `map` has just made the array, and the totals do
  // not depend on the order.
  return {
    rows: rows.sort((one, other) => other.payout - one.payout),
    totals: totalsOf(reply.totals, rows),
    openDates: asTexts(reply.openDates),
    earlierLeft: asNumber(reply.earlierLeft),
  };
}

function parsePayout(payout: Fields): PayoutEntry {
  return {
    id: asText(payout.id),
    employee: asText(payout.employee),
    note: asText(payout.note),
    amount: asNumber(payout.amount),
    paidAt: asText(payout.paidAt),
    paidByName: asText(payout.paidByName),
  };
}

export function parseHistory(reply: Reply): PayoutHistory {
  // Parsed before the result is built, because the fallback total needs the amounts as numbers:
  // 100 and 250 without a told total give 350.
  const items = asRecords(reply.items).map(parsePayout);
  return {
    month: asText(reply.month),
    total: asNumber(
      reply.total,
      sumOf(items, ({ amount }) => amount),
    ),
    items,
  };
}

export function parsePayslip(reply: Reply): PayslipReport {
  const gross = asRecord(reply.gross);
  // Only "paid" and "partial" are taken over as they are; another value, or none, becomes
  // "unpaid". Holding it in a constant lets the comparison below narrow its type to the allowed
  // words.
  const { paidStatus } = reply;
  return {
    employee: asText(reply.employee),
    level: asText(reply.level),
    month: asText(reply.month),
    gross: {
      salary: asNumber(gross.salary),
      addonInstantPhotoSalary: asNumber(gross.addonInstantPhotoSalary),
      addonKeychainSalary: asNumber(gross.addonKeychainSalary),
      bonus: asNumber(gross.bonus),
      trainee: asNumber(gross.trainee),
      referralBonus: asNumber(gross.referralBonus),
      duelAdjustment: asNumber(gross.duelAdjustment),
      total: asNumber(gross.total),
    },
    shifts: asNumber(reply.shifts),
    exits: asNumber(reply.exits),
    revenue: asNumber(reply.revenue),
    addonRevenue: asNumber(reply.addonRevenue),
    paid: asNumber(reply.paid),
    ...parseSurplus(reply),
    paidStatus: paidStatus === "paid" || paidStatus === "partial" ? paidStatus : "unpaid",
    breakdown: asRecords(reply.breakdown).map((day) => ({
      date: asText(day.date),
      revenue: asNumber(day.revenue),
      payout: asNumber(day.payout),
    })),
    openDates: asTexts(reply.openDates),
    payouts: asRecords(reply.payouts).map(parsePayout),
  };
}
