import { waitAtMost } from "./async";

/** A browser whose storage has got stuck never answers. Whoever waits for it must hear that, or nothing would go on. */
export const OPEN_LIMIT_MS = 10_000;

/** The only thing that may be awaited inside a transaction: it ends at the first other wait. */
export function resultOf<Result>(request: IDBRequest<Result>): Promise<Result> {
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** True once it is on the disk. A browser that closes the connection, as on a full disk, need not say how a transaction ended. */
export function isCompleted(transaction: IDBTransaction): Promise<boolean> {
  const ending = new AbortController();
  const { signal } = ending;
  return new Promise<boolean>((resolve) => {
    transaction.addEventListener("complete", () => resolve(true), { signal });
    transaction.addEventListener("abort", () => resolve(false), { signal });
    transaction.db.addEventListener("close", () => resolve(false), { signal });
  }).finally(() => ending.abort());
}

/** Of the device's storage, as the outbox reports it: no better line would mend that. */
export function isStorageFailure(error: unknown): boolean {
  return error instanceof Error && ["QuotaExceededError", "OfflineStorageError"].includes(error.name);
}

/** One connection to a database of this device, opened at the first use and again after it was lost. */
export function deviceDatabase(name: string, createStores: (database: IDBDatabase) => void, onBlocked?: () => void) {
  let connection: Promise<IDBDatabase> | undefined;

  function forget(): void {
    connection = undefined;
  }

  function open(): Promise<IDBDatabase> {
    return new Promise((resolve, reject) => {
      const request = indexedDB.open(name, 1);
      request.onupgradeneeded = () => createStores(request.result);
      request.onblocked = () => {
        onBlocked?.();
        reject(new Error("Хранилище недоступно"));
      };
      request.onerror = () => reject(request.error);
      request.onsuccess = () => {
        const database = request.result;
        database.onclose = database.onversionchange = () => {
          database.close();
          forget();
        };
        resolve(database);
      };
    });
  }

  async function openInTime(): Promise<IDBDatabase> {
    const database = await waitAtMost(open(), OPEN_LIMIT_MS);
    if (!database) throw new Error("Хранилище недоступно");
    return database;
  }

  function connect(): Promise<IDBDatabase> {
    connection ??= openInTime();
    return connection;
  }

  return {
    connect,
    /** Answers what `work` gave once it is on the disk: a request has its result by then. */
    async transact<Outcome>(
      mode: IDBTransactionMode,
      store: string,
      work: (store: IDBObjectStore) => Outcome,
    ): Promise<Outcome> {
      try {
        const transaction = (await connect()).transaction(store, mode, { durability: "strict" });
        const completed = isCompleted(transaction);
        const outcome = work(transaction.objectStore(store));
        if (!(await completed)) throw transaction.error ?? new Error("Хранилище устройства недоступно");
        return outcome;
      } catch (error) {
        forget();
        throw error;
      }
    },
    /** After a failure, so that the next use opens it anew. */
    forget,
  };
}
