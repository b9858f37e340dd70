import { outbox } from "../operations/host";
import { idsStartingWith } from "../outbox/database";

export const INVENTORY_ROW = "inventory-binary";

/** Of every account. It belongs to the page: the copies must go even where their store was never loaded. */
export async function forgetInventoryFiles(): Promise<void> {
  globalThis.TarkelInventoryOfflineFiles?.revoke();
  const { transactOutbox, OFFLINE } = outbox();
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", ({ store }) => {
    store(OFFLINE.SNAPSHOTS).delete(idsStartingWith(`${INVENTORY_ROW}|`));
  });
}
