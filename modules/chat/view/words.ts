import type { ChatAttachment, ChatMessage } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { stickerText } from "../../../lib/domain/chat-stickers";
import { parseTimestamp } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";
import { twoDigits } from "../../../lib/text";

/** In a conversation with somebody who has left. */
export const NOBODY_READS = "Не прочтёт: доступ закрыт";

/** A picture that the browser can show in place. */
export function isPhoto({ mime }: Pick<ChatAttachment, "mime">): boolean {
  return /^image\/(a?png|jpeg|webp|gif|avif)$/.test(mime);
}

const DAY = { day: "numeric", month: "short" } as const;

/** By the device's own clock, as people tell each other. Built by hand: a feed asks for hundreds at each paint. */
export function clockTime(stamp: string | undefined): string {
  const moment = parseTimestamp(stamp);
  return moment ? `${twoDigits(moment.getHours())}:${twoDigits(moment.getMinutes())}` : "";
}

/** The time of a room's last message: today's by the clock, older ones by the day. */
export function roomTime(stamp: string | undefined, now = new Date(serverNow())): string {
  const moment = parseTimestamp(stamp);
  if (!moment) return "";
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (moment.toDateString() === now.toDateString()) return clockTime(stamp);
  return moment.toDateString() === yesterday.toDateString() ? "Вчера" : moment.toLocaleDateString("ru-RU", DAY);
}

/** `roomTime` with the clock for every day. */
export function momentText(stamp: string | undefined): string {
  return [...new Set([roomTime(stamp), clockTime(stamp)])].join(" ");
}

/** The line, and whether it is a person's own words. */
function previewOf(message: Partial<ChatMessage>): [text: string, isWritten: boolean] {
  const { body, deletedAt, attachments = [], poll, cards = [], mentions = [] } = message;
  const [file] = attachments;
  if (deletedAt) return ["Сообщение удалено", false];
  if (poll) return [`Опрос: ${poll.question}`, false];
  const sticker = stickerText(body ?? "");
  if (sticker) return [sticker, false];
  if (body) return [body, true];
  if (mentions.length) return [mentions.map(({ name }) => `@${name}`).join(", "), true];
  if (cards.length)
    return [
      cards.map(({ available, title }) => (available ? title || "Карточка CRM" : "Карточка недоступна")).join(", "),
      false,
    ];
  if (!file) return ["", false];
  if (attachments.every(isPhoto)) return [attachments.length > 1 ? `Фото · ${attachments.length}` : "Фото", false];
  if (file.mime.startsWith("audio/")) return ["Голосовое сообщение", false];
  return [file.name || "Вложение", file.name !== ""];
}

/** One line that stands for a message in the room list, in a quote or in a popup. */
export function previewText(message: Partial<ChatMessage>): string {
  return previewOf(message)[0];
}

/** `previewText` as markup: what people wrote is never translated, the rest is. */
export function previewHtml(message: Partial<ChatMessage>): Html {
  const [text, isWritten] = previewOf(message);
  return isWritten ? typed(text) : html`<span>${text}</span>`;
}
