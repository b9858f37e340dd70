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

/** Of a shift whose takings somebody has typed as they are now. */
export function noteTypedTakings(day: Day, shift: Shift, at: number): void {
  const checks = activeChecks(day, shift);
  const amount = shift.fields.revenue;
  const covers = new Map(checks.map((check) => [check.id, check.amount]));
  // The sum of the checks says nothing beside them, and goes on following them.
  shift.typedTakings = sumOf(checks, (check) => check.amount) === amount ? undefined : { amount, at, covers };
}

/** The checks on top of a typed total that nobody has agreed to yet: they may be in it. */
export function addedChecks(day: Day, shift: Shift): Check[] {
  const { typedTakings: typed } = shift;
  return typed ? activeChecks(day, shift).filter(({ id }) => !typed.covers.has(id) && !typed.agreed?.includes(id)) : [];
}
