// The steps of every write that comes from a device's outbox, whatever its protocol: sender, repeat, files, baseline,
// apply, receipt. No domain compares actors, keeps keys or hashes by itself.
import { hashOf, isCanonicallyEqual } from "../../../lib/canonical-json";
import { recordKind } from "../../../lib/domain/offline-catalogue";
import { asRecord, asText } from "../../../lib/parse";
import { ownFields } from "../../../lib/screen/own-fields";
import type { RequestCall } from "../call";
import { conflict } from "../conflict";
import { type Body, Refusal } from "../http";
import { intentUnder, type KeptWrite, keepReply, keptWrite, knownReply } from "../idempotency";
import { profileOf } from "../profile";
import { demandCity, demandInUse, demandRightToWrite, type Found, isStaff } from "../rights";
import { demandSession } from "../sessions";
import type { Write } from "../writes";
import { chainEndingIn, changesBetween, type Link } from "./chain";
import { demandIntactFiles, demandSender, operationOf, readCommandKey, withCreatedIds } from "./envelope";
import type { Operation } from "./operation";
import { commandReceipt, digestOf } from "./receipts";

const BASELINE_MEMBERS = ["expectedCurrent", "expectedBaseline", "expectedNote", "expectedSlot"];
const CHANGED = "Запись изменена на сервере. Сверь данные и повтори";

function overtaken<Subject>(
  operation: Operation<Subject>,
  call: RequestCall,
  found: Subject,
  cause?: Refusal,
): Refusal {
  const current = operation.baseline?.(found, call) ?? null;
  const code = cause?.fields.code ?? operation.conflictCode;
  const details = operation.conflictDetails?.(current, call.body);
  const facts = { ...details, current, code, errorCode: code };
  // The guard has already named the colleague and the change.
  if (cause?.fields.changedBy) return new Refusal(409, cause.message, { ...cause.fields, ...facts });
  return conflict(cause?.message ?? CHANGED, { ...operation.lastChange?.(found, call), ...cause?.fields, ...facts });
}

/** A record that has moved to another city is a conflict, not a missing right, which would pause the device. */
function findEntity<Subject extends Found>(
  operation: Operation<Subject>,
  call: RequestCall,
  { find, settlesDebts }: Pick<Write<Subject, object>, "find" | "settlesDebts">,
) {
  const { body, account } = call;
  const found = find(call);
  const key = operation.entityKey(found, call);
  const sentKey = asText(body.entityKey);
  const isThisKey = body.entityKey === undefined || (typeof key === "string" ? key === sentKey : key.test(sentKey));
  const city = operation.city?.(found, call) ?? found.city?.code ?? "personal";
  const sentCity = body.expectedCity ?? (found.city && body.city) ?? city;
  if (!isThisKey || sentCity !== city) {
    throw conflict("Изменение относится к другой записи или другому городу", { code: operation.conflictCode });
  }
  demandCity(account, found.city);
  if (!settlesDebts) demandInUse(found.city);
  return { found, entity: `${recordKind(body.offlineOperation) ?? ""}|${city}|${sentKey || key}` };
}

/** Answers whether the device knows all that the record holds: if not, the command has outlived somebody's change. */
function demandFresh<Subject>(
  operation: Operation<Subject>,
  call: RequestCall,
  found: Subject,
  previous: Link | undefined,
  guard: () => void,
): boolean {
  if (operation.marks) {
    try {
      guard();
    } catch (error) {
      throw error instanceof Refusal && error.fields.conflict ? overtaken(operation, call, found, error) : error;
    }
  } else if (operation.baseline) {
    const present = operation.baseline(found, call);
    const expected = BASELINE_MEMBERS.map((member) => call.body[member]).find((value) => value !== undefined);
    const isLeftByChain = (baseline: unknown) => digestOf(baseline) === previous?.afterHash;
    const isKnown = (baseline: unknown) => isCanonicallyEqual(baseline, expected) || isLeftByChain(baseline);
    if (isCanonicallyEqual(present, expected) || (!previous?.hasOutlived && isLeftByChain(present))) return true;
    if (!operation.outlives?.(found, isKnown, call)) throw overtaken(operation, call, found);
    return false;
  }
  return true;
}

/** The baseline that the next read will bring; null if the record is gone. */
function baselineAfter<Subject>(
  operation: Operation<Subject>,
  call: RequestCall,
  find: (call: RequestCall) => Subject,
): unknown {
  try {
    return operation.baseline?.(find(call), call) ?? null;
  } catch (error) {
    if (error instanceof Refusal) return null;
    throw error;
  }
}

/** Equal for a direct write and for the offline command that repeats it. */
const saidBy = ({ http, body }: RequestCall) => digestOf([http.req.method, http.req.path, ownFields(body)]);

/** Kept with a direct write, by which the command that repeats it is recognised. */
export function directTrace<Subject extends Found>(
  call: RequestCall,
  { offline, find }: Pick<Write<Subject, object>, "offline" | "find">,
  reply: object,
): KeptWrite["direct"] {
  const operation = [offline ?? []].flat().find(({ when }) => when?.(call.body) ?? true);
  if (!operation?.comesDirectly) return undefined;
  const after = operation.created?.(asRecord(reply), call) ?? baselineAfter(operation, call, find);
  return { said: saidBy(call), after };
}

export async function runCommand<Subject extends Found, Reply extends object, Prepared>(
  sent: RequestCall,
  declared: Write<Subject, Reply, Prepared>,
): Promise<object> {
  const { body, world, account } = sent;
  const { operation, name } = operationOf(body, [declared.offline ?? []].flat());
  const key = readCommandKey(body);
  const bodyHash = await hashOf(body);
  // The device renews `expectedActor` in waiting commands when their person gets or loses a city: still the same intent.
  const { expectedActor, ...said } = body;
  const intent = intentUnder(key, sent, expectedActor === undefined ? bodyHash : await hashOf(said));

  /** The write had arrived directly, but its answer was lost. So the device has sent it again from the outbox. */
  function repeatOfDirect(): object | undefined {
    const kept = keptWrite(sent, key);
    if (!kept?.direct || kept.direct.said !== saidBy(sent)) return undefined;
    const { city, direct } = kept;
    demandCity(account, city);
    const [profile, given] = [profileOf(world, account), asRecord(kept.reply)];
    const applied = { operation: name, body, bodyHash, profile, reply: given, after: direct.after };
    const proof = (operation.receipt ?? commandReceipt)(applied);
    const entity = `${recordKind(body.offlineOperation) ?? ""}|${asText(body.expectedCity)}|${asText(body.entityKey)}`;
    const link = { entity, afterHash: digestOf(direct.after), changes: new Map() };
    const reply = { ...given, ...proof };
    keepReply(sent, intent, { city, reply, link });
    return reply;
  }

  function firstReply(): object | undefined {
    const known = knownReply(sent, intent);
    if (!known || expectedActor === undefined) return known;
    // The device checks the receipt against the body that it has sent now, not against the first one.
    const reply = asRecord(known);
    const after = "offlineAfter" in reply ? reply.offlineAfter : asRecord(reply.offlineReceipt).afterBaseline;
    const applied = { operation: name, body, bodyHash, profile: profileOf(world, account), reply, after };
    return { ...reply, ...(operation.receipt ?? commandReceipt)(applied) };
  }

  /** The first reply of a repeat. Asked after every wait: a right may have gone, or a twin from another tab got in. */
  function admit(): object | undefined {
    demandSession(sent.http);
    demandSender(sent);
    demandRightToWrite(account, declared);
    // A photographer who has moved still has tasks in the former city, so for them only the record itself is tested.
    const named = isStaff(account) && world.cities.find(({ code }) => code === (body.expectedCity ?? body.city));
    demandCity(account, named || null);
    return repeatOfDirect() ?? firstReply();
  }

  const repeated = admit();
  if (repeated) return repeated;
  await demandIntactFiles(body);
  const call = { ...sent, input: withCreatedIds(sent) };
  const prepared = admit() ? undefined : await declared.prepare?.(call, findEntity(operation, call, declared).found);
  const twin = admit();
  if (twin) return twin;

  const { found, entity } = findEntity(operation, call, declared);
  const named = keptWrite(call, asText(body.previousClientKey))?.link;
  const previous = named?.entity === entity ? named : undefined;
  call.chain = chainEndingIn(previous);
  const hasOutlived = !demandFresh(operation, call, found, previous, () => declared.guard?.(call, found));

  const outlived = hasOutlived ? digestOf(operation.baseline?.(found, call)) : undefined;
  const marksBefore = structuredClone(operation.marks?.(found) ?? {});
  // Without `prepare` the type is `undefined` too, which the checker cannot follow.
  const direct: Body = asRecord(declared.apply(call, found, prepared as Prepared));
  const left = baselineAfter(operation, call, declared.find);
  const after = operation.created?.(direct, call) ?? left;
  const receipt = operation.receipt ?? commandReceipt;
  const reply = {
    ...direct,
    ...receipt({ operation: name, body, bodyHash, profile: profileOf(world, account), reply: direct, after }),
  };
  const changes = changesBetween(marksBefore, operation.marks?.(found) ?? {});
  const leftHash = digestOf(left);
  // A comment that has changed nothing leaves the next command as ignorant of the colleague's change as it was itself.
  const afterHash = leftHash === outlived ? (previous?.afterHash ?? "") : leftHash;
  keepReply(call, intent, {
    city: found.city,
    reply,
    link: { entity, afterHash, hasOutlived, changes, previous },
  });
  return reply;
}
