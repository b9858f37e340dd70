import type { KeptWrite, OutboxEntry, OutboxMeta } from "../../../contracts/outbox";
import { noteWaited } from "../../../lib/net/waited-writes";
import { intentKey } from "./bodies";
import { pwaEnqueue } from "./enqueue";
import { describeEntry, pwaNotifyQueueChanged } from "./events";
import { pwaFailEntry } from "./fail";
import { changeWaiting, pwaQueueDelete } from "./queue";
import { OTHER_TABS_WAIT_MS } from "./retry";
import { pwaFlushQueue } from "./sending";
import { lockOfScreen, PWA, pwaRefreshChip } from "./state";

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
 * the outbox sends it should the page go in the middle. Rejects as `pwaEnqueue` does.
 */
export async function pwaKeep(path: string, fields: object, meta: OutboxMeta): Promise<KeptWrite> {
  const entry: OutboxEntry = await pwaEnqueue(path, fields, meta, Date.now() + OTHER_TABS_WAIT_MS);
  PWA.sentDirectly.add(entry.id);
  const letGo = holdForScreen(entry);
  async function end(change: Promise<unknown>): Promise<void> {
    await change.catch((error) => console.warn("[offline] a write was sent past the outbox, and stays in it", error));
    PWA.sentDirectly.delete(entry.id);
    letGo();
  }
  return {
    async drop() {
      await end(pwaQueueDelete(entry.id));
      pwaNotifyQueueChanged(describeEntry(entry));
      pwaRefreshChip();
    },
    async handOver() {
      noteWaited(intentKey(entry.body));
      await end(changeWaiting(entry, () => ({ nextRetryAt: 0 })));
      void pwaFlushQueue();
    },
    async refuse(reason) {
      noteWaited(intentKey(entry.body));
      await end(pwaFailEntry(entry, reason));
      pwaRefreshChip();
    },
    async moveTo(path, meta) {
      const moved = { path, meta: { ...entry.meta, ...meta } };
      await changeWaiting(entry, () => moved);
      Object.assign(entry, moved);
    },
  };
}
