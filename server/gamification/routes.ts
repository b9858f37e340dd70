/*
 * Serves the game to the person who plays it: the profile, the card of a period and the daily
 * challenges for an employee, and role achievements for management. The employee routes get a city
 * and an employee from the cabinet and build the reply from that employee's game days, as of the
 * city's business date. Nothing is stored here; the figures come from the career, quest and
 * contest modules on each call.
 */
import type { GameProfile, GameQuest } from "../../contracts/game";
import { ptopRange } from "../../lib/domain/top-periods";
import { asText } from "../../lib/parse";
import { learntXp } from "../academy/academy";
import { isManagement, noCity } from "../ground/rights";
import { read } from "../ground/route";
import type { Employee } from "../ground/world";
import { type Cabinet, cabinetRead } from "../portal/photographer";
import { businessDate } from "../workday/days";
import { careerOf, rulesOf } from "./career";
import { configRoutes } from "./config";
import { cityBattleOf, fameOf } from "./contests";
import { gameDaysOf } from "./days";
import { periodCardOf } from "./honours";
import { leagueOf } from "./league";
import { MONEY_UNIT, questsOn } from "./quests";
import { roleAchievementsOf } from "./roles";

const PERIODS = ["day", "week", "decade", "month", "all"] as const;

function personOf({ id, fullName }: Employee) {
  return { employeeId: id, name: fullName };
}

/**
 * The best shift is taken out of the career so that it appears under `records` and not a second
 * time at the top level.
 */
function profileOf({ city, employee }: Cabinet): GameProfile {
  const [days, today] = [gameDaysOf(city, personOf(employee)), businessDate(city)];
  const { bestShift, ...career } = careerOf(rulesOf(city), days, today, learntXp(city.world, employee.id));
  return {
    ok: true,
    ...career,
    records: { bestShiftRub: bestShift },
    quests: questsOn(days, today, city.seed.moneyScale),
    league: leagueOf(city, employee.id),
    cityBattle: cityBattleOf(city),
    fame: fameOf(city),
  };
}

/**
 * The percentage is rounded down, so 2 of 3 shows 66 and an unfinished quest never shows 100.
 * `unit` and `xp` do not go out as they are; they become `kind` and `reward`.
 */
function asChallenge({ unit, xp, ...quest }: GameQuest) {
  const pct = Math.floor((quest.progress * 100) / quest.target);
  return { ...quest, kind: unit === MONEY_UNIT ? "money" : "count", pct, reward: `+${xp} XP` };
}

export const routes = [
  ...configRoutes,
  read("GET /api/my/gamification-profile", { ...cabinetRead, reply: (_call, cabinet) => profileOf(cabinet) }),
  read("GET /api/my/gamification", {
    ...cabinetRead,
    reply({ input }, { city, employee }) {
      // A missing or unknown period falls back to the month instead of being refused.
      const period = PERIODS.find((known) => known === asText(input.period)) ?? "month";
      return periodCardOf(city, personOf(employee), period, ptopRange(period, businessDate(city)));
    },
  }),
  read("GET /api/my/challenges", {
    ...cabinetRead,
    reply(_call, { city, employee }) {
      const { daily } = questsOn(gameDaysOf(city, personOf(employee)), businessDate(city), city.seed.moneyScale);
      return { ok: true, challenges: daily.map(asChallenge) };
    },
  }),
  read("GET /api/my/role-achievements", {
    who: isManagement,
    find: noCity,
    reply: ({ world, account }) => roleAchievementsOf(world, account),
  }),
];
