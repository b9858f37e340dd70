// A shift's takings are the sum of its checks, until somebody types a total. From then on a check can be in that total or come on
// top of it, and only a person knows which. All that is known, taken for granted and asked of a typed total stands in this file.
import type { ChecksInQuestion } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { latestFirst } from "./days";
import { activeChecks, type Check, type Day, liveShifts, type Shift, type TypedTakings } from "./records";
import { shiftsOf } from "./shifts-of";

const amountOf = ({ amount }: Pick<Check, "amount">) => amount;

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
  return Math.max(typed, sumOf(covered, amountOf) - missing) + sumOf(later, amountOf);
}

/** Of a shift whose takings somebody has typed as they are now. A total that says no more than its checks goes on following them. */
export function noteTypedTakings(day: Day, shift: Shift, at: number): void {
  const checks = activeChecks(day, shift);
  const amount = shift.fields.revenue;
  const covers = new Map(checks.map((check) => [check.id, check.amount]));
  shift.typedTakings = sumOf(checks, amountOf) === amount ? undefined : { amount, at, covers };
}

/** A check that was on its way, or held back, while somebody typed the total passes for a part of it until they are asked. */
export function noteArrival({ typedTakings: typed }: Shift, { id }: Check, madeAt: number): void {
  if (typed && madeAt <= typed.at) typed.covers.set(id, 0);
}

/** What the shift has taken, now that its checks came to another sum than `before`. */
export function takingsAfterChecks(day: Day, shift: Shift, before: number): number {
  const checks = activeChecks(day, shift);
  if (shift.typedTakings) return takingsWith(shift.typedTakings, checks);
  return Math.max(0, shift.fields.revenue + sumOf(checks, amountOf) - before);
}

export function isSession({ fields }: Pick<Shift, "fields">): boolean {
  return fields.level_code === "IF";
}

/** The same total without a check. If it held that one, it is as much lower. */
function totalWithout(typed: TypedTakings, { id }: Check): TypedTakings {
  const covers = new Map([...typed.covers].filter(([covered]) => covered !== id));
  return { ...typed, amount: typed.amount - (typed.covers.get(id) ?? 0), covers };
}

/**
 * What a session brings is typed on its card. If its photographer has punched the same money, too, that check stands in the street.
 * Only a person can say so, and is asked where it is exactly the session's sum. `typed` and `takings` are the street's without it.
 */
export function paymentInStreet(day: Day, shift: Shift) {
  const sessions = liveShifts(day).filter((each) => isSession(each) && !activeChecks(day, each).length);
  if (!sessions.length || isSession(shift)) return undefined;
  const { employee_id: employeeId, employee_name: fullName, revenue } = shift.fields;
  const checks = activeChecks(day, shift);
  const found = shiftsOf(day, { employeeId, fullName }, sessions).flatMap((session) => {
    const { fields, typedTakings: total } = session;
    const check = checks.findLast(({ id, amount }) => amount === fields.revenue && !total?.agreed?.includes(id));
    if (!check || !total) return [];
    const others = checks.filter((other) => other !== check);
    const typed = shift.typedTakings && totalWithout(shift.typedTakings, check);
    const takings = typed ? takingsWith(typed, others) : revenue - check.amount;
    // Takings that are too low for their checks do not hold it.
    const isHeld = takings !== revenue && takings >= sumOf(others, amountOf);
    return isHeld ? { check, session, total, typed, takings } : [];
  });
  return found[0];
}

/**
 * What has happened to the checks since the total was typed, and could make other takings of it. Nothing once somebody has answered:
 * by typing a total, which holds all checks of that moment, or by `confirmTakings`.
 */
export function checksInQuestion(day: Day, shift: Shift): ChecksInQuestion | null {
  const { typedTakings: typed, fields } = shift;
  const payment = paymentInStreet(day, shift);
  if (payment) {
    const none = { count: 0, amount: 0, time: "" };
    const nothingElse = { typed: fields.revenue, added: none, late: none, corrected: { before: 0, now: 0 } };
    return {
      ...nothingElse,
      payment: { id: payment.check.id, amount: payment.check.amount },
      couldBe: [payment.takings],
    };
  }
  if (!typed) return null;
  const checks = activeChecks(day, shift);
  const amounts = new Map(checks.map(({ id, amount }) => [id, amount]));
  const isAgreed = ({ id }: Check) => typed.agreed?.includes(id) === true;
  const added = checks.filter((check) => !typed.covers.has(check.id) && !isAgreed(check));
  const late = checks.filter(({ id }) => typed.covers.get(id) === 0);
  const corrected = [...typed.covers].filter(([id, known]) => known > 0 && known !== (amounts.get(id) ?? 0));

  const tally = (some: readonly Check[]) => {
    return { count: some.length, amount: sumOf(some, amountOf), time: latestFirst(day, some)[0]?.time ?? "" };
  };
  const heldAll = typed.amount + sumOf(checks.filter(isAgreed), amountOf);
  const question = {
    typed: heldAll,
    added: tally(added),
    late: tally(late),
    corrected: {
      before: sumOf(corrected, ([, known]) => known),
      now: sumOf(corrected, ([id]) => amounts.get(id) ?? 0),
    },
  };
  // 3 500 ₽ were typed while a check of 700 ₽ was on its way: they are all, or the takings are 4 200 ₽. None are offered below the checks.
  const lowest = Math.min(fields.revenue, sumOf(checks, amountOf));
  const correction = question.corrected.now - question.corrected.before;
  const heldNothing = heldAll + question.added.amount + question.late.amount + correction;
  const couldBe = [heldAll, heldNothing].map((sum) => Math.max(sum, lowest)).filter((sum) => sum !== fields.revenue);
  return couldBe.length ? { ...question, couldBe: [...new Set(couldBe)] } : null;
}

/** Somebody has said that the takings are right as they stand: what was added comes on top, and all else was in the total. */
export function confirmTakings(day: Day, shift: Shift): void {
  const payment = paymentInStreet(day, shift);
  if (payment) {
    // Where several have the same sum, it makes no difference which of them was meant.
    const alike = activeChecks(day, shift).filter(({ amount }) => amount === payment.check.amount);
    payment.total.agreed = [...(payment.total.agreed ?? []), ...alike.map(({ id }) => id)];
    return;
  }
  const { typedTakings: typed, fields } = shift;
  if (!typed) return;
  const checks = activeChecks(day, shift);
  const added = checks.filter(({ id }) => !typed.covers.has(id));
  const held = checks.filter(({ id }) => typed.covers.has(id));
  shift.typedTakings =
    sumOf(checks, amountOf) === fields.revenue
      ? undefined
      : {
          amount: fields.revenue - sumOf(added, amountOf),
          at: typed.at,
          covers: new Map(held.map(({ id, amount }) => [id, amount])),
          agreed: added.map(({ id }) => id),
        };
}
