import "./reading.css";
import type { ChatEvent } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { copyText } from "../../../lib/dom/clipboard";
import { isRendered } from "../../../lib/dom/dom";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { noteMoved } from "../../../lib/dom/not-taken";
import { type ListItem, patch, patchList } from "../../../lib/dom/patch";
import { showAsIs } from "../../../lib/dom/still-rows";
import { errorMessage } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { roomAvatarHtml } from "../view/avatar";
import type { ChatView, RoomStay, ViewPart } from "../view/context";
import { waitingHtml } from "../writing/waiting";
import { arrange, type PlacedMessage } from "./arrange";
import { lostRoomHtml } from "./lost-room";
import type { Messages, MessageTarget } from "./messages";
import type { ReadingPosition, ReturnPoint } from "./positions";
import { createReadMarks } from "./read-marks";
import { FOLLOWS_PX, firstInSight, flash, offsetIn } from "./sight";

/** So far from it there is a way back. */
const AWAY_PX = 140;
const NEAR_EDGE_PX = 180;
const SAVE_MS = 180;

interface Feed extends ViewPart {
  /** Brings a message of the open room into sight. False when it is gone. */
  jump(target: MessageTarget, options?: { remember?: boolean }): Promise<boolean>;
  /** What stands beside the feed is asked at each jump how "back to reading" brings it back. */
  remembers(beside: () => (() => unknown) | undefined): void;
}

interface FeedOptions {
  focusComposer(): void;
  openThread(rootId: number, messageId: number): Promise<boolean>;
}

/** The open room's messages, the newest at the end, and the ways through them. */
export function createFeed(view: ChatView, messages: Messages, { focusComposer, openThread }: FeedOptions): Feed {
  const { chat, signal } = view;
  const { feeds, positions } = chat;
  const place = view.place("feed");
  const navigation = view.place("navigation");
  const marks = createReadMarks(view, place, () => (isRestoring ? [] : (open()?.messages ?? [])));
  /** The feed follows its newest message until the person scrolls up, also when the composer grows. */
  let follows = true;
  let [width, height] = [0, 0];
  let firstUnreadId = 0;
  let waitingBefore = 0;
  /** Messages that came while the person read older ones. */
  let arrived = new Set<number>();
  let busySide: "older" | "newer" | undefined;
  let hasFailed = false;
  /** Until the room stands where it was left, nothing is saved or marked as read. */
  let isRestoring = false;
  let isReturning = false;
  let saveTimer: ReturnType<typeof setTimeout>;
  /** The feed's last message is the room's last one, as it was painted. */
  let showsEnd = true;
  /** With what stood beside the feed, which ends with the stay. */
  let leftAt: ReturnPoint | undefined;
  let moving = new AbortController();
  const besides: (() => (() => unknown) | undefined)[] = [];

  const open = () => feeds.of(view.stay()?.roomId ?? "");
  const toEnd = () => place.scrollHeight - place.scrollTop - place.clientHeight;
  const entryOf = (id: number) => place.querySelector<HTMLElement>(`[data-message-id="${id}"]`);
  const offsetOf = (entry: Element) => offsetIn(place, entry);

  /** Where the person reads now; nothing while the feed is not to be seen. */
  function measure(): ReadingPosition | undefined {
    const roomId = view.stay()?.roomId;
    if (!roomId || !place.clientHeight) return undefined;
    const first = firstInSight(place);
    if (!first) return undefined;
    const isAtEnd = follows && !open()?.hasNewer;
    return { roomId, messageId: Number(first.dataset.messageId), offset: offsetOf(first), bottom: isAtEnd };
  }

  function restore({ messageId, offset }: Pick<ReadingPosition, "messageId" | "offset">): boolean {
    const entry = entryOf(messageId);
    if (entry) place.scrollTop += offsetOf(entry) - offset;
    return entry !== null;
  }

  function stickToEnd(): void {
    height = place.clientHeight;
    if (follows) place.scrollTop = place.scrollHeight;
  }

  /** Lines break anew in another width, and everything above the reader gets taller or lower. */
  function takeNewSize(): void {
    const left = positions.of(view.stay()?.roomId ?? "");
    if (!follows && left?.bottom === false && width !== place.clientWidth) restore(left);
    width = place.clientWidth;
    stickToEnd();
  }

  /** The browser tells of a scroll late. In another size the last scroll offset says nothing. */
  function noteScroll(): void {
    const isSameSize = place.clientHeight === height && place.clientWidth === width;
    if (height && isSameSize) follows = showsEnd && toEnd() < FOLLOWS_PX;
  }

  function savePosition(): void {
    clearTimeout(saveTimer);
    if (!isRestoring) noteScroll();
    const position = isRestoring ? undefined : measure();
    if (position) positions.save(position);
  }

  // ---- What it looks like

  function itemsOf({ message, day, isFirstUnread, continues, isContinued }: PlacedMessage, isDirect: boolean) {
    const { id } = message;
    const items: ListItem[] = [];
    if (day)
      items.push({ key: `day:${id}`, content: html`<div class="tq-day" role="separator"><span>${day}</span></div>` });
    if (isFirstUnread)
      items.push({
        key: `unread:${id}`,
        content: html`<div class="tq-unread" role="separator" aria-label="Непрочитанные сообщения"><span>Непрочитанные сообщения</span></div>`,
      });
    items.push({ key: `message:${id}`, content: messages.html(message, { continues, isContinued, isDirect }) });
    return items;
  }

  function moreHtml(side: "older" | "newer"): Html {
    const label = side === "older" ? "Показать более ранние" : "Показать более поздние";
    return html`<button class="btn btn-quiet btn-sm tq-page" type="button" data-act="${side}"${busySide && html` disabled`}>${busySide === side ? "Загружаю…" : label}</button>`;
  }

  function invitationHtml(): Html {
    const room = view.room();
    const text =
      room?.kind === "dm"
        ? "Личная переписка. Её видят только два участника."
        : "Скажи привет, поделись фотографией или отправь команде стикер.";
    const canWrite = !chat.isReadOnly() && room?.canWrite !== false;
    return html`<div class="tq-invitation">${room && roomAvatarHtml(room)}<h3 class="title">${room?.title ? typed(room.title) : "Здесь начинается разговор"}</h3><p class="note">${text}</p>${
      canWrite && html`<button class="btn" type="button" data-act="focus-composer">Написать сообщение</button>`
    }</div>`;
  }

  async function copyLost(): Promise<void> {
    if (await copyText(view.lostRoom()?.text ?? "")) view.notice("Текст скопирован");
    else view.notice("Браузер не разрешил скопировать текст", true);
  }

  /** Beside the list, before a conversation is opened. */
  function noRoomHtml(): Html {
    const lost = view.lostRoom();
    if (lost) return lostRoomHtml(lost);
    return html`<div class="tq-invitation">${emptyHtml({ icon: "messages-square", title: "Выбери переписку", text: "Сообщения откроются здесь." })}</div>`;
  }

  /** While there is nothing of the room yet. */
  function statusHtml(): Html {
    if (isRestoring) return html`<p class="tq-invitation note">Загружаю…</p>`;
    const retry = html`<button class="btn" type="button" data-act="reload">Повторить</button>`;
    return html`<div class="tq-invitation">${emptyHtml({ icon: "cloud-off", title: "Переписка не загрузилась", action: retry })}</div>`;
  }

  function itemsNow(): ListItem[] {
    const roomId = view.stay()?.roomId;
    if (!roomId) return [{ key: "no-room", content: noRoomHtml() }];
    const feed = open();
    const isDirect = view.room()?.kind === "dm";
    const waiting = chat.queue.waiting(roomId);
    const items = arrange(feed?.messages ?? [], firstUnreadId).flatMap((placed) => itemsOf(placed, isDirect));
    if (feed?.hasOlder) items.unshift({ key: "older", content: moreHtml("older") });
    if (feed?.hasNewer) items.push({ key: "newer", content: moreHtml("newer") });
    items.push(...waiting.map((entry) => ({ key: `pending:${entry.payload.clientKey}`, content: waitingHtml(entry) })));
    if (!feed) items.push({ key: "status", content: statusHtml() });
    if (feed && !items.length) items.push({ key: `empty:${roomId}`, content: invitationHtml() });
    return items;
  }

  /** Who reads a discussion sees its new answers there. */
  function isInDetails(rootId: number): boolean {
    return isRendered(view.place("details").querySelector(`[data-message-id="${rootId}"]`));
  }

  function paintNavigation(): void {
    const { back } = positions;
    const stay = view.stay();
    const hasNewer = open()?.hasNewer ?? false;
    const isAway = stay !== undefined && (hasNewer || arrived.size > 0 || toEnd() >= AWAY_PX);
    const count = arrived.size;
    const label = count ? `К последним сообщениям · ${count} новых` : "К последним сообщениям";
    const threadId = view.room()?.unreadThreadId;
    patch(
      navigation,
      html`${
        back &&
        chat.rooms.of(back.roomId) &&
        html`<button class="btn btn-sm tq-return" type="button" data-act="navigation-back" aria-label="Вернуться к месту чтения"${isReturning && html` disabled`}>← Вернуться к чтению</button>`
      }${
        stay?.toHits &&
        html`<button class="btn btn-sm tq-hits" type="button" data-act="hits">К результатам поиска</button>`
      }${
        threadId &&
        !isInDetails(threadId) &&
        html`<button class="btn btn-sm tq-new-answer" type="button" data-act="open-thread:${threadId}">Новый ответ в обсуждении</button>`
      }${
        isAway &&
        html`<button class="btn btn-icon tq-jump-latest" type="button" data-act="latest" aria-label="${label}">${icon("arrow-down")}${count > 0 && html`<span class="count">${count} новых</span>`}</button>`
      }`,
    );
  }

  /** One's own new message is always shown. */
  function takesOwnMessage(): boolean {
    const waiting = chat.queue.waiting(view.stay()?.roomId ?? "").length;
    const isNew = waiting > waitingBefore;
    waitingBefore = waiting;
    if (isNew && open()?.hasNewer) void toLatest();
    return isNew;
  }

  /** Whoever reads in the middle keeps their place, whatever changes above it. */
  function paint(): void {
    noteScroll();
    if (takesOwnMessage()) follows = true;
    const before = follows ? undefined : measure();
    const last = place.lastElementChild;
    const top = last?.getBoundingClientRect().top;
    // Held under a hand, older messages that it has asked for would wait, and so would news above one's own that still waits.
    showAsIs(() => patchList(place, itemsNow()));
    showsEnd = open()?.hasNewer !== true;
    if (follows && showsEnd) {
      stickToEnd();
      arrived.clear();
    } else if (before) {
      restore(before);
    }
    if (last?.isConnected && last.getBoundingClientRect().top !== top) noteMoved(place);
    paintNavigation();
    marks.soon(400);
  }

  // ---- Moving through the history

  async function load(side: "older" | "newer"): Promise<void> {
    const stay = view.stay();
    if (!stay || busySide) return;
    busySide = side;
    hasFailed = false;
    paint();
    try {
      await feeds.loadMore(stay.roomId, side, { signal: stay.signal });
    } catch (error) {
      // The room that is open by now has a history of its own.
      if (stay.signal.aborted) return;
      hasFailed = true;
      view.notice(errorMessage(error), true);
    }
    if (stay.signal.aborted) return;
    busySide = undefined;
    paint();
  }

  /** Whoever goes elsewhere no longer waits for the place before: its late page would take them away again. */
  function setOut(stay: RoomStay): AbortSignal {
    moving.abort();
    moving = new AbortController();
    return AbortSignal.any([stay.signal, moving.signal]);
  }

  async function toLatest(): Promise<void> {
    const stay = view.stay();
    if (!stay) return;
    const own = setOut(stay);
    try {
      if (open()?.hasNewer) await feeds.loadNewest(stay.roomId, { signal: own });
    } catch (error) {
      if (!own.aborted) view.notice(errorMessage(error), true);
      return;
    }
    if (own.aborted) return;
    arrived.clear();
    follows = true;
    stickToEnd();
    paintNavigation();
  }

  function readingNow(): ReturnPoint | undefined {
    const position = isRestoring ? undefined : measure();
    return position && { ...position, beside: besides.flatMap((beside) => beside() ?? []) };
  }

  async function jump({ id }: MessageTarget, options?: { remember?: boolean }): Promise<boolean> {
    const stay = view.stay();
    if (!stay) return false;
    if (options?.remember !== false) positions.back ??= readingNow();
    const own = setOut(stay);
    try {
      const rootId = entryOf(id) ? undefined : await feeds.loadAround(stay.roomId, id, { signal: own });
      if (rootId && !own.aborted) {
        await jump({ id: rootId }, { remember: false });
        return await openThread(rootId, id);
      }
    } catch (error) {
      if (!own.aborted) view.notice(errorMessage(error), true);
      return false;
    }
    const entry = entryOf(id);
    if (own.aborted || !entry) return false;
    follows = false;
    restore({ messageId: id, offset: Math.max(48, (place.clientHeight - entry.offsetHeight) / 3) });
    flash(entry);
    paintNavigation();
    return true;
  }

  async function goBack(): Promise<void> {
    const { back } = positions;
    if (!back || isReturning || !chat.rooms.of(back.roomId)) return;
    isReturning = true;
    paintNavigation();
    const target = { id: back.messageId };
    const isThere =
      view.stay()?.roomId === back.roomId
        ? await jump(target, { remember: false })
        : await view.open(back.roomId, back.messageId);
    isReturning = false;
    if (signal.aborted) return;
    const stay = view.stay();
    if (isThere && positions.back === back && stay?.roomId === back.roomId) {
      restore(back);
      stay.toHits = undefined;
      follows = back.bottom && !open()?.hasNewer;
      positions.back = undefined;
      savePosition();
      for (const bringBack of back.beside) bringBack();
    }
    paintNavigation();
  }

  // ---- Entering and leaving a room

  /** Where the person stopped, or what they have not read yet. */
  function standAtLeft(): boolean {
    const left = positions.of(view.stay()?.roomId ?? "");
    const target = left?.bottom === false ? left : { messageId: firstUnreadId, offset: place.clientHeight / 4 };
    if (!target.messageId) return true;
    if (!restore(target)) return false;
    follows = open()?.hasNewer !== true && toEnd() < FOLLOWS_PX;
    return true;
  }

  async function restoreRoom({ roomId, signal: own, messageId }: RoomStay): Promise<boolean> {
    if (messageId) return jump({ id: messageId }, { remember: false });
    const left = positions.of(roomId);
    const anchorId = left?.bottom === false ? left.messageId : firstUnreadId;
    const stands = open() !== undefined && standAtLeft();
    const before = moving;
    if (!open()?.hasNewer) await feeds.loadNewest(roomId, { signal: own });
    // They have not waited for it, and gone elsewhere in the room.
    if (moving !== before) return !own.aborted;
    // So much may be new that the newest page has taken the place of what was held.
    const stillStands = stands && (!anchorId || entryOf(anchorId) !== null);
    if (stillStands || own.aborted || standAtLeft()) return !own.aborted;
    await feeds.loadAround(roomId, anchorId, { signal: own });
    standAtLeft();
    return !own.aborted;
  }

  async function enter(stay: RoomStay): Promise<boolean> {
    const { messageId, roomId } = stay;
    arrived = new Set();
    firstUnreadId = chat.rooms.of(roomId)?.firstUnreadId ?? 0;
    hasFailed = false;
    busySide = undefined;
    [follows, height, waitingBefore] = [true, 0, chat.queue.waiting(roomId).length];
    if (messageId && !isReturning) positions.back ??= leftAt;
    isRestoring = true;
    paint();
    try {
      return await restoreRoom(stay);
    } catch (error) {
      if (!stay.signal.aborted) view.notice(errorMessage(error), true);
      return messageId === undefined && open() !== undefined;
    } finally {
      if (!stay.signal.aborted) {
        isRestoring = false;
        paint();
      }
    }
  }

  function onScroll(): void {
    if (isRestoring) return;
    const feed = open();
    follows = !feed?.hasNewer && toEnd() < FOLLOWS_PX;
    if (feed?.hasOlder && !hasFailed && place.scrollTop < NEAR_EDGE_PX) void load("older");
    else if (feed?.hasNewer && !hasFailed && toEnd() < NEAR_EDGE_PX) void load("newer");
    if (follows) arrived.clear();
    paintNavigation();
    clearTimeout(saveTimer);
    saveTimer = setTimeout(savePosition, SAVE_MS);
    marks.soon(250);
  }

  /** An event about an old message is no new message, also where the server does not say which it is. */
  function countArrival({ roomId, actorId, message }: ChatEvent): void {
    if (!message || message.threadRootId || actorId === chat.actor.id || roomId !== view.stay()?.roomId) return;
    const newestBefore = chat.rooms.of(roomId)?.lastMessage?.id ?? 0;
    if (!(message.notification?.eligible ?? message.id > newestBefore)) return;
    if (!open()?.hasNewer && toEnd() < AWAY_PX) return;
    arrived.add(message.id);
    paintNavigation();
  }

  chat.news.on("event", countArrival, signal);
  chat.news.on("rooms", paintNavigation, signal);
  // What could not be marked before: without a network, under a dialog, in another window.
  chat.news.on("synced", () => view.room()?.unreadCount && marks.soon(250), signal);
  for (const kind of ["feed", "queue"] as const)
    chat.news.on(kind, (roomId) => roomId === view.stay()?.roomId && paint(), signal);
  feeds.keepInSight((roomId) => {
    const isOpen = roomId === view.stay()?.roomId && !signal.aborted;
    const position = (isOpen && measure()) || positions.of(roomId);
    return position?.bottom === false ? position.messageId : 0;
  });
  const sizes = new ResizeObserver(takeNewSize);
  sizes.observe(place);
  signal.addEventListener("abort", () => {
    sizes.disconnect();
    clearTimeout(saveTimer);
  });
  place.addEventListener("scroll", onScroll, { signal, passive: true });

  const ACTS: Readonly<Record<string, () => unknown>> = {
    older: () => load("older"),
    newer: () => load("newer"),
    latest: toLatest,
    reload: () => {
      const stay = view.stay();
      return stay && enter(stay);
    },
    "navigation-back": goBack,
    hits: () => view.stay()?.toHits?.(),
    "focus-composer": focusComposer,
    "copy-lost": copyLost,
  };
  const actions = { click: { act: (name: string) => ACTS[name]?.() } };
  for (const host of [place, navigation]) bindActions(chat.host, host, actions, signal);

  return {
    paint,
    enter,
    jump,
    remembers: (beside) => void besides.push(beside),
    leave() {
      savePosition();
      leftAt = readingNow();
    },
    moving: savePosition,
    moved() {
      const left = positions.of(view.stay()?.roomId ?? "");
      if (left?.bottom === false) restore(left);
      else stickToEnd();
    },
  };
}
