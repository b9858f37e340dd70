// The payroll computes no pay: it groups the people's figures of closed days by name, and sets the payouts beside them.
import type { PayrollFigures, PayrollReport, PayslipReport } from "../../contracts/payroll";
import { decadeOf, type Period, payrollRange } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { addDaysIso, cityDateIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { leftToPay, paidStatusOf, takenOff } from "../../lib/domain/payouts";
import { asNumbers } from "../../lib/parse";
import type { City, Employee } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { PAY_PARTS, type PersonFigures, totalOf } from "../pay/payout";
import { businessDate, knownDates } from "../workday/days";
import { settledBeside } from "./credits";
import { datesLeftOut, openDatesIn } from "./open-days";
import { payeesOf } from "./payees";
import { type Payout, payoutEntry, payoutsTo, totalPaid } from "./records";

/**
 * A person's row and the totals line both come through here, so they derive each figure alike.
 * Keychain revenue is whatever add-on sales are not instant photos: of 900 in add-ons with 600 in
 * photos, 300 remain.
 */
function figuresOf(total: PersonFigures, payouts: readonly Payout[]): PayrollFigures {
  const { exits, revenue, addonSales, instantPhotoSales, payout } = total;
  return {
    exits,
    revenue,
    addonRevenue: addonSales,
    addonInstantPhoto: instantPhotoSales,
    addonKeychain: addonSales - instantPhotoSales,
    ...asNumbers(total, PAY_PARTS),
    payout,
    paid: totalPaid(payouts),
  };
}

/** Largest pay first. */
export function payrollOf(city: City, period: Period): Omit<PayrollReport, "earlierLeft"> {
  const payees = payeesOf(city, period);
  // Called once for the whole period; the function it returns is then asked by name for each row.
  const surplusOf = settledBeside(city, period);
  const rows = payees.map(({ name, days, payouts, ofParts }) => {
    // Taken out of the spread because it is no field of its own in the row: it goes into
    // paidOverlapping below.
    const { paidWithMonth, ...surplus } = surplusOf(name);
    return {
      employee: name,
      ...figuresOf(totalOf(days), payouts),
      paidOverlapping: totalPaid(ofParts) + paidWithMonth,
      ...surplus,
    };
  });
  // Summed afresh from everybody's days and payouts, not from the finished rows, so the totals
  // have no overlapping or surplus figures.
  const totals = figuresOf(
    totalOf(payees.flatMap(({ days }) => days)),
    payees.flatMap(({ payouts }) => payouts),
  );
  const openDates = datesLeftOut(city, period);
  return { rows: rows.sort((one, other) => other.payout - one.payout), totals, openDates };
}

/** Whoever opens a new decade or month has to pay the last one first. Earlier ones are looked up for themselves. */
export function earlierLeft(city: City, { from, to }: Period): number {
  // The day is the city's own, which near midnight may differ from the server's.
  const today = cityDateIso(city.timezone, new Date(city.world.now()));
  // ISO dates compare correctly as text. A period that lies wholly in the past or the future
  // reports 0, and no second payroll is computed.
  if (today < from || today > to) return 0;
  // The day before the period names the one to look up: from 2026-06-11 it is 2026-06-10, in the
  // same month, but from 2026-06-01 it is 2026-05-31, so the month changes too.
  const last = addDaysIso(from, -1);
  const isDecade = decadeOf(from) === decadeOf(to);
  return sumOf(payrollOf(city, payrollRange(last.slice(0, 7), isDecade ? decadeOf(last) : "month")).rows, leftToPay);
}

/** Whether somebody has not been paid in full for some month. A row without a name can be paid to nobody. */
export function owesSalaries(city: City): boolean {
  // A bonus may be approved in a month in which nobody went out any more.
  const dates = [...knownDates(city, { from: "", to: businessDate(city) }), ...awardsOf(city).map(({ date }) => date)];
  // Many dates share a month, and each month costs a whole payroll, so duplicates are dropped
  // first. The search below stops at the first month with a debt.
  const months = [...new Set(dates.map((date) => date.slice(0, 7)))].reverse();
  return months.some((month) =>
    payrollOf(city, payrollRange(month, "month")).rows.some((row) => row.employee !== "" && leftToPay(row) > 0),
  );
}

/**
 * The person is matched by name key, as payoutsTo does, so days and payouts meet under the same
 * spelling rules. Without a matching payee the days are an empty list, while payouts are still
 * read on their own.
 */
export function payslipOf(city: City, { id, fullName, level }: Employee, month: string): PayslipReport {
  const period = payrollRange(month, "month");
  const payees = payeesOf(city, period);
  const days = payees.find(({ name }) => nameKey(name) === nameKey(fullName))?.days ?? [];
  const payouts = payoutsTo(city, fullName, month);
  const { paidWithMonth: _none, ...surplus } = settledBeside(city, period)(fullName);
  const total = totalOf(days);
  // The add-on pay leaves the other parts because gross shows it split in two: 500 with 200 for
  // instant photos becomes 200 and 300. Keeping it as well would count it twice against the total.
  const { addonSalary, ...otherPay } = asNumbers(total, PAY_PARTS);
  const [payout, paid] = [total.payout, totalPaid(payouts)];
  const row = { payout, paid, ...surplus };
  const addonPay = {
    addonInstantPhotoSalary: total.instantPhotoSalary,
    addonKeychainSalary: addonSalary - total.instantPhotoSalary,
  };
  // One date may stand in several of the person's rows; the set gives it a single line, whose
  // figures are summed over those rows. Sorting ISO text puts the dates in calendar order.
  const breakdown = [...new Set(days.map(({ date }) => date))].sort().map((date) => {
    const day = totalOf(days.filter((row) => row.date === date));
    return { date, revenue: day.revenue, payout: day.payout };
  });
  // Payouts come oldest first and are shown newest first. The reversal works on the new array from
  // map, so the stored month keeps its order.
  return {
    employee: fullName,
    level,
    month,
    gross: { ...otherPay, ...addonPay, total: payout },
    shifts: total.shifts,
    exits: total.exits,
    revenue: total.revenue,
    addonRevenue: total.addonSales,
    paid,
    paidStatus: paidStatusOf(paid, takenOff(row), leftToPay(row)),
    ...surplus,
    breakdown,
    openDates: openDatesIn(city, id, period),
    payouts: payouts.map((made) => payoutEntry(city, made)).reverse(),
  };
}
