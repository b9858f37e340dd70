// A shift's takings are the sum of its checks, until somebody types a total. From then on a check can be in that total or come on
// top of it, and only a person knows which. All that is known, taken for granted and asked of a typed total stands in this file.
import type { ChecksInQuestion } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { HOUR_MS, MINUTE_MS } from "../../lib/durations";
import { latestFirst, momentOn } from "./days";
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

export const QUARTER_MS = 15 * MINUTE_MS;
const LONGEST_PAYMENT_MS = 10 * MINUTE_MS;
const USUAL_SESSION_MS = 1.5 * HOUR_MS;

/** None without a start. The end is often entered late. */
export function sessionHours({ city, date }: Day, { fields }: Shift): { start: number; end: number } | undefined {
  const { start_time, end_time } = fields;
  if (!start_time) return undefined;
  const start = momentOn(city, date, start_time);
  return { start, end: end_time ? momentOn(city, date, end_time) : start + USUAL_SESSION_MS };
}

/**
 * A session's client pays while it lasts, or in the quarter of an hour after it: an advance in its first quarter, and the rest in one go or
 * in parts soon after each other. Then, or once its sum has been typed, its photographer sells in the street again.
 */
export function isPaymentOf(day: Day, session: Shift, moment: number): boolean {
  const hours = sessionHours(day, session);
  if (!hours || moment < hours.start || hours.end + QUARTER_MS <= moment) return false;
  const typedAt = session.typedTakings?.at ?? 0;
  const hasPaid = activeChecks(day, session).some(({ time }) => {
    const paidAt = momentOn(day.city, day.date, time);
    return hours.start + QUARTER_MS <= paidAt && paidAt + LONGEST_PAYMENT_MS <= moment;
  });
  return !hasPaid && !(hours.start <= typedAt && typedAt <= moment);
}

/** The same total without a check. If it held that one, it is as much lower. */
export function totalWithout(typed: TypedTakings, { id }: Check): TypedTakings {
  const covers = new Map([...typed.covers].filter(([covered]) => covered !== id));
  return { ...typed, amount: typed.amount - (typed.covers.get(id) ?? 0), covers };
}

/** What a session has brought and its photographer's street takings may hold. */
interface SessionMoney {
  session: Shift;
  /** None where it may have been told along with the street's total. */
  check?: Check;
  /** The street's takings without it. */
  without: number;
}

/** A session's card may be made after its client has paid. Then that check stands in the street. */
function paymentInStreet(day: Day, shift: Shift, session: Shift): SessionMoney | undefined {
  const { typedTakings: typed, fields } = shift;
  const { typedTakings: total } = session;
  if (!total) return undefined;
  const checks = activeChecks(day, shift);
  const left = session.fields.revenue - sumOf(activeChecks(day, session), amountOf);
  const couldBe = checks.filter(({ id, amount, time }) => {
    if (amount > left || total.agreed?.includes(id)) return false;
    return amount === left || isPaymentOf(day, session, momentOn(day.city, day.date, time));
  });
  // A sale of the same hour costs less.
  const check = couldBe.toSorted((one, other) => one.amount - other.amount).at(-1);
  if (!check) return undefined;
  const others = checks.filter((other) => other !== check);
  const without = typed ? takingsWith(totalWithout(typed, check), others) : fields.revenue - check.amount;
  // Takings that are too low for their checks do not hold it.
  return without < sumOf(others, amountOf) ? undefined : { session, check, without };
}

/** Whoever tells the street's total by phone may have counted the session in, if there is room for it beside the checks. */
function toldWithStreet(day: Day, shift: Shift, session: Shift): SessionMoney | undefined {
  const { typedTakings: typed, fields } = shift;
  const { revenue } = session.fields;
  const { start } = sessionHours(day, session) ?? { start: 0 };
  if (!typed || !revenue || typed.at < start || typed.agreed?.includes(session.id)) return undefined;
  const known = activeChecks(day, shift).filter(({ id }) => typed.covers.has(id));
  const hasRoom = sumOf(known, amountOf) + revenue <= typed.amount;
  return hasRoom ? { session, without: fields.revenue - revenue } : undefined;
}

/** Only a person can say whether the takings hold it, and is asked. */
export function sessionInQuestion(day: Day, shift: Shift): SessionMoney | undefined {
  const { employee_id: employeeId, employee_name: fullName, revenue } = shift.fields;
  const all = isSession(shift) ? [] : liveShifts(day).filter(isSession);
  const sessions = all.length ? shiftsOf(day, { employeeId, fullName }, all) : [];
  const payments = sessions.map((session) => paymentInStreet(day, shift, session));
  const told = sessions.map((session) => toldWithStreet(day, shift, session));
  return [...payments, ...told].find((money) => money && money.without < revenue);
}

/** Somebody has said that the street's takings do not hold it, or no longer. It is asked again only of another total. */
export function noteAnswer(day: Day, shift: Shift, { session, check }: SessionMoney): void {
  const [total, others] = check ? [session.typedTakings, activeChecks(day, shift)] : [shift.typedTakings, [session]];
  if (total) total.agreed = [...(total.agreed ?? []), ...others.map(({ id }) => id)];
}

/**
 * What has happened to the checks since the total was typed, and could make other takings of it. Nothing once somebody has answered:
 * by typing a total, which holds all checks of that moment, or by `confirmTakings`.
 */
export function checksInQuestion(day: Day, shift: Shift): ChecksInQuestion | null {
  const { typedTakings: typed, fields } = shift;
  const found = sessionInQuestion(day, shift);
  if (found) {
    const none = { count: 0, amount: 0, time: "" };
    const { id, amount } = found.check ?? { id: found.session.id, amount: found.session.fields.revenue };
    return {
      typed: fields.revenue,
      added: none,
      late: none,
      corrected: { before: 0, now: 0 },
      payment: { id, amount },
      couldBe: [found.without],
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
  const found = sessionInQuestion(day, shift);
  if (found) {
    noteAnswer(day, shift, found);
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
          agreed: [...(typed.agreed ?? []), ...added.map(({ id }) => id)],
        };
}
