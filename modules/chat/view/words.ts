import type { ChatMessage } from "../../../contracts/chat";
import { parseTimestamp } from "../../../lib/domain/dates";

const DAY = { day: "numeric", month: "short" } as const;

/** By the device's own clock, as people tell each other. */
export function clockTime(stamp: string | undefined): string {
  return parseTimestamp(stamp)?.toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" }) ?? "";
}

/** The time of a room's last message: today's by the clock, older ones by the day. */
export function roomTime(stamp: string | undefined, now = new Date()): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (moment.toDateString() === now.toDateString()) return clockTime(stamp);
  return moment.toDateString() === yesterday.toDateString() ? "Вчера" : moment.toLocaleDateString("ru-RU", DAY);
}

/** The same with the clock for every day. */
export function momentText(stamp: string | undefined): string {
  return [...new Set([roomTime(stamp), clockTime(stamp)])].join(" ");
}

/** One line that stands for a message in the room list, in a quote or in a popup. */
export function previewText({ body, deletedAt, attachments, poll, cards }: Partial<ChatMessage>): string {
  if (deletedAt) return "Сообщение удалено";
  const [file] = attachments ?? [];
  if (body) return body.replace(/\s+/g, " ").trim();
  if (poll) return `Опрос: ${poll.question}`;
  if (file?.mime.startsWith("image/")) return "Фото";
  if (file?.mime.startsWith("audio/")) return "Голосовое сообщение";
  return file?.name ?? cards?.[0]?.title ?? "";
}
