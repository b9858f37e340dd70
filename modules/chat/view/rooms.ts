/*
 * Paints the list of rooms, each row with avatar, title, a one-line preview, time and unread
 * count. Every paint builds the whole list from the current state of the chat and leaves it to
 * `patch` to bring it into the page, so nothing about a row is kept here. News of rooms or of the
 * queue sets it off, as does a repaint of the view. A click hands the room's id to `view.open`.
 */
import type { ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { QueuedMessage } from "../writing/entries";
import { waitingText } from "../writing/waiting";
import { roomAvatarHtml } from "./avatar";
import type { ChatView, ViewPart } from "./context";
import { previewText, roomTime } from "./words";

/**
 * A message still in the queue wins over the last one in the room; with neither there is no
 * preview at all.
 */
function previewOf({ kind, lastMessage }: ChatRoom, ownId: string, waiting?: QueuedMessage): Html | undefined {
  if (waiting)
    return html`<span class="tq-room-waits" role="img" aria-label="Ожидает отправки">${icon("clock")}</span> <span>Вы: </span>${typed(waitingText(waiting))}`;
  if (!lastMessage) return undefined;
  const text = typed(previewText(lastMessage));
  if (lastMessage.actorId === ownId) return html`<span>Вы: </span>${text}`;
  // Only the first word of the name goes before the text: «Анна Петрова» gives «Анна: ». A `dm`
  // goes without it.
  return kind === "dm" ? text : html`${typed(`${lastMessage.author.name.split(" ")[0]}: `)}${text}`;
}

function rowHtml(room: ChatRoom, ownId: string, isOpen: boolean, waiting?: QueuedMessage): Html {
  const { id, title, unreadCount, lastMessage } = room;
  // From 100 unread on the badge reads 99+, while its label keeps the exact number.
  return html`<button class="tq-room" type="button" data-key="${id}" data-chat-room="${id}" aria-current="${String(isOpen)}">
    ${roomAvatarHtml(room)}
    <span class="tq-room-text"><b data-i18n-skip>${title}</b><span class="note">${previewOf(room, ownId, waiting)}</span></span>
    <span class="tq-room-end"><time class="note">${roomTime(lastMessage?.createdAt)}</time>${
      unreadCount > 0 &&
      html`<span class="count" aria-label="Непрочитанных: ${unreadCount}">${unreadCount > 99 ? "99+" : unreadCount}</span>`
    }</span>
  </button>`;
}

/** The list of rooms, newest first. */
export function createRoomList(view: ChatView): ViewPart {
  const { chat, signal } = view;
  const list = view.place("rooms");

  function paint(): void {
    // A room without messages, or with a date that cannot be parsed, counts as 0 and sinks to the
    // end. A NaN here would spoil the comparison below.
    const timeOf = ({ lastMessage }: ChatRoom) => Date.parse(lastMessage?.createdAt ?? "") || 0;
    // Sorted as a copy, since `sort` works in place and would reorder the service's own array.
    const newest = [...chat.rooms.all].sort((one, other) => timeOf(other) - timeOf(one));
    const waiting = chat.queue.newest();
    const rows = newest.map((room) =>
      rowHtml(room, chat.actor.id, room.id === view.stay()?.roomId, waiting.get(room.id)),
    );
    patch(list, rows.length ? html`${rows}` : emptyHtml({ icon: "messages-square", title: "Переписок пока нет" }));
  }

  for (const kind of ["rooms", "queue"] as const) chat.news.on(kind, paint, signal);
  bindActions(chat.host, list, { click: { "chat-room": (id) => view.open(id) } }, signal);
  return { paint };
}
