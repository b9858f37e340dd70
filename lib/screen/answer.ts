/**
 * The server's answer to a write that goes through the outbox also online, for a form that waits for it:
 *
 *   const outcome = await answerTo(host, await save.send({ path, body, offline }));
 *
 * A refused write leaves the queue, since the form still has what was typed, and its next save would stand behind it.
 * Without a network, or over a line that answers nothing for long, the write stays "queued".
 */
import type { Host } from "../../contracts/host";
import { waitAtMost } from "../async";
import { AT_ONCE_MS, noteWaited } from "../net/waited-writes";
import { asRecord, asText } from "../parse";
import { type FollowedWrite, followWrite, presentWrites, type WriteFilter } from "./follow";
import type { Outcome } from "./outcome";

const PATIENCE_MS = 10_000;
const LAST_LOOK_MS = 2000;

const awaited = new Set<string>();

/** Whether a form waits for that write, and will say itself what became of it. */
export const isAwaited = (key: string) => awaited.has(key);

/** How the write has ended within that time. Undefined if it still waits; unless `isLast`, that is told only of a real wait. */
async function lookFor(
  host: Pick<Host, "signal">,
  key: string,
  patienceMs: number,
  isLast = false,
): Promise<FollowedWrite | undefined> {
  const ended = new AbortController();
  const ending = new Promise<FollowedWrite | undefined>((resolve) => {
    function hear(write: FollowedWrite): void {
      if (write.state !== "waiting") resolve(write);
      else if (isLast || write.delay || !navigator.onLine) resolve(undefined);
    }
    followWrite(host, key, hear, AbortSignal.any([ended.signal, host.signal]));
  });
  return waitAtMost(ending, patienceMs).finally(() => ended.abort());
}

/** Undefined while the write waits for a network. A busy phone may hear late of an answer, so this looks twice. */
export async function endingOf(
  host: Pick<Host, "signal">,
  key: string,
  patienceMs = PATIENCE_MS,
): Promise<FollowedWrite | undefined> {
  return (await lookFor(host, key, patienceMs)) ?? lookFor(host, key, LAST_LOOK_MS, true);
}

/**
 * For what has to stand on a record as this person's own changes leave it: its next change, or a form that is filled from the
 * server. False where one of them has to wait for the network.
 */
export async function areSettled(host: Pick<Host, "signal">, filter: WriteFilter): Promise<boolean> {
  const own = globalThis.TarkelPWA && (await waitAtMost(presentWrites(host, filter), AT_ONCE_MS));
  const waiting = own?.filter(({ state }) => state === "waiting") ?? [];
  const endings = await Promise.all(waiting.map(({ key }) => endingOf(host, key, AT_ONCE_MS)));
  return endings.every(Boolean);
}

export async function answerTo(
  host: Pick<Host, "signal">,
  outcome: Outcome,
  patienceMs = PATIENCE_MS,
): Promise<Outcome> {
  if (outcome.kind !== "queued" || !navigator.onLine) return outcome;
  const { key } = outcome;
  awaited.add(key);
  try {
    const ending = await endingOf(host, key, patienceMs);
    if (!ending) noteWaited(key);
    if (ending?.state === "confirmed") return { kind: "accepted", key, reply: ending.reply };
    if (ending?.state !== "refused") return outcome;
    const { message, entry } = ending;
    await globalThis.TarkelPWA?.discardRejected(entry);
    const kind = entry.conflict ? "conflict" : "refused";
    const { current, inShort, changedBy, changedAt } = asRecord(entry.conflict);
    const reply = { error: message, current, inShort, changedBy, changedAt };
    return { kind, key, message, status: 409, code: asText(entry.conflict?.code), reply };
  } finally {
    // Only now: the refused write has left the queue, and nobody else tells of it.
    awaited.delete(key);
  }
}
