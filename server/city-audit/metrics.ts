// A city's month in the audit's figures, from its shifts.
import type { CityAuditMetrics } from "../../contracts/city-audit";
import { addMonthsIso } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { leaderOf } from "../cities/leaders";
import { cityDays } from "../director/city-month";
import type { City } from "../ground/world";
import { interviewsOf } from "../hiring/records";
import { penaltiesOf } from "../penalties/records";
import { ruleOf } from "../penalties/rule";
import { mainNames } from "../points/records";
import { ratingsOf } from "../rating/ratings";
import { workOn } from "../summary/periods";
import { businessDate, knownDates } from "../workday/days";
import { type AuditedShift, auditedDay } from "./shifts";

const RETAINED_FROM_SHIFT = 5;
const ASLEEP_AFTER_DAYS = 14;

function takingsOf(shifts: readonly AuditedShift[]): number {
  return sumOf(shifts, ({ takings }) => takings);
}

/** Whole, and nothing where there is nothing to divide by. */
function quotient(amount: number, by: number): number | undefined {
  return by > 0 ? Math.round(amount / by) : undefined;
}

/** The largest sum first. */
function totalsBy<Key>(amounts: readonly (readonly [Key, number])[]): [Key, number][] {
  const totals = new Map<Key, number>();
  for (const [key, amount] of amounts) totals.set(key, (totals.get(key) ?? 0) + amount);
  // Equal sums keep the order in which their keys first appeared, because the sort is stable;
  // callers take the first entry as the top one.
  return [...totals].sort(([, first], [, second]) => second - first);
}

/** Of the people whose first day fell in the month, the percent that has worked five days since, that one included. */
export function retentionOf(shifts: readonly AuditedShift[], cohortMonth: string): number | undefined {
  // The shifts must come in date order: a date is added only once the person has an entry, so days
  // before the first one are passed over. The check for an existing entry keeps a second shift on
  // the first day from emptying the set, and the set counts two shifts on one date once.
  const daysWorked = new Map<string, Set<string>>();
  for (const { person, date, isFirstDay } of shifts) {
    if (person && isFirstDay && date.startsWith(cohortMonth) && !daysWorked.has(person))
      daysWorked.set(person, new Set());
    daysWorked.get(person)?.add(date);
  }
  const retained = [...daysWorked.values()].filter(({ size }) => size >= RETAINED_FROM_SHIFT);
  return quotient(retained.length * 100, daysWorked.size);
}

function concentrationOf(city: City, shifts: readonly AuditedShift[]): CityAuditMetrics {
  const nameOf = mainNames(city);
  // Shifts with an empty key are left out of the ranking, yet shareOf divides by the takings of
  // all shifts. With 400 at the top point, 500 elsewhere and 100 without a point, the top share is
  // 40 percent.
  const totalsOf = (keyOf: (shift: AuditedShift) => string) =>
    totalsBy(shifts.filter(keyOf).map((shift) => [keyOf(shift), shift.takings]));
  const [points, people] = [totalsOf(({ point }) => nameOf(point)), totalsOf(({ person }) => person)];
  const shareOf = (top?: [string, number]) => top && quotient(top[1] * 100, takingsOf(shifts));
  return {
    points: points.length,
    topPoint: points[0]?.[0],
    topPointShare: shareOf(points[0]),
    people: people.length,
    topPerson: shifts.find(({ person }) => person === people[0]?.[0])?.name,
    topPersonShare: shareOf(people[0]),
  };
}

/** Closed by now, but charged for it. Unknown while nobody is: no other trace is left of when a day was closed. */
function lateClosuresIn(city: City, month: string): number | undefined {
  const cases = penaltiesOf(city).filter(({ sourceDate }) => sourceDate.startsWith(month));
  // With the rule switched on, no cases means a real 0; with it off, the figure stays undefined.
  if (!cases.length && !ruleOf(city.world).config.enabled) return undefined;
  return cases.filter(({ sourceDate }) => workOn(city, sourceDate).isClosed).length;
}

export function metricsOf(city: City, month: string): CityAuditMetrics {
  const [today, cohortMonth] = [businessDate(city), addMonthsIso(month, -1)];
  const daysSince = (from: string) => knownDates(city, { from, to: today }).map((date) => auditedDay(city, date));
  // The month before is read as well, because its newcomers may reach their fifth day in this
  // month, and because the two weeks for sleepers may begin there.
  const twoMonths = daysSince(`${cohortMonth}-01`).flatMap(({ shifts }) => shifts);
  const shifts = twoMonths.filter(({ date }) => date.startsWith(month));
  // Shifts without hours are left out of both takings and hours, or their money would raise the
  // hourly figure with no time to set against it.
  const finished = shifts.filter(({ hours }) => hours > 0);
  // A new row has the first day's level before it has a name.
  const firstDays = shifts.filter(({ isFirstDay, person }) => isFirstDay && person);
  const newcomers = new Set(firstDays.map(({ person }) => person)).size;
  // The comparison below is strict: on 20 July this is 6 July, so a shift from 7 July on keeps a
  // person awake, fourteen dates with today included.
  const asleepBefore = addDaysIso(today, -ASLEEP_AFTER_DAYS);
  const awake = new Set(twoMonths.filter(({ date }) => date > asleepBefore).map(({ person }) => person));
  // Revenue and exits come from the city's days, while the hourly, newcomer and concentration
  // figures come from the audited shifts.
  const days = cityDays(city, month);
  const exits = sumOf(days, (day) => day.exits);
  const leader = leaderOf(city);
  // Averages with nothing to divide by are undefined and not 0, so "no data" stays distinct from a
  // poor result. The first-day average divides by shifts, not people: two first-day shifts of one
  // person count twice there and once among newcomers. Today's open day is not an open past day.
  return {
    leaderName: leader?.fullName,
    leaderAvatar: leader?.avatar?.dataUrl,
    leaderScore: ratingsOf(city, { from: `${month}-01`, to: today }).leader?.score,
    revenue: sumOf(days, ({ sum }) => sum),
    exits,
    revenuePerExit: quotient(
      sumOf(days, ({ baseSum }) => baseSum),
      exits,
    ),
    revenuePerHour: quotient(
      takingsOf(finished),
      sumOf(finished, ({ hours }) => hours),
    ),
    newcomers,
    interviews: interviewsOf(city).filter(
      ({ status, scheduledDate }) => status === "completed" && scheduledDate.startsWith(month),
    ).length,
    firstDayPeople: newcomers,
    firstDayShifts: firstDays.length,
    firstDayAverage: quotient(takingsOf(firstDays), firstDays.length),
    matureCohortMonth: cohortMonth,
    matureRetention5Pct: retentionOf(twoMonths, cohortMonth),
    ...concentrationOf(city, shifts),
    peakHour: totalsBy(daysSince(`${month}-01`).flatMap(({ byHour }) => [...byHour]))[0]?.[0],
    sleepers: city.employees.filter(({ id, status }) => status === "active" && !awake.has(id)).length,
    lateClosures: lateClosuresIn(city, month),
    openPastDays: days.filter(({ date, isOpen }) => isOpen && date < today).length,
  };
}
