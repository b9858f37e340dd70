// Home's three addresses and what is accepted from them.
import type { CityRecord } from "../../contracts/city";
import type { HomeDashboardReply, MyDayReply } from "../../contracts/home";
import type { LiveBoardCity, LiveBoardReply } from "../../contracts/live-board";
import type { Reply } from "../../contracts/reply";
import type { AppState } from "../../contracts/state";
import { withQuery } from "../../lib/net/api";
import { asRecords, asText } from "../../lib/parse";
import { readDashboard, readMyDay } from "./records";

const UNUSABLE = "Сервер вернул неполные данные";

/** Days before the running one. Further east that is another date, so a date that nobody has picked holds for one city. */
type Ago = "0" | "1" | undefined;

export const dashboardUrl = (date: string, ago?: Ago) => withQuery("/api/dashboard", { date, ...(ago && { ago }) });
export const myDayUrl = (date: string, ago?: Ago) => withQuery("/api/my-day", { date, ...(ago && { ago }) });

/** Nothing for those who would be refused: a refusal erases what the device has saved. */
export function liveBoardUrl({ profile }: AppState): string | undefined {
  return profile?.is_admin || profile?.can_view_all ? "/api/live-board" : undefined;
}

/** Two days are never mixed, and a saved copy must say truly when it was made. */
function demandDay(reply: Reply, date: string): void {
  if (Object.hasOwn(reply, "offlineSavedAt")) {
    const savedAt = reply.offlineSavedAt;
    const isDated = typeof savedAt === "number" && savedAt > 0 && savedAt <= Date.now();
    if (!isDated || reply.date !== date) throw new Error("Сохранённые данные не соответствуют открытому дню");
  }
  if (reply.date !== date) throw new Error(UNUSABLE);
}

export function parseDashboard(reply: Reply, date: string, known: CityRecord[]): HomeDashboardReply {
  demandDay(reply, date);
  if (!Array.isArray(reply.cities)) throw new Error(UNUSABLE);
  return readDashboard(reply, known);
}

export function parseMyDay(reply: Reply, date: string, known: CityRecord[]): MyDayReply {
  demandDay(reply, date);
  return readMyDay(reply, known);
}

export const LIVE_BOARD_MISSING = "Live-доска ещё не сформирована Корвелом";

/** Its producer has two names for some fields. */
function readLiveCity({ code, date, key = code, local_date = date, ...city }: Record<string, unknown>): LiveBoardCity {
  return { ...(city as unknown as LiveBoardCity), key: asText(key), local_date: asText(local_date) };
}

export function parseLiveBoard(reply: Reply): LiveBoardReply {
  const { error } = reply;
  if (!Array.isArray(reply.cities)) throw new Error(error || LIVE_BOARD_MISSING);
  return { ...(reply as unknown as LiveBoardReply), cities: asRecords(reply.cities).map(readLiveCity) };
}
