// The lists and catalogues of a city that the person may write in: read through, kept, and answered without a network.
import type { ScopedConfirmation } from "../../../contracts/outbox";
import { peekText } from "../../../lib/net/reply-text";
import { ownUrl } from "../../../lib/net/request";
import { asRecord, parseJson } from "../../../lib/parse";
import { pwaHiringActionsSnapshot } from "../outbox/confirmations";
import { pwaTransact } from "../outbox/database";
import { hiringListOf } from "../outbox/domain-rules";
import { pwaNotifyQueueChanged } from "../outbox/events";
import { type Fence, pwaFence, pwaHiringProfile } from "../outbox/fence";
import { forgetIdentitySoon, isWithinLease, leasedIdentity, pwaHiringSnapshot } from "../outbox/identity-record";
import { resourceEngine } from "../outbox/owners";
import { pwaHiringCanWrite } from "../outbox/rights";
import { PWA } from "../outbox/state";

const KEPT = /^\/api\/(?:hiring\/)?(leads|interviews|sources|recruiters)$/;
/** A reply that only repeats the stored list renews its time no more often than this. */
const RENEWAL_GAP_MS = 30_000;
const REMEMBERED_LISTS = 4;
const NOT_KEPT = "Не удалось обновить сохранённый список";

interface Snapshot {
  schema: 1;
  actorRef: string;
  personalScope: string | undefined;
  payload: Record<string, unknown>;
  savedAt: number;
}

/** Apart from the list itself, which is long: in the database, so that of two tabs' reads too only the later one is kept. */
interface Turn {
  asked: number;
  /** The request whose reply the device holds. */
  kept?: number;
}

type Request = (path: string, init?: RequestInit) => Promise<Response>;

/** What this page has stored last of each list: a live one comes every few seconds, mostly as it came before. */
const lastStored = new Map<string, { text: string; snapshot: Snapshot; turn: number }>();

const turnId = (id: string) => `hiring-turn|${id}`;

function pwaHiringReadStart(id: string): Promise<number> {
  return pwaTransact(
    PWA.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const turn = await read<Turn | undefined>(store(PWA.SNAPSHOTS).get(turnId(id)));
      const asked = (turn?.asked ?? 0) + 1;
      store(PWA.SNAPSHOTS).put({ ...turn, id: turnId(id), asked });
      return asked;
    },
    NOT_KEPT,
  );
}

async function pwaHiringReadSave(id: string, text: string, snapshot: Snapshot, own: number, isCurrent: () => boolean) {
  const last = lastStored.get(id);
  const age = snapshot.savedAt - (last?.snapshot.savedAt ?? 0);
  const repeats = last?.text === text && last.snapshot.personalScope === snapshot.personalScope;
  const isStored = await pwaTransact(
    PWA.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const snapshots = store(PWA.SNAPSHOTS);
      const turn = await read<Turn | undefined>(snapshots.get(turnId(id)));
      if (!isCurrent() || turn?.asked !== own) return false;
      // Another tab may have stored another list since, and a sign-out may have erased this one.
      const stands = repeats && age >= 0 && age < RENEWAL_GAP_MS && turn.kept === last.turn;
      if (stands && (await read(snapshots.getKey(id))) !== undefined) return false;
      snapshots.put({ ...snapshot, id });
      snapshots.put({ id: turnId(id), asked: own, kept: own });
      return true;
    },
    NOT_KEPT,
  );
  if (!isStored) return;
  lastStored.delete(id);
  lastStored.set(id, { text, snapshot, turn: own });
  const [oldest] = lastStored.keys();
  if (oldest && lastStored.size > REMEMBERED_LISTS) lastStored.delete(oldest);
}

async function savedCopy(id: string, fence: Fence): Promise<Response | undefined> {
  const row = await pwaHiringSnapshot<Partial<Snapshot>>(id);
  const isOwn = row?.schema === 1 && row.actorRef === fence.actor && row.personalScope === resourceEngine()?.scope();
  if (!isOwn || !isWithinLease(row.savedAt) || !(await leasedIdentity(fence))) return undefined;
  return Response.json({ ...row.payload, offlineSavedAt: row.savedAt }, { headers: { "X-Tarkel-Offline": "saved" } });
}

export function pwaHiringSaved(path: string): Promise<Response | undefined> {
  const fence = pwaFence();
  return fence.holds() ? savedCopy(`${fence.actor}|${path}`, fence) : Promise.resolve(undefined);
}

async function confirmationsOf(list: string, city: string | null): Promise<ScopedConfirmation[]> {
  const { confirmed } = await pwaHiringActionsSnapshot();
  return confirmed.filter((row) => row.city === city && hiringListOf(row) === list);
}

/** Only those from before the read began: a later one may be newer than the reply. */
async function dropShown(rows: ScopedConfirmation[]): Promise<void> {
  if (!rows.length) return;
  await pwaTransact(PWA.SNAPSHOTS, "readwrite", ({ store }) => {
    for (const { id } of rows) store(PWA.SNAPSHOTS).delete(id);
  });
  pwaNotifyQueueChanged({ kind: "hiring-command" });
}

/** A device that cannot store still reads. */
const orNothing = <Result>(work: Promise<Result>) => work.catch(() => undefined);

export async function pwaHiringRead(request: Request, path: string, init?: RequestInit): Promise<Response> {
  const url = ownUrl(path);
  const [, member] = KEPT.exec(url?.pathname ?? "") ?? [];
  const city = url?.searchParams.get("city") ?? null;
  const fence = pwaFence();
  if (!member || !fence.holds() || !pwaHiringCanWrite(pwaHiringProfile(), city)) return request(path, init);

  const id = `${fence.actor}|${path}`;
  const isAccessOn = globalThis.TarkelOfflineAccess?.capture() ?? (() => true);
  const mayKeep = () => fence.holds() && isAccessOn();
  const [version, confirmations] = await Promise.all([
    mayKeep() ? orNothing(pwaHiringReadStart(id)) : undefined,
    url?.searchParams.size === 1 ? orNothing(confirmationsOf(member, city)) : undefined,
  ]);
  let response: Response;
  try {
    response = await request(path, init);
  } catch (error) {
    const isLineDown = error instanceof TypeError && !init?.signal?.aborted && mayKeep();
    const copy = isLineDown && (await orNothing(savedCopy(id, fence)));
    if (copy) return copy;
    throw error;
  }
  if ([401, 403].includes(response.status)) forgetIdentitySoon();
  const text = response.ok ? await peekText(response).catch(() => "") : "";
  const known = lastStored.get(id);
  const payload = known?.text === text ? known.snapshot.payload : asRecord(parseJson(text));
  const isFresh = payload.ok === true && !("offlineSavedAt" in payload);
  if (!isFresh || payload.city !== city || !Array.isArray(payload[member])) return response;
  const personalScope = resourceEngine()?.scope();
  const snapshot: Snapshot = { schema: 1, actorRef: fence.actor, personalScope, payload, savedAt: Date.now() };
  if (version) await orNothing(pwaHiringReadSave(id, text, snapshot, version, mayKeep));
  await orNothing(dropShown(confirmations ?? []));
  return response;
}
