import type { ChatEventsReply } from "../../../contracts/chat";
import { isPauseOver } from "../../../lib/async";
import { asNumber, errorMessage } from "../../../lib/parse";
import type { Attention, ChatParts } from "./chat";
import { ChatFailure, UNREACHABLE } from "./requests";

/** How long after the last poll the next one is due, by what the person looks at. */
const CADENCE_MS: Readonly<Record<Attention, number>> = { chat: 1500, page: 8000, away: 20_000 };
const LONGEST_WAIT_MS = 60_000;
const FURTHER_PAGE_MS = 100;
const ROOMS_FRESH_MS = 15_000;

function waitOf(attention: Attention, failures: number): number {
  return Math.min(CADENCE_MS[attention] * 2 ** Math.min(failures, 4), LONGEST_WAIT_MS);
}

export type Connection = "online" | "connecting" | "delayed" | "offline";

export interface Poll {
  /** Called every second; asks the server only when it is time. */
  tick(): void;
  connection(): Connection;
  /** Why the last poll failed; empty once one has succeeded. */
  failure(): string;
  /** When the server last answered; 0 before the first answer. */
  syncedAt(): number;
}

/** Follows everything that happens in the person's rooms, by a cursor that only rises. */
export function createPoll(chat: ChatParts, start: number, attention: () => Attention): Poll {
  const { request, rooms, feeds, news, actor, signal } = chat;
  let cursor = start;
  let lastPollAt = 0;
  let failures = 0;
  let isBusy = false;
  let syncedAt = 0;
  let failure = "";

  async function takeEvents(reply: ChatEventsReply): Promise<void> {
    const fresh = reply.items.filter(({ id }) => id > cursor);
    const hasUnknown = () => fresh.some(({ roomId }) => reply.roomIds?.includes(roomId) !== false && !rooms.of(roomId));
    const isUnknown = hasUnknown();
    // Twice, since a read that was under way may be older than the room. One that the list lacks even then stops no other.
    for (let reads = 0; reads < 2 && hasUnknown(); reads++) {
      // Somebody's first message must not be passed over because its room could not be read: the same events come again.
      if (!(await chat.refreshRooms())) throw new ChatFailure(UNREACHABLE, 0);
    }
    for (const event of fresh.filter(({ roomId }) => rooms.of(roomId))) {
      if (event.message) feeds.merge([event.message]);
      news.tell("event", event);
    }
    cursor = Math.max(cursor, asNumber(reply.nextCursor ?? reply.lastEventId), ...fresh.map(({ id }) => id));
    const isStale = fresh.length > 0 || Date.now() - chat.roomsReadAt() > ROOMS_FRESH_MS;
    if (isStale && !isUnknown) await chat.refreshRooms();
  }

  async function poll(): Promise<void> {
    isBusy = true;
    lastPollAt = Date.now();
    const opened = rooms.watchOpened();
    try {
      const reply = await request<ChatEventsReply>(`/events?afterId=${cursor}&limit=100`);
      if ((reply.actorId ?? actor.id) !== actor.id) return chat.end();
      if (reply.roomIds) rooms.keepOnly([...reply.roomIds, ...opened().map(({ id }) => id)]);
      await takeEvents(reply);
      [syncedAt, failures, failure] = [Date.now(), 0, ""];
      if (reply.hasMore) setTimeout(() => signal.aborted || isBusy || void poll(), FURTHER_PAGE_MS);
      news.tell("synced");
    } catch (error) {
      if (signal.aborted) return;
      failures++;
      failure = errorMessage(error);
    } finally {
      isBusy = false;
      if (!signal.aborted) news.tell("connection");
    }
  }

  for (const change of ["online", "offline"]) addEventListener(change, () => news.tell("connection"), { signal });

  return {
    tick() {
      const isDue = isPauseOver(lastPollAt + waitOf(attention(), failures), LONGEST_WAIT_MS);
      if (isDue && !isBusy && navigator.onLine) void poll();
    },
    connection() {
      if (!navigator.onLine) return "offline";
      if (failures) return "delayed";
      return syncedAt ? "online" : "connecting";
    },
    failure: () => failure,
    syncedAt: () => syncedAt,
  };
}
