// The exits of a month as records. Every reply of the analysis is a sum over these, so that all add up to the same.
import type { AnalysisShift, TimeCoverage } from "../../contracts/analysis";
import { analysisKey } from "../../lib/domain/analysis";
import type { Period } from "../../lib/domain/calendar";
import { LEVEL_TO_CODE, levelOfCode } from "../../lib/domain/levels";
import { sumOf } from "../../lib/domain/money";
import { shiftHours } from "../../lib/domain/salary";
import { oncePerRecord } from "../../lib/once";
import { twoDigits } from "../../lib/text";
import type { City } from "../ground/world";
import { directoryOf, mainNames } from "../points/records";
import { seededPeople } from "../seed/history";
import { businessDate, cityTime, knownDates, openedDay, peekDay } from "../workday/days";
import { shiftPay } from "../workday/finance";
import { activeChecks, type Day, liveShifts, orphanedChecks, type Shift } from "../workday/records";

/** Nobody works longer: then one of the two times is a slip. */
const LONGEST_SHIFT_HOURS = 16;
/** So that a running route does not change its split with every read. */
const SPLIT_STEP_MINUTES = 15;

export interface WorkedDay {
  date: string;
  isClosed: boolean;
  shifts: AnalysisShift[];
  /** The shifts, divided among the points of their routes. */
  pointShifts: AnalysisShift[];
  /** The amounts of the active checks, and among them of those that belong to no exit. */
  checks: number[];
  orphans: number[];
}

/** Whole parts that add up to the whole: the running sum is rounded. */
function partsOf(whole: number, weights: readonly number[]): number[] {
  const all = sumOf(weights, (weight) => weight);
  let [weighed, given] = [0, 0];
  return weights.map((weight) => {
    weighed += weight;
    const part = Math.round((whole * weighed) / all) - given;
    given += part;
    return part;
  });
}

function coverageOf(shift: Pick<AnalysisShift, "exits" | "revenue">, hours: number, reason: string): TimeCoverage {
  const { exits, revenue } = shift;
  const only = (wanted: string, amount: number) => (reason === wanted ? amount : 0);
  return {
    total: exits,
    eligible: only("eligible", exits),
    open: only("open", exits),
    missing: only("missing", exits),
    invalid: only("invalid", exits),
    excluded: exits - only("eligible", exits),
    eligibleRevenue: only("eligible", revenue),
    eligibleHours: only("eligible", hours),
    excludedRevenue: revenue - only("eligible", revenue),
    rate: reason === "eligible" && hours > 0 ? revenue / hours : null,
  };
}

function timeOf({ start_time: start, end_time: end }: Shift["fields"], isCurrent: boolean) {
  const hours = shiftHours(start, end);
  if (!start || !end) return { hours: 0, reason: isCurrent ? "open" : "missing" };
  return hours > 0 && hours <= LONGEST_SHIFT_HOURS ? { hours, reason: "eligible" } : { hours: 0, reason: "invalid" };
}

function presentTime(city: City): string {
  const [hour = "", minute = ""] = cityTime(city.world, city).split(":");
  return `${hour}:${twoDigits(Math.floor(Number(minute) / SPLIT_STEP_MINUTES) * SPLIT_STEP_MINUTES)}`;
}

/** The points of a shift with the hours at each. Where the times tell nothing, the points count alike. */
function stayedAt({ city }: Day, { fields }: Shift, isCurrent: boolean): { name: string; hours: number }[] {
  const { location_name, start_time, end_time, route_points } = fields;
  const moves = route_points.filter((point) => point.location_name.trim());
  if (!moves.length) return [{ name: location_name, hours: 1 }];
  const until = end_time || (isCurrent ? presentTime(city) : "");
  const worked = shiftHours(start_time, until);
  const legs = [{ location_name, starts_at: start_time }, ...moves].map((leg, place, all) => ({
    name: leg.location_name,
    since: shiftHours(start_time, leg.starts_at),
    hours: shiftHours(leg.starts_at, all[place + 1]?.starts_at ?? until),
  }));
  if (isCurrent && !end_time) {
    // Of the points ahead nothing has been taken yet.
    const reached = legs.filter(({ since }, place) => place === 0 || since < worked);
    const last = reached.at(-1);
    if (last) last.hours = worked - last.since;
    return worked > 0 && worked <= LONGEST_SHIFT_HOURS
      ? reached
      : legs.slice(0, 1).map((leg) => ({ ...leg, hours: 1 }));
  }
  const isInOrder = worked > 0 && Math.abs(sumOf(legs, ({ hours }) => hours) - worked) < 0.001;
  return isInOrder ? legs : legs.map((leg) => ({ ...leg, hours: 1 }));
}

type PointNames = ReturnType<typeof mainNames>;

function dividedByPoints(day: Day, shift: Shift, record: AnalysisShift, nameOf: PointNames): AnalysisShift[] {
  const byPoint = new Map<string, { name: string; hours: number }>();
  for (const { name: typed, hours } of stayedAt(day, shift, record.isCurrent)) {
    const name = nameOf(typed);
    const known = byPoint.get(analysisKey(name)) ?? { name, hours: 0 };
    byPoint.set(analysisKey(name), { ...known, hours: known.hours + hours });
  }
  const points = [...byPoint].filter(([, { hours }]) => hours > 0);
  if (points.length < 2) {
    const [[pointKey, { name: pointName }] = [record.pointKey, { name: record.pointName }]] = points;
    return [{ ...record, pointKey, pointName }];
  }
  const weights = points.map(([, { hours }]) => hours);
  const [revenue, exits] = [partsOf(record.revenue, weights), partsOf(100, weights)];
  const [photoSalary, internSalary] = [partsOf(record.photoSalary, weights), partsOf(record.internSalary, weights)];
  const { reason, hours } = timeOf(shift.fields, record.isCurrent);
  const all = sumOf(weights, (weight) => weight);
  return points.map(([pointKey, { name: pointName }], place) => {
    const part = { revenue: revenue[place] ?? 0, exits: (exits[place] ?? 0) / 100 };
    const timeCoverage = coverageOf(part, (hours * (weights[place] ?? 0)) / all, reason);
    const pay = { photoSalary: photoSalary[place] ?? 0, internSalary: internSalary[place] ?? 0 };
    return { ...record, pointKey, pointName, ...part, ...pay, timeCoverage };
  });
}

function worked(day: Day, nameOf: PointNames): WorkedDay {
  const { city, date, closedWith } = day;
  const isClosed = closedWith !== undefined;
  const isCurrent = !isClosed && date === businessDate(city);
  const live = liveShifts(day);
  const shifts = live.map((shift): AnalysisShift => {
    const { employee_name, location_name, level_code, revenue, start_time, plan } = shift.fields;
    const { salary: photoSalary, trainer: internSalary } = shiftPay(day, shift);
    const { hours, reason } = timeOf(shift.fields, isCurrent);
    const level = levelOfCode(level_code);
    const pointName = nameOf(location_name);
    return {
      date,
      employeeName: employee_name.trim(),
      employeeKey: analysisKey(employee_name),
      pointName,
      pointKey: analysisKey(pointName),
      revenue,
      exits: 1,
      photoSalary,
      internSalary,
      plan,
      level: LEVEL_TO_CODE[level] ?? level,
      dayStatus: isClosed ? "closed" : "open",
      isCurrent,
      startTime: start_time,
      timeCoverage: coverageOf({ exits: 1, revenue }, hours, reason),
    };
  });
  return {
    date,
    isClosed,
    shifts,
    pointShifts: live.flatMap((shift, place) => {
      const record = shifts[place];
      return record ? dividedByPoints(day, shift, record, nameOf) : [];
    }),
    checks: activeChecks(day).map(({ amount }) => amount),
    orphans: orphanedChecks(day).map(({ amount }) => amount),
  };
}

/** Three months of a city: a large network's whole history would not fit in memory. */
const MOST_KEPT_DAYS = 93;

/** Closed days that nobody has opened. They carry the names of people and points, which follow the cards. */
const keptDays = oncePerRecord((_city: City) => ({ names: "", days: new Map<string, WorkedDay>() }));

/** In date order. Dates on which there can be nothing are left out. */
export function workedDays(city: City, period: Period): WorkedDay[] {
  const kept = keptDays(city);
  const names = [directoryOf(city).revision, ...seededPeople(city).map(({ fullName }) => fullName)].join();
  const nameOf = mainNames(city);
  if (kept.names !== names) Object.assign(kept, { names, days: new Map() });
  return knownDates(city, period).map((date) => {
    const known = !openedDay(city, date) && kept.days.get(date);
    if (known) return known;
    const day = worked(peekDay(city, date), nameOf);
    if (!day.isClosed || openedDay(city, date)) return day;
    const [oldest] = kept.days.keys();
    if (oldest && kept.days.size >= MOST_KEPT_DAYS) kept.days.delete(oldest);
    kept.days.set(date, day);
    return day;
  });
}
