/**
 * What became of a queued write, also after a reload and whichever tab sent it.
 *
 *   if (outcome.kind === "queued") followWrite(host, outcome.key, (write) => write.state === "confirmed" && adopt(write.id));
 *   followWrites(host, { entityKey: `employee:${id}` }, (writes) => paintCaption(standingOf(writes)), visit.signal);
 *   followWrites(host, { operation: "employee" }, (writes) => writes.some(isJustConfirmed) && roster.reload());
 *
 * A listener hears the present state first, then every change. Without a signal it outlives the visit.
 */
import type { Host } from "../../contracts/host";
import type { ActionsSnapshot, OutboxEntry, WriteBody } from "../../contracts/outbox";
import type { Reply } from "../../contracts/reply";
import { paced, warnOnFailure } from "../async";
import { asRecord, asText, isRecord } from "../parse";

type State =
  /** `delay` says why the last attempt did not get through. */
  | { state: "waiting"; delay: string }
  /** `baseline` is the `current` of the entity's next command. */
  | { state: "confirmed"; id: string; baseline: unknown; reply: Reply }
  /** The entry holds the conflict's details, and is what `discardRejected` takes. */
  | { state: "refused"; message: string; entry: OutboxEntry }
  /** Unknown where the device had nothing of it any more when somebody began to follow it. */
  | { state: "removed"; isUnknown?: boolean };

export type FollowedWrite = State & {
  key: string;
  /** Empty while only its ending has been heard of. */
  path: string;
  /** What was sent, to show in place of the record's fields while it waits. */
  body: WriteBody;
  /** It came into this state while it was followed, since the listener's last call. */
  isNews: boolean;
};

/** All that is named must fit. */
export interface WriteFilter {
  key?: string;
  /** The address or its beginning: "/api/tasks". */
  path?: string;
  entityKey?: string;
  /** An operation's name, or its first words: "workday.plan", "workday". */
  operation?: string;
  where?(body: WriteBody): boolean;
}

type Known = State & { key: string; path: string; body: WriteBody; order: number };

const OUTBOX_CHANGES = [
  "tarkel:offline-actions-outbox-changed",
  "tarkel:pwa-outbox-changed",
  "tarkel:hiring-outbox-changed",
] as const;

export const writeKeyOf = (body: WriteBody) => asText(body.clientKey ?? body.client_key);
const hasEnded = (write: State | undefined) => write?.state === "confirmed" || write?.state === "removed";

function fits(filter: WriteFilter, write: Pick<Known, "key" | "path" | "body">): boolean {
  const { key, path, entityKey, operation, where } = filter;
  const { body } = write;
  if (path !== undefined && !`${write.path}/`.startsWith(`${path}/`)) return false;
  if ((key !== undefined && key !== write.key) || (entityKey !== undefined && entityKey !== body.entityKey))
    return false;
  return (!operation || `${asText(body.offlineOperation)}.`.startsWith(`${operation}.`)) && (where?.(body) ?? true);
}

function confirmedBy(reply: Reply): State {
  const after = asRecord(reply.offlineAfter);
  const id = asText(reply.id ?? after.id ?? asRecord(after.rows).id);
  return { state: "confirmed", id, baseline: reply.offlineAfter, reply };
}

function stateOf(entry: OutboxEntry): State {
  if (entry.status === "pending") return { state: "waiting", delay: entry.lastError };
  return { state: "refused", message: entry.conflict?.message || entry.lastError, entry };
}

/** One that takes an entry's place once that is confirmed waits as long, and is never sent if that is refused. */
function nextStateOf(entry: OutboxEntry): State {
  return entry.status === "pending" ? stateOf(entry) : { state: "removed" };
}

function writesOf({ pending, confirmed }: ActionsSnapshot): Known[] {
  const facts = (path: string, body: WriteBody, order: number) => ({ key: writeKeyOf(body), path, body, order });
  return [
    ...pending.flatMap((entry) => {
      const { path, body, meta, createdAt } = entry;
      const order = meta.operationSequence ?? createdAt;
      const own = { ...stateOf(entry), ...facts(path, body, order) };
      return isRecord(meta.next)
        ? [own, { ...nextStateOf(entry), ...facts(path, { ...body, ...meta.next }, order) }]
        : [own];
    }),
    ...confirmed.map((row) => ({
      ...confirmedBy(row.receipt),
      ...facts(row.path, row.body, row.operationSequence ?? row.createdAt),
    })),
  ];
}

function signatureOf(write: Known): string {
  if (write.state === "waiting") return `waiting ${write.delay}`;
  return write.state === "refused" ? `refused ${write.message}` : write.state;
}

type Look = (writes: readonly Known[], reading: number) => void;

const FAILURE = "[offline] the followed writes could not be looked up";

const lookers = new Set<Look>();
let readings = 0;

/** Nothing from a paused outbox: it shows none, which does not mean that its writes are gone. */
async function tellOf(looks: readonly Look[]): Promise<void> {
  const reading = ++readings;
  const outbox = globalThis.TarkelPWA;
  if (!outbox) return;
  // In this order, a write that is confirmed in between is found twice and never missed.
  const pending = await outbox.queuedEntries();
  const { confirmed } = await outbox.actionsSnapshot();
  if (outbox.OFFLINE.paused || !outbox.actingRef()) return;
  const writes = writesOf({ pending, confirmed });
  for (const look of looks) warnOnFailure(FAILURE, () => look(writes, reading));
}

/**
 * Reads the outbox once for all followers, also after many changes. Whoever begins to follow during a reading hears only of the
 * next one: this one may be older than their write, and would show it as removed.
 */
const lookAgain = paced(FAILURE, () => tellOf([...lookers]));

/** The listener gets the fitting writes, oldest first, confirmed ones for as long as the device remembers them. */
export function followWrites(
  host: Pick<Host, "signal">,
  filter: WriteFilter,
  listener: (writes: FollowedWrite[]) => unknown,
  signal = host.signal,
): void {
  const known = new Map<string, Known>();
  let told: Map<string, string> | undefined;
  let newestReading = 0;
  /** By the key of a write that has ended, the last reading begun before that. It and earlier ones still show it as waiting. */
  const endedAt = new Map<string, number>();

  function tell(): void {
    const before = told;
    const differs = (write: Known) => before?.get(write.key) !== signatureOf(write);
    const writes = [...known.values()].sort((one, other) => one.order - other.order);
    if (before && !writes.some(differs)) return;
    told = new Map(writes.map((write) => [write.key, signatureOf(write)]));
    listener(
      writes.map(({ order, ...write }) => ({ ...write, isNews: Boolean(before) && differs({ order, ...write }) })),
    );
  }

  function look(writes: readonly Known[], reading: number): void {
    if (reading < newestReading || signal.aborted) return;
    newestReading = reading;
    const isFresh = ({ key }: Known) => reading > (endedAt.get(key) ?? 0);
    for (const write of writes) if (isFresh(write) && fits(filter, write)) known.set(write.key, write);
    tell();
  }

  /** Notes an ending as the outbox announces it: afterwards it may have no record of the write. */
  function note(ending: State, key: string, body = known.get(key)?.body ?? {}): void {
    const path = known.get(key)?.path ?? "";
    if (!fits(filter, { key, path, body }) || known.get(key)?.state === "confirmed") return;
    known.set(key, { ...ending, key, path, body, order: known.get(key)?.order ?? Date.now() });
    endedAt.set(key, readings);
  }

  function onChange({ detail }: WindowEventMap[(typeof OUTBOX_CHANGES)[number]]): void {
    if (detail?.receipt && detail.clientKey) note(confirmedBy(detail.receipt), detail.clientKey);
    lookAgain();
  }

  function onEnding({ detail }: CustomEvent<{ clientKey: string; body: WriteBody; receipt?: Reply }>): void {
    note(detail.receipt ? confirmedBy(detail.receipt) : { state: "removed" }, detail.clientKey, detail.body);
    lookAgain();
  }

  for (const type of OUTBOX_CHANGES) addEventListener(type, onChange, { signal });
  addEventListener("tarkel:offline-actions-confirmed", onEnding, { signal });
  addEventListener("tarkel:offline-actions-removed", onEnding, { signal });
  if (signal.aborted) return;
  lookers.add(look);
  signal.addEventListener("abort", () => lookers.delete(look));
  warnOnFailure(FAILURE, () => tellOf([look]));
}

/** For a decision that must not stand on what a listener heard a moment ago. */
export function presentWrites(host: Pick<Host, "signal">, filter: WriteFilter): Promise<FollowedWrite[]> {
  const ended = new AbortController();
  return new Promise((resolve) => {
    const hear = (writes: FollowedWrite[]) => {
      ended.abort();
      resolve(writes);
    };
    followWrites(host, filter, hear, ended.signal);
  });
}

/**
 * One write, until it is confirmed or removed. A key that the device does not know counts as removed; an offline
 * command's confirmation is remembered for two days, a plain entry's not at all, so do not keep their keys longer.
 */
export function followWrite(
  host: Pick<Host, "signal">,
  key: string,
  listener: (write: FollowedWrite) => unknown,
  signal = host.signal,
): void {
  const ended = new AbortController();
  if (signal.aborted) return;
  signal.addEventListener("abort", () => ended.abort(), { signal: ended.signal });

  function hear([
    write = { state: "removed", isUnknown: true, key, path: "", body: {}, isNews: false },
  ]: FollowedWrite[]): void {
    if (hasEnded(write)) ended.abort();
    listener(write);
  }

  followWrites(host, { key }, hear, ended.signal);
}

/** What an entity's caption says: a refusal holds back all that follows it, else the newest write that counts. */
export function standingOf(writes: readonly FollowedWrite[]): FollowedWrite | undefined {
  return (
    writes.find(({ state }) => state === "refused") ??
    writes.findLast(({ state }) => state === "waiting") ??
    writes.at(-1)
  );
}

export function isJustConfirmed({ state, isNews }: FollowedWrite): boolean {
  return state === "confirmed" && isNews;
}
