// Which checks of a reply may sound at all, and how loudly.
import type { ReceiptSoundKind, ReceiptSoundScope } from "../../../contracts/game-feedback";
import { asRecord, asText, isCount } from "../../../lib/parse";

/**
 * One truthy flag of these is enough to silence a check.
 */
const SILENCING_FLAGS = ["pending", "voided", "deleted", "error", "stale"];

export interface HeardCheck {
  id: string;
  amountMinor: unknown;
  createdAt: string;
  /** None for a check that is never to sound. */
  kind: ReceiptSoundKind | undefined;
}

/**
 * A missing status passes like a confirmed one. Amounts are in minor units and the upper bounds
 * are exclusive: 49 999 is small, 50 000 and 199 999 are medium, 200 000 is large.
 */
export function receiptSoundKind(check: Record<string, unknown>): ReceiptSoundKind | undefined {
  const { id, status, amountMinor } = check;
  if (!asText(id) || (status && status !== "confirmed") || SILENCING_FLAGS.some((flag) => check[flag]))
    return undefined;
  if (!isCount(amountMinor) || amountMinor === 0) return undefined;
  if (amountMinor < 50_000) return "small";
  return amountMinor < 200_000 ? "medium" : "large";
}

/**
 * A check that may not sound is kept with no `kind`, so that its id can still be remembered as
 * seen.
 */
export function heardCheck(value: unknown): HeardCheck {
  const check = asRecord(value);
  return {
    id: asText(check.id),
    amountMinor: check.amountMinor,
    createdAt: asText(check.createdAt),
    kind: receiptSoundKind(check),
  };
}

/** Nothing unless the reply speaks of exactly this person's day in their city. */
export function checksOfReply(value: unknown, { day, actor, city }: ReceiptSoundScope): HeardCheck[] | undefined {
  // An empty list is a valid answer and differs from undefined, on which `receipts.ts` forgets its
  // last read.
  const reply = asRecord(value);
  const { available, date, employeeId, cityCode, checks } = asRecord(reply.receiptAudio);
  const isOwn = reply.date === day && date === day && `emp:${asText(employeeId)}` === actor && cityCode === city;
  return reply.ok === true && available === true && isOwn && Array.isArray(checks) ? checks.map(heardCheck) : undefined;
}

/**
 * The fixed date format makes text order the same as time order, which the watermark in
 * `receipts.ts` relies on. An empty feed passes.
 */
export function isEarningsFeed(checks: readonly HeardCheck[]): boolean {
  return (
    checks.length <= 5 && checks.every(({ id, createdAt }) => id && /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/.test(createdAt))
  );
}
