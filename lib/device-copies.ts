/**
 * The device's copies of what the server holds: whole lists with names, phones and sums. They go with the person who read
 * them. What somebody has made here and not handed in yet is no copy: it stays, and leaves under their account alone.
 */
import { resultOf } from "./device-database";
import { OUTBOX_DATABASE, OUTBOX_STORE, OUTBOX_WRITES, SNAPSHOT_STORE } from "./domain/outbox-place";
import { asRecord, asText } from "./parse";
import { HALF_COPY, isMirrored, PREFS_KEY, PREFS_OWNER, SUMS_TOLD, UNSENT_PREFS } from "./prefs";
import { renewRevokeStamp, SAVED_READS } from "./saved-reads-revoke";
import { readStored, readStoredJson, writeStored } from "./storage";

/** Typed drafts, and what unseals a waiting password. */
const OWN_WORK = /^(draft|own-draft|operation-draft|resource-draft|task-draft-files|security-\w+)\|/;
/** What the server has proven of somebody's writes: the next one may name it. */
const PROOF = /^(.+)\|(scoped|hiring)-confirmation\|/;

/** Of a row in the snapshot store. What is not known here is a copy, so that a new kind of row cannot stay behind. */
export const isCopy = (id: string) => !OWN_WORK.test(id) && !PROOF.test(id);

/** Nothing where the app has made none: only it may. */
export function openOutbox(): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    const request = indexedDB.open(OUTBOX_DATABASE);
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onerror = () => resolve(undefined);
    request.onsuccess = () => resolve(request.result);
  });
}

/** The keys that something typed on this device still names: a form without a network, or a screen's draft. */
async function namedByDrafts(snapshots: IDBObjectStore, ids: string[]): Promise<(key: string) => boolean> {
  const texts = Object.keys(localStorage).map((name) => readStored(name) ?? "");
  const forms = new Set<unknown>();
  for (const id of ids.filter((each) => each.startsWith("operation-draft|")))
    forms.add(asRecord(asRecord(await resultOf(snapshots.get(id))).value).clientKey);
  return (key) => forms.has(key) || texts.some((text) => text.includes(key));
}

/** Without the lists that the write stood on and has left behind. */
function bareProof(row: Record<string, unknown>): object {
  const { expectedCurrent: _before, ...body } = asRecord(row.body);
  const { offlineAfter: _after, ...receipt } = asRecord(row.receipt);
  return { ...row, body, receipt };
}

/**
 * A proof stays as long as a write of its person waits. One that a draft waits for stays too: the draft would else take its
 * write for a removed one, and a payout would be made twice.
 */
async function forgetRows(isKept: (id: string) => boolean): Promise<void> {
  const database = await openOutbox();
  if (!database) return;
  const transaction = database.transaction([OUTBOX_STORE, SNAPSHOT_STORE], "readwrite");
  const snapshots = transaction.objectStore(SNAPSHOT_STORE);
  const waiting = await resultOf(transaction.objectStore(OUTBOX_STORE).getAll());
  const authors = new Set(waiting.map((entry) => asRecord(entry).actorRef));
  const ids = (await resultOf(snapshots.getAllKeys())).map(String);
  const gone = ids.filter((id) => {
    const author = PROOF.exec(id)?.[1];
    return !isKept(id) && (author === undefined ? isCopy(id) : !authors.has(author));
  });
  const isNamed = await namedByDrafts(snapshots, ids);
  for (const id of gone) {
    const proof = PROOF.test(id) ? asRecord(await resultOf(snapshots.get(id))) : {};
    const key = asText(asRecord(proof.body).clientKey);
    if (key && isNamed(key)) snapshots.put(bareProof(proof));
    else snapshots.delete(id);
  }
  transaction.addEventListener("complete", () => new BroadcastChannel(OUTBOX_WRITES).postMessage(null));
  // Once all this is done.
  database.close();
}

/** Their account has them too, except for what it has not heard of yet. */
function forgetNotes(): void {
  const owner = readStored(PREFS_OWNER);
  if (owner === null) return;
  const unsent = asRecord(readStoredJson(UNSENT_PREFS));
  // First: what is left must not pass for the whole, or it would replace the account's.
  if (!owner.endsWith(HALF_COPY)) writeStored(PREFS_OWNER, owner + HALF_COPY);
  for (const key of Object.keys(localStorage)) {
    if (isMirrored(key) && key !== PREFS_KEY && !Object.hasOwn(unsent, key)) writeStored(key, null);
  }
}

/** Nobody is signed in here any more, or somebody else is. */
export async function forgetCopies(): Promise<void> {
  // At once, and for good even where the device's storage does not answer.
  renewRevokeStamp();
  indexedDB.deleteDatabase(SAVED_READS);
  writeStored(SUMS_TOLD, null);
  forgetNotes();
  await forgetRows(() => false);
}

/** An account has left a device where this page's person goes on working. Their own rows have one of the marks in their ids. */
export function forgetCopiesOfOthers(ownMarks: readonly string[]): Promise<void> {
  const marks = ownMarks.filter(Boolean);
  return forgetRows((id) => !id.includes("|") || marks.some((mark) => id.includes(mark)));
}
