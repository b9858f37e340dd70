import type { DayPlanTarget } from "../../../contracts/planned-modules";
import { globals } from "../../../lib/globals";
import { state } from "../page";

/** The day that an action was started for; it also names that day to the day plan. */
export function captureDay(): DayPlanTarget {
  return { city: globals.currentCity(), date: state.date, cityTitle: globals.currentCityTitle(), surface: "workday" };
}

export function isStillChosen(day: DayPlanTarget): boolean {
  return globals.currentCity() === day.city && state.date === day.date;
}

export function isDayClosed(): boolean {
  return state.dayStatus === "closed" || state.dayClosedPersisted;
}
