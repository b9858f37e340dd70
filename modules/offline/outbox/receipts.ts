import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { asRecord, asText } from "../../../lib/parse";
import { idInPath } from "./bodies";
import { hasExactly, isReminderState, isWholeIn, reminderPath } from "./domain-rules";
import { isReminderWrite, isShiftWrite } from "./kinds";

/** Whether a reply proves the very write that was sent. A bare "ok" may come from anything on the way. */

function provesReminder({ path, body }: OutboxEntry, reply: Reply): boolean {
  const target = reminderPath(path);
  const isReceipt = hasExactly(reply.offlineReceipt, {
    operation: (operation) => operation === `reminder.${target?.operation}`,
    clientKey: (key) => key === body.clientKey,
    actorRef: (actor) => actor === body.expectedActorId,
    reminderId: (id) => typeof id === "string" && /^[0-9a-f]{24}$/.test(id) && id === (target?.id ?? id),
  });
  if (!isReceipt) return false;
  if (target?.operation === "delete") return reply.deleted === 1 && reply.reminder === null;
  const reminder = asRecord(reply.reminder);
  return reminder.id === asRecord(reply.offlineReceipt).reminderId && isReminderState(reminder.offlineState);
}

function namesWrite(receipt: WriteBody, { actorRef, body }: OutboxEntry, operation: string): boolean {
  const isSameAuthor = receipt.actorRef === actorRef && receipt.city === body.city;
  return isSameAuthor && receipt.operation === operation && receipt.clientKey === body.clientKey;
}

function provesHiringEdit(entry: OutboxEntry, reply: Reply): boolean {
  const receipt = asRecord(reply.offlineReceipt);
  const entity = entry.meta.entity ?? "lead";
  const ids = [receipt.entityId, asRecord(reply[entity]).id];
  const operation = entity === "lead" ? "lead.status" : "interview.contact";
  return namesWrite(receipt, entry, operation) && ids.every((id) => asText(id) === idInPath(entry.path));
}

const UNPROVEN = "Не удалось проверить подтверждение записи. Очередь сохранена";

function shiftFlaw(entry: OutboxEntry, reply: Reply): string {
  const { body, meta } = entry;
  const receipt = asRecord(reply.offlineReceipt);
  const isRequest = meta.kind === "shift-request";
  const isReceipt =
    namesWrite(receipt, entry, isRequest ? "shift.request" : "shift.withdraw") &&
    receipt.employeeId === body.expectedEmployeeId &&
    typeof receipt.slotId === "string" &&
    receipt.slotId !== "" &&
    (isRequest || receipt.slotId === asText(body.slotId));
  if (!isReceipt) return UNPROVEN;
  if (!isRequest) return reply.deleted === true ? "" : "Не подтверждён отзыв заявки";
  const slot = asRecord(reply.slot);
  const isSlot =
    asText(slot.id) === receipt.slotId &&
    asText(slot.employee_id) === body.expectedEmployeeId &&
    slot.slot_date === body.slotDate &&
    slot.slot_time === body.slotTime;
  return isSlot ? "" : "Не подтверждена исходная заявка на смену";
}

/** Empty when the reply proves the write, else why it does not. Nothing for a kind whose owner judges its receipt. */
export function receiptFlaw(entry: OutboxEntry, reply: Reply): string | undefined {
  const { body, meta } = entry;
  if (isShiftWrite(entry)) return shiftFlaw(entry, reply);
  if (isReminderWrite(entry)) {
    return provesReminder(entry, reply) ? "" : "Не удалось проверить личную квитанцию. Запись сохранена";
  }
  if (meta.kind === "hiring-edit") return provesHiringEdit(entry, reply) ? "" : UNPROVEN;
  if (meta.kind === "task-create") {
    const isCreated = Array.isArray(reply.ids) && reply.ids.length > 0 && reply.ids.every((id) => isWholeIn(id, 1));
    return isCreated ? "" : "Не удалось проверить подтверждение задачи. Запись сохранена";
  }
  if (meta.kind !== "summary-note") return undefined;
  const isNoted = reply.date === body.date && reply.note === asText(body.note).trim();
  return isNoted ? "" : "Не удалось проверить подтверждение заметки. Запись сохранена";
}
