// The lists and catalogues of a city that the person may write in: read through, kept, and answered without a network.
import type { ScopedConfirmation } from "../../../contracts/outbox";
import { peekText } from "../../../lib/net/reply-text";
import { ownUrl } from "../../../lib/net/request";
import { hiringActionsSnapshot } from "../outbox/confirmations";
import { type OpenTransaction, transactOutbox } from "../outbox/database";
import { hiringListOf } from "../outbox/domain-rules";
import { notifyQueueChanged } from "../outbox/events";
import { accessFence, actingProfile, type Fence } from "../outbox/fence";
import { forgetIdentitySoon, isWithinLease, leasedIdentity, snapshotRow } from "../outbox/identity-record";
import { isKeptAlready, knownTurn, parsedForCopy, putCopy, takeTurn } from "../outbox/live-copies";
import { resourceEngine } from "../outbox/owners";
import { canWriteCity } from "../outbox/rights";
import { OFFLINE } from "../outbox/state";

/**
 * The captured word is also the key of the array in the reply: `/api/hiring/sources` gives
 * `sources`, while `/api/leads/7` does not match and is passed through without a copy.
 */
const KEPT = /^\/api\/(?:hiring\/)?(leads|interviews|sources|recruiters)$/;
const NOT_KEPT = "Не удалось обновить сохранённый список";

interface Snapshot {
  id: string;
  schema: 1;
  actorRef: string;
  personalScope: string | undefined;
  payload: Record<string, unknown>;
  savedAt: number;
}

type Request = (path: string, init?: RequestInit) => Promise<Response>;

/** A device that cannot store still reads. */
const orNothing = <Result>(work: Promise<Result>) => work.catch(() => undefined);

/**
 * Answers undefined both when keeping is not allowed and when storage fails, so a read never
 * breaks on its copy. Permission is asked before the transaction and again at its end, as it may
 * be withdrawn while the change runs.
 */
async function changeCopies<Result>(
  mayKeep: () => boolean,
  change: (store: IDBObjectStore, read: OpenTransaction["read"]) => Promise<Result>,
): Promise<Result | undefined> {
  async function changeWhileAllowed({ store, read }: OpenTransaction): Promise<Result> {
    const result = await change(store(OFFLINE.SNAPSHOTS), read);
    // An error undoes the change.
    if (!mayKeep()) throw new Error(NOT_KEPT);
    return result;
  }
  const work = () =>
    transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", changeWhileAllowed, NOT_KEPT, { writesCopies: true });
  return mayKeep() ? orNothing(work()) : undefined;
}

/**
 * A copy is served only to the same actor in the same personal scope, while both the copy and the
 * saved identity are within their lease.
 */
async function savedCopy(id: string, fence: Fence): Promise<Response | undefined> {
  const row = await snapshotRow<Partial<Snapshot>>(id);
  const isOwn = row?.schema === 1 && row.actorRef === fence.actor && row.personalScope === resourceEngine()?.scope();
  if (!isOwn || !isWithinLease(row.savedAt) || !(await leasedIdentity(fence))) return undefined;
  // `offlineSavedAt` tells readers that this is a copy: `readHiring` will not store such a payload
  // as a fresh one.
  return Response.json({ ...row.payload, offlineSavedAt: row.savedAt }, { headers: { "X-Tarkel-Offline": "saved" } });
}

export function savedHiring(path: string): Promise<Response | undefined> {
  const fence = accessFence();
  return fence.holds() ? savedCopy(`${fence.actor}|${path}`, fence) : Promise.resolve(undefined);
}

async function confirmationsOf(list: string, city: string | null): Promise<ScopedConfirmation[]> {
  const { confirmed } = await hiringActionsSnapshot();
  return confirmed.filter((row) => row.city === city && hiringListOf(row) === list);
}

/** Only those from before the read began: a later one may be newer than the reply. */
async function dropShown(rows: ScopedConfirmation[]): Promise<void> {
  if (!rows.length) return;
  await transactOutbox(OFFLINE.SNAPSHOTS, "readwrite", ({ store }) => {
    for (const { id } of rows) store(OFFLINE.SNAPSHOTS).delete(id);
  });
  notifyQueueChanged({ kind: "hiring-command" });
}

export async function readHiring(request: Request, path: string, init?: RequestInit): Promise<Response> {
  const url = ownUrl(path);
  const [, member] = KEPT.exec(url?.pathname ?? "") ?? [];
  const city = url?.searchParams.get("city") ?? null;
  const fence = accessFence();
  if (!member || !fence.holds() || !canWriteCity(actingProfile(), city)) return request(path, init);

  // The whole path with its query is part of the id, so differently filtered lists are kept as
  // separate copies.
  const id = `${fence.actor}|${path}`;
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const mayKeep = () => fence.holds() && isAccessOn();
  // Both are settled before the request goes out. Confirmations are gathered only for a path with
  // a single query parameter: `?city=a` qualifies, `?city=a&status=new` does not, since a narrowed
  // list may leave out the confirmed card.
  const [turn, confirmations] = await Promise.all([
    knownTurn(id) ?? changeCopies(mayKeep, (store, read) => takeTurn(store, read, id)),
    url && [...url.searchParams].length === 1 ? orNothing(confirmationsOf(member, city)) : undefined,
  ]);
  let response: Response;
  try {
    response = await request(path, init);
  } catch (error) {
    // `fetch` reports a lost connection as a TypeError. An aborted request gets no copy, and
    // neither does an error status from the server, which arrives as a response and not as an
    // exception.
    const isLineDown = error instanceof TypeError && !init?.signal?.aborted && mayKeep();
    const copy = isLineDown && (await orNothing(savedCopy(id, fence)));
    if (copy) return copy;
    throw error;
  }
  // The refusal itself still goes back to the caller; just the saved identity is dropped.
  if ([401, 403].includes(response.status)) forgetIdentitySoon();
  const text = response.ok ? await peekText(response).catch(() => "") : "";
  const payload = parsedForCopy(text);
  const isFresh = payload.ok === true && !("offlineSavedAt" in payload);
  // A reply for another city, or without the expected array, is returned but neither kept nor
  // allowed to clear confirmations.
  if (!isFresh || payload.city !== city || !Array.isArray(payload[member])) return response;
  const personalScope = resourceEngine()?.scope();
  const snapshot: Snapshot = { id, schema: 1, actorRef: fence.actor, personalScope, payload, savedAt: Date.now() };
  // Without a turn nothing is stored, and a list that the device already holds is not written a
  // second time.
  if (turn && !isKeptAlready(snapshot, payload)) {
    await changeCopies(mayKeep, (store, read) => putCopy(store, read, snapshot, payload, turn));
  }
  // Runs even when the list was not rewritten, because the fresh reply is on its way to the screen
  // either way. A failure here does not spoil the read.
  await orNothing(dropShown(confirmations ?? []));
  return response;
}
