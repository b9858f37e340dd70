import type { OutboxEntry } from "../../../contracts/outbox";
import { sleep, warnOnFailure } from "../../../lib/async";
import { domain } from "../../../lib/domain/offline-catalogue";
import { AT_ONCE_MS, hasWaited, isStoredHere, noteWaited } from "../../../lib/net/waited-writes";
import { asText } from "../../../lib/parse";
import { awaitedKeys, intentKey } from "./bodies";
import { transactOutbox } from "./database";
import { deliver, type Outcome, type Pass } from "./deliver";
import { accessFence } from "./fence";
import { isHeld } from "./hold";
import { isScopedWrite } from "./kinds";
import { changeWaiting, queuedEntries, readStored } from "./queue";
import { dueAt, isDue, OTHER_TABS_WAIT_MS, retryDelayMs } from "./retry";
import { maySendNow } from "./rights";
import { cancelRetryTimer, host, lockOfScreen, OFFLINE, refreshChip } from "./state";

const SHORTEST_WAIT_MS = 250;
const AFTER_FAILURE_MS = 5000;
const NEXT_IN_LINE = 2;
/** On a slow phone the screens look at the outbox again only after a rest. The chip says it at once. */
const TAKEN_BACK_MS = 3000;

interface PassRecord {
  outcomes: Map<OutboxEntry, Outcome>;
  /** The entries as they were last read. */
  entries: OutboxEntry[];
  /** Something unexpected, mostly the device's storage, ended the pass. */
  isBroken: boolean;
}

/** Storage that keeps failing cannot even note an entry's next try, so the page counts them. */
let brokenPasses = 0;
/** Somebody asked for a pass while one ran: what that one has passed over may be free to go by now. */
let isAskedAgain = false;

/** Arms the one timer for the earliest of these entries, but not sooner than `leastWaitMs`. */
function scheduleRetry(entries: OutboxEntry[], leastWaitMs = SHORTEST_WAIT_MS): void {
  cancelRetryTimer();
  if (document.hidden || !navigator.onLine || OFFLINE.paused) return;
  const times = entries.filter((entry) => entry.status === "pending" && maySendNow(entry)).map(dueAt);
  if (!times.length) return;
  OFFLINE._retryTimer = setTimeout(
    () => {
      OFFLINE._retryTimer = null;
      void flushQueue();
    },
    Math.max(leastWaitMs, Math.min(...times) - Date.now()),
  );
}

/** A full device refuses the note. This pass goes by the time all the same. */
async function setDue(entry: OutboxEntry, nextRetryAt: number): Promise<void> {
  entry.nextRetryAt = nextRetryAt;
  await changeWaiting(entry, () => ({ nextRetryAt })).catch(() => undefined);
}

/** What only waited for this write need not sit out its delay. */
async function wakeFollowers(delivered: OutboxEntry, entries: OutboxEntry[]): Promise<void> {
  const key = asText(delivered.body.clientKey);
  for (const entry of entries) {
    if (entry.status !== "pending" || !entry.nextRetryAt) continue;
    if (entry.meta.predecessorClientKey !== key && !awaitedKeys(entry).includes(key)) continue;
    await setDue(entry, 0);
  }
}

/** The next in line are told what they wait for. Doing so for a whole evening's chain would take longer than sending it. */
function standsFarBack(entry: OutboxEntry, unsent: Map<unknown, OutboxEntry>): boolean {
  let link: OutboxEntry | undefined = entry;
  for (let ahead = 0; link && ahead <= NEXT_IN_LINE; ahead++) {
    link = link.body.previousClientKey ? unsent.get(link.body.previousClientKey) : undefined;
  }
  return link !== undefined;
}

/** A form may stand open in another tab for an hour before its person presses again, and sends the write itself. */
async function leaveToOtherTabs(entries: OutboxEntry[]): Promise<void> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  const names = new Set(held.map(({ name }) => name));
  for (const entry of entries) {
    if (isDue(entry) && names.has(lockOfScreen(entry.id))) await setDue(entry, Date.now() + OTHER_TABS_WAIT_MS);
  }
}

const isLongUpload = ({ meta }: OutboxEntry) => meta.kind === "document-upload" || meta.kind === "expense-file";

/**
 * A file may take a quarter of an hour, and an evening's takings must not wait for it. What names it follows it, as does
 * all that is done in its domain later: a folder must not be gone before the document that was put into it.
 */
function quickFirst(entries: OutboxEntry[]): OutboxEntry[] {
  const late = new Set<OutboxEntry>();
  const lateKeys = new Set<string>();
  const lateDomains = new Set<string | undefined>();
  for (const entry of entries) {
    const isBehindUpload = lateDomains.has(domain(entry.path)) || awaitedKeys(entry).some((key) => lateKeys.has(key));
    if (!isLongUpload(entry) && !isBehindUpload) continue;
    late.add(entry);
    lateKeys.add(asText(entry.body.clientKey));
    if (isLongUpload(entry)) lateDomains.add(domain(entry.path));
  }
  return late.size ? [...entries.filter((entry) => !late.has(entry)), ...late] : entries;
}

const isDocument = ({ meta }: OutboxEntry) => meta.kind === "document-upload";
const isFolderDeletion = ({ body }: OutboxEntry) => body.offlineOperation === "document.folder.delete";

/** Also for another tab, or for a page that is gone: nobody else tells how it ends. */
function noteIfLate({ meta, attempts, body, createdAt }: OutboxEntry): void {
  const key = intentKey(body);
  const isLeftBehind = !isStoredHere(key) && Date.now() - createdAt > AT_ONCE_MS;
  if (!meta.madeOnline || attempts > 0 || isLeftBehind) noteWaited(key);
}

async function sendDue(pass: Pass, { entries, outcomes }: PassRecord): Promise<void> {
  const unsent = new Map(entries.map((entry) => [entry.body.clientKey, entry]));
  /** For its next try. It may have been put into a folder that is deleted after it. */
  let hasDocumentWaiting = false;
  await leaveToOtherTabs(entries);
  for (const listed of quickFirst(entries)) {
    // The next pass begins at once, with what has been written during the last upload.
    if (isAskedAgain && isLongUpload(listed) && [...outcomes.keys()].some(isLongUpload)) return;
    if (!navigator.onLine || !pass.fence.holds()) return;
    if (!isDue(listed) || !maySendNow(listed)) {
      hasDocumentWaiting ||= isDocument(listed) && listed.status === "pending";
      continue;
    }
    if (standsFarBack(listed, unsent) || (hasDocumentWaiting && isFolderDeletion(listed))) {
      outcomes.set(listed, "skipped");
      continue;
    }
    if (!outcomes.size) refreshChip("syncing");
    // A long pass outlives its list: another tab may have delivered, failed or removed the entry since.
    const entry = await transactOutbox(OFFLINE.STORE, "readonly", (open) => readStored(open, listed));
    if (!entry) unsent.delete(listed.body.clientKey);
    if (entry?.status !== "pending") continue;
    noteIfLate(entry);
    const outcome = await deliver(entry, pass);
    outcomes.set(entry, outcome);
    if (outcome === "stopped") return;
    hasDocumentWaiting ||= isDocument(entry) && outcome === "deferred";
    if (outcome !== "sent") continue;
    unsent.delete(entry.body.clientKey);
    await wakeFollowers(entry, entries);
  }
}

async function runPass(pass: Pass): Promise<PassRecord> {
  const record: PassRecord = { outcomes: new Map(), entries: [], isBroken: false };
  try {
    record.entries = await queuedEntries();
    await sendDue(pass, record);
    record.entries = await queuedEntries();
    record.isBroken = pass.hasUnnoted;
  } catch (error) {
    console.warn("[offline] the outbox pass broke off", error);
    record.isBroken = true;
  }
  return record;
}

function withOutcome({ outcomes }: PassRecord, wanted: Outcome): OutboxEntry[] {
  return [...outcomes].filter(([, outcome]) => outcome === wanted).map(([entry]) => entry);
}

function sayUnsent(): void {
  host().showToast("Часть записей не отправлена — нажми плашку «Не отправлено» под шапкой, чтобы повторить", "news");
}

/** A screen that follows its write may take a refused one back at once. It says so itself, and nothing is left to retry. */
async function sayIfLeft(failed: OutboxEntry[], { fence }: Pass): Promise<void> {
  await sleep(TAKEN_BACK_MS);
  const left = await queuedEntries();
  const isLeft = left.some(({ id, status }) => status === "failed" && failed.some((entry) => entry.id === id));
  if (isLeft && fence.holds()) sayUnsent();
}

function report(record: PassRecord, pass: Pass): void {
  const { showToast, refreshDayStatus, getState, getElements } = host();
  const [sent, failed] = [withOutcome(record, "sent"), withOutcome(record, "failed")];
  // What went out at once has ended in the words of its own action.
  const late = sent.filter(({ body }) => hasWaited(intentKey(body)));
  const hasFailure = record.isBroken || failed.length > 0;
  refreshChip(late.length && !hasFailure ? "synced" : undefined);
  if (record.isBroken) sayUnsent();
  else if (hasFailure) warnOnFailure("[offline] the outbox was not read again", () => sayIfLeft(failed, pass));
  else if (late.length) {
    showToast(late.length === 1 ? "Отложенная запись синхронизирована" : `Синхронизировано записей: ${late.length}`);
  }
  if ((hasFailure ? failed : sent).every(isScopedWrite)) return;
  const isTyping = getElements().saveState?.classList.contains("dirty");
  if (hasFailure && (getState().route !== "today" || isTyping)) return;
  warnOnFailure("[offline] the day was not read again", () => refreshDayStatus(true));
}

/** Entries that the pass skipped wait for something else than time; all others get their next pass. */
function planNextPass(record: PassRecord): void {
  brokenPasses = record.isBroken ? brokenPasses + 1 : 0;
  const skipped = new Set(isAskedAgain ? [] : withOutcome(record, "skipped").map(({ id }) => id));
  const waiting = record.entries.filter((entry) => !skipped.has(entry.id) && maySendNow(entry));
  if (record.isBroken) scheduleRetry(waiting, retryDelayMs(brokenPasses));
  else if (withOutcome(record, "stopped").length) scheduleRetry(waiting, AFTER_FAILURE_MS);
  else if (!waiting.some(isDue)) scheduleRetry(waiting);
  else {
    // At once, and so also in a hidden page, unless it is an entry that has just had its turn.
    const tried = new Set([...record.outcomes.keys()].map(({ id }) => id));
    if (waiting.some((entry) => isDue(entry) && !tried.has(entry.id))) void flushQueue();
    else scheduleRetry(waiting, isAskedAgain ? SHORTEST_WAIT_MS : AFTER_FAILURE_MS);
  }
}

/** One pass over the acting person's due entries, oldest first and long uploads last. It never rejects, and during a pass it returns at once. */
export async function flushQueue(): Promise<void> {
  isAskedAgain = OFFLINE.syncing;
  const fence = accessFence();
  if (OFFLINE.syncing || isHeld() || !navigator.onLine || !fence.holds()) return;
  OFFLINE.syncing = true;
  cancelRetryTimer();
  const pass = { fence, isSenderVerified: false, hasUnnoted: false };
  const record = await runPass(pass);
  OFFLINE.syncing = false;
  planNextPass(record);
  report(record, pass);
}
