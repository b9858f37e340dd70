// Who looks at the arena, and how many of them go on to play. Looking is no business change: it raises no cursor.
import type { ArenaFunnelGroup, ArenaMetricsReply, ArenaMode } from "../../contracts/arena";
import { addDaysIso } from "../../lib/domain/dates";
import { DAY_MS, MINUTE_MS, WEEK_MS } from "../../lib/durations";
import type { Call } from "../ground/call";
import { readChoice, readText } from "../ground/fields";
import { cityRecords } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type City, timestamp } from "../ground/world";
import { personDays } from "../pay/people";
import { cabinetWrite } from "../portal/photographer";
import { businessDate } from "../workday/days";

import { duelsOf, practicesOf } from "./records";

/**
 * Bounds the four groups by the moment of a look or of a match's creation. The weekly reach and
 * the week of return keep their own spans.
 */
const WINDOW_DAYS = 30;
const QUICK_ANSWER_MS = 15 * MINUTE_MS;
/** A challenge this soon after the first look is taken to come of it. */
const FIRST_VISIT_MS = 30 * MINUTE_MS;

type Source = "self" | "manager";

/**
 * One look as first recorded. source and person go together: "self" comes with an employee's id,
 * "manager" with an account's id, so a person must not be matched without regard to the source.
 */
interface View {
  source: Source;
  /** An employee's id, or a manager's account. */
  person: string;
  mode: ArenaMode;
  isOfResult: boolean;
  at: number;
}

/** Paid and practice matches alike. */
interface Played {
  source: Source;
  mode: ArenaMode;
  creator: string;
  players: string[];
  createdAt: number;
  startedAt?: number;
  finishedAt?: number;
  isCalledOff: boolean;
}

/** Oldest first; one for each person, day and thing seen. */
const viewsOf = cityRecords("arena.views", () => new Map<string, View>());

/**
 * The key decides what counts as a repeat. Looks at the arena share one key per person, business
 * day and mode, while looks at results also carry the match, so two results opened in one day make
 * two views. The match id is read for a result alone, so an arena look need not send one. A repeat
 * leaves the stored moment as it was, because the delay to a challenge is measured from the first
 * look.
 */
function recordView({ world, input }: Call, city: City, source: Source, person: string): { ok: true } {
  const isOfResult = readChoice(input.event, "Событие", ["arena_view", "result_view"]) === "result_view";
  const mode = readChoice(input.mode, "Режим", ["paid", "practice"]);
  const key = [source, person, businessDate(city), mode, isOfResult && readText(input.matchId, "Матч", 40)].join(" ");
  if (!viewsOf(city).has(key)) viewsOf(city).set(key, { source, person, mode, isOfResult, at: world.now() });
  return { ok: true };
}

/**
 * Brings paid pairs and practices to one shape, so that the counting below need not know which it
 * holds. A pair between two cities belongs to the city of its first side and is not counted twice.
 * A finish is given just for a settled pair or a finished practice; a cancelled one keeps
 * finishedAt undefined and stays out of the finals.
 */
function playedIn(city: City): Played[] {
  const pairs = duelsOf(city.world).filter(({ kind, sides }) => kind === "photo_pair" && sides[0].city === city);
  const practices = practicesOf(city.world).filter((match) => match.city === city);
  return [
    ...pairs.map(
      ({ isChallenge, sides, createdBy, createdAt, startedAt, status, decidedAt }): Played => ({
        source: isChallenge ? "self" : "manager",
        mode: "paid",
        creator: isChallenge ? sides[0].key : String(createdBy),
        players: sides.map(({ key }) => key),
        createdAt,
        startedAt,
        finishedAt: status === "settled" ? decidedAt : undefined,
        isCalledOff: status === "cancelled",
      }),
    ),
    ...practices.map(
      ({ players, createdAt, window, status }): Played => ({
        source: "self",
        mode: "practice",
        creator: players[0].employeeId,
        players: players.map(({ employeeId }) => employeeId),
        createdAt,
        startedAt: window?.from,
        finishedAt: status === "finished" ? window?.to : undefined,
        isCalledOff: ["declined", "cancelled", "expired"].includes(status),
      }),
    ),
  ];
}

/** The earliest moment of each person. */
function firstOfEach(moments: readonly (readonly [person: string, at: number])[]): [string, number][] {
  // Sorted latest first on purpose: a Map keeps the last value given for a key, so the earliest
  // moment wins. Moments 5 and 2 of one person go in as 5, then 2, and leave 2.
  return [...new Map(moments.toSorted(([, first], [, second]) => second - first))];
}

/**
 * With an odd count both indexes meet on the middle value; with an even one they are neighbours,
 * so 1, 3, 5, 9 gives (3 + 5) / 2 = 4. An empty list finds nothing at either index and gives null.
 */
function median(values: readonly number[]): number | null {
  const sorted = values.toSorted((first, second) => first - second);
  const [lower, upper] = [sorted[Math.floor((sorted.length - 1) / 2)], sorted[Math.floor(sorted.length / 2)]];
  return lower === undefined || upper === undefined ? null : (lower + upper) / 2;
}

/**
 * Null rather than zero when there is nobody to divide by, so "no data" stays apart from "nobody
 * did".
 */
function share(part: number, whole: number): number | null {
  return whole ? part / whole : null;
}

/** Who played again of their own will within a week of their first final. */
function returnsAfter(matches: readonly Played[], all: readonly Played[], now: number) {
  // First finals come from the group's own matches, whereas the return is sought in all of them: a
  // practice after a paid final counts too, provided its source is "self".
  const firstFinals = firstOfEach(
    matches.flatMap(({ players, finishedAt }) => (finishedAt ? players.map((id) => [id, finishedAt] as const) : [])),
  );
  // A match that has not started gets 0 for its start, which lies before any final, and so is no
  // return. Both ends of the week are included.
  const cameBack = ([person, at]: [string, number]) =>
    all.some(
      ({ source, players, startedAt = 0 }) =>
        source === "self" && players.includes(person) && at <= startedAt && startedAt <= at + WEEK_MS,
    );
  const returned = firstFinals.filter(cameBack).length;
  // Whoever has not returned but still has time left is set aside rather than counted as lost. Of
  // 10 people with 3 back and 2 still within their week, the rate is 3 / 8.
  const pendingObservation = firstFinals.filter((final) => !cameBack(final) && now < final[1] + WEEK_MS).length;
  const eligible = firstFinals.length - pendingObservation;
  return { returned, eligible, rate: share(returned, eligible), pendingObservation };
}

/**
 * Expects views and matches already narrowed to one mode, source and period; all is the city's
 * whole list and serves the returns alone.
 */
function groupOf(
  views: readonly View[],
  matches: readonly Played[],
  all: readonly Played[],
  now: number,
): ArenaFunnelGroup {
  const firstViews = firstOfEach(views.filter(({ isOfResult }) => !isOfResult).map(({ person, at }) => [person, at]));
  // Each viewer gives at most one delay, to the first match in the list that they created at or
  // after their first look. Viewers without such a match drop out of the delays, and so out of the
  // median, but remain among the viewers.
  const delays = firstViews.flatMap(([person, at]) => {
    const made = matches.find(({ creator, createdAt }) => creator === person && createdAt >= at);
    return made ? made.createdAt - at : [];
  });
  // The test may return a bare moment: undefined fails it and a timestamp passes.
  const count = (fits: (match: Played) => unknown) => matches.filter(fits).length;
  return {
    viewers: firstViews.length,
    created: matches.length,
    firstViewConversions: delays.filter((delay) => delay <= FIRST_VISIT_MS).length,
    medianSecondsToCreate: median(delays.map((delay) => Math.round(delay / 1000))),
    acceptedWithin15Minutes: count(({ createdAt, startedAt }) => startedAt && startedAt - createdAt <= QUICK_ANSWER_MS),
    started: count(({ startedAt }) => startedAt),
    finished: count(({ finishedAt }) => finishedAt),
    cancelled: count(({ isCalledOff }) => isCalledOff),
    resultViewers: new Set(views.filter(({ isOfResult }) => isOfResult).map(({ person }) => person)).size,
    voluntaryReturn7Days: returnsAfter(matches, all, now),
  };
}

/**
 * Active are those with exits in the seven business days that end today, hence the step of six
 * back. Views must come from one of them, so the share cannot pass 1. The looks are counted over a
 * rolling week of hours, not by business days.
 */
function weeklyReach(city: City, views: readonly View[], now: number): ArenaMetricsReply["weeklyReach"] {
  const to = businessDate(city);
  const worked = personDays(city, { from: addDaysIso(to, -6), to }, { withOpenDays: true });
  const active = new Set(
    worked.filter(({ exits, employeeId }) => exits && employeeId).map(({ employeeId }) => employeeId),
  );
  const lately = views.filter(
    ({ source, person, at }) => source === "self" && active.has(person) && now - at < WEEK_MS,
  );
  const viewedPhotographers = new Set(lately.map(({ person }) => person)).size;
  return { viewedPhotographers, activePhotographers: active.size, rate: share(viewedPhotographers, active.size) };
}

/**
 * The period is applied here, to views by their moment and to matches by their creation. played is
 * handed over a second time unfiltered, because a return may lie in another mode. The start of
 * telemetry is taken from the first view ever kept, whatever its age.
 */
function metricsReply({ world }: Call, { city }: { city: City }): ArenaMetricsReply {
  const now = world.now();
  const since = now - WINDOW_DAYS * DAY_MS;
  const [views, played] = [[...viewsOf(city).values()], playedIn(city)];
  function group(mode: ArenaMode, source: Source): ArenaFunnelGroup {
    const fits = (item: View | Played, at: number) => item.mode === mode && item.source === source && at >= since;
    return groupOf(
      views.filter((view) => fits(view, view.at)),
      played.filter((match) => fits(match, match.createdAt)),
      played,
      now,
    );
  }
  return {
    ok: true,
    windowDays: WINDOW_DAYS,
    telemetryStartedAt: views[0] ? timestamp(views[0].at) : null,
    weeklyReach: weeklyReach(city, views, now),
    practice: { self: group("practice", "self"), manager: group("practice", "manager") },
    paid: { self: group("paid", "self"), manager: group("paid", "manager") },
  };
}

export const funnelRoutes = [
  read("GET /api/work-day/arena-metrics", { who: isManagement, find: namedCity, reply: metricsReply }),
  write("POST /api/work-day/arena-events", {
    who: isManagement,
    find: namedCity,
    // The route sets the source and the signed-in account sets the person, so neither is read from
    // the input. The id becomes text to be comparable with the creator of a match.
    apply: (call, { city }) => recordView(call, city, "manager", String(call.account.id)),
  }),
  write("POST /api/my/arena-events", {
    ...cabinetWrite,
    apply: (call, { city, employee }) => recordView(call, city, "self", employee.id),
  }),
];
