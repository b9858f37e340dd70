/*
 * Keeps the secret fields of a sensitive write body encrypted on the device and puts them back
 * when the command is sent. `protect` seals a body, stores it and opens the stored copy again
 * through `wireBody` before returning it; `accepted` clears that copy. Key and secret lie in
 * outbox rows named after the actor, and the actor is checked again after waits, because the
 * account can change during an `await`.
 */
import type { OutboxEntry, WriteBody } from "../../contracts/outbox";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { manualReviewError } from "../../lib/net/manual-review";
import { isSensitive, mayCarrySecrets, SECRET_FIELDS } from "../../lib/net/security-offline";
import { asRecord, isRecord, parseJson } from "../../lib/parse";
import { actorRef, demandActor, keepFirst, outbox, signedInActor } from "./rows";

/** A password waits on the device only encrypted, under a key that scripts can use but never read. */

const IV_BYTES = 12;
/**
 * AES-GCM appends a 16-byte tag by default, so even an empty text encrypts to 16 bytes.
 */
const CIPHERTEXT_BYTES = { least: 16, most: 8192 };
const DAMAGED = "Защищённое предложение повреждено. Нужна ручная сверка";

type Item = Pick<OutboxEntry, "body">;

/**
 * A repeat of the same command by the same actor lands on the same row, which is how `protect`
 * finds the first copy.
 */
const secretId = (actor: string, body: WriteBody) => `security-secret|${actor}|${body.clientKey}`;
const isSecret = ([field]: [string, unknown]) => SECRET_FIELDS.includes(field);

/**
 * Sealing passes `create`, opening does not: a fresh key could not decrypt what an earlier one
 * sealed, so a missing key must end in manual review.
 */
async function keyOf(actor: string, { create = false } = {}): Promise<CryptoKey> {
  const id = `security-key|${actor}`;
  let row = await outbox().snapshotRow(id);
  if (!row && create) {
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
    demandActor(actor);
    // Goes on with the row `keepFirst` returns, not with the key generated above, so that the key
    // in use is the stored one.
    row = await keepFirst({ id, type: "security-key", actorRef: actor, key }, "Не удалось сохранить защищённый ключ");
  }
  demandActor(actor);
  const key = row?.actorRef === actor ? row.key : undefined;
  if (key instanceof CryptoKey && !key.extractable && key.algorithm.name === "AES-GCM") return key;
  throw manualReviewError("Ключ защищённого предложения недоступен. Нужна ручная сверка");
}

/** Ties the secret to its command: moved to another one it no longer decrypts. */
function cipherFor(actor: string, body: WriteBody, iv: Uint8Array<ArrayBuffer>): AesGcmParams {
  // Sealing and opening both rebuild this list, so changing its order or members makes secrets
  // already on a device undecryptable. An absent field counts too, as null.
  const command = [actor, body.offlineOperation, body.clientKey, body.entityKey, body.expectedCity];
  return { name: "AES-GCM", iv, additionalData: new TextEncoder().encode(JSON.stringify(command)) };
}

export async function protect(body: WriteBody): Promise<WriteBody> {
  if (!isSensitive(body)) return body;
  const actor = signedInActor();
  const members = Object.entries(body);
  const plaintext = new TextEncoder().encode(JSON.stringify(Object.fromEntries(members.filter(isSecret))));
  // GCM loses its protection when an IV repeats under one key, so each sealing draws a new one.
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const ciphertext = await crypto.subtle.encrypt(
    cipherFor(actor, body, iv),
    await keyOf(actor, { create: true }),
    plaintext,
  );
  demandActor(actor, "Аккаунт изменился. Предложение не отправлено");

  // Typed arrays would become index-keyed objects in JSON; `bytesOf` turns these plain lists back
  // into bytes.
  const storedSecrets = { version: 1, actorRef: actor, iv: [...iv], ciphertext: [...new Uint8Array(ciphertext)] };
  const sealed: WriteBody = { ...Object.fromEntries(members.filter((member) => !isSecret(member))), storedSecrets };
  // Every encryption differs, so the outbox knows a repeated proposal only if it gets the first one again.
  const row = { id: secretId(actor, body), type: "security-secret", actorRef: actor, body: sealed };
  const kept = await keepFirst(row, "Не удалось сохранить исходное предложение");
  demandActor(actor);
  // The same clientKey with the same password returns the first sealed body; with another password
  // the comparison fails and the stored proposal stays.
  if (isCanonicallyEqual(await wireBody(kept, kept.body), body)) return kept.body;
  throw new Error("Под этим ключом уже сохранено другое предложение. Исходное зашифрованное предложение сохранено");
}

function bytesOf(list: unknown, least: number, most: number): Uint8Array<ArrayBuffer> {
  if (!Array.isArray(list) || list.length < least || list.length > most) throw manualReviewError(DAMAGED);
  return Uint8Array.from(list);
}

/**
 * The ciphertext comes from `item`, the command it is checked against from `body`. An item without
 * stored secrets gives `body` back as it is.
 */
export async function wireBody(item: Item, body: WriteBody): Promise<WriteBody> {
  if (!item.body.storedSecrets) return body;
  const actor = signedInActor();
  const stored = asRecord(item.body.storedSecrets);
  if (stored.version !== 1 || stored.actorRef !== actor || !mayCarrySecrets(body)) throw manualReviewError(DAMAGED);
  const cipher = cipherFor(actor, body, bytesOf(stored.iv, IV_BYTES, IV_BYTES));
  const ciphertext = bytesOf(stored.ciphertext, CIPHERTEXT_BYTES.least, CIPHERTEXT_BYTES.most);
  const plaintext = await crypto.subtle.decrypt(cipher, await keyOf(actor), ciphertext).catch(() => {
    throw manualReviewError(DAMAGED);
  });
  const secrets = parseJson(new TextDecoder().decode(plaintext));
  // The secrets are spread over the body last, so any other field name in here could replace part
  // of the command, such as `entityKey`.
  if (
    !isRecord(secrets) ||
    !Object.entries(secrets).every((member) => isSecret(member) && typeof member[1] === "string")
  ) {
    throw manualReviewError("Некорректное защищённое предложение");
  }
  const { storedSecrets, ...open } = body;
  return { ...open, ...secrets };
}

/**
 * Writes null over the sealed row if it belongs to the present actor. The key row stays for later
 * proposals.
 */
export async function accepted({ body }: Item): Promise<void> {
  const actor = actorRef();
  if (asRecord(body.storedSecrets).actorRef === actor) await outbox().snapshotRow(secretId(actor, body), null);
}
