/*
 * Holds which room is open and leads the parts of the screen through each change of it. `open`
 * ends the stay in the old room, starts a new one with its own abort signal, repaints and then
 * lets the parts enter; `endStay` is the way out that opening, leaving, losing a room and closing
 * share. The parts see this state through the functions of `view`, so they read it as it is at the
 * moment of the call. The last room is stored per actor and may be reopened at the start.
 */
import { html } from "../../../lib/dom/html";
import { MODAL_DIALOG } from "../../../lib/dom/modal-dialog";
import { paint } from "../../../lib/dom/paint";
import { bindActions } from "../../../lib/screen/actions";
import { readStored, writeStored } from "../../../lib/storage";
import type { OpenChat } from "../service/service";
import type { ChatView, LostRoom, Offer, RoomStay, ViewPart } from "./context";
import { createDialog } from "./dialog";
import { createFrame } from "./frame";
import { createMenu } from "./menu";
import { createParts } from "./parts";

const LAST_ROOM_KEY = "tq:chat:last-room:";
const NOTICE_MS = 5000;
/** The feed keeps its place by itself: in another width that is another offset. */
const SCROLLED = ".tq-room-list, .tq-detail-body, .tq-discussion-messages";

/**
 * Looks among the direct children of the root only, so a match deeper inside a part is not taken
 * for the frame's own element.
 */
function elementOf<Kind extends HTMLElement>(root: HTMLElement, selector: string): Kind {
  const element = root.querySelector<Kind>(`:scope > ${selector}`);
  if (!element) throw new Error(`chat: the frame has no ${selector}`);
  return element;
}

export function createView(chat: OpenChat, root: HTMLElement): ChatView {
  const ending = new AbortController();
  // Ends with whichever comes first, the closing of this view or the end of the chat.
  const signal = AbortSignal.any([ending.signal, chat.signal]);
  const place = createFrame(root);
  const lastRoomKey = LAST_ROOM_KEY + chat.actor.id;
  // Empty until `createParts` has returned, because the parts need the finished `view`. A repaint
  // before that simply reaches nobody.
  let parts: readonly ViewPart[] = [];
  let stay: RoomStay | undefined;
  let lost: LostRoom | undefined;
  // Aborted at the end of each stay and replaced at the start of the next: an aborted controller
  // cannot be used again.
  let leaving = new AbortController();
  let noticeTimer: ReturnType<typeof setTimeout>;
  let offered: Offer | undefined;
  /** How far each list was scrolled before the frame was moved. */
  let scrolled: readonly [list: Element, top: number][] = [];

  const view: ChatView = {
    chat,
    root,
    signal,
    place,
    stay: () => stay,
    room: () => (stay ? chat.rooms.of(stay.roomId) : undefined),
    lostRoom: () => lost,
    open,
    leaveRoom,
    notice,
    dialog: createDialog(chat, elementOf(root, "dialog"), signal),
    menu: createMenu(chat, elementOf(root, "[popover]"), signal),
    showDetails(tab) {
      for (const part of parts) part.showDetails?.(tab);
    },
    isInSight: () =>
      root.isConnected && !document.hidden && document.hasFocus() && stay !== undefined && !isBehindDialog(),
    repaint,
    moving() {
      scrolled = [...root.querySelectorAll(SCROLLED)].map((list) => [list, list.scrollTop]);
      for (const part of parts) part.moving?.();
    },
    moved() {
      for (const [list, top] of scrolled) list.scrollTop = top;
      scrolled = [];
      for (const part of parts) part.moved?.();
    },
    close() {
      // The stay ends first, so that the parts get their `leave` before the view's signal removes
      // their listeners.
      endStay();
      ending.abort();
    },
  };

  function isBehindDialog(): boolean {
    // Only dialogs outside the chat count. Of these the last in the document decides: the chat is
    // behind it unless it stands inside it. Without any such dialog the result is false.
    const dialogs = [...document.querySelectorAll(MODAL_DIALOG)].filter((dialog) => !root.contains(dialog));
    return dialogs.at(-1)?.contains(root) === false;
  }

  function repaint(): void {
    for (const part of parts) part.paint?.();
  }

  // Replaces whatever the status line showed, together with its offer and timer. A plain text goes
  // after 5000 ms; an error or a text with an offer stays until the next call. An empty text
  // clears the line.
  function notice(text: string, isError = false, offer?: Offer): void {
    const button =
      offer && html`<button class="btn btn-quiet btn-sm" type="button" data-chat-offer>${offer.label}</button>`;
    paint(place("status"), html`${text && html`<p class="${isError ? "tone-bad" : "note"}">${text}${button}</p>`}`);
    offered = offer;
    clearTimeout(noticeTimer);
    if (text && !isError && !offer) noticeTimer = setTimeout(notice, NOTICE_MS, "");
  }

  function takeOffer(): unknown {
    // Taken out first, because `notice("")` forgets the offer.
    const offer = offered;
    notice("");
    return offer?.run();
  }

  function endStay(): void {
    // The parts are told while `stay` is still set and its signal not yet aborted by leaving, so
    // they can still ask the view about the room they are leaving.
    if (stay) for (const part of parts) part.leave?.(stay);
    stay = undefined;
    lost = undefined;
    leaving.abort();
  }

  function leaveRoom(): void {
    endStay();
    root.dataset.pane = "rooms";
    view.showDetails(undefined);
    repaint();
  }

  /** Whoever writes just then would go on in another room. So the pane stays with what was typed, and the focus in it. */
  function loseRoom(title: string): void {
    const fields = [...root.querySelectorAll<HTMLTextAreaElement>("[data-compose-text]")];
    // Fields with nothing but spaces are dropped, the others are joined by an empty line. This has
    // to be read before `endStay` and the repaint, which may empty the fields.
    const text = fields.flatMap(({ value }) => value.trim() || []).join("\n\n");
    const isInRoom = root.contains(document.activeElement) && !place("rooms").contains(document.activeElement);
    endStay();
    // Set after `endStay`, which clears it.
    lost = { title, text };
    notice("");
    view.showDetails(undefined);
    repaint();
    if (isInRoom) (place("feed").querySelector("textarea") ?? place("feed")).focus();
  }

  // False when the room is not found, the view has ended, another opening or leaving has overtaken
  // this one, or a part reports false from `enter`.
  async function open(roomId: string, messageId?: number): Promise<boolean> {
    if (!chat.rooms.of(roomId) && !(await chat.refreshRooms())) return false;
    // A notice can be tapped beside it, and what is chosen in it afterwards would go to the next room. Whoever would rather
    // stay in it is told of no failure.
    if (view.dialog.isOpen() && !(await view.dialog.dismiss())) return true;
    // Checked again, since the room or the whole view may have gone during the waits above, and a
    // refreshed list need not hold the room.
    if (signal.aborted || !chat.rooms.of(roomId)) return false;
    endStay();
    leaving = new AbortController();
    // Kept in a local constant: after the wait below `stay` may already belong to another room,
    // while `own.signal` still tells whether this opening was overtaken.
    const own: RoomStay = { roomId, messageId, signal: AbortSignal.any([signal, leaving.signal]) };
    stay = own;
    root.dataset.pane = "conversation";
    writeStored(lastRoomKey, roomId);
    notice("");
    repaint();
    const shown = await Promise.all(parts.map((part) => part.enter?.(own)));
    // Only an explicit false counts as failure. A part without `enter`, or one that returns
    // nothing, gives undefined and passes.
    return !own.signal.aborted && !shown.includes(false);
  }

  signal.addEventListener("abort", () => clearTimeout(noticeTimer));
  parts = createParts(view);
  chat.news.on("roomGone", (roomId, title) => roomId === stay?.roomId && loseRoom(title), signal);
  chat.news.on("said", (roomId, ...told) => roomId === stay?.roomId && notice(...told), signal);
  bindActions(chat.host, place("status"), { click: { "chat-offer": takeOffer } }, signal);
  // Read before `leaveRoom`, which sets the pane to "rooms".
  const wasInRoom = root.dataset.pane === "conversation";
  leaveRoom();
  const last = readStored(lastRoomKey);
  // In a narrow place the list comes first: there is no room beside it to fill.
  if (last && chat.rooms.of(last) && (wasInRoom || root.clientWidth > 760)) void open(last);
  return view;
}
