// What a payout or a comment stands on while it waits on a device: one context for all of a city's payouts.
import { addMonthsIso } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { cityDateIso, dottedDate } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import type { Marks } from "../ground/offline/chain";
import type { Entity } from "../ground/offline/operation";
import type { City } from "../ground/world";
import type { Person } from "../pay/payout";
import { businessDate } from "../workday/days";
import { knownPayouts, type Payout, payoutEntry, payoutsOf } from "./records";

export const paidFact = ({ employeeId, name }: Person) => `paid ${employeeId || nameKey(name)}`;
export const noteFact = ({ id }: Pick<Payout, "id">) => `note ${id}`;

/**
 * Seeded payouts come with the month that is read, so only those that somebody has made can outdate a payout. Their order is
 * that of the list in which they came, and tells nothing.
 */
function factsOf(payouts: readonly Payout[]): Marks {
  const facts: Record<string, string[]> = {};
  for (const payout of payouts.filter(({ clientKey }) => clientKey !== undefined)) {
    const name = paidFact(payout);
    facts[name] = [...(facts[name] ?? []), payout.id].sort();
  }
  return { ...facts, ...Object.fromEntries(payouts.map((payout) => [noteFact(payout), payout.note])) };
}

export const payrollMarks = (city: City) => factsOf(knownPayouts(city));

/** Of this month and the last, in which people are being paid. */
function listedPayouts(city: City): Payout[] {
  const month = businessDate(city).slice(0, 7);
  return [month, addMonthsIso(month, -1)].flatMap((each) => payoutsOf(city, each).toReversed());
}

function payrollBaseline(city: City) {
  const listed = listedPayouts(city);
  const made = knownPayouts(city).filter((payout) => payout.clientKey !== undefined && !listed.includes(payout));
  return { kind: "payroll", city: city.code, facts: factsOf([...listed, ...made]) };
}

export const payrollEntity: Entity<{ city: City }> = {
  entityKey: ({ city }) => `finance:payroll:${city.code}`,
  baseline: ({ city }) => payrollBaseline(city),
  conflictCode: "FINANCE_CONFLICT",
  marks: ({ city }) => payrollMarks(city),
};

export function payrollContext(city: City) {
  const employees = city.employees.map(({ id, fullName, status }) => ({
    employee_id: id,
    employee_name: fullName,
    status,
  }));
  const payouts = listedPayouts(city).map((payout) => {
    const entry = payoutEntry(city, payout);
    const paidOn = dottedDate(cityDateIso(city.timezone, new Date(payout.paidAt)));
    const label = [entry.employee, formatAmount(entry.amount, city.currencyCode, "ru-RU"), paidOn].join(" · ");
    return { ...entry, city: city.code, employee: label };
  });
  return { current: payrollBaseline(city), display: { employees, payouts } };
}
