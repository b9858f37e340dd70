// The workday asks for duels and ratings beside its own data. This server holds none.
import type { Body } from "../ground/http";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";

export const NO_CITY_DUELS = { items: [], eligibleCities: [], captainsByCity: {} };

function emptyRead(address: `GET /${string}`, listsFor: (input: Body) => object) {
  return read(address, {
    who: isManagement,
    find: namedCity,
    reply: ({ input }) => ({ ok: true, date: input.date, ...listsFor(input) }),
  });
}

export const routes = [
  emptyRead("GET /api/work-day/arena-practice", () => ({ items: [] })),
  emptyRead("GET /api/work-day/arena-metrics", () => ({ items: [] })),
  emptyRead("GET /api/work-day/city-duels", () => NO_CITY_DUELS),
  emptyRead("GET /api/work-day/duels", ({ scope }) => ({ scope, photo: [], city: [] })),
  emptyRead("GET /api/ratings/employees", () => ({ rows: [] })),
];
