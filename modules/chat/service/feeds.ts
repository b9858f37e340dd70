import type { ChatActor, ChatEvent, ChatMessage, ChatMessagesReply } from "../../../contracts/chat";
import { warnOnFailure } from "../../../lib/async";
import { currentMessage } from "./deletions";
import type { NewsDesk } from "./news";
import { CHAT_API, type ChatRequest, type RequestOptions } from "./requests";

/** The loaded stretch of a room's main feed. */
export interface Feed {
  readonly roomId: string;
  /** In rising order of their ids, without holes. */
  readonly messages: readonly ChatMessage[];
  /** Older ones exist before the first. */
  readonly hasOlder: boolean;
  /** Newer ones exist after the last: the person reads the past, and what arrives does not join. */
  readonly hasNewer: boolean;
}

const PAGE = 50;
/** So many messages of a room are held and painted. */
const FEED_WINDOW = 300;
const KEPT_ROOMS = 12;
const REPEATS = 5;

/**
 * Drops what lies furthest from the reader: the newest after a step into the past, else the oldest. The message with
 * the id `anchorId` stays, whatever else goes.
 */
export function boundFeed(feed: Feed, { isPast = false, anchorId = 0, size = FEED_WINDOW } = {}): Feed {
  const { messages } = feed;
  const surplus = messages.length - size;
  if (surplus <= 0) return feed;
  const anchor = messages.findIndex(({ id }) => id === anchorId);
  const wanted = isPast ? 0 : surplus;
  const near = anchor < 0 ? wanted : Math.min(Math.max(wanted, anchor - size + 1), anchor);
  const start = Math.min(Math.max(near, 0), surplus);
  return {
    ...feed,
    messages: messages.slice(start, start + size),
    hasOlder: feed.hasOlder || start > 0,
    hasNewer: feed.hasNewer || start < surplus,
  };
}

/**
 * Takes changed and new messages in. One that is not loaded joins only where no hole can come to lie before it: a
 * reaction to an old message must not put that message under the newest ones.
 */
export function mergeMessages(feed: Feed, incoming: readonly ChatMessage[]): Feed {
  const held = new Map(feed.messages.map((message) => [message.id, message]));
  const first = feed.messages[0]?.id ?? 0;
  const last = feed.messages.at(-1)?.id ?? 0;
  const belongs = ({ id }: ChatMessage) =>
    held.has(id) || ((id > first || !feed.hasOlder) && (id < last || !feed.hasNewer));
  const taken = incoming.filter(
    (message) => message.roomId === feed.roomId && !message.threadRootId && belongs(message),
  );
  if (!taken.length) return feed;
  for (const message of taken) held.set(message.id, currentMessage(held.get(message.id), message));
  return { ...feed, messages: [...held.values()].sort((one, other) => one.id - other.id) };
}

/** What is deleted is gone from the quotes of it, too, whether or not it is loaded itself. */
function withEmptiedQuotes(feed: Feed, incoming: readonly ChatMessage[]): Feed {
  const deleted = new Map(incoming.flatMap(({ id, deletedAt }) => (deletedAt ? [[id, deletedAt]] : [])));
  const isStale = ({ reply }: ChatMessage) => reply && !reply.deletedAt && deleted.has(reply.id);
  if (!deleted.size || !feed.messages.some(isStale)) return feed;
  const messages = feed.messages.map((message) => {
    if (!message.reply || !isStale(message)) return message;
    return {
      ...message,
      reply: { ...message.reply, body: "", attachments: [], deletedAt: deleted.get(message.reply.id) },
    };
  });
  return { ...feed, messages };
}

/** The messages with one more reader. An author does not read their own, and nobody reads twice. */
export function withReader(messages: readonly ChatMessage[], reader: Pick<ChatActor, "id" | "name">, ids: Set<number>) {
  return messages.map((message) => {
    const { id, actorId, deletedAt, readBy, readByCount } = message;
    if (!ids.has(id) || actorId === reader.id || deletedAt || readBy.some((known) => known.id === reader.id))
      return message;
    const readers = [...readBy, { id: reader.id, name: reader.name }];
    return { ...message, readBy: readers, readByCount: Math.max(readers.length, readByCount + 1) };
  });
}

export interface Feeds {
  of(roomId: string): Feed | undefined;
  /** Puts another stretch in the feed's place. The rooms shown longest ago are forgotten. */
  put(feed: Feed): void;
  merge(messages: readonly ChatMessage[]): void;
  /** The newest page. What was loaded before it stays when the two meet. */
  loadNewest(roomId: string, options?: RequestOptions): Promise<Feed>;
  /** The page before or after what is loaded. */
  loadMore(roomId: string, side: "older" | "newer", options?: RequestOptions): Promise<void>;
  /** The stretch around a message. For an answer in a thread, the id of the message that it answers. */
  loadAround(roomId: string, messageId: number, options?: RequestOptions): Promise<number | undefined>;
  /** Tells which message is being read in a room, so that new ones never push it out; 0 for the newest. */
  keepInSight(anchorOf: (roomId: string) => number): void;
  /** Of any loaded feed. */
  find(messageId: number): ChatMessage | undefined;
}

interface FeedParts {
  request: ChatRequest;
  news: NewsDesk;
  actor(id: string): ChatActor | undefined;
}

export function createFeeds({ request, news, actor }: FeedParts): Feeds {
  const feeds = new Map<string, Feed>();
  /** Of each page that is being read. */
  const arrivals = new Set<ChatMessage[]>();
  let anchorOf = (_roomId: string) => 0;
  /** The page that was read last. */
  let newest: { roomId: string; path: string } | undefined;
  /** The page that was read last, until the device has it. */
  let unkept: { path: string; repeats: number; isOutdated?: boolean } | undefined;
  /** Rooms in which somebody has read, and the server did not say who or what. */
  const unsaidReads = new Set<string>();
  const pathOf = (roomId: string) => `/rooms/${encodeURIComponent(roomId)}`;

  function put(feed: Feed): void {
    if (feeds.get(feed.roomId) === feed) return;
    feeds.delete(feed.roomId);
    feeds.set(feed.roomId, feed);
    const [oldest] = feeds.keys();
    if (feeds.size > KEPT_ROOMS && oldest) feeds.delete(oldest);
    news.tell("feed", feed.roomId);
  }

  /** A change from outside does not make the room one that was looked at lately. */
  function change(feed: Feed, next: Feed): void {
    if (feed === next) return;
    feeds.set(feed.roomId, boundFeed(next, { anchorId: anchorOf(feed.roomId) }));
    news.tell("feed", feed.roomId);
  }

  function merge(messages: readonly ChatMessage[]): void {
    for (const arrived of arrivals) arrived.push(...messages);
    for (const roomId of new Set(messages.map((message) => message.roomId))) {
      const feed = feeds.get(roomId);
      if (feed) change(feed, withEmptiedQuotes(mergeMessages(feed, messages), messages));
    }
    news.tell("messages", messages);
  }

  /** What arrives while a page is on its way may be missing in it, or newer than in it. */
  async function readPage(path: string, options?: RequestOptions) {
    const arrived: ChatMessage[] = [];
    arrivals.add(arrived);
    try {
      return { ...(await request<ChatMessagesReply>(path, undefined, options)), arrived };
    } finally {
      arrivals.delete(arrived);
    }
  }

  /**
   * The device takes no page that was on its way together with the list of rooms, as happens when the chat starts. It is
   * read again then, for a start without a network.
   */
  async function keepOnDevice(): Promise<void> {
    const page = unkept;
    const reads = globalThis.TarkelOfflineReads;
    if (!page || !reads || globalThis.TarkelOfflineAccess?.isEnabled() === false) return;
    unkept = undefined;
    const { path, repeats, isOutdated } = page;
    if (repeats === 0 || (!isOutdated && (await reads.whenReadSaved(CHAT_API + path)))) return;
    await request(path);
    unkept ??= { path, repeats: repeats - 1 };
  }

  /** With what was taken back or changed the device has dropped the room's pages. */
  function noteChange({ roomId, message }: ChatEvent): void {
    const isChanged = message?.deletedAt || message?.editedAt;
    if (isChanged && newest?.roomId === roomId) unkept = { path: newest.path, repeats: REPEATS, isOutdated: true };
  }

  async function loadNewest(roomId: string, options?: RequestOptions): Promise<Feed> {
    const path = `${pathOf(roomId)}/messages?limit=${PAGE}`;
    const wasInPast = feeds.get(roomId)?.hasNewer;
    const { items, hasMore = items.length >= PAGE, arrived } = await readPage(path, options);
    newest = { roomId, path };
    unkept = { path, repeats: REPEATS };
    const held = feeds.get(roomId);
    // The person has gone far back meanwhile, and is not taken away from there.
    if (held?.hasNewer && !wasInPast) return held;
    const page: Feed = { roomId, messages: items, hasOlder: hasMore, hasNewer: false };
    const meets = held && !held.hasNewer && held.messages.some(({ id }) => id === items[0]?.id);
    put(mergeMessages(meets ? mergeMessages(held, items) : page, arrived));
    news.tell("messages", items);
    return feeds.get(roomId) ?? page;
  }

  async function loadMore(roomId: string, side: "older" | "newer", options?: RequestOptions): Promise<void> {
    const isPast = side === "older";
    const edge = feeds.get(roomId)?.messages.at(isPast ? 0 : -1)?.id;
    if (!edge) return;
    const path = `${pathOf(roomId)}/messages?${isPast ? "beforeId" : "afterId"}=${edge}&limit=${PAGE}`;
    const page = await readPage(path, options);
    const { items, arrived, hasMore = items.length >= PAGE, hasNewer = items.length >= PAGE } = page;
    const feed = feeds.get(roomId);
    // Another stretch has taken its place meanwhile: the page would leave a hole.
    if (feed?.messages.at(isPast ? 0 : -1)?.id !== edge) return;
    const messages = isPast ? [...items, ...feed.messages] : [...feed.messages, ...items];
    const longer = mergeMessages({ ...feed, messages, ...(isPast ? { hasOlder: hasMore } : { hasNewer }) }, arrived);
    put(boundFeed(longer, { isPast, anchorId: anchorOf(roomId) }));
    news.tell("messages", items);
  }

  async function loadAround(roomId: string, messageId: number, options?: RequestOptions): Promise<number | undefined> {
    const path = `${pathOf(roomId)}/context?messageId=${messageId}&limit=${PAGE}`;
    const { items, hasMore = true, hasNewer = true, threadRootId, arrived } = await readPage(path, options);
    put(mergeMessages({ roomId, messages: items, hasOlder: hasMore, hasNewer }, arrived));
    news.tell("messages", items);
    return threadRootId;
  }

  function applyRead({ roomId, actorId, payload }: ChatEvent): void {
    const feed = feeds.get(roomId);
    if (!actorId || !payload?.messageIds) {
      if (feed) unsaidReads.add(roomId);
      return;
    }
    const reader = actor(actorId) ?? { id: actorId, name: "Участник" };
    if (feed) change(feed, { ...feed, messages: withReader(feed.messages, reader, new Set(payload.messageIds)) });
  }

  async function readUnsaid(): Promise<void> {
    const rooms = [...unsaidReads];
    unsaidReads.clear();
    for (const roomId of rooms) merge((await readPage(`${pathOf(roomId)}/messages?limit=${PAGE}`)).items);
  }

  news.on("event", (event) => event.kind === "read" && applyRead(event));
  news.on("event", noteChange);
  news.on("synced", () => warnOnFailure("[chat] the readers were not read again", readUnsaid));
  news.on("synced", () => warnOnFailure("[chat] the room was not kept for a start without a network", keepOnDevice));
  news.on("roomGone", (roomId) => {
    feeds.delete(roomId);
    // It would be refused, and with it the device would drop all its copies.
    if (newest?.roomId === roomId) newest = unkept = undefined;
  });

  return {
    of: (roomId) => feeds.get(roomId),
    put,
    merge,
    loadNewest,
    loadMore,
    loadAround,
    keepInSight(next) {
      anchorOf = next;
    },
    find: (messageId) => [...feeds.values()].flatMap(({ messages }) => messages).find(({ id }) => id === messageId),
  };
}
