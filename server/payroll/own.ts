// What has become of one person's pay, for their own eyes: by the payroll's rows of every city that pays them in one currency.
import type { PortalSettlement } from "../../contracts/portal-today";
import type { Period } from "../../lib/domain/calendar";
import { cityDateIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import type { City, Employee } from "../ground/world";
import { totalOf } from "../pay/payout";
import { daysOfEmployee, otherCitiesOf } from "../pay/people";
import { isPartOf } from "../summary/periods";
import { settledBeside } from "./credits";
import { paidOfRow } from "./namesakes";
import { openDatesIn } from "./open-days";
import { payoutsTo, totalPaid } from "./records";

/** Of a decade or a month. A row that namesakes share counts as far as it is theirs. */
function ownRow(city: City, employee: Employee, period: Period) {
  const { id, fullName } = employee;
  const beside = settledBeside(city, period)(fullName);
  return {
    payout: totalOf(daysOfEmployee(city, id, period)).payout,
    paid: paidOfRow(city, employee, period) + beside.paidWithMonth,
    ...beside,
  };
}

export function leftIn(city: City, employee: Employee, period: Period): number {
  return leftToPay(ownRow(city, employee, period));
}

/** On which they worked, and which are in no figure yet. */
export function openDatesOf(home: City, { id }: Employee, period: Period): string[] {
  const dates = [home, ...otherCitiesOf(home, id)].flatMap((city) => openDatesIn(city, id, period));
  return [...new Set(dates)].sort();
}

export function settlementOf(home: City, employee: Employee, period: Period): PortalSettlement & { overpaid: number } {
  const rows = [home, ...otherCitiesOf(home, employee.id)].map((city) => {
    const row = ownRow(city, employee, period);
    const entries = payoutsTo(city, employee.fullName, period.from.slice(0, 7))
      .filter((entry) => isPartOf(period, entry) || (row.paidWithMonth > 0 && isPartOf(entry, period)))
      .map((entry) => ({ ...entry, date: cityDateIso(city.timezone, new Date(entry.paidAt)) }));
    return { ...row, entries: row.paid ? entries : [] };
  });
  const [payout, openPaid] = [sumOf(rows, (row) => row.payout), sumOf(rows, (row) => row.openPaid)];
  const settled = totalPaid(rows.map(({ paid }) => ({ amount: paid })));
  const left = sumOf(rows, leftToPay);

  const entries = rows.flatMap((row) => row.entries);
  const credits = entries.filter((entry) => entry.creditBeside && isPartOf(period, entry));
  const credited = sumOf(credits, ({ amount }) => amount);
  const paid = settled - credited;
  const dates = entries.flatMap(({ creditBeside, date }) => (creditBeside ? [] : date)).sort();
  const overpaid = overpaidOf({ payout, paid: settled, openPaid });
  // After a move the new city may have paid too much while the old one still owes: neither takes it off the other's pay.
  const beyond = Math.max(overpaid + Math.max(0, -credited), Math.round(paid + left - payout - openPaid));
  // What a lost duel has cost beyond the pay is taken off the next one, too, but nobody was handed it.
  const advance = Math.min(paid, beyond);
  // One city has paid 700 ₽ too much, and so another pays 700 ₽ less for the same days: nothing was taken off.
  const unpaid = Math.max(0, Math.round(payout + openPaid + advance - paid - left));
  const takenOffFor = [
    ...credits.flatMap(({ amount, creditBeside }) => (creditBeside && amount > 0 ? creditBeside : [])),
    ...rows.flatMap(({ surplusPeriods }) => surplusPeriods),
  ].filter((part) => !isPartOf(period, part));
  return {
    paid,
    payouts: dates.length,
    paidAt: dates.at(-1) ?? "",
    left,
    takenOff: Math.min(unpaid, Math.max(0, credited) + sumOf(rows, takenOff)),
    takenOffFor,
    advance,
    overpaid,
  };
}
