/*
 * Answers reads of resource lists from the network, and from a copy on the device when the
 * transport fails. `read` lets only eligible GET requests in; `readThrough` reserves a row, asks,
 * checks whose reply it is and passes it to `keep`, which stores it or holds it in memory until
 * its lease ends. One `holds` guard goes through the whole path and is tested again after waits,
 * so that a reply begun under one account is not kept under another. If the guard has lapsed by
 * the end, a delayed second read may refill the copy.
 */
import type { ResourceListKind, ResourceSnapshot } from "../../../contracts/offline-resources";
import type { Reply } from "../../../contracts/reply";
import { peekText } from "../../../lib/net/reply-text";
import { describeRequest } from "../../../lib/net/request";
import { isLeaseEnd, onThisClock } from "../../../lib/net/server-clock";
import { asRecord, asText } from "../../../lib/parse";
import {
  canRead,
  type Guard,
  host,
  isOfNewGrant,
  isPresentActor,
  outbox,
  personalScope,
  presentPerson,
} from "../operations/host";
import { lifetimeUntil } from "../operations/leases";
import { isTransportFailure } from "../operations/read";
import { learnNewGrant } from "../outbox/fence";
import { parsedForCopy } from "../outbox/live-copies";
import { whereStorable } from "../outbox/storage-status";
import { heedDenial } from "../outbox/verify";
import { accessGuard, isAccessOn, taskCapMatches } from "./acting";
import { noticeGone, noticeVersion } from "./document-changes";
import { RESOURCE_IDENTITY_ID } from "./identity";
import { resourcePath } from "./paths";
import { cached, holdRead, readId, releaseRead, reserveList } from "./rows";
import { isOfflineTask, listTasks } from "./task-view";

const WARM_RETRY_MS = 2000;

type Save = Awaited<ReturnType<typeof reserveList>>;

/** Through the reads of the command engine, which keep the leases for deletions, reminders, rules and templates. */
const send: typeof fetch = (input, init) =>
  globalThis.TarkelOfflineOperations?.read(input as RequestInfo | URL, init) ?? fetch(input, init);

/**
 * Holds `scope|path` while a timer is pending, so several lapsed reads of one path lead to one
 * retry.
 */
const warmRetries = new Set<string>();

/** Refills a copy once, after a read that ended while the account was being confirmed anew. */
function retryWarm(kind: ResourceListKind, path: string, scope: string): void {
  const key = `${scope}|${path}`;
  // Asked twice, now and when the timer fires, because the connection, the role or the scope may
  // change in between.
  const mayRead = () => navigator.onLine && host().getState().profile?.role && canRead() && scope === personalScope();
  if (warmRetries.has(key) || !mayRead()) return;
  warmRetries.add(key);
  setTimeout(() => {
    // Freed before the read starts, so that this read can plan another retry if its guard lapses
    // too.
    warmRetries.delete(key);
    // Nobody waits for it, and the screen's own next read shows any failure.
    if (mayRead()) read(kind, path).catch(() => undefined);
  }, WARM_RETRY_MS);
}

/**
 * The header is the one `ask` looks for, and `offlineSavedAt` keeps `readThrough` from saving a
 * copy as if it were fresh.
 */
function asSavedReply({ value, savedAt }: ResourceSnapshot): Response {
  const headers = { "Content-Type": "application/json", "X-Tarkel-Offline": "1" };
  return new Response(JSON.stringify({ ...value, offlineSavedAt: savedAt }), { headers });
}

/**
 * A reply without a stamp passes as not foreign. A mismatch that belongs to a new grant is learned
 * and accepted; any other mismatch makes `readThrough` throw.
 */
function isForSomebodyElse(kind: ResourceListKind, reply: Reply): boolean {
  const stamp = kind === "tasks" ? reply.offlineTask : (asRecord(reply.offlineDocuments).actor ?? reply.actor);
  const matches = kind === "tasks" ? taskCapMatches : isPresentActor;
  if (!stamp || matches(stamp)) return false;
  if (!isOfNewGrant(stamp, matches)) return true;
  learnNewGrant();
  return false;
}

function leaseEndOf(kind: ResourceListKind, reply: Reply): unknown {
  if (kind === "documents") {
    const list = asRecord(reply.offlineDocuments);
    if (list.protocol === 1 && isPresentActor(list.actor)) return list.expiresAt;
    return reply.offlineProtocol === 1 && isPresentActor(reply.actor) && reply.expiresAt;
  }
  const isWhole = Array.isArray(reply.tasks) && reply.tasks.every(isOfflineTask) && taskCapMatches(reply.offlineTask);
  // Tasks give their end in a unit 1000 times larger than documents do: 1700000000 becomes
  // 1700000000000. An absent end becomes NaN.
  return isWhole && Number(asRecord(reply.offlineTask).expiresAt) * 1000;
}

/** Until when the copy may be used, by this device's clock. A task's history lives as long as the list that has the task. */
async function endOf(kind: ResourceListKind, path: string, reply: Reply): Promise<number | undefined> {
  // `/api/tasks/57/events` gives "57"; any other shape gives undefined. If no saved list has that
  // task, there is no end and the history is not kept.
  const [, taskId] = /^\/api\/tasks\/(\d+)\/events/.exec(path) ?? [];
  if (taskId && Array.isArray(reply.events))
    return (await listTasks()).find(({ id }) => asText(id) === taskId)?._resourceExpiresAt;
  const leaseEnd = leaseEndOf(kind, reply);
  return isLeaseEnd(leaseEnd) ? onThisClock(leaseEnd) : undefined;
}

/** The server's reply or, when the network itself fails, the copy. */
async function ask(address: string, init: RequestInit | undefined, copy: () => Promise<Response | undefined>) {
  let response: Response;
  try {
    response = await send(address, { ...init, cache: "no-store" });
  } catch (error) {
    // A request that the caller aborted gets no copy, and the original error goes on when there is
    // none to give.
    const saved = isTransportFailure(error) && !init?.signal?.aborted && (await copy());
    if (!saved) throw error;
    return saved;
  }
  // The general saved reads lie beneath and answer first, but their copy has no baselines to act on.
  return (response.headers.has("X-Tarkel-Offline") && (await copy())) || response;
}

async function keep(
  { kind, path, value }: Pick<ResourceSnapshot, "kind" | "path" | "value">,
  holds: Guard,
  save?: Save,
): Promise<void> {
  // Comes before the lease check, so a version is noticed even when the reply has no usable end
  // and is not kept.
  if (kind === "documents") await noticeVersion(path, value, holds);
  const end = await endOf(kind, path, value);
  if (!end || !holds()) return;
  const lifetime = lifetimeUntil(end);
  const content = { kind, path, value, ...lifetime };
  const owner = { resourceScope: personalScope(), ...presentPerson() };
  const identity = { id: RESOURCE_IDENTITY_ID, type: "resource-identity", ...owner, ...lifetime };
  // `save` resolves to nothing, so the added `true` is what tells a finished save from one that
  // did not happen.
  const isStored = save && (await whereStorable(save(content, identity).then(() => true)));
  if (isStored) releaseRead(kind, path);
  else if (holds()) holdRead(content);
}

async function readThrough(
  kind: ResourceListKind,
  { address, path }: { address: string; path: string },
  init: RequestInit | undefined,
  holds: Guard,
): Promise<Response> {
  // The request does not wait for its turn to be noted.
  const reserved = whereStorable(reserveList(readId(kind, path), holds));
  // Marks a rejection as handled, since the returns below may leave before `reserved` is awaited.
  reserved.catch(() => undefined);
  const response = await ask(address, init, async () => {
    const row = holds() && (await cached(kind, path));
    return row && holds() ? asSavedReply(row) : undefined;
  });
  // `heedDenial` stands first so that it sees the response even when the guard has lapsed. The
  // caller gets the response either way.
  if (heedDenial(response) || !holds()) return response;
  if (!response.ok || response.redirected) {
    if (kind === "documents") await whereStorable(noticeGone(path, response.status));
    return response;
  }
  const save = await reserved;
  const reply: Reply = parsedForCopy(await peekText(response).catch(() => ""));
  if (reply.ok !== true || "offlineSavedAt" in reply || !holds()) return response;
  if (isForSomebodyElse(kind, reply)) {
    outbox().distrustIdentity();
    throw new Error("Ответ относится к другому аккаунту или набору прав. Локальные данные сохранены");
  }
  // Awaited, so that the copy is settled before the caller goes on to use the reply.
  await whereStorable(keep({ kind, path, value: reply }, holds, save));
  return response;
}

export async function read(kind: ResourceListKind, address: string, init?: RequestInit): Promise<Response> {
  const path = resourcePath(kind, address);
  const isGet = describeRequest(address, init).method === "GET";
  if (!path || !isGet || !isAccessOn() || !canRead()) return send(address, init);
  // Noted before the request, so that `retryWarm` can tell whether the same scope is still
  // present.
  const scope = personalScope();
  const holds = accessGuard();
  try {
    return await readThrough(kind, { address, path }, init, holds);
  } finally {
    if (!holds()) retryWarm(kind, path, scope);
  }
}
