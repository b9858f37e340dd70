/*
 * Reports to the server which messages the person has had before their eyes. `soon` starts a
 * pause, and when it runs out `send` checks that the feed can be seen, measures which messages
 * stand in it and posts the ids of the unread ones. `sent` keeps the ids already reported, so that
 * they are not posted again, and a failure takes them out.
 */
import type { ChatMessage } from "../../../contracts/chat";
import { errorMessage } from "../../../lib/parse";
import type { ChatView } from "../view/context";
import { COVERS } from "../view/covers";

/**
 * The most ids in one request. What is over waits for a later `soon`.
 */
const MOST = 100;

interface ReadMarks {
  /** Tells the server what the person has seen, once nothing has moved for so long. */
  soon(pauseMs: number): void;
}

/** Marks as read what is really in front of the person's eyes. `held` are the messages that the feed shows. */
export function createReadMarks(
  view: ChatView,
  feed: HTMLElement,
  held = (): readonly ChatMessage[] => view.chat.feeds.of(view.stay()?.roomId ?? "")?.messages ?? [],
): ReadMarks {
  const { chat, root, signal } = view;
  const sent = new Set<number>();
  let timer: ReturnType<typeof setTimeout>;

  // Besides the covers, the details panel counts when it is open, does not hold the feed itself
  // and reaches over its right edge. One pixel is allowed for rounding: with the feed ending at
  // 800, a panel at 799.5 stands beside it and one at 798 covers it.
  function isCovered(): boolean {
    const details = view.place("details");
    if (root.querySelector(COVERS)) return true;
    return (
      !details.hidden &&
      !details.contains(feed) &&
      details.getBoundingClientRect().left < feed.getBoundingClientRect().right - 1
    );
  }

  function isUnread({ id, actorId, readBy }: ChatMessage): boolean {
    // With no first unread id the limit is infinite and `readBy` alone decides. With 50, message
    // 60 counts as unread even if `readBy` names the person.
    const firstUnreadId = view.room()?.firstUnreadId || Number.POSITIVE_INFINITY;
    const isKnown = id < firstUnreadId && readBy.some((reader) => reader.id === chat.actor.id);
    return actorId !== chat.actor.id && !sent.has(id) && !isKnown;
  }

  /** Half of the message, or half of the window when it is taller than that. */
  function visibleIds(): Set<number> {
    const area = feed.getBoundingClientRect();
    const [top, bottom] = [Math.max(area.top, 0), Math.min(area.bottom, innerHeight)];
    const entries = [...feed.querySelectorAll<HTMLElement>("[data-message-id]")].filter((entry) => {
      const box = entry.getBoundingClientRect();
      const shown = Math.min(box.bottom, bottom) - Math.max(box.top, top);
      // In a visible area of 600 pixels, a message of 200 needs 100 in sight and one of 2000 needs
      // 300. An entry without width is hidden and does not count.
      return box.width > 0 && shown > 0 && shown >= Math.min(box.height, bottom - top) / 2;
    });
    return new Set(entries.map(({ dataset }) => Number(dataset.messageId)));
  }

  async function send(): Promise<void> {
    const stay = view.stay();
    if (!stay || !navigator.onLine || chat.isReadOnly() || !view.isInSight() || isCovered()) return;
    const visible = visibleIds();
    const seen = held().filter((message) => visible.has(message.id) && isUnread(message));
    const messageIds = seen.slice(0, MOST).map(({ id }) => id);
    if (!messageIds.length) return;
    const eventId = Math.max(0, ...seen.map((message) => message.eventId));
    // Noted before the request goes out, so that another `send` in the meantime does not repeat
    // them.
    for (const id of messageIds) sent.add(id);
    try {
      await chat.request(`/rooms/${encodeURIComponent(stay.roomId)}/read`, { messageIds, eventId });
      await chat.refreshRooms();
    } catch (error) {
      // Released for a later attempt. The notice appears only if the person is still in that room.
      for (const id of messageIds) sent.delete(id);
      if (!stay.signal.aborted) view.notice(`Прочтение не подтверждено: ${errorMessage(error)}`, true);
    }
  }

  function soon(pauseMs: number): void {
    // Each call starts the pause anew, so steady scrolling keeps putting the report off.
    clearTimeout(timer);
    timer = setTimeout(send, pauseMs);
  }

  addEventListener("focus", () => soon(250), { signal });
  // Without this a waiting `send` could still run after the view has ended.
  signal.addEventListener("abort", () => clearTimeout(timer));
  return { soon };
}
