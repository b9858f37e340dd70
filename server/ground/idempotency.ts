import { asText, isRecord } from "../../lib/parse";
import { type Body, type Call, Refusal } from "./http";

export interface StoredReply {
  request: string;
  reply: object;
}

function sortedJson(value: unknown): string {
  return JSON.stringify(value, (_key, member: unknown) =>
    isRecord(member) ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => (a < b ? -1 : 1))) : member,
  );
}

/**
 * Applies a write once per client key and account; a repeat gets the first reply, marked `dedup`. Call it after the
 * rights are tested. `apply` is synchronous, so two copies of a request cannot both get in. A refusal is not stored.
 */
export function writeOnce(call: Call, body: Body, apply: () => object): Response {
  const clientKey = asText(body.clientKey ?? body.client_key ?? call.req.header("Idempotency-Key"));
  if (!clientKey) return call.json(apply());
  const { storedReplies } = call.var.world;
  const slot = `${call.var.account.accountId} ${clientKey}`;
  const request = `${call.req.method} ${call.req.path} ${sortedJson(body)}`;
  const stored = storedReplies.get(slot);
  if (!stored) {
    const reply = structuredClone(apply());
    storedReplies.set(slot, { request, reply });
    return call.json(reply);
  }
  if (stored.request !== request) {
    throw new Refusal(409, "Эта операция уже записана с другими данными. Обнови страницу и проверь результат", {
      code: "IDEMPOTENCY_KEY_REUSED",
    });
  }
  return call.json({ ...stored.reply, dedup: true });
}
