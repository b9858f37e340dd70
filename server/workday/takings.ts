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

/**
 * Whether the checks have caught up with the typed total. At 21:00 somebody reports 5 000 ₽ while the checks add up to 3 000 ₽,
 * and then enters the last check of 2 000 ₽: from now on the takings follow the checks. Checks that a manager has agreed to
 * add on top don't count here.
 */
function saysNoMore({ amount, agreed = [] }: TypedTakings, checks: readonly Check[]): boolean {
  return sumOf(checks, (check) => (agreed.includes(check.id) ? 0 : check.amount)) === amount;
}

/** Of a shift whose takings somebody has typed as they are now. */
export function noteTypedTakings(day: Day, shift: Shift, at: number): void {
  const checks = activeChecks(day, shift);
  const covers = new Map(checks.map((check) => [check.id, check.amount]));
  const typed = { amount: shift.fields.revenue, at, covers };
  shift.typedTakings = saysNoMore(typed, checks) ? undefined : typed;
}

/** What the shift has taken, now that its checks came to another sum than `before`. */
export function takingsAfterChecks(day: Day, shift: Shift, before: number): number {
  const checks = activeChecks(day, shift);
  const total = sumOf(checks, ({ amount }) => amount);
  const { typedTakings: typed, fields } = shift;
  if (!typed) return Math.max(0, fields.revenue + total - before);
  if (!saysNoMore(typed, checks)) return takingsWith(typed, checks);
  shift.typedTakings = undefined;
  return total;
}

/** Checks that came after the total was typed, and of which nobody has said yet whether the total already holds them. */
export function addedChecks(day: Day, shift: Shift): Check[] {
  const { typedTakings: typed } = shift;
  return typed ? activeChecks(day, shift).filter(({ id }) => !typed.covers.has(id) && !typed.agreed?.includes(id)) : [];
}
