// What counts in a duel: over a day the takings on the workday's cards, in a window its live checks.
import { leaderPay } from "../../lib/domain/day-money";
import { sumOf } from "../../lib/domain/money";
import { MINUTE_MS } from "../../lib/durations";
import type { Booked } from "../expenses/records";
import { employeeIdOf } from "../pay/day-people";
import { momentOn, peekDay } from "../workday/days";
import { financeOf, shiftPay } from "../workday/finance";
import { type Check, type Day, liveShifts, type Shift } from "../workday/records";
import { type Duel, isOfCities, type Side, type Standing, type TimeWindow } from "./duel";

/** Where a side's day is taken from. The seed has its own, which no later change reaches. */
export type DaySource = (side: Side) => { day: Day; booked?: Booked };

const presentDays: DaySource = ({ city, date }) => ({ day: peekDay(city, date) });

/** A check that came later than it was made is known to the minute only. */
function instantOf(day: Day, { time, storedAt = 0 }: Check): number {
  const minute = momentOn(day.city, day.date, time);
  return minute <= storedAt && storedAt < minute + MINUTE_MS ? storedAt : minute;
}

export function shiftsOfEmployee(day: Day, employeeId: string): Shift[] {
  return liveShifts(day).filter(({ fields }) => employeeIdOf(day.city, fields) === employeeId);
}

/** Both ids of an exit: a card may get its person later, and a person a second card. */
export function exitKeys({ id, fields }: Shift): string[] {
  return [id, fields.employee_id].filter(Boolean);
}

/** Of these shifts and inside the window, if there is one. */
export function checksOf(day: Day, shifts: readonly Shift[], window?: TimeWindow) {
  const ids = new Set(shifts.map(({ id }) => id));
  const all = day.checks.filter(({ shiftId }) => ids.has(shiftId));
  const inside = all.filter((check) => {
    if (!window) return true;
    const instant = instantOf(day, check);
    return window.from <= instant && instant < window.to;
  });
  const counted = inside.filter(({ voided }) => !voided);
  const outsideWindowCount = all.filter(({ voided }) => !voided).length - counted.length;
  return { counted, voidedCount: inside.length - counted.length, outsideWindowCount };
}

function measure(duel: Duel, side: Side, source: DaySource): Standing {
  const { day, booked } = source(side);
  const all = isOfCities(duel) ? liveShifts(day) : shiftsOfEmployee(day, side.key);
  const { roster } = side;
  const shifts = roster ? all.filter((shift) => exitKeys(shift).some((key) => roster.includes(key))) : all;
  const money = isOfCities(duel) ? financeOf(day, booked) : undefined;
  const ownPay = shifts.map((shift) => shiftPay(day, shift));
  const salary = money ? leaderPay(money, "admin") : sumOf(ownPay, (pay) => pay.salary + pay.commission);

  // A timed duel that has not started has an empty window.
  const window = duel.conditions.duelMode === "timed" ? (duel.window ?? { from: 0, to: 0 }) : undefined;
  const { counted, ...leftOut } = checksOf(day, shifts, window);
  const checkSum = sumOf(counted, ({ amount }) => amount);
  const shared = { salary, checkCount: counted.length, ...leftOut };
  if (window) {
    const exits = new Set(counted.map(({ employeeId, shiftId }) => employeeId || shiftId)).size;
    return { ...shared, revenue: checkSum, besideChecks: 0, addonRevenue: 0, exits };
  }
  const takings = sumOf(shifts, ({ fields }) => fields.revenue);
  const addonRevenue = money?.addonSales ?? 0;
  return {
    ...shared,
    revenue: takings + addonRevenue,
    besideChecks: takings - checkSum,
    addonRevenue,
    exits: shifts.length,
  };
}

export function perExit({ revenue, exits }: Standing): number {
  return exits ? Math.round(revenue / exits) : 0;
}

export interface Placed {
  side: Side;
  standing: Standing;
  /** By the duel's metric, rounded as the cards show it: what looks like a tie is one. */
  score: number;
}

/** In the order of the sides; frozen once the duel has ended. */
export function standingsOf(duel: Duel, source = presentDays): Placed[] {
  return duel.sides.map((side) => {
    const standing = side.final ?? measure(duel, side, source);
    const score = duel.conditions.metric === "revenue_per_exit" ? perExit(standing) : standing.revenue;
    return { side, standing, score };
  });
}

export function ranked(placed: readonly Placed[]): Placed[] {
  return placed.toSorted((first, second) => second.score - first.score);
}

export function leadersOf(placed: readonly Placed[]): Side[] {
  const best = Math.max(...placed.map(({ score }) => score));
  return placed.filter(({ score }) => score === best).map(({ side }) => side);
}
