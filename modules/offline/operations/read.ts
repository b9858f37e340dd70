import type { OperationRead } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { domain, pathName } from "../../../lib/domain/offline-catalogue";
import { USUAL_LIMIT_MS } from "../../../lib/net/api";
import { peekText } from "../../../lib/net/reply-text";
import { describeRequest, withinLimit } from "../../../lib/net/request";
import { isDeviceOnly } from "../../../lib/net/silent-line";
import { readUnlessUnchanged } from "../../../lib/net/unchanged-replies";
import { asRecord, parseJson } from "../../../lib/parse";
import { learnNewGrant } from "../outbox/fence";
import { forgetCopies, parsedForCopy } from "../outbox/live-copies";
import { whereStorable } from "../outbox/storage-status";
import { canRead, type Guard, guard, isOfNewGrant, personalScope } from "./host";
import { isLease } from "./leases";
import { holdRead, invalidateIfKept, invalidatePath, keepRead, newRead, pathOf, savedReads } from "./store";

/** Conversations and files are never kept with the reads. */
const ONLINE_ONLY =
  /^\/api\/(team-chat(?!\/(rooms|bootstrap)$)(\/.*)?|inventory\/(model-files|[^/]+\/files)\/[^/]+|inventory-audit\/files\/[\w-]{1,120})$/;
const ARENA_TRIES = 3;
const IDLE_WAIT_MS = 150;
const AUDIT_FEED = "/api/audit";

const loadAuditPages = () => import("./audit-pages");

interface Save {
  scope: string;
  isStored: Promise<boolean>;
}

/** Per path, the read that started last and the save of the reply that came last; the latest save stands last. */
const latestReads = new Map<string, symbol>();
const latestSaves = new Map<string, Save>();

export function forgetReads(): void {
  forgetCopies();
  latestReads.clear();
  latestSaves.clear();
}

export async function whenReadSaved(input: RequestInfo | URL): Promise<boolean> {
  const path = pathOf(input) ?? "";
  const save = latestSaves.get(path);
  if (save?.scope !== personalScope()) return false;
  const isStored = await save.isStored;
  return latestSaves.get(path) === save ? isStored : whenReadSaved(path);
}

export async function whenReadsSaved(isWanted: (path: string) => boolean): Promise<void> {
  await Promise.all([...latestSaves.keys()].filter(isWanted).map(whenReadSaved));
}

/** A save ends only for a later reply: a later request that gets none must still find this copy. */
function startSave(path: string, holds: Guard, work: (holds: Guard) => Promise<boolean>): void {
  const save: Save = { scope: personalScope(), isStored: Promise.resolve(false) };
  latestSaves.delete(path);
  latestSaves.set(path, save);
  save.isStored = work(() => holds() && latestSaves.get(path) === save).catch(() => false);
}

/** A day is read on every tick; parsing and storing it must not come between a key and its paint. */
function quietMoment(): Promise<unknown> {
  return new Promise((resolve) => {
    if (document.hidden || !globalThis.requestIdleCallback) setTimeout(resolve);
    else requestIdleCallback(resolve, { timeout: IDLE_WAIT_MS });
  });
}

async function keep(
  path: string,
  response: Response,
  holds: Guard,
  { isForDevice, askedAt }: { isForDevice: boolean; askedAt: number },
): Promise<boolean> {
  // A body that breaks off says nothing against the copy, so that failure just ends the save.
  const text = /json/.test(response.headers.get("Content-Type") ?? "") ? await peekText(response) : "";
  const mayCount = /"offline(Operations|SavedAt)"/.test(text);
  if (mayCount) await quietMoment();
  // A read that is held in memory is handed out as it is.
  const reply: Reply = mayCount ? (isForDevice ? parsedForCopy(text) : asRecord(parseJson(text))) : {};
  if (!holds() || Object.hasOwn(reply, "offlineSavedAt")) return false;
  if (reply.ok !== true || !isLease(reply.offlineOperations)) {
    if (isOfNewGrant(asRecord(reply.offlineOperations).actor)) learnNewGrant();
    await invalidateIfKept(path, holds);
    return false;
  }
  const row = { ...newRead(path, reply, reply.offlineOperations.expiresAt), askedAt };
  if (isForDevice && (await whereStorable(keepRead(row, holds).then(() => true)))) return true;
  // There may still be room for a command, which is a fraction of what it stands on.
  if (holds()) holdRead(row);
  return false;
}

export function isTransportFailure(error: unknown): boolean {
  return error instanceof TypeError || (error instanceof Error && /^(TypeError|NetworkError)$/.test(error.name));
}

async function copyOf(path: string): Promise<OperationRead | undefined> {
  await whenReadSaved(path);
  const isAudit = pathName(path) === AUDIT_FEED;
  const rows = await savedReads((each) => (isAudit ? pathName(each) === AUDIT_FEED : each === path));
  const exact = rows.find((row) => row.path === path && !row.value._offlinePeriod);
  const page = isAudit ? (await loadAuditPages()).auditSavedPage(path, rows) : undefined;
  return page && page.savedAt >= (exact?.savedAt ?? 0) ? page : exact;
}

function asSavedReply({ value, savedAt, askedAt }: OperationRead): Response {
  const headers = { "Content-Type": "application/json", "X-Tarkel-Offline": "saved" };
  return new Response(JSON.stringify({ ...value, offlineSavedAt: savedAt, offlineAskedAt: askedAt }), { headers });
}

/** The arena is put together from many records, and the server asks for a repeat when one moved meanwhile. */
async function sourceChanged(response: Response): Promise<boolean> {
  if (response.status !== 409) return false;
  const text = await response
    .clone()
    .text()
    .catch(() => "");
  return asRecord(parseJson(text)).code === "OFFLINE_SOURCE_CHANGED";
}

export async function read(input: RequestInfo | URL, init?: RequestInit): Promise<Response> {
  return readUnlessUnchanged(readAnew, input, init);
}

async function readAnew(input: RequestInfo | URL, init: RequestInit | undefined): Promise<Response> {
  const { method, signal } = describeRequest(input, init);
  const path = pathOf(input);
  if (!path || method !== "GET" || !canRead() || ONLINE_ONLY.test(pathName(path))) return fetch(input, init);

  const access = globalThis.TarkelOfflineAccess;
  const isForDevice = access?.isEnabled() ?? true;
  const preference = access?.generation();
  const isSamePerson = guard();
  const version = (isDeviceOnly(signal) && latestReads.get(path)) || Symbol();
  latestReads.set(path, version);
  const holds = () => isSamePerson() && access?.generation() === preference;
  const isCurrent = () => holds() && !signal?.aborted && latestReads.get(path) === version;

  const askedAt = Date.now();
  let response: Response;
  try {
    let triesLeft = domain(path) === "arena" ? ARENA_TRIES : 1;
    do response = await fetch(input, { ...init, cache: "no-store" });
    while (--triesLeft && (await sourceChanged(response)) && isCurrent());
  } catch (error) {
    const mayCopy = isForDevice && isTransportFailure(error) && isCurrent();
    const copy = mayCopy && (await copyOf(path).catch(() => undefined));
    if (!copy || !isCurrent()) throw error;
    return asSavedReply(copy);
  }

  if (!isCurrent() || response.headers.has("X-Tarkel-Offline")) return response;
  if (response.ok) startSave(path, holds, (still) => keep(path, response, still, { isForDevice, askedAt }));
  else if (response.status === 401 || response.status === 403) {
    startSave(path, holds, (still) => invalidatePath(path, still).then(() => false));
  }
  return response;
}

/**
 * A laptop that has slept for a weekend still shows what it had read, but every copy of it is too old to stand on. Reads one
 * after the other again, the latest first, until `look` finds what the caller needs.
 */
export async function readAgain<Found>(
  isWanted: (path: string) => boolean,
  look: () => Promise<Found | undefined>,
): Promise<Found | undefined> {
  const scope = personalScope();
  const reads = [...latestSaves].reverse().filter(([path, save]) => save.scope === scope && isWanted(path));
  for (const [path] of reads) {
    await withinLimit(USUAL_LIMIT_MS, undefined, (signal) => readAnew(path, { signal }));
    await whenReadSaved(path);
    const found = await look();
    if (found) return found;
  }
  return undefined;
}
