/*
 * Turns the read patterns of an entry into request paths for the city, dates and rights that hold
 * at the moment of the call. `openValues` gathers what can be filled in, and `firstReadPaths`
 * picks the patterns of the route and fills them.
 */
import type { Host } from "../../contracts/host";
import { canApproveBonus } from "../../lib/domain/approval-rights";
import { addMonthsIso, decadeOf, mondayOf, payrollRange } from "../../lib/domain/calendar";
import { rightsOf } from "../../shell/screen-access/rights";

function openValues({ city, state }: Host): Record<string, string | undefined> {
  const date = city.businessDate();
  const month = date.slice(0, 7);
  const today = city.today();
  return {
    city: city.code(),
    date,
    chosenDate: state.date,
    month,
    lastMonth: addMonthsIso(month, -1),
    monday: mondayOf(today),
    recruitingCities: rightsOf(state.profile).recruiting ? "all" : undefined,
    bonuses: canApproveBonus(state.profile) ? "waiting" : undefined,
    // The running decade's.
    ...payrollRange(today.slice(0, 7), decadeOf(today)),
  };
}

/** An entry's `firstReads` for one of its routes. What has nothing to fill in is not asked for. */
export function firstReadPaths(firstReads: readonly string[], route: string, host: Host): string[] {
  const values = openValues(host);
  return firstReads.flatMap((read) => {
    // The path is the last word and the routes stand before it: "payroll /pay?city={city}" gives
    // that path and ["payroll"]. With no route before it, a read belongs to all routes of the
    // entry.
    const [path = "", ...routes] = read.split(" ").reverse();
    const isOfRoute = !routes.length || routes.includes(route);
    const names = [...path.matchAll(/\{(\w+)\}/g)].map(([, name = ""]) => name);
    // An empty text counts as missing too, and one missing value drops the whole read.
    if (!isOfRoute || names.some((name) => !values[name])) return [];
    return path.replace(/\{(\w+)\}/g, (_, name) => encodeURIComponent(values[name] ?? ""));
  });
}
