// Whom a period's payroll is about. Namesakes share a row.
import type { Period } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import type { City } from "../ground/world";
import type { PersonDay } from "../pay/day-people";
import { totalsByPerson } from "../pay/people";
import { isPartOf } from "../summary/periods";
import { type Payout, payeeName, payoutsOf } from "./records";

interface Payee {
  name: string;
  days: PersonDay[];
  payouts: Payout[];
  /** Those for a month's decades. */
  ofParts: Payout[];
}

/**
 * Somebody who was paid for the period or for a part of it has a row also when it owes them nothing. With a planned payout, as
 * it would be after that.
 */
export function payeesOf(city: City, period: Period, planned: readonly Payout[] = []): Payee[] {
  const payees = new Map<string, Payee>();
  function payee(name: string): Payee {
    const known = payees.get(nameKey(name)) ?? { name, days: [], payouts: [], ofParts: [] };
    payees.set(nameKey(name), known);
    return known;
  }
  for (const { name, days } of totalsByPerson(city, period)) payee(name).days.push(...days);
  for (const payout of [...payoutsOf(city, period.from.slice(0, 7)), ...planned]) {
    if (!isPartOf(period, payout)) continue;
    const { payouts, ofParts } = payee(payeeName(city, payout));
    const isOwn = payout.from === period.from && payout.to === period.to;
    (isOwn ? payouts : ofParts).push(payout);
  }
  return [...payees.values()];
}
