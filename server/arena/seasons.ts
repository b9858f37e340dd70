// Seasons: draft, active, finished, archived. A season holds the finals of its dates, and one is active at a time.
import type { ArenaSavedReply, DuelSeason, DuelSeasonsReply, SeasonStatus } from "../../contracts/arena-league";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readChoice, readDate, readText } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { newId, worldRecords } from "../ground/records";
import { isApprover, isManagement, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { World } from "../ground/world";
import type { Duel } from "./duel";
import { mayApprove } from "./powers";
import { seedSeasons } from "./seed";

/**
 * The omitted `_offlineCurrent` is derived from id and status in `seasonView`, so no stored copy
 * can fall behind the season.
 */
export interface Season extends Omit<DuelSeason, "_offlineCurrent"> {
  /** A season that was finished before its last day takes no later finals: its champions stay. */
  finishedAt?: number;
}

/**
 * One permitted start for each action, so a season moves forward one step at a time: a draft
 * cannot be archived before it has been active and finished.
 */
const STEPS: Record<"activate" | "finish" | "archive", { from: SeasonStatus; to: SeasonStatus }> = {
  activate: { from: "draft", to: "active" },
  finish: { from: "active", to: "finished" },
  archive: { from: "finished", to: "archived" },
};

/** Oldest first. */
const seasonsOf = worldRecords("arena.seasons", seedSeasons);

const trail = auditTrail<Season>({
  entity: "duel_season",
  right: isManagement,
  describe: ({ id, title, status, startsOn, endsOn }) => ({
    id,
    city: null,
    fields: { title, status, startsOn, endsOn },
    target: { route: "duels", recordLabel: title },
  }),
});

export function seasonById(world: World, id: unknown): Season {
  const season = seasonsOf(world).find((known) => known.id === asText(id));
  if (!season) throw new Refusal(404, "Сезон не найден");
  return season;
}

/**
 * There is at most one, because the seed holds one and `advance` refuses to activate another
 * beside it.
 */
export function activeSeason(world: World): Season | undefined {
  return seasonsOf(world).find(({ status }) => status === "active");
}

/**
 * Both end dates belong to the season, and the duel's day is that of its first side. A duel
 * decided after an early finish stays out even if its date fits. Without `finishedAt` there is no
 * such limit, and an undecided duel passes it as 0, so the duel's status is the caller's concern.
 */
export function holds({ startsOn, endsOn, finishedAt = Number.POSITIVE_INFINITY }: Season, duel: Duel): boolean {
  const { date } = duel.sides[0];
  return startsOn <= date && date <= endsOn && (duel.decidedAt ?? 0) <= finishedAt;
}

export function seasonView({ id, title, status, startsOn, endsOn }: Season): DuelSeason {
  return { id, title, status, startsOn, endsOn, _offlineCurrent: { id, status } };
}

/**
 * The input is read and checked in full before anything is stored. Equal dates pass and make a
 * season of one day.
 */
function createSeason(call: Call): ArenaSavedReply {
  const { world, input } = call;
  const title = readText(asText(input.title).trim(), "Название", 80);
  if (!title) throw new Refusal(400, "Укажи название сезона");
  const [startsOn, endsOn] = [readDate(input.startsOn), readDate(input.endsOn)];
  if (endsOn < startsOn) throw new Refusal(400, "Сезон не может закончиться раньше, чем начался");
  const season: Season = { id: newId(world), title, status: "draft", startsOn, endsOn };
  seasonsOf(world).push(season);
  trail.created(call, season, { action: "duel_season.create" });
  return { ok: true, id: season.id };
}

function findSeason({ world, input }: Call): { city: null; season: Season } {
  return { city: null, season: seasonById(world, input.id) };
}

function advance(call: Call, { season }: { city: null; season: Season }): ArenaSavedReply {
  const action = readChoice(call.input.action, "Действие", ["activate", "finish", "archive"]);
  const { from, to } = STEPS[action];
  // A repeated command ends here: after the first "finish" the status is "finished", no longer the
  // "active" that the step starts from.
  if (season.status !== from) throw new Refusal(409, "Сезон уже изменён. Обнови лигу");
  // Looked up before the change; afterwards the search would find this very season.
  if (to === "active" && activeSeason(call.world)) throw new Refusal(409, "Сначала заверши текущий сезон");
  trail.changed(call, season, { action: `duel_season.${action}` }, () => {
    season.status = to;
    // `holds` measures later decisions against this moment, so it is set together with the status.
    if (to === "finished") season.finishedAt = call.world.now();
  });
  return { ok: true, id: season.id };
}

const conflictCode = "ARENA_SEASON_CONFLICT";

export const seasonRoutes = [
  read("GET /api/work-day/duels/seasons", {
    who: isManagement,
    find: noCity,
    reply(call): DuelSeasonsReply {
      const seasons = seasonsOf(call.world);
      // Hides archived seasons from the list only. The count below still includes them, as it must
      // to agree with the count that a creation reports.
      const listed = seasons.filter(({ status }) => status !== "archived" || call.input.includeArchived === "1");
      return {
        ok: true,
        items: listed.map(seasonView).reverse(),
        canManage: mayApprove(call.account),
        offlineCurrent: { count: seasons.length },
        offlineOperations: leaseOf(call, "personal"),
      };
    },
  }),
  write("POST /api/work-day/duels/seasons", {
    who: isApprover,
    find: noCity,
    offline: {
      name: "arena.season.create",
      // A new season has no id yet, so creations share one fixed key.
      entityKey: () => "arena-seasons",
      baseline: null,
      // The same shape and the same count as `offlineCurrent` in the list's reply.
      created: (_reply, { world }) => ({ count: seasonsOf(world).length }),
      conflictCode,
    },
    apply: createSeason,
  }),
  write("POST /api/work-day/duels/seasons/:id/action", {
    who: isApprover,
    find: findSeason,
    offline: {
      name: ["arena.season.action", "arena.season.archive"],
      entityKey: ({ season }) => `arena-season:${season.id}`,
      // Id and status only, the pair that the list gives with each season as `_offlineCurrent`.
      baseline: ({ season }) => seasonView(season)._offlineCurrent,
      conflictCode,
    },
    apply: advance,
  }),
];
