// The leaderboard's reply as the boards need it.
import type { MemeSlots } from "../../contracts/gamif-config";
import type { LeaderboardReply, LeaderboardRow } from "../../contracts/leaderboard";
import { parseGamifConfig } from "../../lib/domain/gamif-config";
import { asNumber, asRecord, asRecords, asText, firstText, isRecord } from "../../lib/parse";
import { parseBadges, parseLevel, parseStreak } from "../../lib/screen/game/parse";

type Fields = Record<string, unknown>;

/**
 * Stands in when the reply names no threshold, and for a threshold of 0 too, since the fallback
 * below uses || on the parsed number.
 */
const USUAL_MARATHON_DAYS = 5;

function distinct(list: unknown, otherwise: string): string[] {
  // Only something that is not a list falls back to the single value. An empty list stays empty,
  // and whoever shows cities must allow for that.
  const entries: unknown[] = Array.isArray(list) ? list : [otherwise];
  // An entry may be a plain text or a record with a code or a city. Blank results are dropped and
  // the set keeps the first of each, in the order given.
  const texts = entries.map((entry) => (isRecord(entry) ? firstText(entry.code, entry.city) : firstText(entry)));
  return [...new Set(texts.filter(Boolean))];
}

export function normalizeLeaderboardIdentityRow(row: Fields) {
  // The representative's id goes before the row's own, in either spelling. With a representative 7
  // and an employee 8, the id is "7", and employeeIds falls back to the same one.
  const id = firstText(row.representative_employee_id, row.representativeEmployeeId, row.employee_id);
  const city = firstText(row.representative_city, row.representativeCity, row.city);
  return {
    employee_id: id,
    city,
    cities: distinct(row.cities, city),
    employeeIds: distinct(row.employee_ids ?? row.employeeIds, id),
  };
}

function parseRow(row: Fields): LeaderboardRow {
  const { from, to } = asRecord(row.streak);
  // The streak's from and to are written after the spread of parseStreak, so these texts win over
  // anything of the same name in it.
  return {
    ...normalizeLeaderboardIdentityRow(row),
    employee: asText(row.employee),
    rank: asNumber(row.rank),
    level_code: asText(row.level_code),
    level: parseLevel(row.level),
    revenue: asNumber(row.revenue),
    exits: asNumber(row.exits),
    payout: asNumber(row.payout),
    hours: asNumber(row.hours),
    avgPerExit: asNumber(row.avgPerExit),
    avgCheck: asNumber(row.avgCheck),
    maxCheck: asNumber(row.maxCheck),
    bestDay: asNumber(row.bestDay),
    activeDays: asNumber(row.activeDays),
    careerRevenue: asNumber(row.careerRevenue),
    streak: { ...parseStreak(row.streak), from: asText(from), to: asText(to) },
    badges: parseBadges(row.badges),
    badgeCount: asNumber(row.badgeCount),
  };
}

/**
 * Shared with the managers' reply, so both boards choose memes from slots read in the same way.
 */
export function parseSlots(reply: Fields): MemeSlots {
  return parseGamifConfig(reply).leaderboardMemes;
}

export function parseLeaderboard(reply: Fields): LeaderboardReply {
  // Parsed ahead of the rest because the count falls back to the number of these rows. Award rows
  // go through the same parseRow, which lets standingsOf match the two lists by key.
  const rows = asRecords(reply.rows).map(parseRow);
  const { revenue, exits, payout, employees } = asRecord(reply.totals);
  return {
    ok: true,
    period: asText(reply.period),
    from: asText(reply.from),
    to: asText(reply.to),
    currencyCode: asText(reply.currencyCode),
    count: asNumber(reply.count, rows.length),
    totals: {
      revenue: asNumber(revenue),
      exits: asNumber(exits),
      payout: asNumber(payout),
      employees: asNumber(employees),
    },
    thresholds: { marathonDays: asNumber(asRecord(reply.thresholds).marathonDays) || USUAL_MARATHON_DAYS },
    rows,
    awardRows: asRecords(reply.awardRows).map(parseRow),
    leaderboardMemes: parseSlots(reply),
  };
}
