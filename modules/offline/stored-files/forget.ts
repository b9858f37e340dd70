import { outbox } from "../operations/host";
import { idsStartingWith } from "../outbox/database";

export const INVENTORY_ROW = "inventory-binary";

/** Of every account. It belongs to the page: the copies must go even where their store was never loaded. */
export async function forgetInventoryFiles(): Promise<void> {
  globalThis.TarkelInventoryOfflineFiles?.revoke();
  const { pwaTransact, PWA } = outbox();
  await pwaTransact(PWA.SNAPSHOTS, "readwrite", ({ store }) => {
    store(PWA.SNAPSHOTS).delete(idsStartingWith(`${INVENTORY_ROW}|`));
  });
}
