/**
 * A local-storage record that survives a killed browser. The browser writes local storage to disk up to a minute late,
 * while a completed database transaction is there at once, so the record is kept in both.
 *
 *   await restoreDurable("tarkel:check:pending:");       once, before the first read under that prefix
 *   const intent = readDurable(key);
 *   if (await writeDurable(key, text).kept) …            only now may it be called "saved on the device"
 *   writeDurable(key, null);                             a removal too, or the record would come back
 *
 * The record stays plain text under its own key. Nothing here rejects, and only the `Storage` at the end throws.
 */
import { waitAtMost } from "./async";
import { deviceDatabase } from "./device-database";
import { WEEK_MS } from "./durations";
import { asNumber } from "./parse";
import { readStored, storedKeys, writeStored } from "./storage";

interface Version {
  key: string;
  /** Null for a removal. */
  text: string | null;
  stamp: number;
}

interface DurableWrite {
  /** Local storage took it. */
  stored: boolean;
  /** True once the database holds it. */
  kept: Promise<boolean>;
}

const DATABASE = "tarkel-durable-records-v1";
const STORE = "records";
const STAMP_PREFIX = "tarkel:durable-stamp:";
const WAIT_MS = 3000;
const KEEP_REMOVALS_MS = WEEK_MS;

const device = deviceDatabase(DATABASE, (database) => database.createObjectStore(STORE, { keyPath: "key" }));

/** What a full local storage refused. */
const overflow = new Map<string, Version>();
const restoredPrefixes = new Set<string>();
const restores = new Map<string, Promise<boolean>>();
/** Keys typed during a transaction share the next one. */
let nextBatch: { versions: Map<string, Version>; kept: Promise<boolean> } | undefined;
let lastBatch: Promise<unknown> = Promise.resolve();

/** Making the database takes a new device a good while, which can pass before anything waits for it. */
export function prepareDurable(): void {
  device.connect().catch(() => undefined);
}

/** Answers whether the transaction completed in time. A slow one still completes later. */
async function transact(work: (store: IDBObjectStore) => void): Promise<boolean> {
  const outcome = device.transact("readwrite", STORE, work).then(
    () => true,
    () => false,
  );
  return (await waitAtMost(outcome, WAIT_MS)) ?? false;
}

/** Encoded, so that nobody who searches the storage for records by a part of their key finds a stamp. */
function stampKey(key: string): string {
  return STAMP_PREFIX + encodeURIComponent(key);
}

function localVersion(key: string): Version {
  const stamp = asNumber(readStored(stampKey(key)));
  const refused = overflow.get(key);
  return refused && refused.stamp >= stamp ? refused : { key, text: readStored(key), stamp };
}

function storeLocally(version: Version): boolean {
  const { key, text, stamp } = version;
  const stored = writeStored(key, text);
  if (stored && writeStored(stampKey(key), String(stamp))) overflow.delete(key);
  else overflow.set(key, version);
  return stored;
}

/** Another tab may have written a newer one meanwhile. */
function putUnlessOlder(store: IDBObjectStore, version: Version): void {
  const request: IDBRequest<Version | undefined> = store.get(version.key);
  request.onsuccess = () => (request.result?.stamp ?? 0) <= version.stamp && store.put(version);
}

function mirror(version: Version): Promise<boolean> {
  if (!nextBatch) {
    const versions = new Map<string, Version>();
    const kept = lastBatch.then(() => {
      nextBatch = undefined;
      return transact((store) => {
        for (const each of versions.values()) putUnlessOlder(store, each);
      });
    });
    nextBatch = { versions, kept };
    lastBatch = kept;
  }
  nextBatch.versions.set(version.key, version);
  return nextBatch.kept;
}

export function readDurable(key: string): string | null {
  return localVersion(key).text;
}

function writeVersion(version: Version): DurableWrite {
  return { stored: storeLocally(version), kept: mirror(version) };
}

/** `null` removes the record. */
export function writeDurable(key: string, text: string | null): DurableWrite {
  // The device's clock may have been set back.
  return writeVersion({ key, text, stamp: Math.max(Date.now(), localVersion(key).stamp + 1) });
}

/**
 * Removes what this page sees. Where local storage is full, a newer record of another tab is in the database alone, and
 * that one stays.
 */
function removeSeen(key: string): DurableWrite {
  return writeVersion({ key, text: null, stamp: localVersion(key).stamp + 1 });
}

/** The keys under the prefix that hold a record. */
export function durableKeys(prefix: string): string[] {
  const keys = new Set([...storedKeys(), ...overflow.keys()]);
  // Only what local storage has refused may be a removal. The others need not be read: together they can be very long.
  return [...keys].filter((key) => key.startsWith(prefix) && (!overflow.has(key) || readDurable(key) !== null));
}

function reconcile(store: IDBObjectStore, kept: Version): void {
  const local = localVersion(kept.key);
  const newer = kept.stamp > local.stamp ? kept : local;
  if (newer === kept) storeLocally(kept);
  else if (local.stamp !== kept.stamp || local.text !== kept.text) store.put(local);
  if (newer.text === null && Date.now() - newer.stamp > KEEP_REMOVALS_MS) {
    store.delete(kept.key);
    writeStored(stampKey(kept.key), null);
  }
}

async function restore(prefix: string): Promise<boolean> {
  const isRestored = await transact((store) => {
    const request: IDBRequest<Version[]> = store.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`));
    request.onsuccess = () => {
      const known = new Set(request.result.map(({ key }) => key));
      for (const kept of request.result) reconcile(store, kept);
      const unmirrored = durableKeys(prefix).filter((key) => !known.has(key) && !key.startsWith(STAMP_PREFIX));
      for (const key of unmirrored) store.put(localVersion(key));
    };
  });
  if (isRestored) restoredPrefixes.add(prefix);
  return isRestored;
}

/** Gives both places the newer version of every record under the prefix. False when the database was not reached. */
export function restoreDurable(prefix: string): Promise<boolean> {
  const running = restores.get(prefix) ?? restore(prefix).finally(() => restores.delete(prefix));
  restores.set(prefix, running);
  return running;
}

/** Once is enough for a page: a kill that local storage would not survive ends the page too. */
export function wasRestored(prefix: string): boolean {
  return restoredPrefixes.has(prefix);
}

/** The records under a prefix, for code that is written against local storage. Like that, `setItem` throws when full. */
export function durableStorage(prefix: string): { storage: Storage; whenKept(): Promise<unknown> } {
  let kept: Promise<unknown> = Promise.resolve();

  function write(key: string, text: string | null): boolean {
    const written = writeDurable(key, text);
    kept = written.kept;
    return written.stored;
  }

  const storage: Storage = {
    get length() {
      return durableKeys(prefix).length;
    },
    key: (index) => durableKeys(prefix)[index] ?? null,
    getItem: readDurable,
    setItem(key, text) {
      if (!write(key, text)) throw new DOMException("Local storage is full", "QuotaExceededError");
    },
    removeItem(key) {
      kept = removeSeen(key).kept;
    },
    clear() {
      for (const key of durableKeys(prefix)) write(key, null);
    },
  };
  return { storage, whenKept: () => kept };
}
