import type { OutboxEntry } from "../../../contracts/outbox";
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

async function defer(entry: OutboxEntry, error: unknown): Promise<Outcome> {
  await deferRetry(entry, errorMessage(error, "Нет связи"));
  return "deferred";
}

async function failOrDefer(entry: OutboxEntry, error: unknown): Promise<Outcome> {
  if (!needsManualReview(error)) return defer(entry, error);
  return (await failEntry(entry, error.message, { message: error.message })) ? "failed" : "skipped";
}

async function confirm(entry: OutboxEntry, reply: Reply): Promise<void> {
  const hooks = presentHooks(entry.meta.kind);
  if (!(await confirmScoped(entry, reply))) return;
  announceConfirmed(entry, reply);
  warnOnFailure("[offline] a confirmed section was not read again", () => hooks.confirmed?.(entry, reply));
}

async function accept(entry: OutboxEntry, receipt: Reply): Promise<Outcome> {
  if (isScopedWrite(entry)) {
    try {
      await confirm(entry, receipt);
    } catch (error) {
      return failOrDefer(entry, error);
    }
  } else {
    await deleteQueued(entry.id);
  }
  const { actorRef, path, body } = entry;
  notifyQueueChanged({ ...describeEntry(entry), actorRef, path, clientKey: intentKey(body), receipt });
  return "sent";
}

async function takeAnswer(entry: OutboxEntry, answer: Answer): Promise<Outcome> {
  const verdict = judgeReply(entry, answer);
  switch (verdict.is) {
    case "accepted":
      return accept(entry, answer.reply);
    case "unproven":
      await deferRetry(entry, verdict.message);
      return "deferred";
    case "unavailable":
      await deferRetry(entry, verdict.message, verdict.retryAfterMs);
      return "stopped";
    case "refused": {
      const reason = presentHooks(entry.meta.kind).refusalOf?.(answer.reply);
      const isFailed = await failEntry(entry, reason || verdict.message, verdict.conflict);
      if (answer.response.status === 403) learnNewGrant();
      return isFailed ? "failed" : "skipped";
    }
  }
}

export async function deliver(entry: OutboxEntry, pass: Pass): Promise<Outcome> {
  if (await waitsForEarlierNote(entry)) return "skipped";
  try {
    if (!(await verify(entry, pass))) return "skipped";
  } catch (error) {
    return isScopedWrite(entry) ? defer(entry, error) : failOrDefer(entry, error);
  }
  const isStillOurs = () =>
    pass.fence.holds() && maySendNow(entry) && (!isOwnWrite(entry) || isOwnWriteOfAccount(entry));
  if (!(await fixContent(entry))) return "deferred";
  let answer: Answer;
  try {
    answer = await sendEntry(entry, isStillOurs);
  } catch (error) {
    const outcome = await failOrDefer(entry, error);
    return outcome === "deferred" ? "stopped" : outcome;
  }
  // The session guard halts the page. Where it did not, the write has only met the person's own change of password.
  const isSignedOut = answer.response.status === 401 && host().getState().bootHalted;
  if (isSignedOut) (isScopedWrite(entry) ? distrustIdentity : pauseAccess)();
  return isStillOurs() ? takeAnswer(entry, answer) : "stopped";
}
