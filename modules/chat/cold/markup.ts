/*
 * Builds the three parts of the offline chat workspace: the form, the saved history of a room and
 * the cards of texts that wait. These functions keep no state and touch no page; workspace.ts
 * calls them again whenever the room or the queue changes. Saved messages are of unknown shape, so
 * their fields are read through the parse helpers.
 */
import type { Html } from "../../../contracts/html";
import type { ColdChatCatalog, SavedEntry } from "../../../contracts/saved-reads";
import { html } from "../../../lib/dom/html";
import { stickerText } from "../../../lib/domain/chat-stickers";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { queueCardHtml } from "../../../lib/screen/look/queue-card";
import { MOST, type QueuedMessage } from "../writing/entries";

/**
 * Taken from the end of the saved list: of 80 items, the 31st to the 80th are shown.
 */
const SHOWN_MESSAGES = 50;

export function formHtml({ rooms }: ColdChatCatalog): Html {
  const options = rooms.map(({ id, title }) => html`<option value="${id}" data-i18n-skip>${title}</option>`);
  // `startWriting` looks these elements up by id and kind, so a renamed id must change there too.
  return html`<p class="note">Текст сохранится на телефоне. При возвращении связи проверим аккаунт и доступ к переписке перед отправкой.</p>
    <label class="field"><span class="field-label">Переписка</span><select id="coldChatRoom" class="input">${options}</select></label>
    <section id="coldChatHistory" class="panel cold-chat-history" aria-label="Сохранённая переписка" tabindex="0"></section>
    <form id="coldChatForm" class="stack" novalidate>
      <label class="field"><span class="field-label">Сообщение</span><textarea id="coldChatText" class="input" rows="4" maxlength="${MOST.text}" required></textarea></label>
      <p id="coldChatStatus" class="cold-status" role="status" aria-live="polite"></p>
      <div><button id="coldChatSend" class="btn btn-main" type="submit">Сохранить в очередь</button></div>
    </form>`;
}

function messageHtml(message: Record<string, unknown>): Html | false {
  // `body` wins over `text`. A message with neither gives false and leaves no empty paragraph.
  const body = asText(message.body) || asText(message.text);
  return body !== "" && html`<p><b>${asText(message.authorName)}</b> <span>${stickerText(body) ?? body}</span></p>`;
}

export function historyHtml(saved: SavedEntry | null | undefined): Html {
  // No saved history does not stop writing: the form works without it.
  if (!saved) return html`<p class="note">История этой переписки не сохранена. Можно подготовить сообщение</p>`;
  const time = new Date(saved.savedAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" });
  const messages = asRecords(asRecord(saved.data).items).slice(-SHOWN_MESSAGES);
  return html`<p class="caption">История сохранена ${time}</p><div data-i18n-skip>${messages.map(messageHtml)}</div>`;
}

export function waitingHtml(texts: readonly QueuedMessage[]): Html {
  // A blocked text needs a person's attention and shows as failed; the others still wait, even
  // when an earlier error is named. An empty error falls back to a general phrase.
  return html`${texts.map(({ storageKey, payload, blocked, error }) =>
    queueCardHtml({
      key: storageKey,
      state: blocked ? "failed" : "local",
      face: blocked ? { icon: "octagon-alert", tone: "bad" } : { icon: "cloud-upload" },
      title: html`<span data-i18n-skip>${payload.body}</span>`,
      reason: blocked
        ? `Отправка остановлена: ${error || "доступ изменился"}`
        : `Сохранено на устройстве · ${error || "ожидает отправки"}`,
    }),
  )}`;
}
