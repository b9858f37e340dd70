import { payrollRange } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import type { City } from "../ground/world";
import { seededDates } from "../seed/history";
import { openedDay } from "../workday/days";
import { seedDay } from "../workday/seed/days";
import { dayPlansIn } from "./day-plans";
import { workOn } from "./periods";
import type { MonthPlans } from "./targets";

const CITY_WITHOUT_PLANS = 2;

/** By days before the start. */
const NOTES = [
  [3, "Фестиваль на набережной, поставили вторую точку"],
  [9, "Купили принтер и камеру — день в минусе"],
  [12, "Ливень до 15:00"],
] as const;

/** What the days' plans make up. The running month's last decade has no plan yet. */
export function seedPlans(city: City, month: string): MonthPlans {
  const { index, today, moneyScale } = city.seed;
  if (index === CITY_WITHOUT_PLANS || !seededDates(city).some((date) => date.startsWith(month)))
    return { target: 0, decades: {} };
  // Days ahead are estimated, and nobody sets an odd sum for these.
  const step = 10_000 * moneyScale;
  // Whoever reads the month first must not find it changed by what somebody has planned since the start, nor by the days since.
  const planOn = (date: string) => (openedDay(city, date) ? seedDay(city, date) : workOn(city, date)).plan;
  const planIn = (decade: string) => {
    const { total, estimatedDays } = dayPlansIn(city, payrollRange(month, decade), { today, planOn });
    return estimatedDays ? Math.floor(total / step) * step : total;
  };
  const decades = { 1: planIn("1"), 2: planIn("2"), ...(!today.startsWith(month) && { 3: planIn("3") }) };
  return { target: planIn("month"), decades };
}

export function seedNotes({ seed: { index, today, points } }: City): Map<string, string> {
  if (!points.length) return new Map();
  const notes = index === 0 ? NOTES : NOTES.slice(-1);
  return new Map(notes.map(([back, note]) => [addDaysIso(today, -back), note]));
}
