import type { DayPlanTarget } from "../../../contracts/planned-modules";
import { host, state } from "../page";

/** The day that an action was started for; it also names that day to the day plan. */
export function captureDay(): DayPlanTarget {
  return { city: host.city.code(), date: state.date, cityTitle: host.city.title(), surface: "workday" };
}

export function isStillChosen(day: DayPlanTarget): boolean {
  return host.city.code() === day.city && state.date === day.date;
}

export function isDayClosed(): boolean {
  return state.dayStatus === "closed" || state.dayClosedPersisted;
}
