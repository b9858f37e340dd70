/*
 * Answers the read requests behind the gamification board: the employees' leaderboard, one
 * person's card, the ranking of city leaders and the meme slots. For the two rankings, scopeOf
 * first settles which cities count and which of them leads, then askedPeriod turns the requested
 * period into a date range by the lead city's business date. The personal card works on one named
 * city and checks that the person belongs to it or worked there in the range. Nothing here keeps
 * state between calls.
 */
import type { GamePeriodCard } from "../../contracts/game";
import type { LeaderboardReply, ManagerRow, ManagersReply } from "../../contracts/leaderboard";
import type { Period } from "../../lib/domain/calendar";
import { ptopRange } from "../../lib/domain/top-periods";
import { asText } from "../../lib/parse";
import { leaderOf } from "../cities/leaders";
import { wholeHistory } from "../gamification/days";
import { periodCardOf, streakIn } from "../gamification/honours";
import { gamificationOf } from "../gamification/records";
import type { Call } from "../ground/call";
import { readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { isManagement, isSignedIn, namedCity, noCity, visibleCities } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { totalOf } from "../pay/payout";
import { daysOfEmployee } from "../pay/people";
import { demandCard } from "../team/cards";
import { businessDate, knownDates } from "../workday/days";
import { boardOf, bothEnds, workingIn } from "./board";

const PERIODS = ["day", "decade", "month", "all"];
const MOST_ROWS = 500;

/**
 * An absent or unknown period reads as "month" and is not refused. The range hangs on the business
 * date of the city passed in, so with several cities the lead's date decides for them all.
 */
function askedPeriod({ input }: Call, city: City): { period: string; range: Period } {
  const period = PERIODS.find((known) => known === input.period) ?? "month";
  return { period, range: ptopRange(period, businessDate(city)) };
}

/** Roubles and tenge are never added up: without a city, the caller's first one names the currency. */
function scopeOf({ world, account }: Call, asked: City | null): { lead: City; cities: City[] } {
  // A requested city makes a list of one, which the currency filter below leaves as it is.
  const own = asked ? [asked] : visibleCities(world, account);
  const [lead] = own;
  if (!lead) throw new Refusal(404, "Город не найден");
  // With visible cities in RUB, KZT and RUB, the first and the third remain.
  return { lead, cities: own.filter(({ currencyCode }) => currencyCode === lead.currencyCode) };
}

/**
 * Takes one date per city and then the smallest, as ISO dates sort as text. Without a known day
 * the result is undefined, and the caller falls back to the range's own start.
 */
function firstDateOf(cities: readonly City[]): string | undefined {
  return cities.flatMap((city) => knownDates(city, wholeHistory(city)).slice(0, 1)).sort()[0];
}

/**
 * Rows are keyed by account id, so a leader of two cities with 3 and 5 shifts gets one row with
 * citiesCount 2 and exits 8. A city without a leader adds nothing.
 */
function managersOf(cities: readonly City[], range: Period): ManagerRow[] {
  const managers = new Map<number, ManagerRow>();
  for (const city of cities) {
    const leader = leaderOf(city);
    if (!leader) continue;
    const { shifts, revenue } = totalOf(workingIn(city, range));
    const row = managers.get(leader.id) ?? { employee: leader.fullName, citiesCount: 0, exits: 0, revenue: 0 };
    row.citiesCount += 1;
    row.exits += shifts;
    row.revenue += revenue;
    managers.set(leader.id, row);
  }
  // Leaders without a shift in the range drop out here, after their cities were added up.
  return [...managers.values()].filter(({ exits }) => exits).sort((one, other) => other.revenue - one.revenue);
}

export const routes = [
  read("GET /api/gamification/leaderboard", {
    who: isManagement,
    // The city is optional: without one, find yields null and scopeOf falls back to the visible
    // cities.
    find: (call): { city: City | null } => (asText(call.input.city) ? namedCity(call) : noCity()),
    reply(call, { city }): LeaderboardReply {
      const { lead, cities } = scopeOf(call, city);
      const { period, range } = askedPeriod(call, lead);
      return {
        ok: true,
        period,
        from: (period === "all" && firstDateOf(cities)) || range.from,
        currencyCode: lead.currencyCode,
        ...boardOf(lead, cities, range, readWhole(call.input.limit ?? MOST_ROWS, "Лимит", 1, MOST_ROWS)),
        leaderboardMemes: gamificationOf(call.world).leaderboardMemes,
      };
    },
  }),
  read("GET /api/gamification/me", {
    who: isManagement,
    find: namedCity,
    reply(call, { city }): GamePeriodCard {
      const { period, range } = askedPeriod(call, city);
      const card = demandCard(call.world, call.input.employee_id);
      const { employee } = card;
      // Who has moved away still stands on the board of the days that they worked here.
      const isListed =
        card.city === city || workingIn(city, range).some(({ employeeId }) => employeeId === employee.id);
      // The refusal comes before periodCardOf, so no card is computed for a person outside this
      // city.
      if (!isListed) throw new Refusal(404, "Сотрудник не найден");
      const reply = periodCardOf(city, { employeeId: employee.id, name: employee.fullName }, period, range);
      // The card opens over the person's row, whose streak is that of the period.
      const streak = streakIn(city, { days: daysOfEmployee(city, employee.id, range) });
      return { ...reply, card: { ...reply.card, streak } };
    },
  }),
  read("GET /api/gamification/managers", {
    who: isManagement,
    find: noCity,
    reply(call): ManagersReply {
      // Null asks for the visible cities in the lead's currency, which keeps the revenues
      // comparable.
      const { lead, cities } = scopeOf(call, null);
      const { period, range } = askedPeriod(call, lead);
      const { leaderboardMemes } = gamificationOf(call.world);
      const awardRows = bothEnds(managersOf(cities, range));
      return { ok: true, period, currencyCode: lead.currencyCode, awardRows, leaderboardMemes };
    },
  }),
  read("GET /api/gamification/meme-slots", {
    who: isSignedIn,
    find: noCity,
    reply: ({ world }) => ({ ok: true, leaderboardMemes: gamificationOf(world).leaderboardMemes }),
  }),
];
