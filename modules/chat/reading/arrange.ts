/*
 * Prepares messages for the feed in one pass: marks where a day begins, where the unread ones
 * start, and which messages join into a group. Each is compared with the one placed before it, so
 * the input must already be in order of time. The result has one entry per message, in the same
 * order.
 */
import type { ChatMessage } from "../../../contracts/chat";
import { parseTimestamp } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";

/**
 * The pause must be shorter: 4:59 joins two messages, 5:00 parts them.
 */
const GROUP_MS = 5 * 60_000;

/** By the device's calendar, as the times beside the messages. */
function dayLabel(stamp: string, now: Date): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  // A day of zero rolls back into the month before, so on 1 March "yesterday" is the last day of
  // February.
  const dayOf = (daysBack: number) =>
    new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysBack).toDateString();
  if (moment.toDateString() === dayOf(0)) return "Сегодня";
  if (moment.toDateString() === dayOf(1)) return "Вчера";
  const isThisYear = moment.getFullYear() === now.getFullYear();
  return moment.toLocaleDateString("ru-RU", { day: "numeric", month: "long", ...(!isThisYear && { year: "numeric" }) });
}

export interface PlacedMessage {
  message: ChatMessage;
  /** Set where another day begins. */
  day?: string;
  /** The first that was unread when the room was opened. */
  isFirstUnread: boolean;
  /** Written by the same person shortly after the one before. */
  continues: boolean;
  isContinued: boolean;
}

export function arrange(
  messages: readonly ChatMessage[],
  firstUnreadId: number,
  now = new Date(serverNow()),
): PlacedMessage[] {
  const placed: PlacedMessage[] = [];
  let day = "";
  for (const message of messages) {
    const last = placed.at(-1);
    const date = parseTimestamp(message.createdAt)?.toDateString() ?? "";
    const isFirstUnread = message.id === firstUnreadId;
    // For the first message this is NaN, as it is for an unreadable stamp. Both comparisons below
    // then fail, and no group is joined.
    const pause = Date.parse(message.createdAt) - Date.parse(last?.message.createdAt ?? "");
    const continues =
      date === day &&
      !isFirstUnread &&
      last?.message.actorId === message.actorId &&
      !last.message.deletedAt &&
      !message.deletedAt &&
      pause >= 0 &&
      pause < GROUP_MS;
    // Only the next message shows that a group goes on, so the entry before it is marked
    // afterwards.
    if (continues && last) last.isContinued = true;
    placed.push({
      message,
      isFirstUnread,
      continues,
      isContinued: false,
      ...(date !== day && { day: dayLabel(message.createdAt, now) }),
    });
    day = date;
  }
  return placed;
}
