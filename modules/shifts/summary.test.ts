/*
 * Checks which weeks belong to a month, how a day is coloured by its bookings, and what summarize
 * makes of one small week. The first two run as tables of cases, the last on three bookings and
 * three people built in place.
 */
import { expect, test } from "vitest";
import { dayCondition, summarize } from "./summary";
import { monthOfWeek, weeksOfMonth } from "./week";

// Monday 2026-06-29 has its Thursday on 2 July, so it opens July's weeks and is missing from
// June's.
test.each([
  ["2026-06-29", "06-29 07-06 07-13 07-20 07-27"],
  ["2026-06-01", "06-01 06-08 06-15 06-22"],
  ["2026-12-28", "11-30 12-07 12-14 12-21 12-28"],
])("the week of %s stands among the weeks of its Thursday's month", (monday, weeks) => {
  expect(
    weeksOfMonth(monthOfWeek(monday))
      .map((each) => each.slice(5))
      .join(" "),
  ).toBe(weeks);
});

// 1 of 2 warns, being no more than half; 2 of 3 is above 1.5 and fine.
test.each([
  [0, 0, true, "muted"],
  [0, 0, false, "alert"],
  [1, 1, false, "fine"],
  [1, 2, false, "warn"],
  [2, 3, false, "fine"],
  [1, 9, true, "fine"],
])("%i of at most %i, past: %s, is %s", (count, most, isPast, condition) => {
  expect(dayCondition(count, most, isPast)).toBe(condition);
});

test("the summary: a moved shift is no risk, the first of equals is on top, and the fired are not idle", () => {
  const booked = [
    ["Б", "rescheduled"],
    ["А", "no_show"],
    ["а", "promo"],
  ] as const;
  const slots = booked.map(([name, status]) => ({
    id: name,
    name,
    status,
    slot_date: "2026-07-14",
    slot_time: "11:00",
    phone: "",
    employee_id: "",
  }));
  const person = (full_name: string, status: string) => ({
    id: full_name,
    full_name,
    status,
    phone: "",
    telegram: "",
    level_code: "",
    avatar_version: 0,
  });
  const week = { monday: "2026-07-13", today: "2026-07-16", slots, requestsElsewhere: [] };
  const summary = summarize(week, [person(" б", "active"), person("В", "active"), person("Г", "fired")]);
  expect(summary).toMatchObject({ risk: [{ name: "А" }], idle: [{ full_name: "В" }], idleKnown: true });
  expect(summary.top[0]).toEqual({ name: "Б", count: 1 });
  // The bookings are all on Tuesday the 14th; of the six empty days only Monday and Wednesday lie
  // before today, the 16th.
  expect(summary.holes.map(({ isPast }) => isPast)).toEqual([true, true, false, false, false, false]);
  expect(summarize(week, []).idleKnown).toBe(false);
});
