// A shift's takings are the sum of its checks, until somebody types a total.
import { sumOf } from "../../lib/domain/money";
import { activeChecks, type Check, type Day, type Shift, type TypedTakings } from "./records";

/**
 * Whoever types a total names all the money until then. So the checks that it covers raise it only where it is too low for
 * them, however late they arrive and whatever they are corrected to, and only later ones are added.
 */
export function takingsWith({ amount: typed, covers }: TypedTakings, checks: readonly Pick<Check, "id" | "amount">[]) {
  const covered = checks.filter(({ id }) => covers.has(id));
  const later = checks.filter(({ id }) => !covers.has(id));
  // Lower than the checks that were known, it says that money is missing, until one of them is put right.
  const known = sumOf(covered, ({ id, amount }) => Math.min(amount, covers.get(id) ?? 0));
  const missing = Math.max(0, known - typed);
  return Math.max(typed, sumOf(covered, ({ amount }) => amount) - missing) + sumOf(later, ({ amount }) => amount);
}

/**
 * Whether the typed total and the checks are the same money. At nine somebody tells 5 000 ₽ while 3 000 are in, and then enters
 * the last check of 2 000: from now on the takings follow the checks. Later checks that a manager has agreed to are on top.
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

/** The checks on top of a typed total that nobody has agreed to yet: they may be in it. */
export function addedChecks(day: Day, shift: Shift): Check[] {
  const { typedTakings: typed } = shift;
  return typed ? activeChecks(day, shift).filter(({ id }) => !typed.covers.has(id) && !typed.agreed?.includes(id)) : [];
}
