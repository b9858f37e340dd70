// What a manager's whole region is to take in a month. The owners set it, and no screen of this server does yet.
import type { RegionalRecord } from "../../contracts/regional";
import { sumOf } from "../../lib/domain/money";
import { holdsCity } from "../cities/holders";
import type { Account, World } from "../ground/world";
import { seededDates } from "../seed/history";

type RegionPlan = NonNullable<RegionalRecord["plans"]>[number];

const USUAL_SHIFT_TAKINGS = 6400;
const DAYS = 30;

export function regionPlans({ cities }: World, account: Account, month: string): RegionPlan[] {
  const [first] = cities;
  // Only the first city's manager of the start has one, whatever their login is by now.
  if (first?.seed.terms.holders?.regional.accountId !== account.id) return [];
  if (!seededDates(first).some((date) => date.startsWith(month))) return [];
  const held = cities.filter((city) => holdsCity(account, city, "regional"));
  const shifts = sumOf(held, ({ seed: { shiftsPerDay } }) => (shiftsPerDay[0] + shiftsPerDay[1]) / 2);
  const amount = Math.round((shifts * USUAL_SHIFT_TAKINGS * DAYS) / 100_000) * 100_000;
  return [{ amount, currencyCode: first.currencyCode, note: "" }];
}
