import { expect, it } from "vitest";
import type { CalendarDay } from "../month/stats";
import { gapsIn } from "./journal";

it("tells the days that have no row, idle runs and what is left of the month", () => {
  const states = "worked idle idle excluded idle unknown worked idle ahead ahead".split(" ") as CalendarDay["state"][];
  const calendar = states.map((state, index) => ({
    date: `2026-07-${String(index + 1).padStart(2, "0")}`,
    day: undefined,
    state,
  }));
  expect(gapsIn(calendar, "2026-07-08")).toEqual([
    "2 дня без выходов (2–3)",
    "без выходов (5)",
    "6 · нет данных",
    "8 · пока тихо",
    "Осталось 2 дня до конца месяца",
  ]);
});
