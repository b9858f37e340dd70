// What is read of the rooms: pages of the feed, threads, pins, files and links, and the search.
import type {
  ChatAttentionReply,
  ChatLibraryItem,
  ChatLibraryReply,
  ChatLibraryType,
  ChatMessagesReply,
  ChatPinsReply,
  ChatReadersReply,
  ChatSearchReply,
  ChatThreadReply,
} from "../../contracts/chat";
import { cityDateIso, isCalendarDate } from "../../lib/domain/dates";
import { asText } from "../../lib/parse";
import { readText, readWhole } from "../ground/fields";
import type { Body } from "../ground/http";
import { noCity } from "../ground/rights";
import { read } from "../ground/route";
import { timestamp, type World } from "../ground/world";
import { echo, type InRoom, inRoom, messageIn, ofMessage, ownRoom } from "./fields";
import { hasChat, type Reader, readerOf, refuse } from "./people";
import { answersTo, belongingsOf, feedOf, type StoredMessage, type StoredRoom } from "./records";
import { fileView, messageView, personView, roomsOf, roomView, unreadAnswers, unreadIn } from "./views";

/**
 * Upper bound for any requested page size, and also the cut of the attention list.
 */
const MOST = 100;
/**
 * The g flag makes match return all the links of a body. String search ignores the flag and keeps
 * no position, so the filter can share the constant.
 */
const LINK = /https?:\/\/[^\s<>"']+/g;

/**
 * A missing limit and 0 both fall to the usual size through ||, so 0 does not reach readWhole. The
 * thread page relies on that, because slice(-0) would return the whole list.
 */
function readLimit({ limit }: Body, usual = 50): number {
  return readWhole(limit || usual, "Число записей", 1, MOST);
}

/**
 * An absent id becomes 0, which callers take as "not given": they test it for truth or replace it
 * with Infinity.
 */
function readId(value: unknown): number {
  return readWhole(value || 0, "Сообщение", 0, Number.MAX_SAFE_INTEGER);
}

/**
 * The window starts at from and ends before from + limit. With 120 messages, from 70 and limit 50
 * it holds indexes 70 to 119: hasMore is true as 70 > 0, and hasNewer is false as 120 < 120 fails.
 */
function feedPage({ reader, room }: InRoom, feed: readonly StoredMessage[], from: number, limit: number) {
  const items = feed.slice(Math.max(0, from), from + limit);
  return {
    items: items.map((message) => messageView(reader, room, message)),
    hasMore: from > 0,
    hasNewer: from + limit < feed.length,
  };
}

/** The newest page, the one before a message or the one after it. */
function page(input: Body, found: InRoom): ChatMessagesReply & { ok: true } {
  // The index searches below need the feed in ascending order of ids.
  const feed = feedOf(found.room);
  const limit = readLimit(input);
  const [beforeId, afterId] = [readId(input.beforeId), readId(input.afterId)];
  // When both ids come, afterId wins. If nothing is newer, next is -1 and the window starts at the
  // feed's end, which gives an empty page instead of the oldest messages.
  if (afterId) {
    const next = feed.findIndex(({ id }) => id > afterId);
    return { ...echo(found), ...feedPage(found, feed, next < 0 ? feed.length : next, limit) };
  }
  // The first id not below beforeId is the exclusive end, so the page is found even when beforeId
  // itself is not in the feed. With no such id the page ends where the feed does.
  const before = beforeId ? feed.findIndex(({ id }) => id >= beforeId) : feed.length;
  const end = before < 0 ? feed.length : before;
  // The size passed on is end - start, not limit. With end 30 and limit 50 the start is 0 and 30
  // messages go out; passing 50 would repeat messages from beforeId onwards.
  const start = Math.max(0, end - limit);
  return { ...echo(found), ...feedPage(found, feed, start, end - start) };
}

/**
 * Centres a page on one message. For an answer the place of its root is looked up, and
 * threadRootId goes back with the page to tell which thread the answer belongs to.
 */
function around({ messageId, limit }: Body, found: InRoom): ChatMessagesReply & { ok: true } {
  const message = messageIn(found.room, messageId);
  const feed = feedOf(found.room);
  const place = feed.findIndex(({ id }) => id === (message.threadRootId || message.id));
  const size = readLimit({ limit });
  // Near the end the window slides back to stay full: with 200 messages, place 190 and size 50,
  // min(165, 150) gives 150. Near the start, or in a feed shorter than the page, the result is
  // negative and becomes 0.
  const start = Math.max(0, Math.min(place - Math.floor(size / 2), feed.length - size));
  const { threadRootId } = message;
  return { ...echo(found), ...feedPage(found, feed, start, size), ...(threadRootId && { threadRootId }) };
}

function thread(input: Body, found: InRoom): ChatThreadReply & { ok: true } {
  const { reader, room } = found;
  const root = messageIn(room, input.messageId);
  // Threads are one level deep; sending keeps the same rule in rootOf.
  if (root.threadRootId) throw refuse(400, "bad_request", "У ответа нет своего обсуждения");
  const beforeId = readId(input.beforeId) || Number.POSITIVE_INFINITY;
  const older = answersTo(room, root.id).filter(({ id }) => id < beforeId);
  // Takes the newest of the remaining answers in their existing order, so items[0] is the oldest
  // one sent. Its id becomes the next exclusive bound when earlier answers are left.
  const items = older.slice(-readLimit(input));
  const hasMore = older.length > items.length;
  return {
    ...echo(found),
    root: messageView(reader, room, root),
    items: items.map((message) => messageView(reader, room, message)),
    nextBeforeId: hasMore ? (items[0]?.id ?? null) : null,
    hasMore,
  };
}

/**
 * Image types outside the list, such as image/svg+xml, count as plain files.
 */
function typeOfFile(type: string): ChatLibraryType {
  if (/^image\/(a?png|jpeg|webp|gif|avif)$/.test(type)) return "photo";
  return type.startsWith("audio/") ? "audio" : "file";
}

/**
 * One message gives an item for each file and then for each link in its body, all with the same
 * origin. A deleted message gives none, since its body and files are emptied on deletion.
 */
function libraryOf({ reader, room }: InRoom, message: StoredMessage): ChatLibraryItem[] {
  const { id, threadRootId, actorId, authorName, createdAt } = message;
  const origin = {
    messageId: id,
    ...(threadRootId && { threadRootId }),
    author: personView(reader, actorId, authorName),
    createdAt: timestamp(createdAt),
  };
  const links = message.body.match(LINK) ?? [];
  return [
    ...message.files.map((file) => ({ ...origin, type: typeOfFile(file.type), attachment: fileView(room, file) })),
    ...links.map((url) => ({ ...origin, type: "link" as const, url })),
  ];
}

function library(input: Body, found: InRoom): ChatLibraryReply & { ok: true } {
  const beforeId = readId(input.beforeId) || Number.POSITIVE_INFINITY;
  const type = asText(input.type);
  const items: ChatLibraryItem[] = [];
  const limit = readLimit(input);
  // A message's own files are never split between two pages.
  for (const message of found.room.messages.filter(({ id }) => id < beforeId).reverse()) {
    // This message has not been taken yet and beforeId is exclusive, hence the + 1: stopping at
    // 700 returns 701, and the next call begins with 700. As the check comes before the push, a
    // page may exceed the limit: 48 items plus a message with 5 files make 53.
    if (items.length >= limit) return { ...echo(found), items, nextBeforeId: message.id + 1 };
    items.push(...libraryOf(found, message).filter((item) => !type || item.type === type));
  }
  return { ...echo(found), items, nextBeforeId: null };
}

/**
 * Mentions, links and text are judged by the message itself, other types by its files. No type
 * lets everything through, and an unknown one matches nothing.
 */
function fitsType({ me }: Reader, { body, files, mentions }: StoredMessage, type: string): boolean {
  if (type === "mention") return mentions.includes(me.id);
  if (type === "link") return body.search(LINK) >= 0;
  if (type === "text") return Boolean(body) && !files.length;
  return !type || files.some((file) => typeOfFile(file.type) === type);
}

function zoneOf(value: unknown): string | undefined {
  try {
    // The constructor throws on an unknown zone, which ends in undefined; a missing zone means
    // UTC.
    return new Intl.DateTimeFormat("ru", { timeZone: asText(value) || "UTC" }).resolvedOptions().timeZone;
  } catch {
    return undefined;
  }
}

/** Through all the person's rooms, or one; newest first. */
function search(_world: World, reader: Reader, input: Body): ChatSearchReply & { ok: true } {
  // Both sides are lowercased by the same locale before comparing. An empty query is contained in
  // any text, so the filters work without words too.
  const query = readText(input.q, "Поиск", 500).trim().toLocaleLowerCase("ru");
  const zone = zoneOf(input.timeZone);
  const [from, to] = [asText(input.dateFrom), asText(input.dateTo)];
  // Checked before use because the range is later compared as plain strings.
  if ([from, to].some((date) => date && !isCalendarDate(date))) throw refuse(400, "bad_request", "Неверная дата");
  const cursor = readId(input.cursor) || Number.POSITIVE_INFINITY;
  const authorId = asText(input.authorId);

  function fits(message: StoredMessage): boolean {
    const { id, actorId, createdAt, deletedAt, poll, files, body } = message;
    if (
      deletedAt ||
      id >= cursor ||
      (authorId && actorId !== authorId) ||
      !fitsType(reader, message, asText(input.type))
    )
      return false;
    // The day is worked out only when a range was asked. Both ends are inclusive: a message of the
    // day dateTo itself passes.
    const date = from || to ? cityDateIso(zone, new Date(createdAt)) : "";
    if ((from && date < from) || (to && date > to)) return false;
    // Texts are tested one by one, so a query cannot match across the body and a file name.
    const texts = [body, ...(poll?.options.map(({ text }) => text) ?? []), ...files.map(({ name }) => name)];
    return texts.some((text) => text.toLocaleLowerCase("ru").includes(query));
  }

  const rooms = input.roomId ? [ownRoom(reader, input.roomId)] : roomsOf(reader);
  const found = rooms.flatMap((room) => room.messages.filter(fits).map((message) => ({ room, message })));
  // Matches arrive grouped by room. Message ids come from one counter for the whole chat, so
  // sorting by id gives one order across rooms, and a single id serves as the cursor.
  found.sort((a, b) => b.message.id - a.message.id);
  const limit = readLimit(input, 30);
  const items = found.slice(0, limit).map(({ room, message }) => ({
    ...messageView(reader, room, message),
    roomTitle: roomView(reader, room, false).title,
  }));
  const hasMore = found.length > limit;
  return { ok: true, actorId: reader.me.id, items, hasMore, nextCursor: hasMore ? String(items.at(-1)?.id) : null };
}

/**
 * A missing acknowledgedBy means that no confirmation was asked; an empty set means that it was
 * and nobody has answered. Authors are not asked to confirm their own messages.
 */
function isUnconfirmed({ me }: Reader, { acknowledgedBy, actorId }: StoredMessage): boolean {
  return Boolean(acknowledgedBy && actorId !== me.id && !acknowledgedBy.has(me.id));
}

function attention(world: World, reader: Reader): ChatAttentionReply & { ok: true } {
  const { me } = reader;
  const items: ChatAttentionReply["items"] = [];
  function add(
    kind: ChatAttentionReply["items"][number]["kind"],
    room: StoredRoom,
    message: StoredMessage,
    at: number,
  ) {
    const roomTitle = roomView(reader, room, false).title;
    items.push({ kind, roomTitle, at: timestamp(at), message: messageView(reader, room, message) });
  }
  // Observers get an empty list, reminders included, because those are looked up through the same
  // rooms.
  const rooms = me.role === "observer" ? [] : roomsOf(reader);
  for (const room of rooms) {
    // Membership is tested by object identity, so both helpers must return the very objects held
    // in room.messages.
    const unread = new Set([...unreadIn(reader, room), ...unreadAnswers(reader, room)]);
    for (const message of room.messages) {
      const { mentions, threadRootId, createdAt } = message;
      // A message enters this loop's result under one kind at most, the first that fits. A request
      // to confirm stays listed after reading, until it is confirmed; mentions and answers go once
      // read.
      if (isUnconfirmed(reader, message)) add("acknowledgement", room, message, createdAt);
      else if (unread.has(message) && mentions.includes(me.id)) add("mention", room, message, createdAt);
      else if (unread.has(message) && threadRootId) add("answer", room, message, createdAt);
    }
  }
  for (const { roomId, messageId, dueAt, status } of belongingsOf(world, me.id).workspace.data.reminders) {
    const room = rooms.find(({ id }) => id === roomId);
    const message = room?.messages.find(({ id }) => id === messageId);
    const due = Date.parse(dueAt);
    // A reminder needs a room the person still has and a message that is not deleted. An
    // unreadable dueAt parses to NaN, fails the comparison and is skipped.
    if (room && message && !message.deletedAt && status === "pending" && due <= world.now())
      add("reminder", room, message, due);
  }
  items.sort((a, b) => b.at.localeCompare(a.at));
  // Cut after sorting, so the oldest entries fall off.
  return { ok: true, actorId: me.id, items: items.slice(0, MOST) };
}

export const historyRoutes = [
  read("GET /api/team-chat/rooms/:room/messages", {
    who: hasChat,
    find: inRoom,
    reply: ({ input }, found) => page(input, found),
  }),
  read("GET /api/team-chat/rooms/:room/context", {
    who: hasChat,
    find: inRoom,
    reply: ({ input }, found) => around(input, found),
  }),
  read("GET /api/team-chat/rooms/:room/thread", {
    who: hasChat,
    find: inRoom,
    reply: ({ input }, found) => thread(input, found),
  }),
  read("GET /api/team-chat/rooms/:room/library", {
    who: hasChat,
    find: inRoom,
    reply: ({ input }, found) => library(input, found),
  }),
  read("GET /api/team-chat/rooms/:room/pins", {
    who: hasChat,
    find: inRoom,
    reply(_call, found): ChatPinsReply & { ok: true } {
      const { reader, room } = found;
      // filter returns a new array, so sorting by pin time leaves the room's own message order
      // intact.
      const pinned = room.messages.filter(({ pinnedAt }) => pinnedAt);
      pinned.sort((a, b) => (b.pinnedAt ?? 0) - (a.pinnedAt ?? 0));
      return { ...echo(found), items: pinned.map((message) => messageView(reader, room, message)) };
    },
  }),
  read("GET /api/team-chat/messages/:id/readers", {
    who: hasChat,
    find: ofMessage,
    reply(_call, found): ChatReadersReply & { ok: true } {
      const { reader, message } = found;
      const items = [...message.readers].map(([id, at]) => ({
        ...personView(reader, id),
        readAt: timestamp(at),
        acknowledged: message.acknowledgedBy?.has(id) ?? false,
      }));
      return { ...echo(found), items };
    },
  }),
  read("GET /api/team-chat/search", {
    who: hasChat,
    find: noCity,
    reply: (call) => search(call.world, readerOf(call), call.input),
  }),
  read("GET /api/team-chat/attention", {
    who: hasChat,
    find: noCity,
    reply: (call) => attention(call.world, readerOf(call)),
  }),
];
