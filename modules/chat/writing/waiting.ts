/*
 * Draws messages that are still in the queue as lines of the conversation and binds their two
 * buttons. The storage key written into each button is the only link back: on a click it goes to
 * `resend` or to `recovery.takeBack`, which look the entry up again, so a line drawn earlier never
 * acts on old data.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { stickerFromBody, stickerText } from "../../../lib/domain/chat-stickers";
import { bindActions } from "../../../lib/screen/actions";
import { stickerHtml } from "../stickers/drawings";
import type { ChatView } from "../view/context";
import { previewHtml, previewText } from "../view/words";
import type { QueuedMessage } from "./entries";

function stateOf({ error, blocked, sendingAt, awaits }: QueuedMessage): string {
  // The order decides: an error hides everything else, then files on their way, then the send
  // itself. Offline, an entry with `sendingAt` set still reads as waiting.
  if (error) return error;
  if (awaits?.length && navigator.onLine) return "Загружается…";
  return sendingAt && !blocked && navigator.onLine ? "Отправляется…" : "Ожидает отправки";
}

/** One line that stands for it. */
export function waitingText({ payload, attachments, cards }: QueuedMessage): string {
  // Only the question is shown, so the options and votes are filled with empty values.
  const poll = payload.poll && { question: payload.poll.question, options: [], votes: 0 };
  const text =
    stickerText(payload.body) ||
    payload.body ||
    previewText({ attachments: [...attachments], cards: [...cards], poll });
  return text || (payload.forwardId ? "Пересланное сообщение" : "");
}

/** A message that the server has not confirmed yet. It stands under the loaded ones. */
export function waitingHtml(entry: QueuedMessage): Html {
  const { storageKey, payload, reply, blocked, error, attachments } = entry;
  const sticker = stickerFromBody(payload.body);
  return html`<article class="tq-message tq-waiting" data-own="true" data-queued="${payload.clientKey}">
    ${reply && html`<blockquote class="tq-quote"><b>${typed(reply.author.name)}</b>${previewHtml(reply)}</blockquote>`}
    ${sticker ? stickerHtml(sticker.id) : html`<p>${typed(waitingText(entry))}</p>`}
    ${payload.body && attachments.length > 0 && html`<p class="note">${icon("paperclip")} ${previewHtml({ attachments: [...attachments] })}</p>`}
    <footer><span class="${blocked ? "tone-bad" : "note"}">${icon(error ? "alert-circle" : "clock")}${stateOf(entry)}</span>
      <button class="btn btn-quiet btn-sm" type="button" data-chat-take-back="${storageKey}">${payload.poll || payload.forwardId || sticker ? "Остановить" : "В черновик"}</button>
      <button class="btn btn-quiet btn-sm" type="button" data-chat-resend="${storageKey}">Повторить</button></footer>
  </article>`;
}

/** The controls of waiting messages, wherever in the chat they are shown. */
export function bindWaiting({ chat, root, signal }: ChatView): void {
  function resend(storageKey: string): void {
    // While files are outstanding, their uploads are resumed instead of the send. An entry that
    // has left the queue meanwhile gives no `awaits` and goes to `retry`.
    const { awaits } = chat.queue.find(storageKey) ?? {};
    if (awaits?.length) chat.uploads.resume(awaits);
    else chat.queue.retry(storageKey);
  }

  bindActions(
    chat.host,
    root,
    {
      click: { "chat-resend": resend, "chat-take-back": chat.recovery.takeBack },
    },
    signal,
  );
}
