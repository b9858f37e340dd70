// Home's three addresses and what is accepted from them.
import type { HomeDashboardReply, MyDayReply } from "../../contracts/home";
import type { LiveBoardReply } from "../../contracts/live-board";
import type { Reply } from "../../contracts/reply";
import type { AppState } from "../../contracts/state";
import { withQuery } from "../../lib/net/api";
import { isRecord } from "../../lib/parse";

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

export function parseDashboard(reply: Reply, date: string): HomeDashboardReply {
  demandDay(reply, date);
  if (!isDashboard(reply)) throw new Error(UNUSABLE);
  return reply;
}

export function parseMyDay(reply: Reply, date: string): MyDayReply {
  demandDay(reply, date);
  if (!isMyDay(reply)) throw new Error(UNUSABLE);
  return reply;
}

export const LIVE_BOARD_MISSING = "Live-доска ещё не сформирована Корвелом";

export function parseLiveBoard(reply: Reply): LiveBoardReply {
  const { error } = reply;
  if (!isLiveBoard(reply)) throw new Error(error || LIVE_BOARD_MISSING);
  return reply;
}
