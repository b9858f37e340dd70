/*
 * Paints the open room's messages with the unsent ones below them, and keeps the list at its end
 * while the person is reading there. News of the feed or the queue leads to a repaint, and each
 * repaint, resize or move of the frame ends in `toEnd`, which scrolls only while `follows` is
 * true. Scrolling sets that flag anew.
 */
import type { ChatMessage } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { patchList } from "../../../lib/dom/patch";
import { errorMessage } from "../../../lib/parse";
import { waitingHtml } from "../writing/waiting";
import type { ChatView, RoomStay, ViewPart } from "./context";
import { clockTime } from "./words";

function messageHtml({ id, actorId, author, body, deletedAt, createdAt }: ChatMessage, ownId: string): Html {
  const isOwn = actorId === ownId;
  return html`<article class="tq-message" data-message="${id}" data-own="${String(isOwn)}">
    ${!isOwn && html`<b class="note" data-i18n-skip>${author.name}</b>`}
    <p>${deletedAt ? "Сообщение удалено" : typed(body)}</p><time class="note">${clockTime(createdAt)}</time>
  </article>`;
}

/** The open room's messages, the newest at the end. */
export function createFeed(view: ChatView): ViewPart {
  const { chat, signal } = view;
  const place = view.place("feed");
  /** The feed follows its newest message until the person scrolls up, also when the composer grows. */
  let follows = true;
  // Compared at each paint: only a growing queue pulls the person down, not one that shrinks as
  // messages are sent.
  let waitingBefore = 0;

  function toEnd(): void {
    if (follows) place.scrollTop = place.scrollHeight;
  }

  function paint(): void {
    const roomId = view.stay()?.roomId ?? "";
    const messages = chat.feeds.of(roomId)?.messages ?? [];
    const waiting = chat.queue.waiting(roomId);
    patchList(place, [
      ...messages.map((message) => ({ key: String(message.id), content: messageHtml(message, chat.actor.id) })),
      ...waiting.map((entry) => ({ key: entry.storageKey, content: waitingHtml(entry) })),
    ]);
    // One's own new message is always shown.
    if (waiting.length > waitingBefore) follows = true;
    waitingBefore = waiting.length;
    toEnd();
  }

  // Paints what is already held before asking for the newest, so the room is not blank during the
  // wait. A failure answers false, and is told only if the room is still open.
  async function enter({ roomId, signal: own, messageId }: RoomStay): Promise<boolean> {
    follows = true;
    paint();
    try {
      await chat.feeds.loadNewest(roomId, { signal: own });
    } catch (error) {
      if (!own.aborted) view.notice(errorMessage(error), true);
      return false;
    }
    toEnd();
    return !messageId || Boolean(chat.feeds.find(messageId));
  }

  for (const kind of ["feed", "queue"] as const)
    chat.news.on(kind, (roomId) => roomId === view.stay()?.roomId && paint(), signal);
  const onScroll = () => {
    // Within 90 pixels of the end counts as being there: with a height of 2000 and a window of
    // 600, a position of 1320 leaves 80 and follows, 1300 leaves 100 and does not.
    follows = place.scrollHeight - place.scrollTop - place.clientHeight < 90;
  };
  const sizes = new ResizeObserver(toEnd);
  sizes.observe(place);
  signal.addEventListener("abort", () => sizes.disconnect());
  place.addEventListener("scroll", onScroll, { signal });
  return { paint, enter, moved: toEnd };
}
