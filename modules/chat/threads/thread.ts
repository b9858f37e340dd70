import type { ChatMessage, ChatThreadReply } from "../../../contracts/chat";
import { errorMessage } from "../../../lib/parse";
import type { ChatParts } from "../service/chat";
import { currentMessage } from "../service/deletions";

const PAGE = 50;

/** The answers to one message, as far as they are loaded. */
export interface Thread {
  readonly roomId: string;
  readonly rootId: number;
  readonly root: ChatMessage | undefined;
  /** In rising order of their ids, without holes. */
  readonly items: readonly ChatMessage[];
  readonly hasOlder: boolean;
  /** The stretch up to one answer is shown: newer ones may be missing, and what arrives does not join. */
  readonly isPast: boolean;
  readonly isBusy: boolean;
  readonly error: string;
  /** Reads the first page, or the one before what is loaded. */
  load(older?: boolean): Promise<void>;
  /** Leaves a stretch of the past for the newest answers. */
  toLatest(): Promise<void>;
  take(messages: readonly ChatMessage[]): void;
}

interface ThreadOptions {
  roomId: string;
  rootId: number;
  /** The answer that the person was sent to. */
  target?: number;
  /** The panel's stay: what comes later changes nothing. */
  signal: AbortSignal;
  changed(): void;
}

export function createThread(chat: ChatParts, { roomId, rootId, target = 0, signal, changed }: ThreadOptions): Thread {
  const thread = {
    roomId,
    rootId,
    root: chat.feeds.find(rootId),
    items: [] as readonly ChatMessage[],
    hasOlder: false,
    isPast: false,
    isBusy: false,
    error: "",
    load,
    toLatest,
    take,
  };
  let sought = target;
  let next = 0;
  let isLoaded = false;
  /** What was told while a page was on its way may be newer than in it. */
  let arrived: ChatMessage[] = [];

  function merge(messages: readonly ChatMessage[], isPage: boolean): void {
    const held = new Map(thread.items.map((message) => [message.id, message]));
    const last = thread.items.at(-1)?.id ?? 0;
    const first = thread.items[0]?.id ?? 0;
    for (const message of messages) {
      if (message.roomId !== roomId) continue;
      if (message.id === rootId) thread.root = currentMessage(thread.root, message);
      const joins = isPage || held.has(message.id) || (message.id > last ? !thread.isPast : message.id > first);
      if (message.threadRootId === rootId && joins) held.set(message.id, currentMessage(held.get(message.id), message));
    }
    thread.items = [...held.values()].sort((one, other) => one.id - other.id);
  }

  async function load(older = false): Promise<void> {
    if (thread.isBusy) return;
    const before = older ? next : sought && sought + 1;
    const query = new URLSearchParams({ messageId: String(rootId), limit: String(PAGE) });
    if (before) query.set("beforeId", String(before));
    Object.assign(thread, { isBusy: true, error: "" });
    arrived = [];
    changed();
    try {
      const path = `/rooms/${encodeURIComponent(roomId)}/thread?${query}`;
      const reply = await chat.request<ChatThreadReply>(path, undefined, { signal });
      if (sought && !older && !reply.items.some(({ id }) => id === sought))
        throw new Error("Ответ больше недоступен. Можно открыть последние ответы.");
      if (!older) thread.isPast = sought > 0;
      merge([reply.root, ...reply.items], true);
      isLoaded = true;
      next = reply.nextBeforeId ?? 0;
      Object.assign(thread, { hasOlder: reply.hasMore ?? next > 0 });
      merge(arrived, false);
    } catch (error) {
      thread.error = errorMessage(error);
    }
    thread.isBusy = false;
    if (!signal.aborted) changed();
  }

  function take(messages: readonly ChatMessage[]): void {
    const own = messages.filter(({ id, threadRootId }) => id === rootId || threadRootId === rootId);
    if (!own.length) return;
    if (thread.isBusy) arrived.push(...own);
    if (!isLoaded) return;
    merge(own, false);
    changed();
  }

  async function toLatest(): Promise<void> {
    if (thread.isBusy) return;
    [sought, next, isLoaded] = [0, 0, false];
    Object.assign(thread, { items: [], hasOlder: false, isPast: false });
    await load();
  }

  return thread;
}
