import type { ChatEvent, ChatMessage } from "../../../contracts/chat";
import { warnOnFailure } from "../../../lib/async";
import type { Offer } from "../view/context";
import type { DraftPlace } from "../writing/draft";

/** What the chat tells its parts. A listener hears of it in the order in which the parts were made. */
interface ChatNews {
  /** The list of rooms or a record in it is another. */
  rooms: [];
  /** The room is no longer this person's: nothing of it may stay in sight or in memory. */
  roomGone: [roomId: string, title: string];
  /** Messages of any room, as the latest reply or event has them. Deleted ones are already emptied. */
  messages: [messages: readonly ChatMessage[]];
  /** What is held of a room's feed has changed. */
  feed: [roomId: string];
  /** One event of the poll, after its message has been taken in. */
  event: [event: ChatEvent];
  /** The line to the server came, went or is late. */
  connection: [];
  /** The server has just answered: what waits on the device can go out now. */
  synced: [];
  /** What waits on this device for that room has changed. */
  queue: [roomId: string];
  /** The draft of a room or a thread has changed, here, in another tab or on another device. */
  draft: [place: DraftPlace];
  /** Pinned and muted rooms, folders, templates or reminders have changed. */
  personal: [];
  /** Something for whoever looks at that room. */
  said: [roomId: string, text: string, isError?: boolean, offer?: Offer];
}

type Listener<Kind extends keyof ChatNews> = (...news: ChatNews[Kind]) => unknown;

export interface NewsDesk {
  on<Kind extends keyof ChatNews>(kind: Kind, listener: Listener<Kind>, signal?: AbortSignal): void;
  tell<Kind extends keyof ChatNews>(kind: Kind, ...news: ChatNews[Kind]): void;
}

export function createNews(): NewsDesk {
  const listeners = new Map<keyof ChatNews, Set<(...news: never) => unknown>>();

  return {
    on(kind, listener, signal) {
      const group = listeners.get(kind) ?? new Set();
      listeners.set(kind, group.add(listener));
      signal?.addEventListener("abort", () => group.delete(listener));
    },
    tell(kind, ...news) {
      // One part that fails, at once or later, must not keep the others from the news.
      for (const listener of Array.from(listeners.get(kind) ?? []))
        warnOnFailure(`[chat] a listener of "${kind}" failed`, () => Reflect.apply(listener, undefined, news));
    },
  };
}
