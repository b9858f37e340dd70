import type { OutboxConflict, OutboxEntry } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { warnOnFailure } from "../../../lib/async";
import type { Answer } from "../../../lib/net/api";
import { needsManualReview } from "../../../lib/net/manual-review";
import { errorMessage } from "../../../lib/parse";
import { isOwnWriteOfAccount } from "./authority";
import { intentKey, noteOrder, notesOfSameDay } from "./bodies";
import { confirmScoped } from "./confirm";
import { announceConfirmed, describeEntry, notifyQueueChanged } from "./events";
import { failEntry } from "./fail";
import { type Fence, learnNewGrant, pauseAccess } from "./fence";
import { distrustIdentity } from "./identity-record";
import { judgeReply } from "./judge-reply";
import { isOwnWrite, isScopedWrite } from "./kinds";
import { presentHooks } from "./owners";
import { keepProvenWrite } from "./proven-writes";
import { changeQueued, deleteQueued, queuedEntries } from "./queue";
import { deferRetry } from "./retry";
import { maySendNow } from "./rights";
import { sendEntry } from "./send";
import { host } from "./state";
import { verifyCheck, verifyScoped, verifySender } from "./verify";

/** One entry's way through one pass. Only "stopped" concerns the entries behind it. */
export type Outcome = "sent" | "skipped" | "deferred" | "failed" | "stopped";

export interface Pass {
  fence: Fence;
  isSenderVerified: boolean;
  /** The device had no room for what became of an entry, so that one is sent again. */
  hasUnnoted: boolean;
}

/** Notes of one day arrive in the order they were written, so a failed one holds the later ones back. */
async function waitsForEarlierNote(note: OutboxEntry): Promise<boolean> {
  if (note.meta.kind !== "summary-note") return false;
  return notesOfSameDay(note, await queuedEntries()).some(
    (other) => other.body.clientKey === note.meta.predecessorClientKey || noteOrder(other) < noteOrder(note),
  );
}

async function verify(entry: OutboxEntry, pass: Pass): Promise<boolean> {
  if (isScopedWrite(entry)) return verifyScoped(entry, pass.fence.actor);
  if (entry.meta.kind === "check") return verifyCheck(entry, pass.fence.actor);
  if (entry.meta.kind === "addon-sale") return true;
  // Comments and expense files name no author: the server would take them from whoever is signed in.
  pass.isSenderVerified ||= (await verifySender(pass.fence)) !== undefined;
  return pass.isSenderVerified;
}

/** What was made without a network its screen may still change. False when it has just done so. */
async function fixContent(entry: OutboxEntry): Promise<boolean> {
  if (entry.meta.madeOnline !== false || entry.hasLeft) return true;
  // A full device refuses the mark, and delivery makes room.
  return changeQueued(entry, (stored) => Object.assign(stored, { hasLeft: true })).catch(() => true);
}

/** On a full phone nothing can be noted, and an evening's checks must get out all the same. */
async function delay(entry: OutboxEntry, pass: Pass, message: string, retryAfterMs?: number): Promise<void> {
  await deferRetry(entry, message, retryAfterMs).catch((error) => {
    console.warn("[offline] the device has not noted a write's next try", error);
    pass.hasUnnoted = true;
  });
}

async function defer(entry: OutboxEntry, pass: Pass, error: unknown): Promise<Outcome> {
  await delay(entry, pass, errorMessage(error, "Нет связи"));
  return "deferred";
}

async function fail(entry: OutboxEntry, pass: Pass, message: string, conflict?: OutboxConflict): Promise<Outcome> {
  try {
    return (await failEntry(entry, message, conflict)) ? "failed" : "skipped";
  } catch (error) {
    return defer(entry, pass, error);
  }
}

async function failOrDefer(entry: OutboxEntry, pass: Pass, error: unknown): Promise<Outcome> {
  if (!needsManualReview(error)) return defer(entry, pass, error);
  return fail(entry, pass, error.message, { message: error.message });
}

async function confirm(entry: OutboxEntry, reply: Reply): Promise<void> {
  const hooks = presentHooks(entry.meta.kind);
  if (!(await confirmScoped(entry, reply))) return;
  announceConfirmed(entry, reply);
  warnOnFailure("[offline] a confirmed section was not read again", () => hooks.confirmed?.(entry, reply));
}

/** A photographer's lists go by these receipts where there is no network. */
const isListed = ({ meta: { kind } }: OutboxEntry) => kind === "check" || kind === "addon-sale";

function end(entry: OutboxEntry, receipt: Reply): Promise<void> {
  if (isScopedWrite(entry)) return confirm(entry, receipt);
  return isListed(entry) ? keepProvenWrite(entry, receipt) : deleteQueued(entry.id);
}

async function accept(entry: OutboxEntry, pass: Pass, receipt: Reply): Promise<Outcome> {
  try {
    await end(entry, receipt);
  } catch (error) {
    return failOrDefer(entry, pass, error);
  }
  const { actorRef, path, body } = entry;
  notifyQueueChanged({ ...describeEntry(entry), actorRef, path, clientKey: intentKey(body), receipt });
  return "sent";
}

async function takeAnswer(entry: OutboxEntry, pass: Pass, answer: Answer): Promise<Outcome> {
  const verdict = judgeReply(entry, answer);
  switch (verdict.is) {
    case "accepted":
      return accept(entry, pass, answer.reply);
    case "unproven":
      await delay(entry, pass, verdict.message);
      return "deferred";
    case "unavailable":
      await delay(entry, pass, verdict.message, verdict.retryAfterMs);
      return "stopped";
    case "refused": {
      const reason = presentHooks(entry.meta.kind).refusalOf?.(answer.reply);
      const outcome = await fail(entry, pass, reason || verdict.message, verdict.conflict);
      if (answer.response.status === 403) learnNewGrant();
      return outcome;
    }
  }
}

export async function deliver(entry: OutboxEntry, pass: Pass): Promise<Outcome> {
  if (await waitsForEarlierNote(entry)) return "skipped";
  try {
    if (!(await verify(entry, pass))) return "skipped";
  } catch (error) {
    return (isScopedWrite(entry) ? defer : failOrDefer)(entry, pass, error);
  }
  const isStillOurs = () =>
    pass.fence.holds() && maySendNow(entry) && (!isOwnWrite(entry) || isOwnWriteOfAccount(entry));
  if (!(await fixContent(entry))) return "deferred";
  let answer: Answer;
  try {
    answer = await sendEntry(entry, isStillOurs);
  } catch (error) {
    const outcome = await failOrDefer(entry, pass, error);
    return outcome === "deferred" ? "stopped" : outcome;
  }
  // The session guard halts the page. Where it did not, the write has only met the person's own change of password.
  const isSignedOut = answer.response.status === 401 && host().getState().bootHalted;
  if (isSignedOut) (isScopedWrite(entry) ? distrustIdentity : pauseAccess)();
  return isStillOurs() ? takeAnswer(entry, pass, answer) : "stopped";
}
