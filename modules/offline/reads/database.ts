/*
 * Gives the saved reads one way into IndexedDB: a transaction that always spans the saved rows and
 * the meta records together. `createDatabase` makes `transact`, which connects, wraps both stores
 * with `storesOf` and hands them to the caller's `work`. Its result is released only when `work`
 * has answered and the transaction has completed, so no caller acts on a write that was not kept.
 */
import { deviceDatabase, isCompleted, resultOf } from "../../../lib/device-database";
import { SAVED_READS } from "../../../lib/saved-reads-revoke";
import type { MetaRecords, SavedRead } from "./records";

export interface LedgerLine {
  id: string;
  savedAt: number;
  bytes: number;
  startedAt: number;
}

export type Stores = ReturnType<typeof storesOf>;

function storesOf(transaction: IDBTransaction) {
  const rows = transaction.objectStore("scopedReads");
  const meta = transaction.objectStore("meta");
  const record = <Id extends keyof MetaRecords>(id: Id) => resultOf<MetaRecords[Id] | undefined>(meta.get(id));

  /** Newest first. */
  async function ledger(): Promise<LedgerLine[]> {
    const lines: LedgerLine[] = [];
    // A key cursor walks the index alone, so the saved payloads are not loaded. The one request
    // answers again after each `continue()`, hence it is awaited anew in every round.
    const walk = rows.index("ledger").openKeyCursor(null, "prev");
    for (let cursor = await resultOf(walk); cursor; cursor = await resultOf(walk)) {
      const [savedAt = 0, bytes = 0, startedAt = 0] = Array.isArray(cursor.key) ? cursor.key.map(Number) : [];
      lines.push({ id: String(cursor.primaryKey), savedAt, bytes, startedAt });
      cursor.continue();
    }
    return lines;
  }

  /** The row whose line in the ledger is just this. */
  const idOfLine = (line: SavedRead["ledger"]) => resultOf(rows.index("ledger").getKey(line));

  async function standing() {
    const [lease, revision, catalogue] = await Promise.all([
      record("lease"),
      record("revision"),
      record("chatCatalog"),
    ]);
    return { lease, catalogue, revision: revision?.value ?? "initial", revokedAt: revision?.revokedAt };
  }

  return {
    record,
    standing,
    ledger,
    idOfLine,
    row: (id: string) => resultOf<SavedRead | undefined>(rows.get(id)),
    rowsUnder: (prefix: string) => resultOf<SavedRead[]>(rows.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`))),
    putRow: (row: SavedRead) => void rows.put(row),
    deleteRow: (id: string) => void rows.delete(id),
    putRecord: (value: MetaRecords[keyof MetaRecords]) => void meta.put(value),
    clear() {
      rows.clear();
      meta.clear();
    },
  };
}

export type Standing = Awaited<ReturnType<Stores["standing"]>>;

export function createDatabase(onBlocked: () => void) {
  const device = deviceDatabase(
    SAVED_READS,
    (database) => {
      // The index key is the row's own `ledger` value, an array with savedAt first, and that order
      // is what makes a backward walk go from new to old.
      database.createObjectStore("scopedReads", { keyPath: "id" }).createIndex("ledger", "ledger");
      database.createObjectStore("meta", { keyPath: "id" });
    },
    onBlocked,
  );

  /** `work` may wait for the stores only: any other wait ends the transaction. Answers once that has completed. */
  return async function transact<Result>(mode: IDBTransactionMode, work: (stores: Stores) => Result | Promise<Result>) {
    let transaction: IDBTransaction;
    try {
      transaction = (await device.connect()).transaction(["scopedReads", "meta"], mode);
    } catch (error) {
      device.forget();
      throw error;
    }
    const completed = isCompleted(transaction).then((isSaved) => {
      if (!isSaved) throw transaction.error ?? new Error("Хранилище недоступно");
    });
    // The async wrapper turns an immediate throw into a rejection, so either kind of failure
    // aborts the transaction and undoes the writes already made in it.
    const decided = (async () => work(storesOf(transaction)))().catch((error) => {
      transaction.abort();
      throw error;
    });
    const [result] = await Promise.all([decided, completed]);
    return result;
  };
}
