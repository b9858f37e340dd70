/*
 * Keeps in memory the server's latest answers about the security state of a target and sends
 * changes that rest on them. prime reads a state over the network and stores it, current finds it
 * again, and request attaches it to a write handed to the offline engine. Entries belong to the
 * actor they were read for, so a state must be primed under the present actor, or passed in as a
 * context, before request will go through.
 */
import type { OfflineContextEntry, OfflineOperations, SecurityOffline } from "../../contracts/offline-operations";
import type { Reply } from "../../contracts/reply";
import { withQuery } from "../../lib/net/api";
import { asRecord, asText } from "../../lib/parse";
import { actorRef } from "./rows";

/** The state of an account, a session or a passkey that a security proposal stands on. */

export const CONTEXT_PATH = "/api/security/offline-context";
const NOT_LOADED = "Сначала загрузите исходное состояние аккаунта с интернетом. Предложение осталось в форме";

const entries = new Map<string, OfflineContextEntry>();
/**
 * The actor is part of the key, so after an account switch the former actor's entries are simply
 * not found.
 */
const keyOf = (kind: string, target: string) => `${actorRef()}|${kind}|${target}`;

export function engine(): OfflineOperations {
  if (!globalThis.TarkelOfflineOperations) throw new Error(NOT_LOADED);
  return globalThis.TarkelOfflineOperations;
}

export async function prime(kind: string, target: string): Promise<OfflineContextEntry> {
  // Taken before the network call and compared after it: a reply that arrives once the account has
  // changed is refused and not stored.
  const actor = actorRef();
  const readPath = withQuery(CONTEXT_PATH, { kind, target });
  const response = await engine().read(readPath, { cache: "no-store" });
  // A body that is not JSON becomes an empty record and fails the ok check below instead of
  // raising a parse error.
  const value: Reply = asRecord(await response.json().catch(() => null));
  if (!response.ok || value.ok !== true || actor !== actorRef()) {
    throw new Error(value.error || "Не удалось проверить безопасность аккаунта");
  }
  const entry = { actor, value, readPath };
  entries.set(keyOf(kind, target), entry);
  return entry;
}

export function current(kind: string, target: string): OfflineContextEntry | null {
  return entries.get(keyOf(kind, target)) ?? null;
}

export const request: SecurityOffline["request"] = async (url, init, options) => {
  const { operation, kind, target, title = "Изменение безопасности" } = options;
  // A context named in the options wins even if it is empty; the stored entry is not tried then.
  const entry = "context" in options ? options.context : current(kind, target);
  // A missing entry gives undefined here, which differs from any actor string, even the empty one,
  // so absent and foreign states are refused alike.
  if (entry?.actor !== actorRef()) throw new Error(NOT_LOADED);
  const { value, readPath } = entry;
  const entityKey = asText(value.entityKey);
  return engine().request(url, init, {
    domain: "security",
    city: "personal",
    operation,
    current: value.current,
    entityKey,
    readPath,
    title,
  });
};

export async function whenContextsSaved(): Promise<void> {
  // Only the present actor's reads are waited for. If one of these waits fails, the whole call
  // fails.
  const own = [...entries.values()].filter(({ actor }) => actor === actorRef());
  await Promise.all(own.map(({ readPath }) => engine().whenReadSaved(readPath)));
}

export function forgetContexts(): void {
  entries.clear();
}
