import type { FinanceOffline, OfflineContextEntry } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { readJsonSafe, withQuery } from "../../../lib/net/api";
import { withinLimit } from "../../../lib/net/request";
import { asRecord, asText } from "../../../lib/parse";
import { read } from "./read";
import { request as queueCommand } from "./request";

/** A finance screen sums many reads; its proposals stand on one context per kind and city instead. */

const CONTEXT_LIMIT_MS = 2500;

const entries = new Map<string, OfflineContextEntry>();
const reading = new Map<string, Promise<OfflineContextEntry>>();

const actorRef = () => globalThis.TarkelPWA?.actingRef() ?? "";
const keyOf = (kind: string, city: string) => `${actorRef()}|${kind}|${city}`;

function keep(kind: string, city: string, entry: OfflineContextEntry): OfflineContextEntry {
  entries.set(keyOf(kind, city), entry);
  return entry;
}

async function readContext(kind: string, city: string): Promise<OfflineContextEntry> {
  const actor = actorRef();
  const readPath = withQuery("/api/finance/offline-context", { kind, city });
  const { isOk, value } = await withinLimit(CONTEXT_LIMIT_MS, undefined, async (signal) => {
    const response = await read(readPath, { cache: "no-store", signal });
    const value = await readJsonSafe(response);
    signal.throwIfAborted();
    return { isOk: response.ok, value };
  }).catch((error) => {
    throw error?.name === "TimeoutError" ? new Error("Финансовый контекст не ответил вовремя") : error;
  });
  if (!isOk || value.ok !== true || !value.current || actor !== actorRef()) {
    throw new Error(value.error || "Не удалось загрузить финансовые данные");
  }
  return keep(kind, city, { actor, value, readPath });
}

async function prime(kind: string, city: string): Promise<OfflineContextEntry | null> {
  if (!actorRef()) return null;
  const key = keyOf(kind, city);
  const entry = reading.get(key) ?? readContext(kind, city).finally(() => reading.delete(key));
  reading.set(key, entry);
  return entry;
}

function adopt(kind: string, city: string, value: Reply, readPath: string, actor = actorRef()) {
  const baseline = asRecord(value.current);
  const isThisContext =
    baseline.kind === kind && baseline.city === city && value.entityKey === `finance:${kind}:${city}`;
  const isOurs = actor !== "" && actor === actorRef();
  return isOurs && value.ok === true && isThisContext ? keep(kind, city, { actor, value, readPath }) : null;
}

function current(kind: string, city: string): OfflineContextEntry | null {
  return entries.get(keyOf(kind, city)) ?? null;
}

const request: FinanceOffline["request"] = async (url, init, options) => {
  const { operation, kind, city, title = "Финансовое предложение" } = options;
  const entry = "context" in options ? options.context : current(kind, city);
  // Chosen before anything is sent: a queued proposal is never tried again as a direct one.
  if (!entry && options.onlineFallback && options.expectedActor === actorRef() && navigator.onLine)
    return fetch(url, init);
  if (entry?.actor !== actorRef()) {
    throw new Error("Сначала откройте этот финансовый раздел с интернетом. Предложение сохранено в форме");
  }
  const { value, readPath } = entry;
  return queueCommand(url, init, {
    domain: "finance",
    operation,
    city,
    current: value.current,
    entityKey: asText(value.entityKey),
    readPath,
    title,
  });
};

export const finance: FinanceOffline = { prime, adopt, current, request };
