// A shift's takings are the sum of its checks, until somebody types a total.
import { sumOf } from "../../lib/domain/money";
import { activeChecks, type Check, type Day, type Shift, type TypedTakings } from "./records";

/**
 * At 18:00 a manager types 10 000 ₽ while the checks add up to 8 000 ₽. That is all the money taken until 18:00.
 * A check of 500 ₽ from 17:30 that arrives late is part of it: the takings stay 10 000 ₽. One from 18:30 is added: 10 500 ₽.
 * Only if the checks from before 18:00 add up to more than was typed, as after a correction, do they raise the takings.
 */
export function takingsWith({ amount: typed, covers }: TypedTakings, checks: readonly Pick<Check, "id" | "amount">[]) {
  const covered = checks.filter(({ id }) => covers.has(id));
  const later = checks.filter(({ id }) => !covers.has(id));
  // 7 000 ₽ typed over checks of 8 000 ₽ says that 1 000 ₽ are missing, until one of these checks is corrected down.
  const known = sumOf(covered, ({ id, amount }) => Math.min(amount, covers.get(id) ?? 0));
  const missing = Math.max(0, known - typed);
  return Math.max(typed, sumOf(covered, ({ amount }) => amount) - missing) + sumOf(later, ({ amount }) => amount);
}

/** Of a shift whose takings somebody has typed as they are now. A total that says no more than its checks goes on following them. */
export function noteTypedTakings(day: Day, shift: Shift, at: number): void {
  const checks = activeChecks(day, shift);
  const amount = shift.fields.revenue;
  const covers = new Map(checks.map((check) => [check.id, check.amount]));
  shift.typedTakings = sumOf(checks, (check) => check.amount) === amount ? undefined : { amount, at, covers };
}

/** What the shift has taken, now that its checks came to another sum than `before`. */
export function takingsAfterChecks(day: Day, shift: Shift, before: number): number {
  const checks = activeChecks(day, shift);
  if (shift.typedTakings) return takingsWith(shift.typedTakings, checks);
  return Math.max(0, shift.fields.revenue + sumOf(checks, ({ amount }) => amount) - before);
}

/**
 * Checks that came after the total was typed, and of which nobody has said yet whether the total already holds them. Until then they
 * count: 5 000 ₽ and a check of 2 000 ₽ are 7 000 ₽, also where all checks now come to just the 5 000 ₽. That may be chance.
 */
export function addedChecks(day: Day, shift: Shift): Check[] {
  const { typedTakings: typed } = shift;
  return typed ? activeChecks(day, shift).filter(({ id }) => !typed.covers.has(id) && !typed.agreed?.includes(id)) : [];
}
