// One day as far as it is one person's. The money is the payroll's own row; nothing is computed again.
import type { HistoryDay } from "../../contracts/work-history";
import type { Period } from "../../lib/domain/calendar";
import { commissionMinor } from "../../lib/domain/salary";
import { asNumbers } from "../../lib/parse";
import { type City, utcTime } from "../ground/world";
import { awardsOf } from "../pay/awards";
import { employeeIdOf, type PersonDay } from "../pay/day-people";
import { noFigures, PAY_PARTS } from "../pay/payout";
import { daysOfEmployee } from "../pay/people";
import { duelPostingsOf } from "../pay/postings";
import { knownDates, momentOn, openedDay, peekDay } from "../workday/days";
import { lineTotals, shiftPay } from "../workday/finance";
import { type Check, type Day, liveShifts, type Sale, type Shift } from "../workday/records";

/** With the awards of that date, as the payroll pays them. */
function figuresOn(city: City, date: string, id: string): PersonDay | undefined {
  // The period is a single date, so there is at most one row to take; undefined means that the
  // payroll has none for this person. Open days are included, or today's work would be absent
  // until closing.
  return daysOfEmployee(city, id, { from: date, to: date }, { withOpenDays: true })[0];
}

const awardsOn = (city: City, date: string, id: string) =>
  awardsOf(city).filter((award) => award.date === date && award.employeeId === id);

/** Those of the city's history, and those on which the person was only awarded something. */
export function datesOf(city: City, id: string, { from, to }: Period): string[] {
  // ISO dates sort as text in order of time, so plain comparison will do. Both ends of the period
  // count.
  const awarded = awardsOf(city).filter(({ employeeId, date }) => employeeId === id && from <= date && date <= to);
  // A set, because a date can be both in the city's history and among the awards, and must be
  // listed once.
  const dates = new Set([...knownDates(city, { from, to }), ...awarded.map(({ date }) => date)]);
  return [...dates].sort().filter((date) => hasPartIn(city, date, id));
}

/**
 * Keeps cancelled shifts too, since the person's history still shows them.
 */
function ownShifts({ city, shifts }: Day, id: string): Shift[] {
  return shifts.filter(({ fields }) => employeeIdOf(city, fields) === id);
}

/** Also a day whose only shift was cancelled, or on which the person only earned through somebody else. */
function hasPartIn(city: City, date: string, id: string): boolean {
  // May give nothing for a date without an opened day, such as one with only an award; the
  // payroll's row then decides alone.
  const opened = openedDay(city, date);
  return Boolean(figuresOn(city, date, id) || (opened && ownShifts(opened, id).length));
}

export function historyDay(city: City, date: string, id: string): HistoryDay {
  const day = peekDay(city, date);
  const own = figuresOn(city, date, id);
  // `own` is kept beside `figures` because the empty figures stand for a missing row, and then the
  // day itself must say whether it is closed.
  const figures = own ?? noFigures();
  // An award waits for no day to be closed.
  const isClosed = own?.isClosed ?? day.closedWith !== undefined;
  const { revenue, addonSales, payout } = figures;
  // Follows the row's own `isClosed` where there is one, so a paid award can read as frozen while
  // the day around it is still open.
  const state = isClosed ? "frozen" : "estimated";
  return {
    dayId: day.id,
    businessDate: date,
    status: isClosed ? "closed" : "open",
    exits: figures.shifts,
    money: { unit: "major", state, revenue, addonRevenue: addonSales, ...asNumbers(figures, PAY_PARTS), payout },
  };
}

/**
 * Fields ending in `Minor` are multiplied by 100: a revenue of 1500 leaves as 150000. `salary` and
 * `trainee` are passed on just as `shiftPay` gives them. A shift that was not cancelled has null
 * for the reason, the actor and the time.
 */
function shiftItem(day: Day, shift: Shift) {
  const { id, fields, cancelled } = shift;
  const { location_name, start_time, end_time, level_code, camera, category } = fields;
  const pay = shiftPay(day, shift);
  // Depends on the day's closing, not on the payroll row that `historyDay` asks first.
  const source = day.closedWith ? "closed-snapshot" : "estimated";
  return {
    id,
    location_name,
    start_time,
    end_time,
    level_code,
    camera,
    category,
    cancelled: Boolean(cancelled),
    cancellationReason: cancelled?.reason ?? null,
    cancellationActor: cancelled?.by ?? null,
    cancelledAt: cancelled ? utcTime(cancelled.at) : null,
    revenueMinor: fields.revenue * 100,
    salary: pay.salary,
    salarySource: source,
    trainee: pay.trainer,
    traineeSource: source,
    bonusMinor: fields.bonus * 100,
    planMinor: fields.plan * 100,
    obzvonMinor: fields.obzvon * 100,
    routePoints: fields.route_points,
  };
}

function checkItem({ city, date }: Day, { id, amount, source, time, voided }: Check) {
  // The check holds only a clock time, which needs the day's date and the city to become a moment.
  const created_at = utcTime(momentOn(city, date, time));
  // A null `voidReason` means that the check stands, so one voided without a reason gets a dash to
  // remain distinguishable.
  return { id, created_at, amount_minor: amount * 100, source, voidReason: voided ? voided.reason || "—" : null };
}

function saleItem({ id, lines, corrections, voided }: Sale) {
  // These totals are in minor units already, unlike a check's amount, and must not be multiplied
  // again. A voided sale keeps its sums and lines; only its status tells.
  const { gross_minor, commission_minor } = lineTotals(lines);
  return {
    id,
    total_minor: gross_minor,
    commission_minor,
    status: voided ? "voided" : "posted",
    correction_reason: (voided ?? corrections.at(-1))?.reason ?? null,
    items: lines.map((line) => ({
      product_name: line.name,
      quantity: line.quantity,
      line_total_minor: line.line_total_minor,
      commission_minor: commissionMinor(line),
    })),
  };
}

/**
 * Starts from the person's own shifts: checks and sales are reached through them, while referrals,
 * duels and awards are looked up separately because they may come without any.
 */
export function historyDetail(city: City, date: string, id: string) {
  const day = peekDay(city, date);
  const shifts = ownShifts(day, id);
  // Goes through the whole day's live shifts, not `shifts`, since a referrer earns by other
  // people's work. Referrals that pay nothing are left out.
  const referrals = liveShifts(day)
    .filter(({ fields }) => fields.referrer_employee_id === id)
    .map((shift) => ({ amountMinor: shiftPay(day, shift).referral * 100, sourceShiftId: shift.id }))
    .filter(({ amountMinor }) => amountMinor);
  // Numbered after filtering, so the person's first duel of the day ends in `-duel-1`. The id
  // depends on the order of the postings.
  const duels = duelPostingsOf(city)
    .filter((posting) => posting.date === date && posting.employeeId === id)
    .map(({ amount }, place) => ({ id: `${day.id}-duel-${place + 1}`, amount_minor: amount * 100 }));
  const awards = awardsOn(city, date, id).map(({ amount, source }) => ({ amountMinor: amount * 100, id: source }));
  // Checks are kept on the day and name their shift, whereas sales hang on the shift itself.
  const checks = day.checks.filter(({ shiftId }) => shifts.some((shift) => shift.id === shiftId));
  return {
    businessDate: date,
    dayId: day.id,
    summary: historyDay(city, date, id),
    shifts: shifts.map((shift) => shiftItem(day, shift)),
    checks: checks.map((check) => checkItem(day, check)),
    addons: shifts.flatMap(({ sales }) => sales.map(saleItem)),
    adjustments: { referrals, duels, awards },
    // This server removes no shift: a deleted one stays among the others as cancelled.
    deletedShifts: [],
    day: { revision: day.revision },
  };
}
