import type { RemindersReply } from "../../../contracts/reminders";
import { isPrincipal } from "../../../lib/domain/identity";
import { asRecord, isRecord } from "../../../lib/parse";
import { isReminderState } from "../outbox/domain-rules";

const REMINDER_ID = /^[0-9a-f]{24}$/;

/** Whether a change made on this list can later be proven. A saved copy never passes for a fresh one. */
export function isRemindersReply(value: unknown): value is RemindersReply {
  const { ok, offlineWriteProtocol, actorRef, items, ...others } = asRecord(value);
  if (ok !== true || offlineWriteProtocol !== 1 || !isPrincipal(actorRef) || "offlineSavedAt" in others) return false;
  if (!Array.isArray(items) || !items.every(isRecord)) return false;
  const ids = items.map(({ id }) => id);
  return (
    ids.every((id) => typeof id === "string" && REMINDER_ID.test(id)) &&
    new Set(ids).size === ids.length &&
    items.every(({ offlineState }) => isReminderState(offlineState))
  );
}
