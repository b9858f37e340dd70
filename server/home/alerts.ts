// What needs a manager's hand.
import type { MyDayAlert } from "../../contracts/home";
import type { Period } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { isLeftOpen, seededDates } from "../seed/history";
import { workOn } from "../summary/periods";
import { businessDate, daysOpened, money, nameOf, openedDay } from "../workday/days";
import type { DayWork } from "../workday/finance";
import { activeChecks, liveShifts } from "../workday/records";
import type { CityDay } from "./city-day";

/** The days on which somebody worked and that nobody closed, oldest first. */
export function openDaysWithin(city: City, { from, to }: Period): DayWork[] {
  // Every other day of the history is closed by its seed, and is not made just to learn that.
  const seededOpen = seededDates(city).filter((date) => date === city.seed.today || isLeftOpen(city, date));
  // A date may be both seeded open and opened since, and the set keeps it from being listed twice.
  const dates = new Set([...seededOpen, ...daysOpened(city).map(({ date }) => date)]);
  // Both bounds are inclusive, and ISO dates compare and sort correctly as text. Days already
  // known to be closed drop out before `workOn` is asked for their figures; what remains is
  // checked once more against the work itself, so a day without exits is not listed.
  return [...dates]
    .filter((date) => from <= date && date <= to && !openedDay(city, date)?.closedWith)
    .sort()
    .map((date) => workOn(city, date))
    .filter(({ isClosed, ofShifts }) => !isClosed && ofShifts.exits > 0);
}

export function openDaysUntil(city: City, last: string): DayWork[] {
  return openDaysWithin(city, { from: "", to: last });
}

/**
 * Stops at the day before the running one: on the 16th the last candidate is the 15th, since a day
 * still being worked is not late.
 */
export function unclosedDays(city: City): DayWork[] {
  return openDaysUntil(city, addDaysIso(businessDate(city), -1));
}

function alert({ code, title }: City, kind: string, level: MyDayAlert["level"], text: string): MyDayAlert {
  return { kind, level, city: code, title, text, headline: text };
}

/**
 * Goes by the city's running day, not by the date of the `CityDay`, so looking at an older date
 * gives the same list. One alert carries all the dates of a city.
 */
function unclosedAlerts({ city }: CityDay): MyDayAlert[] {
  const dates = unclosedDays(city).map(({ date }) => date);
  const value = dates.length;
  return value ? [{ ...alert(city, "unclosed", "warn", `Незакрытые дни — ${value}`), value, dates }] : [];
}

/**
 * The status comes from the forecast, but the reason quotes the takings so far, so its percentage
 * can be far below the one that was judged.
 */
function planAlerts({ city, status, isClosed, percentToPlan }: CityDay): MyDayAlert[] {
  if (status !== "atrisk" || isClosed) return [];
  return [{ ...alert(city, "plan", "bad", "План под угрозой"), reason: `${percentToPlan}% плана` }];
}

/**
 * Works shift by shift, so a surplus on one cannot hide a gap on another. Checks of 5600 against a
 * written revenue of 5000 give 600; equal or higher revenue gives no alert.
 */
function shortfallAlerts({ city, day, isClosed }: CityDay): MyDayAlert[] {
  if (isClosed) return [];
  return liveShifts(day).flatMap((shift) => {
    const lacking = sumOf(activeChecks(day, shift), ({ amount }) => amount) - shift.fields.revenue;
    if (lacking <= 0) return [];
    const reason = `${nameOf(shift)} · ${money(day, lacking)}`;
    return [{ ...alert(city, "shortfall", "warn", "Сбор ниже суммы чеков"), reason }];
  });
}

/**
 * The outer loop is over the kinds, so alerts come grouped by kind, and by city within each.
 */
export function alertsOf(days: readonly CityDay[]): MyDayAlert[] {
  return [unclosedAlerts, planAlerts, shortfallAlerts].flatMap((alertsOfDay) => days.flatMap(alertsOfDay));
}
