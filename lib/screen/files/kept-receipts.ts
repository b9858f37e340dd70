// Files that no queue holds, or none yet. The page may go meanwhile, and they are then still on the device: a proof of a
// payment is listed as unsent when its record's receipts are opened again.
import { waitAtMost } from "../../async";
import { deviceDatabase } from "../../device-database";
import { markPage } from "../../living-page";

interface KeptReceipt {
  /** Its upload's. */
  key: string;
  /** Who hands it in, and for which record. */
  scope: string;
  file: File;
}

const STORE = "files";
const WAIT_MS = 3000;

const device = deviceDatabase("tarkel-unsent-receipts-v1", (database) =>
  database.createObjectStore(STORE, { keyPath: "key" }).createIndex("scope", "scope"),
);

export const receiptScope = (actor: string, place: string, params: object) => JSON.stringify([actor, place, params]);

/** Nothing when the device's storage fails or hangs: the upload goes on without it. */
async function transact<Result>(
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result | undefined> {
  const stored = device.transact(mode, STORE, work).catch((error) => {
    console.warn("[receipts] the device's copy of a receipt failed", error);
    return undefined;
  });
  return (await waitAtMost(stored, WAIT_MS))?.result;
}

export const keepReceipt = (receipt: KeptReceipt) => transact("readwrite", (store) => store.put(receipt));

/** Once the server has it, or the person has taken it back. */
export const dropReceipt = (key: string) => transact("readwrite", (store) => store.delete(key));

export async function keptReceipts(scope: string): Promise<KeptReceipt[]> {
  return (await transact<KeptReceipt[]>("readonly", (store) => store.index("scope").getAll(scope))) ?? [];
}

/** For files that a form or a list holds until the outbox has them. Another tab gets them only once this page is gone. */
export function keepForPage(signal: AbortSignal) {
  const page = markPage(signal);
  const keyOf = (key: string) => `${page.name} ${key}`;
  return {
    keep(receipt: KeptReceipt) {
      page.hold();
      return keepReceipt({ ...receipt, key: keyOf(receipt.key) });
    },
    drop: (key: string) => dropReceipt(keyOf(key)),

    /** What pages that are gone have left, as they kept it. `forget` it once it is taken over. */
    async left(scope: string) {
      const [receipts, isLiving] = await Promise.all([keptReceipts(scope), page.whoLives()]);
      return receipts.flatMap(({ key: stored, file }) => {
        const [owner = "", key = ""] = stored.split(" ");
        return isLiving(owner) ? [] : { key, file, forget: () => dropReceipt(stored) };
      });
    },
  };
}
