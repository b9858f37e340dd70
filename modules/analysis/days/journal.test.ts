/*
 * Feeds hand-made days to `gapsIn` and `dayTone`, with today passed in as a fixed date, so the
 * results don't depend on the clock. No screen is mounted.
 */
import { expect, it } from "vitest";
import { dayOfCells } from "../month/sheet";
import type { CalendarDay } from "../month/stats";
import { gapsIn } from "./journal";
import { dayTone } from "./pulse";

it("tells the days that have no row, idle runs and what is left of the month", () => {
  const states = "worked idle idle excluded idle unknown worked idle ahead ahead".split(" ") as CalendarDay["state"][];
  const calendar = states.map((state, index) => ({
    date: `2026-07-${String(index + 1).padStart(2, "0")}`,
    day: undefined,
    state,
  }));
  // Days 2 and 3 join into one run, while the excluded day 4 keeps day 5 apart. Day 8 is today, so
  // it is quiet rather than idle.
  expect(gapsIn(calendar, "2026-07-08")).toEqual([
    "2 дня без выходов (2–3)",
    "без выходов (5)",
    "6 · нет данных",
    "8 · пока тихо",
    "Осталось 2 дня до конца месяца",
  ]);
});

it("a day's bar says by its tone how the day went", () => {
  const tone = (state: CalendarDay["state"], takings: number, date = "2026-07-10") => {
    const day = dayOfCells([date, 1, 0, 0, 0, 0, 0, 0, 0, takings], { date, isClosed: true });
    return dayTone({ date, day, state }, 500, "2026-07-16");
  };
  // The mean is 500: a day that equals it is already good, and one ruble less is not.
  expect([tone("worked", 500), tone("worked", 499), tone("worked", 0)]).toEqual(["good", "info", "warn"]);
  expect([tone("idle", 0), tone("idle", 0, "2026-07-16"), tone("ahead", 0)]).toEqual(["bad", undefined, undefined]);
  expect([tone("unknown", 0), tone("excluded", 900)]).toEqual(["muted", undefined]);
});
