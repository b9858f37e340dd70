/*
 * Turns loose server records about checks from messengers into typed ones and sorts them for the
 * attention board. The two parsers read each field on its own, and checkIncidentGroup then needs
 * only a few of those fields to choose a group. Deliveries are judged by their check and status,
 * guard events by their check alone. The texts here are what people read about a delivery's state
 * or about a check that has no employee.
 */
import type { CheckDeliveryItem, CheckGuardEvent, IncidentGroup } from "../../contracts/check-delivery";
import { asNumber, asRecord, asText, asTexts } from "../parse";

/** What became of a messenger's event, in full. */
export const DELIVERY_STATES: Readonly<Record<string, string>> = {
  pending: "Ожидает доставки",
  retry: "Повтор запланирован",
  paused: "Доставка приостановлена",
  conflict: "Конфликт данных",
  quarantine: "Требует проверки",
  synced: "Записан в CRM",
  dedup: "Уже записан в CRM",
  resolved: "Закрыт с причиной",
  dead: "Доставка остановлена",
  dead_letter: "Доставка остановлена",
  failed: "Обработка завершилась ошибкой",
};

/** Said beside a check whose sender has no employee card, and by the server to whoever approves it all the same. */
export const NOBODYS_CHECK =
  "Этот чек некому записать. Если знаешь, кто его пробил, внеси его кнопкой «Внести чек», а этот отклони.";

/** Said beside a delivery without an employee, which only waits to be closed. */
export const NOBODYS_DELIVERY =
  "Внеси чек на того, кто его пробил: кнопка «Внести чек». Потом нажми «Закрыть событие».";

/**
 * Passes `revision` on exactly as it came, while the other fields go through a text or number
 * reader.
 */
export function parseDeliveryItem(item: Record<string, unknown>): CheckDeliveryItem {
  return {
    id: asNumber(item.id),
    city: asText(item.city),
    employee: asText(item.employee),
    amount: asNumber(item.amount),
    status: asText(item.status),
    source: asText(item.source),
    eventAt: asText(item.eventAt),
    businessDate: asText(item.businessDate),
    chatId: asText(item.chatId),
    messageId: asText(item.messageId),
    attempts: asNumber(item.attempts),
    lastAttemptAt: asText(item.lastAttemptAt),
    nextAttemptAt: asText(item.nextAttemptAt),
    checkId: asText(item.checkId),
    lastError: asText(item.lastError),
    retryBlockedReason: asText(item.retryBlockedReason),
    revision: item.revision,
  };
}

/**
 * `amountRub` wins over `amount` even when it is 0, since only null or undefined falls through.
 * `canAct` needs a real true: 1 or "true" does not allow acting. An event without its own time
 * takes the time it was received.
 */
export function parseGuardEvent(event: Record<string, unknown>): CheckGuardEvent {
  const identity = asRecord(event.identity);
  return {
    eventKey: asText(event.eventKey),
    city: asText(event.city),
    employeeName: asText(event.employeeName),
    identityDisplay: asText(event.identityDisplay),
    identity: { kind: asText(identity.kind), value: asText(identity.value) },
    amount: asNumber(event.amountRub ?? event.amount),
    reasons: asTexts(event.reasons),
    channel: asText(event.channel),
    canAct: event.canAct === true,
    availableActions: asTexts(event.availableActions),
    canonicalCheckId: asText(event.canonicalCheckId),
    blockedUntil: asText(event.blockedUntil),
    businessDate: asText(event.businessDate),
    sourceEventAt: asText(event.sourceEventAt) || asText(event.receivedAt),
  };
}

/** Where the attention board lists it: only "attention" waits for a person. */
export function checkIncidentGroup(
  event: Pick<CheckDeliveryItem, "checkId" | "status"> | Pick<CheckGuardEvent, "eventKey" | "canonicalCheckId">,
): IncidentGroup {
  // Only guard events carry the key `eventKey`, and its mere presence decides, so an empty one
  // still counts.
  if ("eventKey" in event) return event.canonicalCheckId ? "recorded" : "attention";
  // A check id outweighs the status: "failed" with a check id is recorded, without one it needs
  // attention.
  if (event.checkId || event.status === "synced" || event.status === "dedup") return "recorded";
  // A status that is not known here also lands in "attention", so it is not overlooked.
  return event.status === "pending" || event.status === "retry" ? "waiting" : "attention";
}
