// Finding a day and what is in it.
import type { DayChecksEvent } from "../../contracts/checks";
import type { BusinessDayRecord } from "../../contracts/workday-api";
import type { Period } from "../../lib/domain/calendar";
import {
  addDaysIso,
  BUSINESS_DAY_START_HOUR,
  cityOperationalDateIso,
  cityWallClock,
  cityWallClockToMs,
} from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { cityRecords } from "../ground/records";
import { cityByCode } from "../ground/rights";
import type { Author, City, World } from "../ground/world";
import { seededDates } from "../seed/history";
import { type Annulment, type Check, type Day, liveShifts, type Shift } from "./records";
import { seedDay } from "./seed/days";

const openedDays = cityRecords("workday.openedDays", () => new Map<string, Day>());

/** Days are made when first asked for: two years of forty cities would not fit in memory. */
export function dayOf(city: City, date: string): Day {
  const day = openedDays(city).get(date) ?? seedDay(city, date);
  openedDays(city).set(date, day);
  return day;
}

export function businessDate(city: City): string {
  return cityOperationalDateIso(city.timezone, new Date(city.world.now()));
}

export function runningDay(world: World, city: City): Day {
  return dayOf(city, cityOperationalDateIso(city.timezone, new Date(world.now())));
}

/** The day if somebody has opened it. Every other day is still as its seed makes it. */
export function openedDay(city: City, date: string): Day | undefined {
  return openedDays(city).get(date);
}

export function daysOpened(city: City): Day[] {
  return [...openedDays(city).values()];
}

/** Whether anything can ever have been earned there. Many reads open the running day of every city. */
export function hasWorked(city: City): boolean {
  return city.seed.points.length > 0 || daysOpened(city).some(({ shifts }) => shifts.length > 0);
}

/** For reading only: a day that nobody has opened is made and not kept, so a change of it would be lost. */
export function peekDay(city: City, date: string): Day {
  return openedDay(city, date) ?? seedDay(city, date);
}

/** The dates of the period on which there can be anything, in order. */
export function knownDates(city: City, { from, to }: Period): string[] {
  const dates = new Set([...seededDates(city), ...openedDays(city).keys()]);
  return [...dates].filter((date) => from <= date && date <= to).sort();
}

/** A route's `find` where the call names its day by `city` and `date`. */
export function namedDay({ world, input }: Call): Day {
  return dayOf(cityByCode(world, input.city), readDate(input.date));
}

/** The day of this day id, shift id or sale id. */
export function dayById(world: World, id: unknown, missing = "Рабочий день не найден"): Day {
  const [, cityId, date] = /^d(\d+)-(\d{4}-\d\d-\d\d)/.exec(asText(id)) ?? [];
  const city = world.cities.find((known) => known.id === cityId);
  if (!city) throw new Refusal(404, missing);
  return dayOf(city, readDate(date));
}

/** The client reads these words: on them it creates the row anew. */
export const SHIFT_NOT_FOUND = "Выход не найден";

export function liveShift(day: Day, id: unknown): Shift {
  const shift = liveShifts(day).find((known) => known.id === asText(id));
  if (!shift) throw new Refusal(404, SHIFT_NOT_FOUND, { code: "WORK_SHIFT_NOT_FOUND" });
  return shift;
}

export function dayRecord({ id, closedWith, revision, plan, managedPlanMinor }: Day): BusinessDayRecord {
  return { id, status: closedWith ? "closed" : "open", revision, plan, planManaged: managedPlanMinor !== undefined };
}

export function demandOpen(day: Day): void {
  if (day.closedWith) throw new Refusal(409, "День закрыт. Сначала открой смену.", { code: "DAY_CLOSED" });
}

export function recordEvent(author: Author, day: Day, event: Pick<DayChecksEvent, "kind"> & Partial<DayChecksEvent>) {
  const time = cityTime(author.world, day.city);
  day.events.push({ actor: author.account.fullName, employee: "", amount: 0, prev: 0, time, ...event });
}

export function annulment({ world, account }: Author, reason: string): Annulment {
  return { by: account.fullName, reason, at: world.now() };
}

export function cityTime(world: World, city: City, moment = world.now()): string {
  return cityWallClock(city.timezone, new Date(moment)).time;
}

/** When a messenger's event happened, if it was on that day. A manager may also put it into another day: then it is now. */
export function momentOfEvent({ city, date }: Day, eventAt: string): number {
  const moment = new Date(eventAt);
  return cityOperationalDateIso(city.timezone, moment) === date ? moment.getTime() : city.world.now();
}

/** The moment of "HH:MM" on a business date, whose night lies on the next calendar day. */
export function momentOn(city: City, date: string, time: string): number {
  const isNight = Number.parseInt(time, 10) < BUSINESS_DAY_START_HOUR;
  return cityWallClockToMs(isNight ? addDaysIso(date, 1) : date, time, city.timezone);
}

/** "HH:MM" as minutes since 08:00, so that the night follows the evening. */
export function businessMinute(time: string): number {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return ((hours - BUSINESS_DAY_START_HOUR + 24) % 24) * 60 + minutes;
}

/**
 * By the time at which the money was taken: a check of 15:00 that reached the server at 21:00 stands at 15:00. A check that
 * somebody adds the next morning has only the time of its entry, and stands on top, where they look for it.
 */
export function latestFirst({ city, date }: Day, checks: readonly Check[]): Check[] {
  const dayEnd = momentOn(city, addDaysIso(date, 1), "08:00");
  function minuteOf({ time, storedAt = 0 }: Check): number {
    const isTimeOfEntry = storedAt >= dayEnd && time === cityWallClock(city.timezone, new Date(storedAt)).time;
    return isTimeOfEntry ? 24 * 60 : businessMinute(time);
  }
  return checks.toReversed().sort((one, other) => minuteOf(other) - minuteOf(one));
}

/** An end may be entered in advance, and the shift runs until then. */
export function hasEnded(
  { city, date, closedWith }: Day,
  { fields: { end_time: end } }: Pick<Shift, "fields">,
): boolean {
  return closedWith !== undefined || (end !== "" && momentOn(city, date, end) <= city.world.now());
}

export function money({ city }: Day, amount: number): string {
  return formatAmount(amount, city.currencyCode, city.locale);
}

export function nameOf(shift: Pick<Shift, "fields">): string {
  return shift.fields.employee_name.trim() || "без имени";
}
