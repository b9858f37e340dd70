// Namesakes share a row of the payroll, and nobody who pays it can say which of them is meant.
import type { Period } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { sumOf } from "../../lib/domain/money";
import { newId } from "../ground/records";
import type { City, Employee } from "../ground/world";
import type { Person } from "../pay/payout";
import { totalsByPerson } from "../pay/people";
import { isPartOf } from "../summary/periods";
import { knownPayouts, type Payout, payeeName, payoutsOf, payoutsTo, totalPaid } from "./records";

const isNamed = (name: string) => (person: { name: string }) => nameKey(person.name) === nameKey(name);

/** Also while only one of them has earned anything: the payout may stand under the other. */
export function isSharedRow(city: City, { employeeId, name }: Person, period: Period): boolean {
  const cards = city.employees.map(({ id, fullName }) => ({ employeeId: id, name: fullName }));
  const people = [...totalsByPerson(city, period), ...cards].filter(isNamed(name));
  return people.some((person) => person.employeeId !== employeeId);
}

/**
 * What one person's cabinet counts as paid of a month's or a decade's row: what stands under them, as far as they have earned it,
 * and at least what its other people have not earned.
 */
export function paidOfRow(city: City, { id, fullName }: Employee, period: Period): number {
  const people = totalsByPerson(city, period).filter(isNamed(fullName));
  const earned = sumOf(people, ({ employeeId, payout }) => (employeeId === id ? payout : 0));
  const payouts = payoutsTo(city, fullName, period.from.slice(0, 7)).filter((payout) => isPartOf(period, payout));
  const own = totalPaid(payouts.filter(({ employeeId }) => employeeId === id));
  return Math.max(totalPaid(payouts) - sumOf(people, ({ payout }) => payout) + earned, Math.min(own, earned));
}

/** For the payout's period, without what was paid for it and for its decades. */
function owedTo(city: City, name: string, { employeeId, payout }: { employeeId: string; payout: number }, of: Payout) {
  const own = payoutsTo(city, name, of.from.slice(0, 7)).filter(
    (other) => other.employeeId === employeeId && isPartOf(of, other),
  );
  return totalPaid([{ amount: payout - totalPaid(own) }]);
}

/** Before their rows part: what one of them was paid beyond their pay was the other's, who would be paid once more. */
export function divideSharedPayouts(city: City, name: string): void {
  const length = ({ from, to }: Payout) => Date.parse(to) - Date.parse(from);
  const isOfRow = isNamed(name);
  const shared = knownPayouts(city).filter((payout) => payout.isShared && isOfRow({ name: payeeName(city, payout) }));
  for (const paid of shared.sort((one, other) => length(one) - length(other))) {
    const people = totalsByPerson(city, paid).filter(isOfRow);
    const { employeeId } = paid;
    const payee = people.find((person) => person.employeeId === employeeId) ?? { employeeId, payout: 0 };
    for (const namesake of people) {
      const surplus = Math.min(paid.amount, -owedTo(city, name, payee, paid));
      const amount = namesake === payee ? 0 : Math.min(surplus, owedTo(city, name, namesake, paid));
      if (amount <= 0) continue;
      if (amount === paid.amount) {
        paid.employeeId = namesake.employeeId;
        break;
      }
      const part: Payout = { ...paid, id: newId(city.world), employeeId: namesake.employeeId, amount, clientKey: "" };
      paid.amount = totalPaid([paid, { amount: -amount }]);
      const payouts = payoutsOf(city, paid.from.slice(0, 7));
      payouts.splice(payouts.indexOf(paid) + 1, 0, part);
    }
  }
}
