import type { ChatActor, ChatMessage } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { stickerFromBody } from "../../../lib/domain/chat-stickers";
import { stickerHtml } from "../stickers/drawings";

const LONGEST = 700;
const MOST_LINES = 8;
const ADDRESS = /https?:\/\/[^\s<>"«»“”]+/g;

/**
 * A text with its links. They are sought before anything is escaped: otherwise a sign that closes quotes or brackets
 * around an address would become part of it.
 */
export function linkedHtml(text: string): Html {
  const parts: (Html | string)[] = [];
  let end = 0;
  for (const { 0: address, index } of text.matchAll(ADDRESS)) {
    if (!URL.canParse(address)) continue;
    parts.push(text.slice(end, index));
    parts.push(html`<a href="${address}" target="_blank" rel="noopener noreferrer">${address}</a>`);
    end = index + address.length;
  }
  return html`${parts}${text.slice(end)}`;
}

export function isLong({ id, body, deletedAt }: Pick<ChatMessage, "id" | "body" | "deletedAt">): boolean {
  return id > 0 && !deletedAt && (body.length > LONGEST || body.split("\n").length > MOST_LINES);
}

export function bodyHtml(message: ChatMessage, isUnfolded: boolean): Html | false {
  const { id, body, deletedAt, poll } = message;
  if (deletedAt) return html`<p class="tq-body">Сообщение удалено</p>`;
  // A poll shows its question itself.
  if (!body || body === poll?.question) return false;
  const sticker = stickerFromBody(body);
  if (sticker) return stickerHtml(sticker.id);
  const text = html`<p class="tq-body" data-i18n-skip>${linkedHtml(body)}</p>`;
  if (!isLong(message)) return text;
  return html`<div class="tq-long-text" data-expanded="${String(isUnfolded)}">${text}<button class="btn btn-quiet btn-sm" type="button" data-chat-fold="${id}" aria-expanded="${String(isUnfolded)}">${
    isUnfolded ? "Свернуть" : "Читать полностью"
  }</button></div>`;
}

/** The people whom the writer has chosen. An "@" in the text itself means nothing. */
export function mentionsHtml({ mentions, mentionedMe }: Pick<ChatMessage, "mentions" | "mentionedMe">): Html | false {
  if (!mentions.length) return false;
  const person = ({ id, name }: ChatActor) =>
    html`<button type="button" data-key="${id}" data-profile="${id}" title="${name}" data-i18n-skip>@${name}</button>`;
  return html`<div class="tq-recipient-list${mentionedMe ? " tq-addressed-to-me" : ""}" role="group" aria-label="Упомянутые участники">${mentions.map(person)}</div>`;
}
