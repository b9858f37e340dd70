// The calendar of the seeded past, which all domains' seeds share.
import { addMonthsIso } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { DAY_MS } from "../../lib/durations";
import { oncePerRecord } from "../../lib/once";
import { cityRecords } from "../ground/records";
import type { City, CitySeed, Employee } from "../ground/world";
import { randomFor } from "./random";

const CITY_WITH_OPEN_DAY = 2;
const RECENT_OPEN_DAYS = { city: 4, daysBack: [3, 4] };

/** From the first day of history to the day on which the server started. */
export const seededDates = cityRecords("seed.seededDates", ({ seed: { today, historyDays } }): readonly string[] =>
  Array.from({ length: historyDays + 1 }, (_unused, place) => addDaysIso(today, place - historyDays)),
);

/** Everybody whom the seeded days can name. */
export function seededPeople({ seed: { team, secondCard } }: City): readonly Employee[] {
  return secondCard ? [...team, secondCard] : team;
}

/** 0 for the day on which the server started, 1 for the day before. */
export function daysBack(city: City, date: string): number {
  return (Date.parse(city.seed.today) - Date.parse(date)) / DAY_MS;
}

/** One day of last month, in one city, was never closed, and an expense of it was never decided. */
export function isForgotten({ seed }: City, date: string): boolean {
  return seed.index === CITY_WITH_OPEN_DAY && date === `${addMonthsIso(seed.today.slice(0, 7), -1)}-24`;
}

/** Beside the forgotten day, another city has left two days of the last week open. */
export function isLeftOpen(city: City, date: string): boolean {
  const isRecent =
    city.seed.index === RECENT_OPEN_DAYS.city && RECENT_OPEN_DAYS.daysBack.includes(daysBack(city, date));
  return isRecent || isForgotten(city, date);
}

const NEWCOMERS = 4;
const NEWCOMER_EVERY_DAYS = 23;
const LAST_NEWCOMER_DAYS_AGO = 12;

/** Every seeded day asks for them. */
const firstDays = oncePerRecord(({ today, team }: CitySeed) => {
  const juniors = team.filter(({ level, status }) => ["N", "SP"].includes(level) && status === "active").reverse();
  const newcomers = juniors.slice(0, NEWCOMERS);
  return new Map([
    ...team.flatMap((person) => (person.level === "P" ? [[person, today] as const] : [])),
    ...newcomers.map(
      (person, place) => [person, addDaysIso(today, -LAST_NEWCOMER_DAYS_AGO - place * NEWCOMER_EVERY_DAYS)] as const,
    ),
  ]);
});

/** Whoever is still a trainee begins today. The other juniors have come to the team one after the other. */
export function firstDayOf(seed: CitySeed, person: Employee): string | undefined {
  return firstDays(seed).get(person);
}

/** Nobody went out. The default city always works, and so does every city in the last week. */
export function isIdle(city: City, date: string): boolean {
  if (city.seed.index === 0 || daysBack(city, date) <= 7 || isForgotten(city, date)) return false;
  return randomFor(`${city.code} ${date} weather`).chance(0.05);
}
