import { waitAtMost } from "../../../lib/async";
import { isCompleted, OPEN_LIMIT_MS } from "../../../lib/device-database";
import { OFFLINE } from "./state";
import { noteChange, noteWrite } from "./stillness";
import { STORAGE, storageError } from "./storage-status";

type Mode = "readonly" | "readwrite";

interface TransactionOptions extends IDBTransactionOptions {
  /** It writes nothing but live copies, which `live-copies.ts` itself keeps count of. */
  writesCopies?: true;
}

const operationOf = (mode: IDBTransactionMode | undefined) => (mode === "readwrite" ? "write" : "read");

let opening: Promise<IDBDatabase> | undefined;

function createMissingStores(db: IDBDatabase): void {
  if (!db.objectStoreNames.contains(OFFLINE.STORE)) {
    db.createObjectStore(OFFLINE.STORE, { keyPath: "id" }).createIndex("createdAt", "createdAt");
  }
  if (!db.objectStoreNames.contains(OFFLINE.SNAPSHOTS)) db.createObjectStore(OFFLINE.SNAPSHOTS, { keyPath: "id" });
}

function dropConnection(db: IDBDatabase): void {
  db.close();
  if (OFFLINE._db === db) OFFLINE._db = null;
  // Perhaps the browser has emptied it.
  noteChange();
}

function connect(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    let request: IDBOpenDBRequest;
    try {
      if (!globalThis.indexedDB) throw new Error("IndexedDB недоступна");
      request = indexedDB.open(OFFLINE.DB_NAME, OFFLINE.DB_VERSION);
    } catch (error) {
      return reject(storageError(error));
    }
    request.onupgradeneeded = () => createMissingStores(request.result);
    request.onblocked = () =>
      reject(new Error("Закройте другие вкладки Tarkel и повторите: обновляется локальное хранилище"));
    request.onerror = () => reject(storageError(request.error ?? new Error("Не удалось открыть IndexedDB")));
    request.onsuccess = () => {
      const db = request.result;
      db.onversionchange = db.onclose = () => dropConnection(db);
      OFFLINE._db = db;
      resolve(db);
    };
  });
}

async function openInTime(): Promise<IDBDatabase> {
  // Until the device answers after all, every further try fails at once.
  const connection = connect().finally(() => {
    opening = undefined;
  });
  const db = await waitAtMost(connection, OPEN_LIMIT_MS);
  if (!db) throw storageError(new Error("Не удалось открыть IndexedDB"));
  return db;
}

export function openDatabase(): Promise<IDBDatabase> {
  if (OFFLINE._db) return Promise.resolve(OFFLINE._db);
  opening ??= openInTime();
  return opening;
}

export function storageTransaction(
  db: IDBDatabase,
  stores: string | string[],
  mode: Mode,
  options?: TransactionOptions,
): IDBTransaction {
  const operation = operationOf(mode);
  try {
    const transaction = db.transaction(stores, mode, options);
    if (mode === "readwrite") noteWrite(transaction, options?.writesCopies);
    const known = STORAGE[`${operation}Error`];
    transaction.addEventListener("complete", () => {
      // One that began before a failure says nothing about it.
      if (STORAGE[`${operation}Error`] === known) STORAGE[`${operation}Error`] = null;
    });
    // A failed request ends here too. An abort without an error is one of our own guards, not the device's fault.
    transaction.addEventListener("abort", () => transaction.error && storageError(transaction.error, operation));
    return transaction;
  } catch (error) {
    if (error instanceof DOMException && error.name === "InvalidStateError") dropConnection(db);
    throw storageError(error, operation);
  }
}

export async function outboxStore(mode: Mode): Promise<IDBObjectStore> {
  return storageTransaction(await openDatabase(), OFFLINE.STORE, mode).objectStore(OFFLINE.STORE);
}

/** A write's own success proves nothing, since its transaction can still abort: saved means completed. */
export function requestResult<Result>(request: IDBRequest<Result>): Promise<Result> {
  const { transaction } = request;
  const operation = operationOf(transaction?.mode);
  return new Promise((resolve, reject) => {
    const succeed = () => resolve(request.result);
    const fail = () => {
      const own = request.readyState === "done" ? request.error : null;
      reject(storageError(transaction?.error ?? own ?? new Error("Запись отменена"), operation));
    };
    request.addEventListener("error", fail);
    transaction?.addEventListener("abort", fail);
    if (operation === "read") request.addEventListener("success", succeed);
    else transaction?.addEventListener("complete", succeed);
  });
}

export interface OpenTransaction {
  store(name: string): IDBObjectStore;
  /** The only thing that may be awaited inside: a transaction dies at the first other wait. */
  read<Result>(request: IDBRequest<Result>): Promise<Result>;
}

function read<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/**
 * Reads, decides and writes in one transaction, and answers once that has completed. An error of `work` undoes
 * everything and reaches the caller as it is; one of the device becomes a storage error.
 */
export async function transactOutbox<Result>(
  stores: string | string[],
  mode: Mode,
  work: (open: OpenTransaction) => Result | Promise<Result>,
  abortText = "Данные не сохранены на устройстве",
  options?: TransactionOptions,
): Promise<Result> {
  const transaction = storageTransaction(await openDatabase(), stores, mode, options);
  const completed = isCompleted(transaction);
  let failure: unknown;
  try {
    const result = await work({ store: (name) => transaction.objectStore(name), read });
    if (await completed) return result;
  } catch (error) {
    failure = error;
    try {
      transaction.abort();
    } catch {
      // The failed request has aborted it already.
    }
    await completed;
  }
  if (failure && !(failure instanceof DOMException)) throw failure;
  const cause = transaction.error ?? (failure instanceof DOMException && failure.name !== "AbortError" && failure);
  throw cause ? storageError(cause, operationOf(mode)) : new Error(abortText);
}

/** The rows whose ids begin so. The snapshot store also holds whole saved days and files, too much to scan. */
export function idsStartingWith(prefix: string): IDBKeyRange {
  return IDBKeyRange.bound(prefix, `${prefix}\uffff`);
}
