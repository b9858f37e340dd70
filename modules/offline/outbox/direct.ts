import type { KeptWrite, OutboxEntry, OutboxMeta } from "../../../contracts/outbox";
import { noteWaited } from "../../../lib/net/waited-writes";
import { intentKey } from "./bodies";
import { queueWrite } from "./enqueue";
import { describeEntry, notifyQueueChanged } from "./events";
import { failEntry } from "./fail";
import { changeWaiting, deleteQueued } from "./queue";
import { OTHER_TABS_WAIT_MS } from "./retry";
import { flushQueue } from "./sending";
import { lockOfScreen, OFFLINE, refreshChip } from "./state";

/** Tells the other tabs that a screen still has this write. The browser lets go for a page that is gone, however it went. */
function holdForScreen({ id }: OutboxEntry): () => void {
  let letGo = () => {};
  const isDone = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  addEventListener("tarkel:offline-access-paused", letGo, { once: true });
  navigator.locks?.request(lockOfScreen(id), () => isDone).catch(() => undefined);
  return letGo;
}

/**
 * For a write that its screen sends itself, because the person waits for the answer. It is stored before it leaves, so
 * the outbox sends it should the page go in the middle. Rejects as `queueWrite` does.
 */
export async function keepWrite(path: string, fields: object, meta: OutboxMeta): Promise<KeptWrite> {
  const entry: OutboxEntry = await queueWrite(path, fields, meta, Date.now() + OTHER_TABS_WAIT_MS);
  OFFLINE.sentDirectly.add(entry.id);
  const letGo = holdForScreen(entry);
  async function end(change: Promise<unknown>): Promise<void> {
    await change.catch((error) => console.warn("[offline] a write was sent past the outbox, and stays in it", error));
    OFFLINE.sentDirectly.delete(entry.id);
    letGo();
  }
  return {
    async drop() {
      await end(deleteQueued(entry.id));
      notifyQueueChanged(describeEntry(entry));
      refreshChip();
    },
    async handOver() {
      noteWaited(intentKey(entry.body));
      await end(changeWaiting(entry, () => ({ nextRetryAt: 0 })));
      void flushQueue();
    },
    async refuse(reason) {
      noteWaited(intentKey(entry.body));
      await end(failEntry(entry, reason));
      refreshChip();
    },
    async moveTo(path, meta) {
      const moved = { path, meta: { ...entry.meta, ...meta } };
      await changeWaiting(entry, () => moved);
      Object.assign(entry, moved);
    },
  };
}
