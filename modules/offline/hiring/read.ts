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
const NOT_KEPT = "Не удалось обновить сохранённый список";

interface Snapshot {
  schema: 1;
  actorRef: string;
  personalScope: string | undefined;
  payload: Record<string, unknown>;
  savedAt: number;
}

type Row = Partial<Snapshot> & { requestVersion?: number };
type Request = (path: string, init?: RequestInit) => Promise<Response>;

function changeRow(id: string, change: (row: Row | undefined) => Row | undefined): Promise<Row | undefined> {
  return pwaTransact(
    PWA.SNAPSHOTS,
    "readwrite",
    async ({ store, read }) => {
      const next = change(await read<Row | undefined>(store(PWA.SNAPSHOTS).get(id)));
      if (next) store(PWA.SNAPSHOTS).put({ ...next, id });
      return next;
    },
    NOT_KEPT,
  );
}

/** In the database, so that of two tabs' reads too only the later one is kept. */
async function pwaHiringReadStart(id: string): Promise<number | undefined> {
  return (await changeRow(id, (row) => ({ ...row, requestVersion: (row?.requestVersion ?? 0) + 1 })))?.requestVersion;
}

async function pwaHiringReadSave(id: string, snapshot: Snapshot, requestVersion: number, isCurrent: () => boolean) {
  await changeRow(id, (row) =>
    isCurrent() && row?.requestVersion === requestVersion ? { ...snapshot, requestVersion } : undefined,
  );
}

async function savedCopy(id: string, fence: Fence): Promise<Response | undefined> {
  const row = await pwaHiringSnapshot<Row>(id);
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
  const payload = response.ok ? asRecord(parseJson(await peekText(response).catch(() => ""))) : {};
  const isFresh = payload.ok === true && !("offlineSavedAt" in payload);
  if (!isFresh || payload.city !== city || !Array.isArray(payload[member])) return response;
  const personalScope = resourceEngine()?.scope();
  const snapshot: Snapshot = { schema: 1, actorRef: fence.actor, personalScope, payload, savedAt: Date.now() };
  if (version) await orNothing(pwaHiringReadSave(id, snapshot, version, mayKeep));
  await orNothing(dropShown(confirmations ?? []));
  return response;
}
