/**
 * The device's copies of what the server holds: whole lists with names, phones and sums. When Anna signs out, hers are deleted.
 * What she has typed here and not sent yet is no copy: it stays, and is sent when she signs in again.
 */
import { resultOf } from "./device-database";
import { OUTBOX_DATABASE, OUTBOX_STORE, OUTBOX_WRITES, SNAPSHOT_STORE } from "./domain/outbox-place";
import { asRecord, asText } from "./parse";
import { HALF_COPY, isMirrored, PREFS_KEY, PREFS_OWNER, SUMS_TOLD, UNSENT_PREFS } from "./prefs";
import { renewRevokeStamp, SAVED_READS } from "./saved-reads-revoke";
import { readStored, readStoredJson, writeStored } from "./storage";

/** Typed drafts, and what unseals a waiting password. */
const OWN_WORK = /^(draft|own-draft|operation-draft|resource-draft|task-draft-files|security-\w+)\|/;
/** The server's receipts of somebody's writes. A later write of theirs may refer to one. */
const PROOF = /^(.+)\|(scoped|hiring)-confirmation\|/;

/** By a row's id in the snapshot store. An unknown kind of row counts as a copy, so that it never stays behind. */
export const isCopy = (id: string) => !OWN_WORK.test(id) && !PROOF.test(id);

/** Undefined if there is no outbox yet. Only the app itself creates it. */
export function openOutbox(): Promise<IDBDatabase | undefined> {
  return new Promise((resolve) => {
    const request = indexedDB.open(OUTBOX_DATABASE);
    request.onupgradeneeded = () => request.transaction?.abort();
    request.onerror = () => resolve(undefined);
    request.onsuccess = () => resolve(request.result);
  });
}

/** Answers whether a draft on this device still refers to the write of that key. */
async function namedByDrafts(snapshots: IDBObjectStore, ids: string[]): Promise<(key: string) => boolean> {
  const texts = Object.keys(localStorage).map((name) => readStored(name) ?? "");
  const forms = new Set<unknown>();
  for (const id of ids.filter((each) => each.startsWith("operation-draft|")))
    forms.add(asRecord(asRecord(await resultOf(snapshots.get(id))).value).clientKey);
  return (key) => forms.has(key) || texts.some((text) => text.includes(key));
}

/** The receipt without the records from before and after the write, which are copies. */
function bareProof(row: Record<string, unknown>): object {
  const { expectedCurrent: _before, ...body } = asRecord(row.body);
  const { offlineAfter: _after, ...receipt } = asRecord(row.receipt);
  return { ...row, body, receipt };
}

/**
 * Deletes the copies. A receipt stays as long as its person has writes waiting, or a draft that refers to it: without the
 * receipt the draft of a payout would seem unsent, and the payout would be made twice.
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
  // The browser closes it only after the transaction.
  database.close();
}

/** Layouts and notes. The account has them too, except for those that were not sent yet: they stay. */
function forgetNotes(): void {
  const owner = readStored(PREFS_OWNER);
  if (owner === null) return;
  const unsent = asRecord(readStoredJson(UNSENT_PREFS));
  // Before anything is deleted: the incomplete rest must never be sent to the account as if it were all.
  if (!owner.endsWith(HALF_COPY)) writeStored(PREFS_OWNER, owner + HALF_COPY);
  for (const key of Object.keys(localStorage)) {
    if (isMirrored(key) && key !== PREFS_KEY && !Object.hasOwn(unsent, key)) writeStored(key, null);
  }
}

/** To be called when the person has signed out, or somebody else has signed in. */
export async function forgetCopies(): Promise<void> {
  // From here on the saved reads are invalid, even if the device's storage does not answer and they cannot be deleted.
  renewRevokeStamp();
  indexedDB.deleteDatabase(SAVED_READS);
  writeStored(SUMS_TOLD, null);
  forgetNotes();
  await forgetRows(() => false);
}

/** For a device with several accounts, of which one has signed out. `ownMarks` are the parts by which this person's ids are known. */
export function forgetCopiesOfOthers(ownMarks: readonly string[]): Promise<void> {
  const marks = ownMarks.filter(Boolean);
  return forgetRows((id) => !id.includes("|") || marks.some((mark) => id.includes(mark)));
}
