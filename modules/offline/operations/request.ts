/*
 * Turns a proposed change into a command in the outbox and answers 202 at once, without waiting
 * for the server. `request` freezes what the caller passed, and `queueInTurn` lets one proposal at
 * a time through `queueCommand`, which finds a saved read with a lease to stand on, chains the
 * command to those waiting for the same entity, gives it a key and queues it. When that ends in
 * `DataChanged` while online, the proposal waits for the answers concerned and joins the line once
 * more. The account is checked again after long waits, since it may change during them.
 */
import type { OfflineCommandInit, OfflineCommandOptions } from "../../../contracts/offline-operations";
import type { ActionsSnapshot, OutboxEntry, WriteBody } from "../../../contracts/outbox";
import { waitAtMost } from "../../../lib/async";
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import { domain, operationDomain, transportMatches } from "../../../lib/domain/offline-catalogue";
import { withQuery } from "../../../lib/net/api";
import { isSensitive, loadSecurityOffline } from "../../../lib/net/security-offline";
import { asRecord, asText } from "../../../lib/parse";
import { makeWay } from "../outbox/make-way";
import { prepareFile, preparePhotos } from "./attachments";
import { COMMAND_KIND, DataChanged, effectiveCurrent, isOfEntity, newest, rowsInTheWay } from "./chain";
import { withoutAttachments } from "./hooks";
import { actor, canWrite, demand, type Guard, guard, outbox, personalScope } from "./host";
import { keyOfIntent, noteQueued } from "./intents";
import { leaseFor } from "./leases";
import { readAgain, whenReadsSaved } from "./read";
import { pathOf, sources } from "./store";

const ACCOUNT_CHANGED = "Аккаунт изменился. Исходная форма сохранена";
const SAVE_PATIENCE_MS = 1000;

/**
 * `scope` and `holds` are taken when the request is made, so a proposal that has waited in line is
 * still tied to the account that made it.
 */
interface Proposal extends OfflineCommandOptions {
  path: string;
  method: string;
  fields: WriteBody;
  scope: string;
  holds: Guard;
}

/** A copy as the wire will carry it, so that what is hashed here is what the server gets. Only files stay as they are. */
function copyFields(body: OfflineCommandInit["body"]): WriteBody {
  if (typeof body === "string") return asRecord(JSON.parse(body || "{}"));
  // JSON would turn a Blob into an empty object, so `photos` and `data` are picked out first and
  // put back after the round trip.
  const { photos, data } = asRecord(body);
  const fields = asRecord(JSON.parse(JSON.stringify(body ?? {})));
  if (Array.isArray(photos)) fields.photos = [...photos];
  if (data instanceof Blob) fields.data = data;
  return fields;
}

/**
 * A `readPath` that cannot be resolved or lies in another domain is refused, even for audit
 * photos. Those then stand on the file list of their city and month, whatever `readPath` says.
 */
function requiredSource({ operation, city, fields, readPath, domain: area }: Proposal): string | undefined {
  const given = readPath && pathOf(readPath);
  if (readPath && (!given || domain(given) !== area)) throw new Error("Не подтверждён исходный раздел формы");
  if (!operation.startsWith("inventory.audit_photo_")) return given || undefined;
  return pathOf(withQuery("/api/inventory-audit/files", { city, month: asText(fields.month) }));
}

/** Newest first, so that the command is proven by what the person sees. */
async function sourceAmong(isWanted: (path: string) => boolean, { city, holds }: Proposal) {
  const rows = await sources(isWanted);
  demand(holds, ACCOUNT_CHANGED);
  for (const { path, value } of rows) {
    const lease = leaseFor(value, city);
    if (lease) return { path, lease };
  }
  return undefined;
}

async function findSource(proposal: Proposal) {
  const required = requiredSource(proposal);
  const isWanted = (path: string) => domain(path) === proposal.domain && (!required || path === required);
  // Without `current` there is nothing to compare the change with, so no source is looked for.
  if (proposal.current !== undefined) {
    const saved = whenReadsSaved(isWanted);
    // A reply that is stuck on the line must not keep a person's change off the device, where an older copy will do.
    await waitAtMost(saved, SAVE_PATIENCE_MS);
    const look = () => sourceAmong(isWanted, proposal);
    // Each step runs when the one before found nothing: copies at hand after at most a second,
    // copies once all wanted saves have ended, then fresh reads.
    const source =
      (await look()) ?? (await saved.then(look)) ?? (await readAgain(isWanted, look).catch(() => undefined));
    // The catch above also swallows an account change noticed during `readAgain`; asking again
    // keeps it from being reported as missing data.
    demand(proposal.holds, ACCOUNT_CHANGED);
    if (source) return source;
  }
  throw new Error("Сначала загрузите исходные данные с интернетом. Форма сохранена");
}

async function commandsOfEntity(
  command: WriteBody,
  scope: string,
  answered: readonly OutboxEntry[],
): Promise<ActionsSnapshot> {
  const { pending, confirmed } = await outbox().actionsSnapshot();
  const ofEntity = pending.filter((row) => isOfEntity(row, command, scope));
  return {
    pending: rowsInTheWay(command, ofEntity, answered),
    confirmed: confirmed.filter((row) => isOfEntity(row, command, scope)),
  };
}

/** A caller that keeps its own key may repeat a command that has arrived since; chained to itself it would be refused. */
function hasArrived(body: WriteBody, { confirmed }: ActionsSnapshot): boolean {
  // `previousClientKey` and `expectedCurrent` depend on what was waiting at the time, so a repeat
  // may differ in them. `clientKey` stays in the comparison: an equal change under a new key is a
  // new command.
  const intentOf = ({ previousClientKey, expectedCurrent, ...intent }: WriteBody) => withoutAttachments(intent);
  return confirmed.some((row) => isCanonicallyEqual(intentOf(row.body), intentOf(body)));
}

async function queueCommand(proposal: Proposal, answered: readonly OutboxEntry[]): Promise<string> {
  const { path, method, fields, operation, city, current, entityKey, scope, holds } = proposal;
  const source = await findSource(proposal);
  // The engine's own members come after the caller's fields and so win over any of the same name.
  const command = {
    ...fields,
    offlineProtocol: 3,
    offlineOperation: operation,
    expectedActor: actor(),
    expectedCity: city,
    entityKey,
  };
  const prepared = await prepareFile(await preparePhotos(command));
  const currentHash = await hashOf(current);
  // Looked up after the files are prepared, as the outbox may have changed meanwhile, and again if
  // `makeWay` has changed it.
  let commands = await commandsOfEntity(command, scope, answered);
  // Of one that was refused while this command waited for its answer nobody has heard yet.
  if (!answered.length && (await makeWay(commands.pending)))
    commands = await commandsOfEntity(command, scope, answered);
  demand(holds, ACCOUNT_CHANGED);
  let body: WriteBody = { ...prepared, expectedCurrent: effectiveCurrent(current, currentHash, commands, answered) };

  // Hashed before the key is assigned and before a sensitive body is protected, so the intent
  // depends on what was proposed.
  const intent = `${scope}|${path}|${method}|${await hashOf(withoutAttachments(body))}`;
  const newestKey = newest(commands.pending)?.body.clientKey;
  // A key brought by the caller wins over one remembered for the intent.
  body.clientKey =
    asText(fields.clientKey) || keyOfIntent(intent, newestKey, proposal.domain === "security" ? "" : "op:");
  if (!transportMatches(path, body, method)) throw new Error("Операция не поддерживает этот маршрут. Форма сохранена");
  // Nothing is queued twice: the caller gets the key of the command that has already arrived.
  if (hasArrived(body, commands)) return asText(body.clientKey);
  if (isSensitive(body)) body = await (await loadSecurityOffline()).protect(body);
  // Protecting the body may have taken time, so this is the last check before the command is
  // written.
  demand(holds, "Аккаунт изменился. Предложение сохранено без отправки");

  const entry = await outbox().queueWrite(path, body, {
    kind: COMMAND_KIND,
    domain: proposal.domain,
    method,
    title: proposal.title || asText(fields.title) || asText(fields.name) || operation,
    personalScope: scope,
    readPath: source.path,
    entityKey,
  });
  // Noted after the write has succeeded. If `queueWrite` throws, the intent is still unqueued and
  // a retry gets the same key.
  noteQueued(intent);
  // Not awaited, because the command is already in the outbox and the caller need not wait for the
  // line.
  if (holds() && navigator.onLine) void outbox().flushQueue();
  return asText(entry.body.clientKey);
}

/** Commands enter the outbox in the order in which they were made, however long each one's files take to hash. */
let lastQueued: Promise<unknown> = Promise.resolve();

function queueInTurn(proposal: Proposal, answered: readonly OutboxEntry[] = []): Promise<string> {
  const queued = lastQueued.then(() => queueCommand(proposal, answered));
  // The line goes on from a promise that cannot reject, so one failed command does not block those
  // behind it; its caller still gets the error from `queued`.
  lastQueued = queued.catch(() => undefined);
  return queued;
}

let lastAnswered: Promise<unknown> = Promise.resolve();

/**
 * The wait for an answer is outside the line: what else is changed meanwhile must get onto the device. Those that wait keep
 * their own order.
 */
function queueOnceAnswered(proposal: Proposal, { waiting }: DataChanged): Promise<string> {
  const asked = outbox()
    .askForAnswers(waiting)
    .catch(() => undefined);
  // Waits for the answers and for the proposal before it, then takes a place at the end of the
  // ordinary line. A failed request for answers does not stop it.
  const queued = Promise.all([asked, lastAnswered]).then(() => queueInTurn(proposal, waiting));
  lastAnswered = queued.catch(() => undefined);
  return queued;
}

export async function request(
  path: string,
  init: OfflineCommandInit,
  options: OfflineCommandOptions,
): Promise<Response> {
  if (!canWrite()) throw new Error("Запись недоступна для текущего аккаунта");
  // All of this runs before the first await, so edits made to the form afterwards do not reach the
  // command. `current` is checked for undefined first, as `JSON.parse` would throw on it.
  const proposal: Proposal = {
    ...options,
    domain: options.domain ?? operationDomain(options.operation),
    current: options.current === undefined ? undefined : JSON.parse(JSON.stringify(options.current)),
    path,
    method: (init.method ?? "POST").toUpperCase(),
    fields: copyFields(init.body),
    scope: personalScope(),
    holds: guard(),
  };
  const clientKey = await queueInTurn(proposal).catch((error) => {
    // Offline no answer can be had, so the error goes to the caller. A second `DataChanged` does
    // too, since the retry is outside this catch.
    if (error instanceof DataChanged && navigator.onLine) return queueOnceAnswered(proposal, error);
    throw error;
  });
  const reply = { ok: true, queued: true, offlinePending: true, clientKey };
  return new Response(JSON.stringify(reply), { status: 202, headers: { "Content-Type": "application/json" } });
}
