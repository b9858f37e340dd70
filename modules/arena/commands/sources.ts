// What a command stands on: the baselines and leases of the reads that were on screen when it was asked for.
import type {
  ArenaCreateBaseline,
  ArenaDayToken,
  ArenaSources,
  DuelBaseline,
  DuelKind,
} from "../../../contracts/arena";
import type { OfflineCapabilityLease, OfflineCommandOptions } from "../../../contracts/offline-operations";
import { asRecord, isRecord } from "../../../lib/parse";
import type { ArenaModel, Duel } from "../model";
import { archiveAddress, CANDIDATES, cityDuelsAddress, networkAddress } from "../reads/addresses";

interface DaySource {
  token: ArenaDayToken;
  /** Only the days of the person's own cities have one. */
  capability: OfflineCapabilityLease | undefined;
  readPath: string;
}

export type DaySources = ReadonlyMap<string, DaySource>;

export interface Sources {
  rows: ReadonlyMap<string, { city: string; readPath: string }>;
  days: DaySources;
  currentDates: Readonly<Record<string, string>>;
}

export type Day = Pick<ArenaDayToken, "city" | "businessDate">;

/** A create's entity is named by its own key, so it gets only the beginning here. */
type Standing = Pick<OfflineCommandOptions, "city" | "current" | "entityKey" | "readPath">;

export const dayKey = (city: string, date: string) => `${city}|${date}`;

export function sourcesOf({ city, date, network, cityDuels, candidates, management }: ArenaModel): Sources {
  const rows = new Map<string, { city: string; readPath: string }>();
  const days = new Map<string, DaySource>();
  const currentDates = {};

  function capture(
    reply: Partial<ArenaSources> | undefined,
    readPath: string,
    rowsOfReply: readonly { id: string }[] = [],
  ): void {
    const lease = reply?.offlineOperations;
    if (lease?.protocol !== 3) return;
    for (const { id } of rowsOfReply) rows.set(id, { city: lease.city, readPath });
    for (const { _offlineOperations: capability, ...token } of reply?.offlineArenaDays ?? []) {
      days.set(dayKey(token.city, token.businessDate), { token, capability, readPath });
    }
    Object.assign(currentDates, reply?.offlineArenaCurrentDates);
  }

  // Those that every tick reads anew come last, and win.
  capture(management.data?.archive, archiveAddress(management.data?.seasonId ?? ""));
  capture(candidates.data, CANDIDATES);
  capture(cityDuels.data, cityDuelsAddress(city.code, date), cityDuels.data?.items);
  const { photo = [], city: ofCities = [] } = network.data ?? {};
  capture(network.data, networkAddress(city.code, date), [...photo, ...ofCities]);
  return { rows, days, currentDates };
}

/** The days that a draft was begun under, as the device kept them. */
export function parseDaySources(stored: unknown): DaySources {
  const isEntry = (entry: unknown): entry is [string, DaySource] =>
    Array.isArray(entry) && typeof entry[0] === "string" && isRecord(asRecord(entry[1]).token);
  return new Map(Array.isArray(stored) ? stored.filter(isEntry) : []);
}

export function actionStanding({ rows }: Sources, { id, _offlineCurrent: current }: Duel): Standing {
  const source = rows.get(id);
  if (!source || !current) throw new Error("Сначала загрузите исходный матч. Предложение сохранено");
  return { ...source, current, entityKey: `arena:${current.kind}:${id}` };
}

export interface Creation {
  kind: DuelKind;
  days: readonly Day[];
  /** The city that the person acts for, if it takes part. */
  city: string;
  sourceDuel?: DuelBaseline;
}

export function creationStanding({ days }: Sources, { kind, days: needed, city, sourceDuel }: Creation): Standing {
  const keys = [...new Set(needed.map((day) => dayKey(day.city, day.businessDate)))].sort();
  const found = keys.flatMap((key) => days.get(key) ?? []);
  if (!keys.length || found.length < keys.length) {
    throw new Error("Исходный состав или рабочие даты не сохранены. Загрузите Арену с интернетом");
  }
  const own = found.filter(({ capability }) => capability);
  const primary = own.find(({ token }) => token.city === city) ?? own[0];
  if (!primary) throw new Error("Исходный город больше недоступен");
  const current: ArenaCreateBaseline = {
    schema: 1,
    kind,
    duelId: null,
    linkHash: null,
    sourceHash: null,
    days: found.map(({ token }) => token),
    sourceDuel,
  };
  return { current, city: primary.token.city, readPath: primary.readPath, entityKey: `arena-create:${kind}:` };
}
