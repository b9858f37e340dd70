// What every offline command says about itself: which operation it is, who sends it, and which files it brings.
import { sha256Hex } from "../../../lib/canonical-json";
import { actorRefOf, principalOf } from "../../../lib/domain/identity";
import { actorOf } from "../../../lib/domain/offline-actor";
import { CLIENT_KEY, OPERATIONS } from "../../../lib/domain/offline-catalogue";
import { asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { fromBase64 } from "../bytes";
import type { RequestCall } from "../call";
import { type Body, Refusal } from "../http";
import { keptWrite } from "../idempotency";
import { chatActorIdOf, profileOf } from "../profile";
import type { Operation } from "./operation";

/**
 * An operation of the catalogue must bring all four. Only undefined counts as absent, so a
 * creation that compares nothing can send expectedCurrent as null.
 */
const COMMAND_MEMBERS = ["expectedActor", "expectedCity", "expectedCurrent", "entityKey"];
/**
 * Fits "id", "taskId", "payout_id" and "ids", but not "paid" or "note": a comment that happens to
 * begin with "local-" stays text.
 */
const ID_FIELD = /(^id|_id|Id)s?$/;

/**
 * The first match wins, so operations whose conditions overlap depend on their order in the list.
 */
export function operationOf<Subject>(body: Body, registered: readonly Operation<Subject>[]) {
  for (const operation of registered) {
    const { protocol = 3, when } = operation;
    // Protocol 3 picks the name that the body gives. In protocols 1 and 2 the first declared name
    // is taken without a look at the body, so there `when` has to tell operations apart.
    const name = [operation.name].flat().find((each) => protocol !== 3 || each === body.offlineOperation);
    if (name && protocol === body.offlineProtocol && (when?.(body) ?? true)) return { operation, name };
  }
  throw new Refusal(400, "Это действие нельзя отправить из очереди", { code: "UNKNOWN_OFFLINE_OPERATION" });
}

export function readCommandKey(body: Body): string {
  const required = OPERATIONS.has(asText(body.offlineOperation)) ? COMMAND_MEMBERS : [];
  const key = typeof body.clientKey === "string" ? body.clientKey : "";
  // The first of the three that is neither null nor undefined decides: an empty expectedActorId is
  // not made good by a principal after it.
  const namesSender = body.expectedActor ?? body.expectedActorId ?? body.expectedAccountPrincipal;
  if (CLIENT_KEY.test(key) && namesSender && required.every((member) => body[member] !== undefined)) return key;
  throw new Refusal(400, "Запись из очереди неполная. Убери её и повтори действие");
}

/** Only who it is: what they may do is judged now, whatever it was when the command was made. */
export function demandSender({ world, account, body }: RequestCall): void {
  const profile = profileOf(world, account);
  const actor = actorOf(profile);
  const employeeId = asText(actor.employeeId);
  const names = [
    actor.uid,
    actor.aid,
    principalOf(profile),
    actorRefOf(profile),
    `tg:${actor.uid}`,
    chatActorIdOf(account),
  ];
  // A name that the body leaves out passes, since the protocols name the sender in different
  // members. One that is given must be among the account's own.
  const fits = (expected: unknown, own: readonly unknown[]) => expected === undefined || own.includes(asText(expected));
  const expected = asRecord(body.expectedActor);
  // Hiring names its actor by one id.
  const isThisActor = expected.id
    ? fits(expected.id, names)
    : (["uid", "aid", "employeeId"] as const).every((field) => asText(expected[field]) === asText(actor[field]));
  const isThisPerson =
    (body.expectedActor === undefined || isThisActor) &&
    [body.expectedActorId, body.expectedAccountPrincipal, body.expected_actor].every((name) => fits(name, names)) &&
    [body.expectedEmployeeId, body.expected_employee_id].every((id) => fits(id, [employeeId]));
  if (!isThisPerson) throw new Refusal(409, "Запись сделана под другим аккаунтом", { code: "OFFLINE_ACTOR_CHANGED" });
}

/** Each file with what the body declares of it, in whichever of the protocols' spellings. */
function declaredFiles(body: Body): Body[] {
  const photos = Array.isArray(body.photos) ? body.photos : [];
  const proofs = asRecords(body.photoProofs);
  // Photos that are plain strings are paired with photoProofs by position. With three such photos
  // and two proofs, the third has no size or hash and is refused; with one photo and two proofs,
  // the second proof is still held to its own data.
  return [
    ...photos.map((photo, index) =>
      isRecord(photo) ? { ...photo, data: photo.dataUrl } : { ...proofs[index], data: photo },
    ),
    ...proofs.slice(photos.length),
    ...asRecords(body.files),
    ...(body.fileProof ? [{ ...asRecord(body.fileProof), data: body.data }] : []),
    ...(body.sha256 ? [body] : []),
    ...(body.contentSha256 ? [{ sha256: body.contentSha256, bytes: body.sizeBytes, data: body.dataBase64 }] : []),
  ];
}

/**
 * A body that declares no file passes. One damaged file refuses the whole command.
 */
export async function demandIntactFiles(body: Body): Promise<void> {
  for (const { data, bytes, sha256 } of declaredFiles(body)) {
    const content = fromBase64(asText(data).replace(/^data:[^,]*;base64,/i, ""));
    // The size must be equal as a number, "12" is not 12, and is compared first, so that content
    // of the wrong length is not hashed.
    if (content && content.length === bytes && (await sha256Hex(content)) === sha256) continue;
    throw new Refusal(422, "Файл повреждён в пути. Выбери его заново", { code: "OFFLINE_FILE_DAMAGED" });
  }
}

/**
 * Hashes and sizes stay, so a requestHash made from the result still tells files apart without
 * their content.
 */
export function withoutFileData({ data, dataBase64, ...body }: Body): Body {
  return Array.isArray(body.files) ? { ...body, files: asRecords(body.files).map(withoutFileData) } : body;
}

/** A device knows no id for what it has only queued, and writes "local-" and that write's key in an id field. */
export function withCreatedIds(call: RequestCall): Body {
  function resolve(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(resolve);
    if (typeof value !== "string" || !value.startsWith("local-")) return value;
    // For "local-abc" this looks up the write kept under "abc" and takes the id from its reply. A
    // write that is not there, or whose reply has no id, ends in the refusal below, so the record
    // is not stored with a dangling id.
    const { id } = asRecord(keptWrite(call, value.slice("local-".length))?.reply);
    if (id === undefined) throw new Refusal(422, "Запись ссылается на то, что не дошло до сервера");
    return id;
  }
  // Goes over the top level only: a list in an id field is resolved item by item, but an id inside
  // a nested record stays as it is.
  const fields = Object.entries(call.input);
  return Object.fromEntries(fields.map(([name, value]) => [name, ID_FIELD.test(name) ? resolve(value) : value]));
}
