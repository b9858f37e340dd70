// Before an own write leaves, and once the server has answered it.
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import type { Reply } from "../../../contracts/reply";
import { hashOf } from "../../../lib/canonical-json";
import { isUserId } from "../../../lib/domain/identity";
import { galleryOfPhotoPath, localGalleryId, SECTION_IS_UPDATING } from "../../../lib/domain/own-writes";
import { decodeReply, isSavedCopy } from "../../../lib/net/api";
import { withinLimit } from "../../../lib/net/request";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { type Acting, acting, distrustPage, isDenied, outbox, PATHS, sectionOf } from "./acting";
import { readInBackground } from "./read";
import { keyOf, rows } from "./snapshots";
import { ownValue } from "./values";

/**
 * One limit covers both questions together, with the reading of their replies.
 */
const VERIFY_LIMIT_MS = 8000;

/**
 * A redirect, a saved copy or an unknown receipt does not count as live even with a good status.
 * Denial is reported apart, because the caller treats it as an answer about the person and not as
 * a failed read.
 */
async function probe(path: string, signal: AbortSignal) {
  const response = await fetch(path, { cache: "no-store", signal });
  const reply = decodeReply(await response.text(), response.status);
  const isLive = response.ok && !response.redirected && !reply.receiptUnknown && !isSavedCopy({ response, reply });
  return { reply, isLive, isDenied: isDenied(response) };
}

/**
 * Compares the person whom the server names with what was recorded when the entry was queued. The
 * right to write is asked afresh; scope, actor and principal must all be the entry's own.
 */
function isWriterOf(entry: OutboxEntry, user: SignedInProfile): boolean {
  const pwa = outbox();
  return (
    pwa.canWriteOwn(user) &&
    pwa.ownScope(user) === entry.meta.personalScope &&
    pwa.actingRef(user) === entry.actorRef &&
    pwa.actingPrincipal(user) === pwa.ownPrincipal(entry)
  );
}

/** Once the creation has arrived a photo goes even if its gallery is gone: the refusal can be seen and removed. */
async function waitsForGallery({ path }: OutboxEntry): Promise<boolean> {
  // A photo taken for a gallery that was itself created offline has a local id in its path. While
  // a pending creation yields the same id, the photo waits.
  const gallery = galleryOfPhotoPath(path);
  return (await rows()).pending.some((entry) => localGalleryId(keyOf(entry)) === gallery);
}

async function askServer(entry: OutboxEntry, who: Acting, signal: AbortSignal): Promise<boolean> {
  // If the page has already passed to another person or scope, the answer concerns the earlier
  // one, so the page is not distrusted again on its account.
  const distrust = () => {
    if (who.holds()) distrustPage();
    return false;
  };
  // Denial is tested before liveness: a 401 is not live either, and would otherwise end as an
  // error that merely defers the entry.
  const account = await probe("/api/me", signal);
  if (account.isDenied) return distrust();
  if (!account.isLive) throw new Error("Не удалось проверить собственный аккаунт");
  const user: SignedInProfile = asRecord(account.reply.user);
  if (!who.holds() || !isWriterOf(entry, user)) return distrust();

  const section = sectionOf(entry.meta.kind);
  // Reads the section that the write belongs to, and sends only if `ownValue` still accepts the
  // reply for this user.
  const source = await probe(PATHS[section], signal);
  if (source.isDenied || !who.holds()) return distrust();
  if (source.isLive && ownValue(section, source.reply, user)) return true;
  throw new Error("Ожидаем совместимую версию сервера. Запись сохранена на устройстве");
}

export async function verify(entry: OutboxEntry): Promise<boolean> {
  // Captured before the first wait, so a change of person during either question is noticed. The
  // checks on the device come first and spare the network when one fails.
  const who = acting();
  const isOurs = who.holds() && entry.meta.personalScope === who.personalScope;
  if (!isOurs || !outbox().isQueueablePath(entry.path, entry.body) || (await waitsForGallery(entry))) return false;
  return withinLimit(VERIFY_LIMIT_MS, undefined, (signal) => askServer(entry, who, signal));
}

interface Proof {
  /** What the receipt must say, beside the members of every kind. */
  members: WriteBody;
  /**
   * Whether the reply's record itself matches what was sent, apart from the receipt's members. A
   * photo has only the two ids in its receipt to go by.
   */
  isRecordRight: boolean;
  /** What its `requestHash` is taken over. */
  material: WriteBody;
}

function proofOf(entry: OutboxEntry, reply: Reply): Proof {
  const { body, path, meta } = entry;
  const principal = outbox().ownPrincipal(entry);
  const { galleryId, photoId } = asRecord(reply.offlineReceipt);
  if (meta.kind === "profile-edit") {
    const { id, full_name, telegram, vk_user_id } = asRecord(reply.employee);
    // When the edit left `telegram` out, the reply's value is compared with itself, so whatever
    // the server kept is accepted.
    const hasContacts =
      full_name === body.full_name && telegram === (body.telegram ?? telegram) && vk_user_id === body.vk_user_id;
    const isRecordRight = asText(id) === body.expectedEmployeeId && hasContacts;
    return { members: { operation: "profile.contacts", actorPrincipal: principal }, isRecordRight, material: body };
  }
  if (meta.kind === "gallery-create") {
    const { id, title } = asRecord(reply.gallery);
    const members = { operation: "gallery.create", actorRef: principal, galleryId: asText(id) };
    return { members, isRecordRight: isUserId(id) && title === body.title, material: body };
  }
  // The file's contents stay out of the hash. Name, digest and size stand for them in a `photos`
  // list of one, and the remaining stamps go in beside it.
  const { file, filename, sha256, bytes, ...stamps } = body;
  // This is the id that the path was queued with, possibly a local one. The receipt's `galleryId`
  // is read separately and must be a proper id.
  const sourceGalleryId = galleryOfPhotoPath(path);
  return {
    members: { operation: "gallery.photo.upload", actorRef: principal, sourceGalleryId, sha256, bytes },
    isRecordRight: isUserId(galleryId) && isUserId(photoId),
    material: { ...stamps, photos: [{ filename, sha256, bytes }], galleryId: sourceGalleryId },
  };
}

/**
 * The receipt has to repeat each expected member strictly, so `bytes` sent back as text would not
 * match. The hash is computed again from the entry, which ties the receipt to this body and not
 * just to its key.
 */
export async function acknowledged(entry: OutboxEntry, reply: Reply): Promise<boolean> {
  const { members, isRecordRight, material } = proofOf(entry, reply);
  const { clientKey, expectedEmployeeId: employeeId, city } = entry.body;
  const expected = { ...members, clientKey, employeeId, city, requestHash: await hashOf(material) };
  const receipt = asRecord(reply.offlineReceipt);
  return (
    reply.ok === true && isRecordRight && Object.entries(expected).every(([name, value]) => receipt[name] === value)
  );
}

/** The device's copy catches up. A read that overtakes this one does that just as well. */
export async function confirmed({ meta }: OutboxEntry): Promise<void> {
  try {
    await readInBackground(sectionOf(meta.kind));
  } catch (error) {
    // Only the message about an overtaken read is swallowed; any other failure goes up to the
    // caller.
    if (errorMessage(error) !== SECTION_IS_UPDATING) throw error;
  }
}
