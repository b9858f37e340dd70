// Practice matches: half an hour for the larger number of checks, by both photographers' consent and without money.
import type { ManagerPracticeReply, PracticeMatch } from "../../contracts/arena";
import type { ArenaPracticeReply, PracticeCommandReply, PracticeOpponent } from "../../contracts/portal-duels";
import { MINUTE_MS } from "../../lib/durations";
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import type { DueWork } from "../ground/due-work";
import { demandRevision, readChoice, readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isManagement, namedCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { type Author, type City, timestamp } from "../ground/world";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet } from "../portal/photographer";
import { businessDate, peekDay } from "../workday/days";
import type { Player, Practice } from "./duel";
import { practicesOf, practiceTrail } from "./records";
import { checksOf, shiftsOfEmployee } from "./score";
import { type RosterEntry, rosterOf } from "./sides";

/**
 * The view reports this length as `durationMinutes` for whatever match it shows, while the seeded
 * match writes its own 30 minutes into its window. The two must change together.
 */
const MATCH_MINUTES = 30;
const INVITATION_MINUTES = 15;
const SHOWN_RESULTS = 20;
const RECOMMENDED = 3;

/**
 * The two states that keep a player from another match and that `practiceEnds` still has to close.
 * From any other state `powersOf` allows no further step.
 */
function isOpen({ status }: Practice): boolean {
  return status === "pending" || status === "active";
}

/**
 * Searches by employee id through the whole world; the city serves only to reach that world. The
 * order is that of the store, to which `invite` appends, so callers reverse the result to show the
 * newest first.
 */
function matchesOf(city: City, employeeId: string): Practice[] {
  return practicesOf(city.world).filter(({ players }) => players.some((player) => player.employeeId === employeeId));
}

/**
 * A fixed score wins, so checks voided after the finish no longer change the result. Without a
 * window nothing has been played and the score is 0. Otherwise the checks are counted anew: those
 * not voided, from the start of the window up to, but not including, its end.
 */
function scoreOf({ city, date, window }: Practice, { employeeId, score }: Player): number {
  if (score !== undefined || !window) return score ?? 0;
  const day = peekDay(city, date);
  return checksOf(day, shiftsOfEmployee(day, employeeId), window).counted.length;
}

/**
 * Relies on the order in which `invite` stores the players: the one who invites first, the one
 * invited second. An id that is neither gets false for all four.
 */
function powersOf({ city, status, players, window }: Practice, employeeId: string) {
  const [isHost, isGuest] = players.map((player) => player.employeeId === employeeId);
  // A match begun at 12:00 may be finished from exactly 12:30. A check of that instant no longer
  // counts, so the score is complete by then.
  const isOver = window !== undefined && window.to <= city.world.now();
  return {
    accept: status === "pending" && isGuest === true,
    decline: status === "pending" && isGuest === true,
    cancel: status === "pending" && isHost === true,
    finish: status === "active" && isOver && (isHost === true || isGuest === true),
  };
}

/** Without `actorId` it is only looked at. */
function practiceView(match: Practice, actorId = ""): PracticeMatch {
  const { id, status, window, revision } = match;
  const participants = match.players.map((player) => ({ ...player, score: scoreOf(match, player) }));
  // The sort makes a copy, so `participants` keeps the inviting player first.
  const [ahead, behind] = participants.toSorted((first, second) => second.score - first.score);
  // Until the finish there is neither a draw nor a winner, even at 4:4. A finished 4:4 is a draw
  // with an empty winner id; a finished 5:4 names the player with 5.
  const isDraw = status === "finished" && ahead?.score === behind?.score;
  const may = powersOf(match, actorId);
  return {
    id,
    status,
    participants,
    durationMinutes: MATCH_MINUTES,
    startedAt: window && timestamp(window.from),
    scheduledEndsAt: window && timestamp(window.to),
    canAccept: may.accept,
    canDecline: may.decline,
    canCancel: may.cancel,
    canFinish: may.finish,
    isDraw,
    winnerEmployeeId: status === "finished" && !isDraw ? (ahead?.employeeId ?? "") : "",
    revision,
  };
}

/**
 * Does not check whether the step is allowed: the action route asks `powersOf` first, and
 * `practiceEnds` has conditions of its own. The fields change inside the callback given to the
 * trail, not before the call.
 */
function moveTo(author: Author, match: Practice, status: Practice["status"]): void {
  const now = author.world.now();
  practiceTrail.changed(author, match, { action: `arena_practice.${status}` }, () => {
    if (status === "active") match.window = { from: now, to: now + MATCH_MINUTES * MINUTE_MS };
    // `scoreOf` counts here for the last time, because from now on it finds a stored score and
    // returns that.
    if (status === "finished") for (const player of match.players) player.score = scoreOf(match, player);
    match.status = status;
    match.revision += 1;
  });
}

/** Why the photographer cannot begin a match now; empty when they can. */
function obstacleOf(city: City, entry: RosterEntry | undefined): string {
  if (!entry?.running) return "Тренировка доступна только во время смены.";
  // A pending invitation blocks both its sender and its receiver, so through `invite` nobody gets
  // into two open matches.
  return matchesOf(city, entry.employee.id).some(isOpen) ? "Новый матч будет доступен после завершения текущего." : "";
}

/**
 * `available` speaks of the other player alone. What holds back the one who asks stands once in
 * the reply, as its `reason`.
 */
function opponentOf(city: City, own: RosterEntry | undefined, other: RosterEntry): PracticeOpponent {
  const [mine, theirs] = [own?.shown?.fields, other.shown?.fields];
  const checkCount = ({ day, shifts }: RosterEntry) => checksOf(day, shifts).counted.length;
  // Failed comparisons leave `false`, which the filter drops. The check counts cover the day so
  // far: 12 and 9 are close, 12 and 8 are not. The number of reasons later ranks the
  // recommendations.
  const likenesses = [
    mine?.level_code === theirs?.level_code && "Тот же уровень",
    Boolean(mine?.location_name) && mine?.location_name === theirs?.location_name && "Та же точка",
    own !== undefined && Math.abs(checkCount(own) - checkCount(other)) <= 3 && "Близкое число чеков сегодня",
  ].filter((reason) => reason !== false);
  return {
    employeeId: other.employee.id,
    name: other.employee.fullName,
    level: theirs?.level_code ?? "",
    location: theirs?.location_name ?? "",
    available: !obstacleOf(city, other),
    reasons: likenesses,
  };
}

function practiceReply(_call: Call, { city, employee, isPreview }: Cabinet): ArenaPracticeReply {
  const roster = rosterOf(city, businessDate(city));
  // Compared as objects, not by id. Whoever is not on the roster has no `own` entry; then the
  // whole roster is listed as opponents and `reason` says why no match can begin.
  const own = roster.find((entry) => entry.employee === employee);
  const opponents = roster.filter((entry) => entry !== own).map((entry) => opponentOf(city, own, entry));
  const matches = matchesOf(city, employee.id).reverse();
  // In a preview the empty id fits no player, so the view offers no action.
  const view = (match: Practice) => practiceView(match, isPreview ? "" : employee.id);
  const reason = obstacleOf(city, own);
  // The recommendations are sorted in a filtered copy, so `opponents` stays in roster order. Equal
  // numbers of reasons keep that order too.
  return {
    ok: true,
    available: !reason,
    reason,
    current: matches.filter(({ status }) => status === "active").map(view)[0] ?? null,
    pending: matches.filter(({ status }) => status === "pending").map(view),
    results: matches
      .filter((match) => !isOpen(match))
      .slice(0, SHOWN_RESULTS)
      .map(view),
    recommendedOpponents: opponents
      .filter(({ available }) => available)
      .sort((first, second) => second.reasons.length - first.reasons.length)
      .slice(0, RECOMMENDED),
    opponents,
    timezone: city.timezone,
  };
}

/**
 * Both players pass the same `obstacleOf` that the list uses, and nothing is stored before both
 * have passed.
 */
function invite(call: Call, { city, employee }: Cabinet): PracticeCommandReply {
  const { world, input } = call;
  const date = businessDate(city);
  const roster = rosterOf(city, date);
  const obstacle = obstacleOf(
    city,
    roster.find((entry) => entry.employee === employee),
  );
  if (obstacle) throw new Refusal(409, obstacle);
  const other = roster.find((entry) => entry.employee.id === asText(input.opponentEmployeeId));
  // The list may be old by now: the opponent may have ended the shift or entered another match
  // since. An unknown id and one's own id get the same answer.
  if (!other || other.employee === employee || obstacleOf(city, other)) {
    throw new Refusal(409, "Обнови список доступных соперников");
  }
  const players: Practice["players"] = [
    { employeeId: employee.id, name: employee.fullName },
    { employeeId: other.employee.id, name: other.employee.fullName },
  ];
  // The missing window marks an invitation; `moveTo` sets it on acceptance. The date stays that of
  // the invitation, and `scoreOf` reads the checks of that day.
  const match: Practice = {
    id: newId(world),
    city,
    date,
    status: "pending",
    players,
    createdAt: world.now(),
    revision: 1,
  };
  practicesOf(world).push(match);
  practiceTrail.created(call, match, { action: "arena_practice.invite" });
  return { ok: true, match: practiceView(match, employee.id) };
}

/**
 * Looks among the employee's own matches only, so the id of a match between others gives the same
 * 404 as an unknown one.
 */
function findMatch(call: Call) {
  const cabinet = findCabinet(call);
  const match = matchesOf(cabinet.city, cabinet.employee.id).find(({ id }) => id === asText(call.input.matchId));
  if (!match) throw new Refusal(404, "Матч не найден");
  return { ...cabinet, match };
}

/**
 * The keys are also those that `powersOf` returns, which lets one action name both check the right
 * and pick the new status. "expired" is absent because no player can ask for it.
 */
const OUTCOMES = { accept: "active", decline: "declined", cancel: "cancelled", finish: "finished" } as const;
const NO_LONGER = "Это действие больше недоступно. Обнови матч.";

export const practiceRoutes = [
  read("GET /api/my/arena-practice", { ...cabinetRead, reply: practiceReply }),
  write("POST /api/my/arena-practice", { ...cabinetWrite, apply: invite }),
  write("POST /api/my/arena-practice/action", {
    ...cabinetWrite,
    find: findMatch,
    guard: ({ input }, { match }) => demandRevision(input.expectedRevision, match.revision, NO_LONGER),
    apply(call, { match, employee }): PracticeCommandReply {
      const action = readChoice(call.input.action, "Действие", ["accept", "decline", "cancel", "finish"]);
      // The revision cannot replace this check: it tells neither which of the two players is
      // asking nor whether the window has ended.
      if (!powersOf(match, employee.id)[action]) throw new Refusal(409, NO_LONGER);
      moveTo(call, match, OUTCOMES[action]);
      return { ok: true, match: practiceView(match, employee.id) };
    },
  }),
  read("GET /api/work-day/arena-practice", {
    who: isManagement,
    find: namedCity,
    reply({ world, input }, { city }): ManagerPracticeReply {
      const date = readDate(input.date ?? businessDate(city));
      const matches = practicesOf(world)
        .filter((match) => match.city === city && match.date === date)
        .reverse();
      // Without an actor the views carry no permitted actions.
      const views = (list: Practice[]) => list.map((match) => practiceView(match));
      return {
        ok: true,
        date,
        items: views(matches.filter(isOpen)),
        results: views(matches.filter((match) => !isOpen(match))),
      };
    },
  }),
];

/** An invitation runs out. A match whose result nobody fixed is finished with its day, so that it blocks no other. */
export const practiceEnds: DueWork = {
  name: "practice matches",
  everyMs: 0,
  run(author) {
    const now = author.world.now();
    for (const match of practicesOf(author.world).filter(isOpen)) {
      const { city, date, createdAt, window } = match;
      // An invitation of 12:00 expires at the first run from 12:15 on.
      if (!window && now - createdAt >= INVITATION_MINUTES * MINUTE_MS) moveTo(author, match, "expired");
      // Through the rest of the match's own business day the players can still finish it
      // themselves. Afterwards the score still comes from the match's date, not from the current
      // day.
      if (window && window.to <= now && date < businessDate(city)) moveTo(author, match, "finished");
    }
  },
};
