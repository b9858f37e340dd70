// The payroll computes no pay: it groups the people's figures of closed days by name, and sets the payouts beside them.
import type { PayrollFigures, PayrollReport, PayslipReport } from "../../contracts/payroll";
import { type Period, payrollRange } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { leftToPay, paidStatusOf } from "../../lib/domain/payouts";
import type { City, Employee } from "../ground/world";
import { awardsOf } from "../pay/awards";
import type { PersonDay } from "../pay/day-people";
import { type PersonFigures, totalOf } from "../pay/payout";
import { totalsByPerson } from "../pay/people";
import { businessDate, knownDates } from "../workday/days";
import { type Payout, payeeName, payoutEntry, payoutsOf, payoutsTo, payoutsWithin, totalPaid } from "./records";

interface Payee {
  name: string;
  days: PersonDay[];
  payouts: Payout[];
}

/** Somebody who was paid for the period or for a part of it has a row also when it owes them nothing. */
function payeesOf(city: City, period: Period): Payee[] {
  const payees = new Map<string, Payee>();
  function payee(name: string): Payee {
    const known = payees.get(nameKey(name)) ?? { name, days: [], payouts: [] };
    payees.set(nameKey(name), known);
    return known;
  }
  for (const { name, days } of totalsByPerson(city, period)) payee(name).days.push(...days);
  for (const payout of payoutsOf(city, period.from.slice(0, 7))) {
    if (payout.from < period.from || payout.to > period.to) continue;
    const { payouts } = payee(payeeName(city, payout));
    if (payout.from === period.from && payout.to === period.to) payouts.push(payout);
  }
  return [...payees.values()];
}

function figuresOf(total: PersonFigures, payouts: readonly Payout[]): PayrollFigures {
  const { exits, revenue, salary, addonSales, instantPhotoSales, addonSalary, bonus, trainee, referralBonus } = total;
  return {
    exits,
    revenue,
    salary,
    addonRevenue: addonSales,
    addonInstantPhoto: instantPhotoSales,
    addonKeychain: addonSales - instantPhotoSales,
    addonSalary,
    bonus,
    trainee,
    referralBonus,
    postings: total.payout - salary - addonSalary - bonus - trainee - referralBonus,
    payout: total.payout,
    paid: totalPaid(payouts),
  };
}

/**
 * By name, how much more than their pay somebody got for the month's other decades. A surplus goes to the earliest that is
 * not paid yet; later ones say nothing.
 */
function surplusesBeside(city: City, period: Period): Map<string, number> {
  const decades = ["1", "2", "3"].map((decade) => payrollRange(period.from.slice(0, 7), decade));
  const isDecade = decades.some(({ from, to }) => from === period.from && to === period.to);
  const others = isDecade ? decades.filter(({ from }) => from !== period.from) : [];
  const surpluses = new Map<string, number>();
  for (const other of others) {
    for (const { name, days, payouts } of payeesOf(city, other)) {
      const { payout, paid } = figuresOf(totalOf(days), payouts);
      if (paid <= 0 && payout >= 0 && other.from > period.from) continue;
      surpluses.set(nameKey(name), (surpluses.get(nameKey(name)) ?? 0) + paid - payout);
    }
  }
  return surpluses;
}

/** Largest pay first. */
export function payrollOf(city: City, period: Period): PayrollReport {
  const payees = payeesOf(city, period);
  const surpluses = surplusesBeside(city, period);
  const rows = payees.map(({ name, days, payouts }) => {
    const overlapping = payoutsWithin(city, name, period).filter((other) => !payouts.includes(other));
    const paidOverlapping = totalPaid(overlapping);
    const surplusBeside = surpluses.get(nameKey(name)) ?? 0;
    return { employee: name, ...figuresOf(totalOf(days), payouts), paidOverlapping, surplusBeside };
  });
  const totals = figuresOf(
    totalOf(payees.flatMap(({ days }) => days)),
    payees.flatMap(({ payouts }) => payouts),
  );
  return { rows: rows.sort((one, other) => other.payout - one.payout), totals };
}

/** Whether somebody has not been paid in full for some month. A row without a name can be paid to nobody. */
export function owesSalaries(city: City): boolean {
  // A bonus may be approved in a month in which nobody went out any more.
  const dates = [...knownDates(city, { from: "", to: businessDate(city) }), ...awardsOf(city).map(({ date }) => date)];
  const months = [...new Set(dates.map((date) => date.slice(0, 7)))].reverse();
  return months.some((month) =>
    payrollOf(city, payrollRange(month, "month")).rows.some((row) => row.employee !== "" && leftToPay(row, true) > 0),
  );
}

export function payslipOf(city: City, { fullName, level }: Employee, month: string): PayslipReport {
  const payees = payeesOf(city, payrollRange(month, "month"));
  const days = payees.find(({ name }) => nameKey(name) === nameKey(fullName))?.days ?? [];
  const payouts = payoutsTo(city, fullName, month);
  const total = totalOf(days);
  const { salary, bonus, trainee, referralBonus, postings, payout, paid } = figuresOf(total, payouts);
  const addonPay = {
    addonInstantPhotoSalary: total.instantPhotoSalary,
    addonKeychainSalary: total.addonSalary - total.instantPhotoSalary,
  };
  const breakdown = [...new Set(days.map(({ date }) => date))].sort().map((date) => {
    const day = totalOf(days.filter((row) => row.date === date));
    return { date, revenue: day.revenue, payout: day.payout };
  });
  return {
    employee: fullName,
    level,
    month,
    gross: { salary, ...addonPay, bonus, trainee, referralBonus, postings, total: payout },
    shifts: total.shifts,
    exits: total.exits,
    revenue: total.revenue,
    addonRevenue: total.addonSales,
    paid,
    paidStatus: paidStatusOf(paid, leftToPay({ payout, paid }, true)),
    breakdown,
    payouts: payouts.map((made) => payoutEntry(city, made)).reverse(),
  };
}
