// Home's three addresses and what is accepted from them.
import type { CityRecord } from "../../contracts/city";
import type { HomeDashboardReply, MyDayReply, MyDayTeamRow } from "../../contracts/home";
import type { LiveBoardReply } from "../../contracts/live-board";
import type { Reply } from "../../contracts/reply";
import type { AppState } from "../../contracts/state";
import { cityFacts } from "../../lib/domain/city";
import { withQuery } from "../../lib/net/api";
import { asRecords, asText, isRecord } from "../../lib/parse";

const UNUSABLE = "Сервер вернул неполные данные";

export const dashboardUrl = (date: string) => withQuery("/api/dashboard", { date });
export const myDayUrl = (date: string) => withQuery("/api/my-day", { date });

/** Nothing for those who would be refused: a refusal erases what the device has saved. */
export function liveBoardUrl({ profile }: AppState): string | undefined {
  return profile?.is_admin || profile?.can_view_all ? "/api/live-board" : undefined;
}

/** Knows a reply by the lists and records that the views walk through. */
function shape<Known>(lists: (keyof Known & string)[], records: (keyof Known & string)[] = []) {
  return (reply: unknown): reply is Known =>
    isRecord(reply) &&
    lists.every((name) => Array.isArray(reply[name])) &&
    records.every((name) => isRecord(reply[name]));
}

const isDashboard = shape<HomeDashboardReply>(["cities"], ["totals", "attention", "currencyBuckets"]);
const isMyDay = shape<MyDayReply>(["cities", "alerts"], ["snapshot", "team", "checklist", "approvals", "leaderboard"]);
const isLiveBoard = shape<LiveBoardReply>(["cities"]);

/** Two days are never mixed, and a saved copy must say truly when it was made. */
function demandDay(reply: Reply, date: string): void {
  if (Object.hasOwn(reply, "offlineSavedAt")) {
    const savedAt = reply.offlineSavedAt;
    const isDated = typeof savedAt === "number" && savedAt > 0 && savedAt <= Date.now();
    if (!isDated || reply.date !== date) throw new Error("Сохранённые данные не соответствуют открытому дню");
  }
  if (reply.date !== date) throw new Error(UNUSABLE);
}

/** A row whose currency the server does not name is in its city's, and a total in that of the first city. */
function currenciesOf(reply: { currencyCode?: string; cities: readonly { city: string }[] }, known: CityRecord[]) {
  const currencyOf = (city: unknown) => cityFacts(known, asText(city)).currency;
  return {
    ofTotals: reply.currencyCode || currencyOf(reply.cities[0]?.city),
    /** A list that the reply lacks is empty. */
    rows: <Row extends { city: string; currencyCode: string }>(list: readonly Row[]): Row[] =>
      (asRecords(list) as unknown as Row[]).map((row) => ({
        ...row,
        currencyCode: row.currencyCode || currencyOf(row.city),
      })),
  };
}

export function parseDashboard(reply: Reply, date: string, known: CityRecord[]): HomeDashboardReply {
  demandDay(reply, date);
  if (!isDashboard(reply)) throw new Error(UNUSABLE);
  const { ofTotals, rows } = currenciesOf(reply, known);
  return { ...reply, currencyCode: ofTotals, cities: rows(reply.cities) };
}

export function parseMyDay(reply: Reply, date: string, known: CityRecord[]): MyDayReply {
  demandDay(reply, date);
  if (!isMyDay(reply)) throw new Error(UNUSABLE);
  const { ofTotals, rows } = currenciesOf(reply, known);
  const { team, checklist, approvals, leaderboard, split } = reply;
  const people = (list: readonly MyDayTeamRow[]) =>
    rows(list).map((row) => ({ ...row, levelCode: asText(row.levelCode ?? Reflect.get(row, "level_code")) }));
  return {
    ...reply,
    currencyCode: ofTotals,
    cities: rows(reply.cities),
    team: { ...team, ranked: people(team.ranked), top: people(team.top), lagging: people(team.lagging) },
    checklist: { ...checklist, openDays: rows(checklist.openDays) },
    approvals: { ...approvals, items: rows(approvals.items) },
    leaderboard: { ...leaderboard, cities: leaderboard.cities ?? [] },
    split: split && { ...split, currencyCode: split.currencyCode || ofTotals },
  };
}

export const LIVE_BOARD_MISSING = "Live-доска ещё не сформирована Корвелом";

export function parseLiveBoard(reply: Reply): LiveBoardReply {
  const { error } = reply;
  if (!isLiveBoard(reply)) throw new Error(error || LIVE_BOARD_MISSING);
  return reply;
}
