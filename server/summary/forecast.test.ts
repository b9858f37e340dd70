import { expect, test } from "vitest";
import { datesOfMonth } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { cityByCode } from "../ground/rights";
import type { City } from "../ground/world";
import { startInProcess } from "../in-process";
import { forecastOf } from "./forecast";

const JULY = { from: "2026-07-01", to: "2026-07-31" };

/** The forecast of a July at this moment, in a city that has taken so much on each date. */
function foreseen(moment: string, takenOn: (date: string) => number, change: Partial<City> = {}): number | null {
  const server = startInProcess({ now: `2026-${moment}:00+03:00` });
  const city = Object.assign(cityByCode(server.world, "severogorsk"), change);
  const taken = datesOfMonth("2026-07").reduce((sum, date) => sum + takenOn(date), 0);
  return forecastOf(city, JULY, taken, takenOn);
}

/** A hundred on every day before `today`, and so much on it. */
const steady =
  (today: string, running: number, since = "") =>
  (date: string) =>
    date < since || date > today ? 0 : date === today ? running : 100;

test.each([
  ["07-01T10:40", steady("2026-07-01", 0), 3100],
  ["07-01T10:40", steady("2026-07-01", 5), 3100],
  ["07-02T22:00", steady("2026-07-02", 90), 3100],
  ["07-15T22:00", steady("2026-07-15", 140), 3140],
  ["07-31T10:40", steady("2026-07-31", 5), 3100],
  // Until 08:00 the last day of the month still runs.
  ["08-01T07:00", steady("2026-07-31", 95), 3100],
  ["08-01T09:00", steady("2026-07-31", 95), 3095],
  ["06-30T09:00", steady("2026-06-30", 95), 0],
  // It began two days ago: the other weekdays are like these two.
  ["07-15T10:40", steady("2026-07-15", 5, "2026-07-13"), 1900],
  ["07-15T10:40", steady("2026-07-15", 5, "2026-07-15"), null],
])("at %s the month will end with …", (moment, takenOn, forecast) => {
  expect(foreseen(moment, takenOn)).toBe(forecast);
});

test("a weekday is as good as it usually is, idle ones included, and an archived city brings nothing more", () => {
  const isSunday = (date: string) => new Date(date).getUTCDay() === 0;
  // Sundays take 700, but every second one is idle; the other days take 100.
  const idle = new Set([0, 2, 4, 6].map((weeks) => addDaysIso("2026-07-12", -7 * weeks)));
  const takenOn = (date: string) => (date > "2026-07-15" || idle.has(date) ? 0 : isSunday(date) ? 700 : 100);
  const taken = 700 + 13 * 100;
  expect(foreseen("07-15T20:00", takenOn)).toBe(taken + 14 * 100 + 2 * 350);
  expect(foreseen("07-15T20:00", takenOn, { isArchived: true })).toBe(taken);
});
