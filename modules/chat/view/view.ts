import { html } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { readStored, writeStored } from "../../../lib/storage";
import type { OpenChat } from "../service/service";
import type { ChatView, RoomStay, ViewPart } from "./context";
import { createFrame } from "./frame";
import { createParts } from "./parts";

const LAST_ROOM_KEY = "tq:chat:last-room:";
const NOTICE_MS = 5000;

export function createView(chat: OpenChat, root: HTMLElement): ChatView {
  const ending = new AbortController();
  const signal = AbortSignal.any([ending.signal, chat.signal]);
  const place = createFrame(root);
  const lastRoomKey = LAST_ROOM_KEY + chat.actor.id;
  let parts: readonly ViewPart[] = [];
  let stay: RoomStay | undefined;
  let leaving = new AbortController();
  let noticeTimer: ReturnType<typeof setTimeout>;

  const view: ChatView = {
    chat,
    root,
    signal,
    place,
    stay: () => stay,
    room: () => (stay ? chat.rooms.of(stay.roomId) : undefined),
    open,
    leaveRoom,
    notice,
    showDetails(isShown) {
      place("details").hidden = !isShown;
      root.toggleAttribute("data-details", isShown);
    },
    isInSight: () => root.isConnected && !document.hidden && document.hasFocus() && stay !== undefined,
    repaint,
    moved() {
      for (const part of parts) part.moved?.();
    },
    close() {
      endStay();
      ending.abort();
    },
  };

  function repaint(): void {
    for (const part of parts) part.paint?.();
  }

  function notice(text: string, isError = false): void {
    paint(place("status"), html`${text && html`<p class="${isError ? "tone-bad" : "note"}">${text}</p>`}`);
    clearTimeout(noticeTimer);
    if (text && !isError) noticeTimer = setTimeout(notice, NOTICE_MS, "");
  }

  function endStay(): void {
    if (stay) for (const part of parts) part.leave?.(stay);
    stay = undefined;
    leaving.abort();
  }

  function leaveRoom(): void {
    endStay();
    root.dataset.pane = "rooms";
    view.showDetails(false);
    repaint();
  }

  async function open(roomId: string, messageId?: number): Promise<boolean> {
    if (!chat.rooms.of(roomId) && !(await chat.refreshRooms())) return false;
    if (signal.aborted || !chat.rooms.of(roomId)) return false;
    endStay();
    leaving = new AbortController();
    const own: RoomStay = { roomId, messageId, signal: AbortSignal.any([signal, leaving.signal]) };
    stay = own;
    root.dataset.pane = "conversation";
    writeStored(lastRoomKey, roomId);
    notice("");
    repaint();
    const shown = await Promise.all(parts.map((part) => part.enter?.(own)));
    return !own.signal.aborted && !shown.includes(false);
  }

  parts = createParts(view);
  chat.news.on("roomGone", (roomId) => roomId === stay?.roomId && leaveRoom(), signal);
  chat.news.on("said", (roomId, text, isError) => roomId === stay?.roomId && notice(text, isError), signal);
  leaveRoom();
  const last = readStored(lastRoomKey);
  // On a phone the list comes first: there is no room beside it to fill.
  if (last && chat.rooms.of(last) && root.clientWidth > 760) void open(last);
  return view;
}
