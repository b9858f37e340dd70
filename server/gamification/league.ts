// The weekly league of a city's photographers. Everybody starts in the lowest tier.
import type { GameLeague } from "../../contracts/game";
import { mondayOf } from "../../lib/domain/calendar";
import { addDaysIso } from "../../lib/domain/dates";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { sumsByPerson } from "../pay/people";
import { seededDates } from "../seed/history";
import { businessDate } from "../workday/days";

/**
 * Lowest first: the index is the tier kept in `tierOf`, and `leagueOf` shows it plus one.
 */
const TIERS = [
  { name: "Бронзовая лига", emoji: "🥉" },
  { name: "Серебряная лига", emoji: "🥈" },
  { name: "Золотая лига", emoji: "🥇" },
];
const MOST_MOVED = 3;
const LEADERS_SHOWN = 3;

/** Who plays in which tier in the week of `monday`. A week that has ended is not counted again. */
const seatings = cityRecords("gamification.seatings", (city) => ({
  monday: mondayOf(seededDates(city)[0] ?? city.seed.today),
  tierOf: new Map<string, number>(),
}));

/** By employee id; whoever is missing plays in the lowest. */
export const tiersOf = (city: City) => seatings(city).tierOf;

/**
 * Counts open days too, so the running week shows today's takings. Active employees without
 * takings play with 0. Sorting comes before the split into tiers, so every table is already in
 * order of takings.
 */
function tablesOfWeek(city: City) {
  const { monday, tierOf } = seatings(city);
  const totals = sumsByPerson(city, { from: monday, to: addDaysIso(monday, 6) }, { withOpenDays: true });
  const takings = new Map(totals.map(({ employeeId, revenue }) => [employeeId, revenue]));
  const players = city.employees
    .filter(({ status }) => status === "active")
    .map(({ id, fullName }) => ({ id, name: fullName, revenue: takings.get(id) ?? 0 }))
    .sort((one, other) => other.revenue - one.revenue);
  return TIERS.map((look, tier) => {
    const rows = players.filter(({ id }) => (tierOf.get(id) ?? 0) === tier);
    // At most a third goes each way, so nobody can be due both up and down: two players move
    // nobody, seven move two, thirty move three.
    const moved = Math.min(MOST_MOVED, Math.floor(rows.length / 3));
    return { ...look, tier, rows, promote: tier < TIERS.length - 1 ? moved : 0, demote: tier > 0 ? moved : 0 };
  });
}

function closeEndedWeeks(city: City): void {
  const seating = seatings(city);
  // Catches up on every week that ended since the last call. `tablesOfWeek` reads the same
  // `monday`, so it must advance only after the moves are made.
  for (; seating.monday < mondayOf(businessDate(city)); seating.monday = addDaysIso(seating.monday, 7)) {
    // The tables are all built before the first move, so somebody promoted here is not met again
    // in the next tier.
    for (const { tier, rows, promote, demote } of tablesOfWeek(city)) {
      for (const { id } of rows.slice(0, promote).filter(({ revenue }) => revenue > 0))
        seating.tierOf.set(id, tier + 1);
      // Counted from the length because `slice(-0)` would take the whole table where nobody is to
      // be demoted.
      for (const { id } of rows.slice(rows.length - demote)) seating.tierOf.set(id, tier - 1);
    }
  }
}

/** None for somebody who no longer works here. */
export function leagueOf(city: City, employeeId: string): GameLeague | undefined {
  // Has to come first: the tables are built from the week and tiers that it brings up to date.
  closeEndedWeeks(city);
  const table = tablesOfWeek(city).find(({ rows }) => rows.some(({ id }) => id === employeeId));
  if (!table) return undefined;
  const ownRank = table.rows.findIndex(({ id }) => id === employeeId) + 1;
  // The top three and the person's neighbours: the seventh sees places 1, 2, 3, 6, 7 and 8.
  const rows = table.rows
    .map(({ name, revenue }, place) => ({ rank: place + 1, name, me: place + 1 === ownRank, revenue }))
    .filter(({ rank }) => rank <= LEADERS_SHOWN || Math.abs(rank - ownRank) <= 1);
  return { ...table, tier: table.tier + 1, tiers: TIERS, size: table.rows.length, rows };
}
