/*
 * Turns the photos and file of a command into Blobs with a hash, size and type, and later turns
 * them back into data URLs. preparePhotos and prepareFile run before the command is stored and
 * throw a message for the person when something cannot be kept. attachmentsForWire runs at sending
 * and reads each binary again, comparing it with the proof stored beside it and with the one in
 * the command body. A mismatch there asks for manual review instead of sending altered content.
 */
import type { WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual, sha256Hex } from "../../../lib/canonical-json";
import { photoMime } from "../../../lib/domain/photo-mime";
import { manualReviewError } from "../../../lib/net/manual-review";
import { asRecord, asText } from "../../../lib/parse";
import { host } from "./host";

/** A command's photos and file wait on the device as binaries with a proof, and become text only to be sent. */

const MIB = 1024 * 1024;
/**
 * The limits agree with each other: ten photos of the full 6 MiB come to exactly 60 MiB, which is
 * accepted, since only larger sizes are refused.
 */
const PHOTO_LIMITS = { count: 10, each: 6 * MIB, together: 60 * MIB };
const FILE_LIMIT = 20 * MIB;

/** Without `types` the bytes decide. */
const FILE_RULES = new Map<unknown, { limit: number; types?: RegExp }>([
  ["broadcast.create", { limit: 8 * MIB, types: /^image\/(jpeg|png|webp)$/ }],
  ["inventory.file_upload", { limit: FILE_LIMIT, types: /^(image\/(jpeg|png)|application\/pdf)$/ }],
  ["inventory.model_photo_upload", { limit: FILE_LIMIT, types: /^image\/(jpeg|png)$/ }],
  ["inventory.audit_photo_upload", { limit: FILE_LIMIT }],
]);

/**
 * The prefix keeps the spelling of the data URL it came from, while the mime is lower-cased for
 * the checks. Content is base64 text without that prefix, or the Blob itself.
 */
interface Given {
  mime: string;
  prefix: string;
  content: Blob | string;
}

const prefixOf = (mime: unknown) => `data:${mime};base64,`;

/** A chosen file, or a data URL taken apart. */
function givenOf(value: unknown): Given | undefined {
  if (value instanceof Blob) return { mime: value.type, prefix: prefixOf(value.type), content: value };
  const text = typeof value === "string" ? value : "";
  const [prefix, mime] = /^data:([a-z\d.+-]+\/[a-z\d.+-]+);base64,/i.exec(text) ?? [];
  return prefix && mime ? { mime: mime.toLowerCase(), prefix, content: text.slice(prefix.length) } : undefined;
}

/** Read here and now: a picked file is only a pointer to the disk, and may be gone when the network is back. */
async function bytesOf({ content }: Given, unreadable: string): Promise<Uint8Array<ArrayBuffer>> {
  // Both a file that cannot be read and text that is not base64 end in the caller's message, with
  // the original error as the cause.
  try {
    if (content instanceof Blob) return new Uint8Array(await content.arrayBuffer());
    const binary = atob(content);
    const bytes = new Uint8Array(binary.length);
    for (let index = 0; index < bytes.length; index++) bytes[index] = binary.charCodeAt(index);
    return bytes;
  } catch (cause) {
    throw new Error(unreadable, { cause });
  }
}

/**
 * The Blob gets the same mime as the proof, because dataUrlOf later rebuilds the proof from the
 * Blob's own type.
 */
async function storedOf(bytes: Uint8Array<ArrayBuffer>, mime: string, prefix: string) {
  const proof = { sha256: await sha256Hex(bytes), bytes: bytes.length, mime };
  return { file: new Blob([bytes], { type: mime }), prefix, proof };
}

export async function preparePhotos(body: WriteBody): Promise<WriteBody> {
  const { photos } = body;
  if (!Array.isArray(photos)) return body;
  if (photos.length > PHOTO_LIMITS.count) throw new Error("Можно сохранить не больше 10 фотографий");
  const unreadable = "Не удалось сохранить исходную фотографию";
  const storedPhotos = [];
  let together = 0;
  for (const photo of photos) {
    const given = givenOf(photo);
    // A Blob without a type and a data URL that is no image count as unreadable. A Blob with
    // another type, such as SVG, goes on to the format message below.
    if (!given?.mime || (typeof photo === "string" && !given.mime.startsWith("image/"))) throw new Error(unreadable);
    if (!/^image\/(jpeg|png|webp|gif)$/.test(given.mime))
      throw new Error("Поддерживаются фотографии JPEG, PNG, WebP и GIF");
    const bytes = await bytesOf(given, unreadable);
    together += bytes.length;
    if (!bytes.length || bytes.length > PHOTO_LIMITS.each || together > PHOTO_LIMITS.together) {
      throw new Error("Фотографии превышают размер для сохранения");
    }
    storedPhotos.push(await storedOf(bytes, given.mime, given.prefix));
  }
  // The nulls keep the number of photos in the body while the binaries travel apart. Proofs and
  // stored photos share one order, and attachmentsForWire pairs them by index.
  return { ...body, photos: photos.map(() => null), photoProofs: storedPhotos.map(({ proof }) => proof), storedPhotos };
}

export async function prepareFile(body: WriteBody): Promise<WriteBody> {
  const rule = FILE_RULES.get(body.offlineOperation);
  // Commands without a rule pass through untouched. Of those with one, only a broadcast may lack
  // its data.
  if (!rule || (body.offlineOperation === "broadcast.create" && !body.data)) return body;
  const unreadable = "Выберите исходный файл заново. Форма сохранена";
  const given = givenOf(body.data);
  if (!given) throw new Error(unreadable);
  // Compared with false on purpose: a rule without types gives undefined here and must not be
  // refused yet.
  if (rule.types?.test(given.mime) === false) throw new Error("Этот формат нельзя сохранить для отправки");
  // Refuses overlong base64 before decoding it into memory. Four characters carry three bytes, so
  // 20 MiB allows 27,962,028 characters; the rule's own limit is applied to the decoded bytes.
  if (typeof given.content === "string" && given.content.length > Math.ceil(FILE_LIMIT / 3) * 4) {
    throw new Error("Файл превышает 20 МБ. Форма сохранена");
  }
  const bytes = await bytesOf(given, unreadable);
  const isMislabelled = rule.types && body.mime && body.mime !== given.mime;
  if (!bytes.length || bytes.length > rule.limit || isMislabelled) {
    throw new Error("Размер или формат исходного файла не подтверждён");
  }
  // An audit photo's claimed type is ignored, so its prefix is also rebuilt from the detected one.
  const mime = rule.types ? given.mime : photoMime(bytes);
  if (!mime) throw new Error("Поддерживаются PNG, JPEG, HEIC, WebP, AVIF и GIF");
  const storedFile = await storedOf(bytes, mime, prefixOf(mime));
  // A proof already in the body ties the command to one version of the file, so different bytes
  // under it are refused.
  if (body.fileProof && !isCanonicallyEqual(body.fileProof, storedFile.proof)) {
    throw new Error("Исходная версия файла изменилась");
  }
  return { ...body, data: null, mime, fileProof: storedFile.proof, storedFile };
}

/** No repeat mends a binary that has changed or is gone, so a person has to look at its command. */
async function dataUrlOf(stored: unknown, declared: unknown, damaged: string): Promise<string> {
  const { file, prefix, proof } = asRecord(stored);
  const bytes = file instanceof Blob && (await file.arrayBuffer().catch(() => undefined));
  if (!bytes) throw manualReviewError(damaged);
  const found = { sha256: await sha256Hex(bytes), bytes: bytes.byteLength, mime: file.type };
  // The binary has to match both records: the proof kept beside it and the one the command
  // declares.
  const isIntact = isCanonicallyEqual(found, proof) && isCanonicallyEqual(found, declared);
  // Lower-cased because a photo's prefix may have been given as "data:image/PNG;base64,", while
  // the Blob's type is "image/png".
  if (!isIntact || asText(prefix).toLowerCase() !== prefixOf(file.type)) throw manualReviewError(damaged);
  const dataUrl = await host().blobData(file);
  // Only the base64 part is taken from the new data URL; the stored prefix goes back in front as
  // it was given.
  return `${prefix}${dataUrl.slice(dataUrl.indexOf(",") + 1)}`;
}

/** The members `photos` and `data` as the server takes them. */
export async function attachmentsForWire({
  storedPhotos,
  photoProofs,
  storedFile,
  fileProof,
  offlineOperation,
}: WriteBody) {
  // A member appears only if its binary was stored, so a command without attachments gets an empty
  // object.
  const members: { photos?: string[]; data?: string } = {};
  if (Array.isArray(storedPhotos)) {
    const proofs = Array.isArray(photoProofs) ? photoProofs : [];
    members.photos = [];
    for (const [index, photo] of storedPhotos.entries()) {
      members.photos.push(await dataUrlOf(photo, proofs[index], "Исходная фотография повреждена. Нужна ручная сверка"));
    }
  }
  if (storedFile) {
    const declared = FILE_RULES.has(offlineOperation) ? fileProof : undefined;
    members.data = await dataUrlOf(storedFile, declared, "Исходный файл повреждён. Нужна ручная сверка");
  }
  return members;
}
