// Management's reads of the finals. They answer everybody in management about the whole network, and hold no salary.
import type {
  CityLeagueReply,
  DuelArchiveEntry,
  DuelArchiveReply,
  DuelChampionsReply,
  DuelHistoryReply,
  DuelLeagueReply,
} from "../../contracts/arena-league";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { isManagement, seesCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { askedCity, readLimit } from "./day-reads";
import { citiesOf, currencyOf, type Duel, duelBaseline, isGroup, isOfCities } from "./duel";
import { arenaSources } from "./offline";
import { mayCallOff } from "./powers";
import { activeSeason, holds, type Season, seasonById, seasonView } from "./seasons";
import { transferOf } from "./stakes";
import { decidedDuels, leagueRow, type Tally, tallyOf, towerOf } from "./tables";
import { placeOf } from "./views";

/**
 * Applied to photographers and cities separately, so the champions are at most six rows.
 */
const PODIUM = 3;

/**
 * Null stands for no particular city, and tableCity then picks one.
 */
type Asked = { city: City | null };

/** The city whose currency a table is in. */
function tableCity({ world, account }: Call, { city }: Asked): City {
  // The asked city comes first, then the first one the account sees, then the first of the world.
  // The refusal is thus left for a world without cities.
  const chosen = city ?? visibleCities(world, account)[0] ?? world.cities[0];
  if (!chosen) throw new Refusal(404, "Город не найден");
  return chosen;
}

/**
 * Undefined means that no season was asked for, and callers read that differently: the archive
 * then spans all seasons, while the league turns to the active one.
 */
function askedSeason({ world, input }: Call): Season | undefined {
  return asText(input.seasonId) ? seasonById(world, input.seasonId) : undefined;
}

function duelsOfSeason({ world }: Call, season: Season | undefined): Duel[] {
  return decidedDuels(world).filter((duel) => !season || holds(season, duel));
}

function archiveEntry(call: Call, duel: Duel): DuelArchiveEntry {
  const { id, conditions, sides, crossCity } = duel;
  // The list spans the network, but a lease is taken for one city. It is attached when the account
  // sees a city of this duel, and otherwise the field stays undefined.
  const ownCity = citiesOf(duel).find((city) => seesCity(call.account, city));
  return {
    id,
    kind: isOfCities(duel) ? "city" : "photo",
    status: duel.status === "settled" ? "settled" : "cancelled",
    date: sides[0].date,
    isGroup: isGroup(duel),
    crossCity,
    ...conditions,
    participants: sides.map(({ key, name, city }) => ({
      key,
      name,
      displayName: name,
      city: city.code,
      cityTitle: city.title,
      stakePercent: conditions.stakePercent,
    })),
    ...placeOf(duel),
    currencyCode: currencyOf(duel),
    stakeMinor: conditions.stakeAmount * 100,
    transferMinor: transferOf(duel) * 100,
    winnerKey: duel.winnerKey ?? "",
    cancelReason: duel.cancelReason ?? "",
    rematchOfDuelId: duel.rematchOf ?? "",
    canCancel: mayCallOff(call.account, duel),
    _offlineCurrent: duelBaseline(duel),
    _offlineOperations: ownCity && leaseOf(call, ownCity),
  };
}

/**
 * Relies on duels running oldest first: the reversal puts the latest in front, and the limit then
 * cuts off the oldest. toReversed works on a copy, so the caller's list keeps its order for the
 * tables built from it.
 */
function newestEntries(call: Call, duels: readonly Duel[]): DuelArchiveEntry[] {
  const newest = duels.toReversed().slice(0, readLimit(call));
  return newest.map((duel) => archiveEntry(call, duel));
}

function archiveReply(call: Call, { city }: Asked): DuelArchiveReply {
  const season = askedSeason(call);
  const items = newestEntries(call, duelsOfSeason(call, season));
  return { ok: true, seasonId: season?.id ?? "", items, ...arenaSources(call, { city }) };
}

/**
 * With no season asked for and none active, season is null and the tables count every decided
 * duel. map hands leagueRow the index as its second argument, so the order from tallyOf sets the
 * places.
 */
function leagueReply(call: Call, asked: Asked): DuelLeagueReply {
  const season = askedSeason(call) ?? activeSeason(call.world);
  const { currencyCode } = tableCity(call, asked);
  const duels = duelsOfSeason(call, season);
  return {
    ok: true,
    season: season ? seasonView(season) : null,
    currencyCode,
    photo: tallyOf(duels, "photo", currencyCode).map(leagueRow),
    city: tallyOf(duels, "city", currencyCode).map(leagueRow),
  };
}

/**
 * Cut from the league's own reply, so the podium cannot disagree with the table, and with no
 * season asked for it shows the active one.
 */
function championsReply(call: Call, asked: Asked): DuelChampionsReply {
  const { season, currencyCode, photo, city } = leagueReply(call, asked);
  return {
    ok: true,
    seasonId: season?.id ?? "",
    currencyCode,
    items: [...photo.slice(0, PODIUM), ...city.slice(0, PODIUM)],
  };
}

/**
 * The opponent met most often. The sort is stable, so among equals the one listed first in met
 * stays ahead: with 2, 5 and 5 meetings the first of the fives is taken. Null for somebody with no
 * opponents.
 */
function favouriteOf({ met }: Tally) {
  const [often] = [...met].sort(([, first], [, second]) => second.times - first.times);
  return often ? { employeeId: often[0], name: often[1].name } : null;
}

/**
 * Covers photographers' duels of all seasons. The limit shortens the items alone; the leaderboard
 * is tallied from the full list, so asking for fewer items does not change it.
 */
function historyReply(call: Call, asked: Asked): DuelHistoryReply {
  const { currencyCode } = tableCity(call, asked);
  const duels = decidedDuels(call.world).filter((duel) => !isOfCities(duel));
  const leaderboard = tallyOf(duels, "photo", currencyCode).map((tally, place) => ({
    ...leagueRow(tally, place),
    employeeId: tally.side.key,
    favoriteOpponent: favouriteOf(tally),
  }));
  return { ok: true, currencyCode, items: newestEntries(call, duels), leaderboard };
}

function cityLeagueReply(call: Call, asked: Asked): CityLeagueReply {
  const { currencyCode } = tableCity(call, asked);
  const from = call.input.from ? readDate(call.input.from) : "";
  // Dates are compared as text, which for ISO dates is calendar order, and the day given in from
  // is itself included. The table and the history below share this one filtered list.
  const duels = decidedDuels(call.world).filter((duel) => isOfCities(duel) && duel.sides[0].date >= from);
  return {
    ok: true,
    currencyCode,
    items: tallyOf(duels, "city", currencyCode).map(leagueRow),
    history: newestEntries(call, duels),
  };
}

/**
 * Spread into each route below, so a change here alters the access and the choice of city for all
 * of them.
 */
const ofNetwork = { who: isManagement, find: askedCity };

export const leagueRoutes = [
  read("GET /api/work-day/duels/archive", { ...ofNetwork, reply: archiveReply }),
  read("GET /api/work-day/duels/league", { ...ofNetwork, reply: leagueReply }),
  read("GET /api/work-day/duels/champions", { ...ofNetwork, reply: championsReply }),
  read("GET /api/work-day/duels/history", { ...ofNetwork, reply: historyReply }),
  read("GET /api/work-day/city-duels/league", { ...ofNetwork, reply: cityLeagueReply }),
  read("GET /api/work-day/duels/tower", {
    ...ofNetwork,
    // towerOf takes a city and a scope instead of the call, so the city is settled here first, by
    // the same fallback as for the other tables.
    reply: (call, asked) => towerOf(tableCity(call, asked), call.input.scope),
  }),
];
