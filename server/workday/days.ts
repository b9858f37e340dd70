// Finding a day, and the one way in which a change of it is recorded.
import type { DayChecksEvent } from "../../contracts/checks";
import { addDaysIso, cityOperationalDateIso, cityWallClock } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { readDate } from "../ground/fields";
import { type Body, type Call, Refusal } from "../ground/http";
import { raiseCursor } from "../ground/live-cursor";
import { managedCity } from "../ground/rights";
import type { City, World } from "../ground/world";
import { type Annulment, type Day, liveShifts, type Shift } from "./records";
import { seedDay } from "./seed/days";

/** Who changes something. A call's variables are one. */
export interface Author {
  world: World;
  account: { id: number; fullName: string };
}

/** Days are made when first asked for: two years of forty cities would not fit in memory. */
export function dayOf(city: City, date: string): Day {
  const day = city.days.get(date) ?? seedDay(city, date);
  city.days.set(date, day);
  return day;
}

export function runningDay(world: World, city: City): Day {
  return dayOf(city, cityOperationalDateIso(city.timezone, new Date(world.now())));
}

export function daysBetween(city: City, from: string, to: string): Day[] {
  const { today, historyDays } = city.seed;
  const seeded = Array.from({ length: historyDays + 1 }, (_unused, back) => addDaysIso(today, -back));
  const dates = [...new Set([...seeded, ...city.days.keys()])].filter((date) => from <= date && date <= to);
  return dates.sort().map((date) => dayOf(city, date));
}

/** The day that a query or a body names by `city` and `date`, for a caller who manages that city. */
export function requestedDay(call: Call, { city, date }: Body = call.req.query()): Day {
  return dayOf(managedCity(call, city), readDate(date));
}

/** The day of this day id, shift id or sale id, for a caller who manages its city. */
export function dayById(call: Call, id: unknown, missing = "Рабочий день не найден"): Day {
  const [, cityId, date] = /^d(\d+)-(\d{4}-\d\d-\d\d)/.exec(asText(id)) ?? [];
  const city = call.var.world.cities.find((known) => known.id === cityId);
  if (!city) throw new Refusal(404, missing);
  return requestedDay(call, { city: city.code, date });
}

/** The client reads these words: on them it creates the row anew. */
export const SHIFT_NOT_FOUND = "Выход не найден";

export function liveShift(day: Day, id: unknown): Shift {
  const shift = liveShifts(day).find((known) => known.id === asText(id));
  if (!shift) throw new Refusal(404, SHIFT_NOT_FOUND, { code: "WORK_SHIFT_NOT_FOUND" });
  return shift;
}

export function demandOpen(day: Day): void {
  if (day.closedWith) throw new Refusal(409, "День закрыт. Сначала открой смену.", { code: "DAY_CLOSED" });
}

/** Raises the day's revision and the live cursor, and tells the colleagues' feed who did what. */
export function recordChange({ world, account }: Author, day: Day, action: string, summary: string): void {
  day.revision += 1;
  const id = raiseCursor(world, day.city);
  day.changes.push({ id, actorUid: account.id, actorName: account.fullName, action, summary });
}

export function recordEvent(author: Author, day: Day, event: Pick<DayChecksEvent, "kind"> & Partial<DayChecksEvent>) {
  const time = cityTime(author.world, day.city);
  day.events.push({ actor: author.account.fullName, employee: "", amount: 0, prev: 0, time, ...event });
}

export function annulment({ world, account }: Author, reason: string): Annulment {
  return { by: account.fullName, reason, at: world.now() };
}

export function cityTime(world: World, city: City): string {
  return cityWallClock(city.timezone, new Date(world.now())).time;
}

export function money({ city }: Day, amount: number): string {
  return formatAmount(amount, city.currencyCode, city.locale);
}

export function nameOf(shift: Pick<Shift, "fields">): string {
  return shift.fields.employee_name.trim() || "без имени";
}
