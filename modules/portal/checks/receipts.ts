// The device's copy of the day's list may be older than the last receipts. A check that is neither in it nor waiting would
// look lost, and be entered again.
import type { Reply } from "../../../contracts/reply";
import { presentOwner } from "../writes/owner";

export interface KeptReceipt {
  key: string;
  /** When it came. */
  at: number;
  receipt: Reply;
}

interface Row {
  id: string;
  savedAt: number;
  receipts: KeptReceipt[];
}

/** As long as a copy is shown. */
const KEPT_MS = 24 * 3_600_000;

const idOf = (actor = "") => `${actor}|check-receipts`;

export async function keepReceipt(receipt: Reply, key: string): Promise<void> {
  const [outbox, actor, now] = [globalThis.TarkelPWA, presentOwner()?.expected_actor, Date.now()];
  if (!outbox || !actor || globalThis.TarkelOfflineAccess?.isEnabled() === false) return;
  const { SNAPSHOTS } = outbox.OFFLINE;
  await outbox.transactOutbox(SNAPSHOTS, "readwrite", async ({ store, read }) => {
    const row = await read<Row | undefined>(store(SNAPSHOTS).get(idOf(actor)));
    const others = (row?.receipts ?? []).filter(({ at }) => now - at < KEPT_MS);
    store(SNAPSHOTS).put({ id: idOf(actor), savedAt: now, receipts: [...others, { key, at: now, receipt }] });
  });
}

/** Oldest first. */
export async function receiptsSince(moment: number): Promise<KeptReceipt[]> {
  const row = await globalThis.TarkelPWA?.snapshotRow<Row>(idOf(presentOwner()?.expected_actor));
  return (row?.receipts ?? []).filter(({ at }) => at > moment);
}
