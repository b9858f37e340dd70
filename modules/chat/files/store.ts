import { deviceDatabase } from "../../../lib/device-database";

/**
 * Files that wait on this device: uploads under way, recordings, own pictures. They are too large for local storage,
 * and a record is on the disk once its transaction has completed.
 */

export interface StoredRecord {
  key: string;
}

const DATABASE = "tarkel-team-chat-files-v1";
const STORE = "files";

const device = deviceDatabase(DATABASE, (database) => database.createObjectStore(STORE, { keyPath: "key" }));

async function transact<Result>(
  mode: IDBTransactionMode,
  work: (store: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  return (await device.transact(mode, STORE, work)).result;
}

export const fileStore = {
  put: (record: StoredRecord) => transact("readwrite", (store) => store.put(record)),
  /** The record takes the other's place: one of them is there at any time. */
  replace: (key: string, record: StoredRecord) =>
    transact("readwrite", (store) => {
      store.delete(key);
      return store.put(record);
    }),
  remove: (key: string) => transact("readwrite", (store) => store.delete(key)),
  has: async (key: string) => (await transact("readonly", (store) => store.count(key))) > 0,
  /** Only what this program has written stands under its prefixes. */
  all: <Kept extends StoredRecord>(prefix: string): Promise<Kept[]> =>
    transact<Kept[]>("readonly", (store) => store.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`))),
};
