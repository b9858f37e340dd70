/*
 * Turns the server's answer to one outbox entry into a single verdict: accepted, unproven,
 * unavailable or refused. `judgeReply` tests in that spirit from success down to refusal, and the
 * first match decides; only a refused scoped write goes on to `conflictOf` for details. Nothing is
 * stored or sent here.
 */
import type { OutboxConflict, OutboxEntry } from "../../../contracts/outbox";
import type { Answer } from "../../../lib/net/api";
import { asRecord } from "../../../lib/parse";
import { isCheckAcknowledged } from "./check-receipt";
import { isScopedWrite } from "./kinds";

type Verdict =
  | { is: "accepted" }
  /** The server is there, but this one reply proves nothing. */
  | { is: "unproven"; message: string }
  /** The server is not itself; the entries behind this one would meet the same. */
  | { is: "unavailable"; message: string; retryAfterMs: number }
  | { is: "refused"; message: string; conflict?: OutboxConflict };

const CONFLICT_CODES = [
  "OFFLINE_EDIT_CONFLICT",
  "SHIFT_REQUEST_CONFLICT",
  "REMINDER_CONFLICT",
  "PROFILE_CONFLICT",
  "TASK_CONFLICT",
  "DESTINATION_CHANGED",
  "EMPLOYEE_CHANGED",
];

/** A 401 gets here only while its sender is still signed in. */
const TRY_LATER = [401, 408, 425, 429];

function conflictOf({ meta: { kind } }: OutboxEntry, { reply }: Answer): OutboxConflict | undefined {
  const code = reply.code || reply.errorCode || "";
  // Its conflict is known by `errorCode` alone and carries just the two notes, without `current`,
  // `message` or `code`.
  if (kind === "summary-note") {
    const { currentNote, requestedNote } = reply;
    return reply.errorCode === "NOTE_CONFLICT" ? { currentNote, requestedNote } : undefined;
  }
  // A creation reports no conflict, even if the reply is marked as one; the refusal keeps its
  // message.
  if (kind === "hiring-create" || kind === "task-create") return undefined;
  // Either sign is enough: the flag with an unlisted code, or a listed code without the flag.
  if (!reply.conflict && !CONFLICT_CODES.includes(code)) return undefined;
  const current = reply.current ?? asRecord(reply.details).current;
  const { error: message = "Запись изменена на сервере", inShort, changedBy, changedAt } = reply;
  // `changedAt` goes along only with `changedBy`; a time without a name is dropped.
  return {
    current,
    message,
    code,
    ...(inShort !== undefined && { inShort }),
    ...(changedBy !== undefined && { changedBy, changedAt }),
  };
}

export function judgeReply(entry: OutboxEntry, answer: Answer): Verdict {
  const { response, reply } = answer;
  const { status } = response;
  const hasAccepted = response.ok && !reply.receiptUnknown;
  // Must precede the general acceptance below, or a check with `ok: true` but no acknowledgement
  // would count as delivered.
  if (hasAccepted && entry.meta.kind === "check" && !isCheckAcknowledged(reply, entry.body)) {
    const message =
      "Чек принят без проверяемого подтверждения основной БД. Исходная сумма и ключ сохранены для повтора";
    return { is: "unproven", message };
  }
  if (response.ok && reply.ok === true) return { is: "accepted" };
  // A success status without `ok: true` lands here too, so the entry is not refused for it.
  if (reply.receiptUnknown || response.ok || TRY_LATER.includes(status) || status >= 500) {
    // Seconds become milliseconds: "120" gives 120000. A missing header, a date or a negative
    // number gives 0.
    const retryAfterMs = Math.max(0, Number(response.headers.get("Retry-After")) || 0) * 1000;
    return { is: "unavailable", message: reply.error || `Сервер временно недоступен (${status})`, retryAfterMs };
  }
  if (isScopedWrite(entry)) {
    return {
      is: "refused",
      message: reply.error || `Запись отклонена (${status})`,
      conflict: conflictOf(entry, answer),
    };
  }
  // Here the fixed text replaces the server's own `error`.
  if (status === 409 || reply.conflict)
    return { is: "refused", message: "День изменён в базе — нужна ручная пересдача" };
  return { is: "refused", message: reply.error || `Сервер отклонил (${status})` };
}
