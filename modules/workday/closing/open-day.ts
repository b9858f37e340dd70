import type { DayPlanTarget } from "../../../contracts/day-plan";
import { host, state } from "../page";

/** The day that an action was started for; it also names that day to the day plan. */
export type ChosenDay = DayPlanTarget & { date: string };

export function captureDay(): ChosenDay {
  return { city: host.city.code(), date: state.date, cityTitle: host.city.title(), surface: "workday" };
}

export function isStillChosen(day: ChosenDay): boolean {
  return host.city.code() === day.city && state.date === day.date;
}

export function isDayClosed(): boolean {
  return state.dayStatus === "closed" || state.dayClosedPersisted;
}
