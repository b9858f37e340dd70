// Whoever manages a city may read all of this for it: the screen asks unprompted, and a 403 would erase what the device
// has saved.

import type { MapsConfig } from "../../contracts/analysis";
import { readMonth } from "../ground/fields";
import { isManagement, namedCity, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import { type City, calendarDateOf } from "../ground/world";
import { coordinateRoutes } from "./coordinates";
import { hiringRoutes } from "./hiring";
import { monthInsights } from "./insights";
import { cityLeague } from "./league";
import { BY_PERSON, BY_POINT, monthSheet, rankedSheet } from "./sheets";

/**
 * Spread into the routes that concern one city: the city that find yields reaches reply as its
 * second argument.
 */
const cityRead = { who: isManagement, find: namedCity };

/** Without a month, the city's calendar month. */
function monthIn(city: City, month: unknown): string {
  // An empty month counts as none. The default follows calendarDateOf, not the business date used
  // inside the sheets.
  return month ? readMonth(month) : calendarDateOf(city).slice(0, 7);
}

export const routes = [
  read("GET /api/analysis", {
    ...cityRead,
    reply: ({ input }, { city }) => monthSheet(city, monthIn(city, input.month)),
  }),
  read("GET /api/points-analysis", {
    ...cityRead,
    // Points and people share rankedSheet; only the ranking passed in differs.
    reply: ({ input }, { city }) => rankedSheet(city, monthIn(city, input.month), BY_POINT),
  }),
  read("GET /api/staff-analysis", {
    ...cityRead,
    reply: ({ input }, { city }) => rankedSheet(city, monthIn(city, input.month), BY_PERSON),
  }),
  read("GET /api/analysis/insights", {
    ...cityRead,
    reply: ({ input }, { city }) => monthInsights(city, monthIn(city, input.month)),
  }),
  read("GET /api/analysis/cities", {
    who: isManagement,
    find: noCity,
    reply({ world, account, input }) {
      const cities = visibleCities(world, account);
      // The league names no city, so the first visible one lends its calendar, and all cities are
      // shown for that same month. With no visible city there is no calendar to ask, and readMonth
      // gets the input as it came.
      const [first] = cities;
      return cityLeague(cities, first ? monthIn(first, input.month) : readMonth(input.month));
    },
  }),
  read("GET /api/maps-config", {
    who: isManagement,
    find: noCity,
    reply: ({ world }): MapsConfig => ({ ok: true, dgisKey: world.mapKey }),
  }),
  ...coordinateRoutes,
  ...hiringRoutes,
];
