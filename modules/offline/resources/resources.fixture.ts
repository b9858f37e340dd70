import { onTestFinished, vi } from "vitest";
import { globals } from "../../../lib/globals";
import { startInProcess, TEST_NOW } from "../../../server/in-process";
import { createResourcesDomain } from "../../../server/testing/resources-domain";
import { mountScreen } from "../../../tests/support/mount-screen";
import { startClock } from "../../../tests/support/running-clock";

export const present = <Value>(value: Value | null | undefined): Value => value ?? missing();

function missing(): never {
  throw new Error("expected a value");
}

export const pwa = () => present(globalThis.TarkelPWA);

/** The real page, outbox and database of one device, against the test domain. No screen of these records is open. */
export async function startDevice(login = "manager") {
  startClock(TEST_NOW);
  const domain = createResourcesDomain();
  const server = startInProcess({ extra: domain.extra });
  onTestFinished(() => void vi.restoreAllMocks());

  /** Again, it is the same device after a reload. */
  function signIn(as: string) {
    vi.spyOn(navigator, "onLine", "get").mockReturnValue(true);
    return mountScreen("offline.stored-files", as, { server });
  }

  const page = await signIn(login);
  return {
    ...domain,
    ...page,
    signIn,
    switches: page.server.switches,
    resources: present(await globals.offlineResources()),
  };
}

export async function waiting() {
  return (await pwa().queueRecords()).map(({ status, lastError }) => ({ status, lastError }));
}

/** Passes over the outbox, without sitting out any delay, until `count` entries are left. */
export function flushUntil(count: number): Promise<void> {
  return vi.waitFor(
    async () => {
      await pwa().flushQueue();
      const rows = await pwa().queueRecords();
      if (rows.length === count && !pwa().OFFLINE.syncing) return;
      vi.setSystemTime(Date.now() + 60_000);
      throw new Error(`still waiting: ${JSON.stringify(await waiting())}`);
    },
    { timeout: 20_000 },
  );
}

/**
 * Every write fails until the answered function is called, or those alone for which there is no room. Typed texts are
 * left out: they are written from a browser's event, where a full device throws nothing and only ends the transaction.
 */
export function fillDevice(hasRoom = (_row: { id: string }) => false): () => void {
  const { put } = IDBObjectStore.prototype;
  const full = vi.spyOn(IDBObjectStore.prototype, "put").mockImplementation(function (this: IDBObjectStore, row) {
    const isText = this.transaction.db.name === "tarkel-durable-records-v1";
    if (!isText && !hasRoom(row)) throw new DOMException("full", "QuotaExceededError");
    return put.call(this, row);
  });
  return () => full.mockRestore();
}

/** Replaces the file of every stored row whose id starts so. */
export async function spoilSaved(prefix: string, file: Blob): Promise<void> {
  const { transactOutbox, OFFLINE } = pwa();
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const rows = await read<{ id: string }[]>(store(OFFLINE.SNAPSHOTS).getAll());
    for (const row of rows) if (row.id.startsWith(prefix)) store(OFFLINE.SNAPSHOTS).put({ ...row, file });
  });
}
