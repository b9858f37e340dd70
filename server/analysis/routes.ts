// Whoever manages a city may read all of this for it: the screen asks unprompted, and a 403 would erase what the device
// has saved.
import { readMonth } from "../ground/fields";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { calendarDateOf } from "../hiring/records";
import { BY_PERSON, BY_POINT, monthSheet, rankedSheet } from "./sheets";

const cityRead = { who: isManagement, find: namedCity };

/** Without a month, the city's calendar month. */
function monthIn(city: City, month: unknown): string {
  return month ? readMonth(month) : calendarDateOf(city).slice(0, 7);
}

export const routes = [
  read("GET /api/analysis", {
    ...cityRead,
    reply: ({ input }, { city }) => monthSheet(city, monthIn(city, input.month)),
  }),
  read("GET /api/points-analysis", {
    ...cityRead,
    reply: ({ input }, { city }) => rankedSheet(city, monthIn(city, input.month), BY_POINT),
  }),
  read("GET /api/staff-analysis", {
    ...cityRead,
    reply: ({ input }, { city }) => rankedSheet(city, monthIn(city, input.month), BY_PERSON),
  }),
];
