// A write is applied once per client key and account. Refusals are not kept.
import { canonicalJson } from "../../lib/canonical-json";
import { sha256Of } from "./bytes";
import type { Call, RequestCall } from "./call";
import { readText } from "./fields";
import { Refusal } from "./http";
import type { Link } from "./offline/chain";
import { worldRecords } from "./records";
import { demandCity } from "./rights";
import type { City, World } from "./world";

export interface Intent {
  key: string;
  /** A digest of the request. The request itself is never kept: it may hold a password. */
  fingerprint: string;
}

export interface KeptWrite {
  city: City | null;
  reply: object;
  /** What the next offline command of its entity builds on. */
  link?: Link;
  /** For a direct write that may be repeated as an offline command: a digest of its fields, and the record after it. */
  direct?: { said: string; after: unknown };
}

const keptWrites = worldRecords("ground.keptWrites", () => new Map<string, KeptWrite & { fingerprint: string }>());

function slotOf({ account }: Call, key: string): string {
  return `${account.accountId} ${key}`;
}

/** What this account's write under that key left. */
export function keptWrite(call: Call, key: string) {
  return keptWrites(call.world).get(slotOf(call, key));
}

/** `content` is the body, or its digest where the body is too large to hash in one step. */
export function intentUnder(key: string, { http }: RequestCall, content: unknown): Intent {
  return {
    key,
    fingerprint: sha256Of(canonicalJson([key, http.req.method, http.req.path, http.req.query(), content])),
  };
}

/** Undefined for a write without a key. */
export function intentOf(call: RequestCall, { clientKeyNamesRow = false }): Intent | undefined {
  const { http, body } = call;
  const sent = body.clientKey ?? (clientKeyNamesRow ? undefined : body.client_key);
  const key = readText(sent ?? http.req.header("Idempotency-Key"), "Ключ операции", 500);
  return key ? intentUnder(key, call, body) : undefined;
}

/** The first reply under this key, for somebody who still has the city that it was about. */
export function knownReply(call: Call, intent: Intent): object | undefined {
  const kept = keptWrite(call, intent.key);
  if (!kept) return undefined;
  demandCity(call.account, kept.city);
  if (kept.fingerprint === intent.fingerprint) return kept.reply;
  throw new Refusal(409, "Эта операция уже записана с другими данными. Обнови страницу и проверь результат", {
    code: "IDEMPOTENCY_KEY_REUSED",
  });
}

/** Call it in the same synchronous step as the change, so that two copies of a request cannot both get in. */
export function keepReply(call: Call, { key, fingerprint }: Intent, write: KeptWrite): void {
  keptWrites(call.world).set(slotOf(call, key), { ...write, reply: structuredClone(write.reply), fingerprint });
}

/** For what must be gone everywhere, such as a deleted message: changes the replies that were kept for repeats. */
export function amendKeptReplies(world: World, amend: (reply: object) => void): void {
  for (const { reply } of keptWrites(world).values()) amend(reply);
}
