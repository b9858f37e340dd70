// The page's real offline layer on a real database, against the server with the small test domain.
import { expect } from "vitest";
import type { OfflineCommandOptions } from "../../contracts/offline-operations";
import type { Reply } from "../../contracts/reply";
import { asRecords } from "../../lib/parse";
import { startInProcess } from "../../server/in-process";
import { createOfflineDomain } from "../../server/testing/offline-domain";
import { mountScreen } from "./mount-screen";

export const city = "severogorsk";
export const POSTS = `/api/posts?city=${city}`;

/**
 * Each call starts a fresh server that carries the domain's additions. The result merges the
 * domain, the mounted page and these helpers, and where names meet the later one wins.
 */
export async function openDevice(login = "manager") {
  const domain = createOfflineDomain();
  const page = await mountScreen("security-offline", login, { server: startInProcess({ extra: domain.extra }) });
  const [engine, outbox] = [globalThis.TarkelOfflineOperations, globalThis.TarkelPWA];
  if (!engine || !outbox) throw new Error("The page has no offline layer");

  const read = async (path: string): Promise<Reply> => (await engine.read(path)).json();
  // Oldest first, so that a test can rely on the order in which its commands were queued.
  const waiting = async () => (await outbox.actionsSnapshot()).pending.sort((a, b) => a.createdAt - b.createdAt);

  // By default the command changes post 7. Options replace the usual ones field by field, so a
  // command on another record needs its own `entityKey` and `current` together.
  async function command(
    path: string,
    body: object,
    options: Partial<OfflineCommandOptions>,
    method = "POST",
  ): Promise<string> {
    const usual = { operation: "posts.upsert", city, current: { id: 7, text: "первый" }, entityKey: "7" };
    const response = await engine?.request(path, { method, body }, { ...usual, ...options });
    return (await response?.json())?.clientKey;
  }

  /** Passes, with the waits between them skipped, until nothing but failed entries is left. */
  async function deliver(): Promise<void> {
    page.setOnline(true);
    // Each pass sets `nextRetryAt` to 0, so that no entry sits out its delay, then flushes and
    // looks at what is left. One failed entry ends the wait even while others are pending, so a
    // test that expects success must still look at `waiting()`.
    const stillWaiting = async () => {
      for (const entry of await waiting())
        await outbox?.changeQueued(entry, (row) => void Object.assign(row, { nextRetryAt: 0 }));
      await outbox?.flushQueue();
      const entries = await waiting();
      const isStopped = entries.some(({ status }) => status === "failed");
      return isStopped ? [] : entries.map(({ lastError }) => lastError);
    };
    // An entry without an error still counts as waiting: `[undefined]` does not equal `[]`.
    await expect.poll(stillWaiting, { interval: 10, timeout: 20_000 }).toEqual([]);
  }

  return {
    ...domain,
    ...page,
    engine,
    outbox,
    read,
    waiting,
    command,
    deliver,
    editPost: (text: string, more = {}, options = {}) => command("/api/posts", { id: 7, text, ...more }, options),
    baselineOnServer: async () => asRecords((await read(POSTS)).items)[0]?._offlineCurrent,
    /** Reads with a network, then loses it. */
    async leaveWith(...paths: string[]): Promise<void> {
      for (const path of paths) await read(path);
      // The reply may come before its copy is stored, so the network goes only when the device has
      // every path.
      await Promise.all(paths.map(engine.whenReadSaved));
      page.setOnline(false);
    },
    // Queued entries come first, then snapshots, both read in one transaction.
    storedRows: () =>
      outbox.transactOutbox([outbox.OFFLINE.STORE, outbox.OFFLINE.SNAPSHOTS], "readonly", async ({ store, read }) => [
        ...(await read(store(outbox.OFFLINE.STORE).getAll())),
        ...(await read(store(outbox.OFFLINE.SNAPSHOTS).getAll())),
      ]),
  };
}
