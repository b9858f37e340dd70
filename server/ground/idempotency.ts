// A write is applied once per client key and account. Refusals are not kept.
import { canonicalJson } from "../../lib/canonical-json";
import { sha256Of } from "./bytes";
import type { Call, RequestCall } from "./call";
import { readText } from "./fields";
import { Refusal } from "./http";
import { worldRecords } from "./records";
import { demandCity } from "./rights";
import type { City } from "./world";

export interface Intent {
  key: string;
  /** A digest of the request. The request itself is never kept: it may hold a password. */
  fingerprint: string;
}

const keptReplies = worldRecords(() => new Map<string, { fingerprint: string; city: City | null; reply: object }>());

function slotOf({ account }: Call, { key }: Intent): string {
  return `${account.accountId} ${key}`;
}

/** Undefined for a write without a key. */
export function intentOf({ http, body }: RequestCall, { clientKeyNamesRow = false }): Intent | undefined {
  const sent = body.clientKey ?? (clientKeyNamesRow ? undefined : body.client_key);
  const key = readText(sent ?? http.req.header("Idempotency-Key"), "Ключ операции", 500);
  if (!key) return undefined;
  return { key, fingerprint: sha256Of(canonicalJson([key, http.req.method, http.req.path, http.req.query(), body])) };
}

/** The first reply under this key, for somebody who still has the city that it was about. */
export function knownReply(call: Call, intent: Intent): object | undefined {
  const kept = keptReplies(call.world).get(slotOf(call, intent));
  if (!kept) return undefined;
  demandCity(call.account, kept.city);
  if (kept.fingerprint === intent.fingerprint) return kept.reply;
  throw new Refusal(409, "Эта операция уже записана с другими данными. Обнови страницу и проверь результат", {
    code: "IDEMPOTENCY_KEY_REUSED",
  });
}

/** Call it in the same synchronous step as the change, so that two copies of a request cannot both get in. */
export function keepReply(call: Call, intent: Intent, city: City | null, reply: object): void {
  const kept = { fingerprint: intent.fingerprint, city, reply: structuredClone(reply) };
  keptReplies(call.world).set(slotOf(call, intent), kept);
}
