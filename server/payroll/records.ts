// A payout is a fact on top of the payroll: it changes no day's figures.
import type { PayoutEntry } from "../../contracts/payroll";
import type { Period } from "../../lib/domain/calendar";
import { nameKey } from "../../lib/domain/checks";
import { sumOf } from "../../lib/domain/money";
import { cityRecords } from "../ground/records";
import { type City, utcTime } from "../ground/world";
import type { Person } from "../pay/payout";
import { cardOf } from "../team/cards";
import { seedPayoutsOfMonth } from "./seed";

export interface Payout extends Person, Period {
  id: string;
  amount: number;
  note: string;
  paidAt: number;
  paidByName: string;
  clientKey?: string;
  /** It paid a row that namesakes shared, and stands under one of them. */
  isShared?: boolean;
  /** Present on a credit, by which nobody was handed anything: it counts what was paid for one of the two for the other. */
  creditBeside?: Period;
}

/** Month by month, because a seeded payout needs the pay of its period. */
const months = cityRecords("payroll.months", () => new Map<string, Payout[]>());

/** Of all periods of that month, oldest first. */
export function payoutsOf(city: City, month: string): Payout[] {
  const payouts = months(city).get(month) ?? seedPayoutsOfMonth(city, month);
  months(city).set(month, payouts);
  return payouts;
}

/** Those of every month that has been read, which covers all that a client can name by id or key. */
export function knownPayouts(city: City): Payout[] {
  return [...months(city).values()].flat();
}

/** The card's name of today, so that a renamed person keeps what was paid. */
export function payeeName(city: City, { employeeId, name }: Person): string {
  return cardOf(city.world, employeeId)?.employee.fullName ?? name;
}

export function payoutsTo(city: City, name: string, month: string): Payout[] {
  return payoutsOf(city, month).filter((payout) => nameKey(payeeName(city, payout)) === nameKey(name));
}

/** Payouts may have hundredths, whose sum must not fall short of what is owed by a binary fraction. */
export function totalPaid(payouts: readonly { amount: number }[]): number {
  return Math.round(sumOf(payouts, ({ amount }) => amount * 100)) / 100;
}

export function payoutEntry(city: City, payout: Payout): PayoutEntry {
  const { id, note, amount, paidAt, paidByName } = payout;
  return { id, employee: payeeName(city, payout), note, amount, paidAt: utcTime(paidAt), paidByName };
}
