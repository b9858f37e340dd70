import type { ChatEvent, ChatMessage, ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { findInSight } from "../../../lib/dom/in-sight";
import { paint } from "../../../lib/dom/paint";
import { errorMessage } from "../../../lib/parse";
import type { OpenChat } from "../service/service";
import type { ChatTarget } from "../service/surface";
import { actorHtml } from "../view/avatar";
import type { RoomStay } from "../view/context";
import { clockTime, previewText } from "../view/words";
import "./popups.css";

const SHOWN_MS = 8000;
const MOST = 2;
const PREVIEW_LENGTH = 220;

interface Popup {
  node: HTMLElement;
  roomId: string;
  timer?: ReturnType<typeof setTimeout>;
}

export interface PopupSurface {
  /** The room whose messages the person is reading right now. */
  roomInSight(): string | undefined;
  /** The open room's, another one for each time that a room is opened. */
  stay(): RoomStay | undefined;
  /** Brings the chat up, wherever the person works, and shows the message. */
  reveal(target: ChatTarget): Promise<boolean>;
}

/** Whether an event is news for this person at all. */
function isAnnounced(chat: OpenChat, { kind, message, roomId }: ChatEvent, inSight?: string): boolean {
  const room = chat.rooms.of(roomId);
  if (!room || !message || message.deletedAt || message.roomId !== roomId) return false;
  if (kind === "reminder") return !document.hidden;
  // Only the event that made the message: an edit or a reaction is no news.
  if (kind !== "message" || (message.notification && message.notification.eligible !== true)) return false;
  const isRead = message.actorId === chat.actor.id || message.readBy.some(({ id }) => id === chat.actor.id);
  return !isRead && !chat.preferences.isMuted(roomId) && inSight !== roomId;
}

function popupHtml({ kind, dueAt }: ChatEvent, message: ChatMessage, { title, kind: roomKind }: ChatRoom): Html {
  const { author } = message;
  const isReminder = kind === "reminder";
  const isDirect = roomKind === "dm";
  const heading = isReminder ? "Пора ответить" : html`<span data-i18n-skip>${isDirect ? author.name : title}</span>`;
  const sender = isReminder ? title : !isDirect && author.name;
  return html`<button class="tq-popup-open" type="button" aria-label="Открыть чат ${title}">
      ${actorHtml(author)}
      <span class="tq-popup-text"><span class="tq-popup-head"><b>${heading}</b><time class="note">${clockTime(isReminder ? dueAt : message.createdAt)}</time></span>${
        sender && html`<span class="note" data-i18n-skip>${sender}</span>`
      }<span data-i18n-skip>${previewText(message).slice(0, PREVIEW_LENGTH)}</span></span>
    </button>
    <button class="btn btn-quiet btn-icon btn-sm tq-popup-close" type="button" aria-label="Закрыть уведомление">×</button>`;
}

/** Small cards at the edge of the page for what was just written: at most two, one of each room. */
export function startPopups(chat: OpenChat, surface: PopupSurface): void {
  const region = document.createElement("section");
  region.className = "tq-chat-notifications";
  region.setAttribute("aria-label", "Новые сообщения");
  region.setAttribute("aria-live", "polite");
  const announced = new Set<number>();
  let shown: Popup[] = [];

  function dismiss(popup: Popup): void {
    clearTimeout(popup.timer);
    popup.node.remove();
    shown = shown.filter((other) => other !== popup);
  }

  function rest(popup: Popup): void {
    clearTimeout(popup.timer);
    popup.timer = setTimeout(dismiss, SHOWN_MS, popup);
  }

  async function openFrom(popup: Popup, messageId: number): Promise<void> {
    const before = surface.stay();
    try {
      if (!(await chat.refreshRooms()) || !chat.rooms.of(popup.roomId)) return;
      // Whoever has opened a room meanwhile may be typing there, and would go on in this one.
      if (surface.stay() !== before) return;
      if (await surface.reveal({ roomId: popup.roomId, messageId })) dismiss(popup);
    } catch (error) {
      if (!chat.signal.aborted) chat.host.toast(errorMessage(error, "Сообщение недоступно"), "error");
    }
  }

  /** Beside an open dialog nothing could be pressed, and in a closed one nothing be seen. */
  function stand(): void {
    const home = findInSight("dialog[open]").at(-1) ?? document.body;
    if (shown.length && region.parentElement !== home) home.append(region);
  }

  function show(event: ChatEvent, message: ChatMessage, room: ChatRoom): void {
    const popup: Popup = { node: document.createElement("article"), roomId: room.id };
    const { node } = popup;
    node.className = "tq-chat-popup";
    paint(node, popupHtml(event, message, room));
    node.querySelector(".tq-popup-open")?.addEventListener("click", () => openFrom(popup, message.id));
    node.querySelector(".tq-popup-close")?.addEventListener("click", () => dismiss(popup));
    node.addEventListener("keydown", (key) => {
      if (key.key !== "Escape") return;
      key.preventDefault();
      dismiss(popup);
    });
    for (const type of ["pointerenter", "focusin"]) node.addEventListener(type, () => clearTimeout(popup.timer));
    for (const type of ["pointerleave", "focusout"]) node.addEventListener(type, () => rest(popup));

    for (const old of shown.filter(({ roomId }) => roomId === room.id)) dismiss(old);
    for (const old of shown.slice(0, shown.length - MOST + 1)) dismiss(old);
    shown.push(popup);
    region.append(node);
    stand();
    rest(popup);
  }

  chat.news.on("event", (event) => {
    const room = chat.rooms.of(event.roomId);
    if (!room || !event.message || announced.has(event.id)) return;
    if (!isAnnounced(chat, event, surface.roomInSight())) return;
    announced.add(event.id);
    show(event, event.message, room);
  });
  const dialogs = new MutationObserver(stand);
  dialogs.observe(document.body, { subtree: true, attributeFilter: ["open"] });
  chat.signal.addEventListener("abort", () => {
    dialogs.disconnect();
    for (const popup of shown) dismiss(popup);
    region.remove();
  });
}
