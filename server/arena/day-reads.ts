// The duels of one business date: in the day read, for a city, and across the network.
import type {
  ArenaNetworkReply,
  CityCaptain,
  CityDuelsOfDay,
  CityDuelsReply,
  DuelCandidatesReply,
} from "../../contracts/arena";
import type { WorkDayReply } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import { asText } from "../../lib/parse";
import { leaderOf } from "../cities/leaders";
import type { Call } from "../ground/call";
import { readDate, readWhole } from "../ground/fields";
import { citiesInUse, isManagement, namedCity, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { businessDate } from "../workday/days";
import { type Duel, isLive, isOfCities, isTied } from "./duel";
import { arenaSources } from "./offline";
import { mayApprove, mayCrossCities } from "./powers";
import { duelsOf, duelsOn, moneyDuelOf } from "./records";
import { rosterOf } from "./sides";
import { CAPTAIN_TITLE, cityDuelView, photoDuelView } from "./views";

/**
 * Both the default and the ceiling: a request that names no limit gets this many duels, and
 * readLimit accepts nothing above it.
 */
const LONGEST_LIST = 300;

/** A route's `find` where the city may be left out. */
export function askedCity(call: Call): { city: City | null } {
  // An empty city counts as left out. networkReply then has null for a city, which matches no
  // side, so the scope "city" lists nothing and only "network" finds duels.
  return asText(call.input.city) ? namedCity(call) : noCity();
}

export function readLimit({ input }: Call): number {
  return readWhole(input.limit ?? LONGEST_LIST, "Лимит", 1, LONGEST_LIST);
}

/**
 * Holds one captain or none. A city without a leader stays among the eligible ones, with an empty
 * list here and in captainsByCity.
 */
function captainsOf(city: City): CityCaptain[] {
  const leader = leaderOf(city);
  return leader ? [{ id: String(leader.id), name: leader.fullName, title: CAPTAIN_TITLE, avatarUrl: "" }] : [];
}

function cityDuelsOfDay({ world, account }: Call, city: City, date: string): CityDuelsOfDay {
  // The city asked about is not taken out of its own list. Each entry carries its own current
  // business date, which may differ from the date whose duels are read.
  const eligibleCities = citiesInUse(world)
    .filter(({ currencyCode }) => currencyCode === city.currencyCode)
    .map((rival) => ({
      code: rival.code,
      name: rival.title,
      currencyCode: rival.currencyCode,
      businessDate: businessDate(rival),
      captains: captainsOf(rival),
    }));
  const duels = duelsOn(city, date).filter(isOfCities);
  return {
    items: duels.map((duel) => cityDuelView(duel, { account, city })).reverse(),
    eligibleCities,
    captainsByCity: Object.fromEntries(eligibleCities.map(({ code, captains }) => [code, captains])),
    canActivateDirect: mayApprove(account),
  };
}

/**
 * Splits the day by isOfCities and its negation, so that a duel lands in exactly one list;
 * cityDuelsOfDay reads the same records again for the other half.
 */
export function arenaOfDay(
  call: Call,
  city: City,
  date: string,
): Pick<WorkDayReply, "duels" | "cityDuels" | "canCreateCrossCity"> {
  const { account } = call;
  const duels = duelsOn(city, date).filter((duel) => !isOfCities(duel));
  return {
    duels: duels.map((duel) => photoDuelView(duel, { account, city })).reverse(),
    cityDuels: cityDuelsOfDay(call, city, date),
    canCreateCrossCity: mayCrossCities(account),
  };
}

function networkReply(call: Call, { city }: { city: City | null }): ArenaNetworkReply {
  const { world, account, input } = call;
  const date = readDate(input.date);
  const scope = input.scope === "network" ? "network" : "city";
  // Cities are compared as objects, not by code, so the call's city must come from the same world
  // as the sides.
  const isOwn = (duel: Duel) => duel.sides.some((side) => side.city === city);
  // A tie waits for its winner, however many days that takes.
  const ofDate = duelsOf(world).filter(
    (duel) =>
      duel.status !== "cancelled" &&
      duel.sides.some((side) => side.date === date || (isTied(duel) && side.date < date)),
  );
  // Newest first, and the limit cuts off other cities' duels before those that commands stand on.
  const others = scope === "network" ? ofDate.filter((duel) => !isOwn(duel)) : [];
  // Own duels go last and the reversal brings them to the front. With others o1, o2, own m1, m2
  // and a limit of 3, the order is m2, m1, o2, and o1 is cut.
  const listed = [...others, ...ofDate.filter(isOwn)].reverse().slice(0, readLimit(call));
  // The split follows the cut, so both lists share one limit, and the totals count live duels
  // among those listed, not among all of the date.
  const [photo, cities] = [listed.filter((duel) => !isOfCities(duel)), listed.filter(isOfCities)];
  return {
    ok: true,
    scope,
    date,
    photo: photo.map((duel) => photoDuelView(duel, { account, city })),
    city: cities.map((duel) => cityDuelView(duel, { account, city })),
    totals: { photo: photo.filter(isLive).length, city: cities.filter(isLive).length },
    ...arenaSources(call, { city, date }),
  };
}

/**
 * Each city is asked about its own business date. A closed day or a money duel that moneyDuelOf
 * finds rules the employee out, and revenue adds up their shifts: 3000 and 4500 give 7500.
 */
function candidatesIn(city: City): DuelCandidatesReply["items"] {
  const date = businessDate(city);
  return rosterOf(city, date)
    .filter(({ day, employee }) => !day.closedWith && !moneyDuelOf(city, date, employee.id))
    .map(({ employee, shifts }) => ({
      employee_id: employee.id,
      employee: employee.fullName,
      name: employee.fullName,
      city: city.code,
      cityTitle: city.title,
      businessDate: date,
      revenue: sumOf(shifts, ({ fields }) => fields.revenue),
      currencyCode: city.currencyCode,
    }));
}

export const dayReadRoutes = [
  read("GET /api/work-day/duels", { who: isManagement, find: askedCity, reply: networkReply }),
  read("GET /api/work-day/city-duels", {
    who: isManagement,
    find: namedCity,
    reply(call, { city }): CityDuelsReply {
      const date = readDate(call.input.date ?? businessDate(city));
      const { currencyCode } = city;
      return {
        ok: true,
        date,
        currencyCode,
        ...cityDuelsOfDay(call, city, date),
        ...arenaSources(call, { city, date }),
      };
    },
  }),
  read("GET /api/work-day/duels/participants", {
    who: isManagement,
    find: noCity,
    // Neither a city nor a scope is read from the query: visibleCities alone decides, by the
    // account, whose employees are offered.
    reply: (call, found): DuelCandidatesReply => ({
      ok: true,
      items: visibleCities(call.world, call.account).flatMap(candidatesIn),
      ...arenaSources(call, found),
    }),
  }),
];
