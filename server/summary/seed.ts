import { addDaysIso } from "../../lib/domain/dates";
import type { City } from "../ground/world";
import { seededDates } from "../seed/history";
import { randomFor } from "../seed/random";
import type { MonthPlans } from "./targets";

const CITY_WITHOUT_PLANS = 2;
const USUAL_SHIFT_TAKINGS = 6000;

/** By days before the start. */
const NOTES = [
  [3, "Фестиваль на набережной, поставили вторую точку"],
  [9, "Купили принтер и камеру — день в минусе"],
  [12, "Ливень до 15:00"],
] as const;

/** The running month's last decade has no plan yet. */
export function seedPlans(city: City): Map<string, MonthPlans> {
  const { index, today, shiftsPerDay, moneyScale } = city.seed;
  const months = index === CITY_WITHOUT_PLANS ? [] : new Set(seededDates(city).map((date) => date.slice(0, 7)));
  const usualDecade = ((shiftsPerDay[0] + shiftsPerDay[1]) / 2) * USUAL_SHIFT_TAKINGS * 10;
  return new Map(
    [...months].map((month) => {
      const random = randomFor(`${city.code} ${month} plans`);
      const plan = () => Math.round((usualDecade * random.between(92, 112)) / 100 / 10_000) * 10_000 * moneyScale;
      const [first, second, third] = [plan(), plan(), plan()];
      const decades = { 1: first, 2: second, ...(!today.startsWith(month) && { 3: third }) };
      return [month, { target: first + second + third, decades }];
    }),
  );
}

export function seedNotes({ seed: { index, today, points } }: City): Map<string, string> {
  if (!points.length) return new Map();
  const notes = index === 0 ? NOTES : NOTES.slice(-1);
  return new Map(notes.map(([back, note]) => [addDaysIso(today, -back), note]));
}
