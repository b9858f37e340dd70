// What the plans of a period's days come to.
import { datesOfMonth, type Period } from "../../lib/domain/calendar";
import { sumOf } from "../../lib/domain/money";
import type { City } from "../ground/world";
import { businessDate } from "../workday/days";
import { isWithin, workOn } from "./periods";

/** A day ahead that has no plan yet counts with the mean of the month's others. `period` lies in one month. */
export function dayPlansIn(
  city: City,
  period: Period,
  { today = businessDate(city), planOn = (date: string) => workOn(city, date).plan } = {},
) {
  const days = datesOfMonth(period.from.slice(0, 7)).map((date) => ({ date, plan: planOn(date) }));
  const planned = days.filter(({ plan }) => plan > 0);
  const mean = sumOf(planned, ({ plan }) => plan) / (planned.length || 1);
  const own = days.filter(({ date }) => isWithin(period, date));
  const plannedTotal = sumOf(own, ({ plan }) => plan);
  const estimatedDays = planned.length ? own.filter(({ date, plan }) => !plan && date >= today).length : 0;
  const estimatedTotal = Math.round(mean * estimatedDays);
  return { plannedTotal, estimatedTotal, estimatedDays, total: plannedTotal + estimatedTotal };
}
