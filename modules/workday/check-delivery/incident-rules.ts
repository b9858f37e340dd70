import type { CheckDeliveryItem, CheckGuardEvent, SenderIdentity } from "../../../contracts/check-delivery";
import type { Reply } from "../../../contracts/reply";
import { isIsoDate, parseTimestamp } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";
import { asNumber, asRecord, asText, isRecord } from "../../../lib/parse";

const GROUP_APPROVAL_LIMIT = 5;

/** The server's offer to record a delivery event as a check of today's business date. */
export interface TodayRecordPreview {
  city: string;
  employeeId: string;
  employee: string;
  amountMinor: number;
  targetBusinessDate: string;
  sourceBusinessDate: string;
  sourceEventAt: string;
  /** Opaque: goes back as it came. */
  revision: unknown;
}

export interface RecordedCheck {
  checkId: string;
  businessDate: string;
  /** It was in the money before this request. */
  wasKnown: boolean;
}

/** The checks of one sender that one press may approve together. */
export function checkGuardGroupCandidates(
  events: readonly CheckGuardEvent[],
  sender: SenderIdentity,
): CheckGuardEvent[] {
  if (!sender.kind || !sender.value.trim()) return [];
  return events
    .filter((event) => event.canAct && !event.canonicalCheckId && event.availableActions.includes("approve"))
    .filter(({ identity }) => identity.kind === sender.kind && identity.value === sender.value)
    .slice(0, GROUP_APPROVAL_LIMIT);
}

export function isSenderBlocked(event: CheckGuardEvent): boolean {
  return (parseTimestamp(event.blockedUntil)?.getTime() ?? 0) > serverNow();
}

export function checkDeliveryTime(stamp: string, timeZone = "UTC"): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return stamp || "Не передано";
  try {
    return moment.toLocaleString("ru-RU", { timeZone, dateStyle: "short", timeStyle: "long" });
  } catch {
    return `${moment.toISOString()} (UTC)`;
  }
}

export function isFromTelegram({ source }: CheckDeliveryItem): boolean {
  return source === "telegram" || source === "tg";
}

/** Only a message of a Telegram group has an address; empty for any other. */
export function sourceMessageLink(item: CheckDeliveryItem): string {
  const chat = /^-100([1-9]\d*)$/.exec(item.chatId)?.[1];
  return isFromTelegram(item) && chat && /^[1-9]\d*$/.test(item.messageId)
    ? `https://t.me/c/${chat}/${item.messageId}`
    : "";
}

/** Throws the words to show when the recording is not offered, or offered with less than a person can check. */
export function parseTodayPreview(reply: Reply, item: CheckDeliveryItem): TodayRecordPreview {
  const offer = reply.preview;
  if (!isRecord(offer)) throw new Error(reply.error || "Не удалось проверить запись сегодняшней датой.");
  if (asNumber(offer.eventId) !== item.id || offer.city !== item.city) {
    throw new Error("Предпросмотр относится к другому событию.");
  }
  if (offer.canCommit !== true) throw new Error(asText(offer.blockedReason) || "Запись сегодняшней датой недоступна.");
  const preview = {
    city: item.city,
    employeeId: asText(offer.employeeId),
    employee: asText(offer.employee),
    amountMinor: asNumber(offer.amountMinor),
    targetBusinessDate: asText(offer.targetBusinessDate),
    sourceBusinessDate: asText(offer.sourceBusinessDate),
    sourceEventAt: asText(offer.sourceEventAt),
    revision: offer.revision,
  };
  const hasAmount = Number.isSafeInteger(preview.amountMinor) && preview.amountMinor > 0;
  const hasRest =
    preview.employeeId && preview.employee && isIsoDate(preview.targetBusinessDate) && asText(offer.revision);
  if (!hasAmount || !hasRest) throw new Error("Предпросмотр неполный. Откройте чек заново.");
  return preview;
}

/** A plain "ok" is not enough for money: the stored check must be the very one that the person was shown. */
export function provenRecord(reply: Reply, preview: TodayRecordPreview): RecordedCheck {
  const proof = asRecord(reply.durableProof);
  const checkId = asText(reply.checkId);
  const businessDate = asText(reply.businessDate);
  const wasKnown = Boolean(reply.dedup || reply.alreadyRecorded);
  const isProven =
    reply.committed === true &&
    checkId !== "" &&
    asText(proof.checkId) === checkId &&
    proof.city === preview.city &&
    asText(proof.employeeId) === preview.employeeId &&
    proof.amountMinor === preview.amountMinor &&
    isIsoDate(businessDate) &&
    proof.businessDate === businessDate &&
    (wasKnown || businessDate === preview.targetBusinessDate);
  if (!isProven) throw new Error("Сервер не подтвердил запись в CRM. Обновите состояние.");
  return { checkId, businessDate, wasKnown };
}
