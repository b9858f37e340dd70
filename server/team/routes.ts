/*
 * Answers the staff list and the leaderboard of a city, and gathers the team's other routes and
 * its timed work into `routes` and `dueWork`. Both replies draw on `staffFigures`: the leaderboard
 * for the period asked for, the list for the running month, to put an hourly rate on each entry.
 */
import type { RosterEmployee } from "../../contracts/team";
import { EMPLOYEE_CONTRACT } from "../../lib/domain/employees";
import { readWhole } from "../ground/fields";
import { leaseOf } from "../ground/offline/leases";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { rosterEntry, seesAnalytics } from "./cards";
import { documentRoute } from "./documents";
import { readPeriod, staffFigures } from "./figures";
import { endedShifts } from "./moves";
import { photoRoutes } from "./photos";
import { seasonalRoutes } from "./seasonal";
import { cardWrites } from "./writes";

const MOST_ROWS = 500;

/**
 * `staffFigures` has no row for a person who is not active and had no shift this month, and a row
 * without worked minutes has no rate. Both end as null.
 */
function withHourlyRates(city: City, entries: readonly RosterEmployee[]): RosterEmployee[] {
  const rates = new Map(staffFigures(city, readPeriod({}, city)).map((row) => [row.employee_id, row.rubPerHour]));
  return entries.map((entry) => ({ ...entry, rub_per_hour: rates.get(entry.id) ?? null }));
}

export const dueWork = [endedShifts];

export const routes = [
  read("GET /api/employees", {
    who: isManagement,
    find: namedCity,
    // The "directory" projection skips the month's figures and leaves `rub_per_hour` unset.
    reply(call, { city }) {
      const entries = city.employees.map((employee) => rosterEntry({ city, employee }));
      const counts: Record<string, number> = {};
      for (const { status } of entries) counts[status] = (counts[status] ?? 0) + 1;
      return {
        ok: true,
        city: city.code,
        employees: call.input.projection === "directory" ? entries : withHourlyRates(city, entries),
        counts,
        offlineOperations: leaseOf(call, city),
        offlineCurrent: { employeeContract: EMPLOYEE_CONTRACT },
      };
    },
  }),
  read("GET /api/analytics/leaderboard", {
    who: seesAnalytics,
    find: namedCity,
    // The limit cuts the rows after ranking, so a short list keeps the ranks of the whole city.
    reply({ input }, { city }) {
      const period = readPeriod(input, city);
      const limit = readWhole(input.limit ?? MOST_ROWS, "Лимит", 1, MOST_ROWS);
      return { ok: true, city: city.code, ...period, rows: staffFigures(city, period).slice(0, limit) };
    },
  }),
  ...cardWrites,
  documentRoute,
  ...photoRoutes,
  ...seasonalRoutes,
];
