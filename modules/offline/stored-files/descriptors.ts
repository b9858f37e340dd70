/*
 * Decides whether a description of a stored file may be acted on. Both domains pass the same check
 * of type, actor, city, lease, hashes and size; then each kind must match the exact addresses
 * built from its own ids. Gallery media arrive in another shape and are first turned into a
 * descriptor, then go through the same check. What passes is returned as a clone, and refusals are
 * thrown through `must`. The last two functions compare versions, so that a reply of the owning
 * read can tell whether it still lists a given file.
 */
import type { Reply } from "../../../contracts/reply";
import type { InventoryFileDescriptor } from "../../../contracts/stored-files";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { LARGEST_FILE } from "../../../lib/domain/device-files";
import { withQuery } from "../../../lib/net/api";
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord, asRecords, asText } from "../../../lib/parse";
import { asList, fits, isFilledText, isHash, isPositive, must } from "../resources/forms";
import { isWritingActor } from "./shelf";

/** A descriptor says what will be downloaded and from where, so each kind has exactly one form of its two addresses. */

const IDENTIFIER = /^[\w-]{1,120}$/;
const PICTURES = ["image/png", "image/jpeg"];
const PHOTOS = [...PICTURES, "image/gif", "image/webp"];
/**
 * Keyed by domain and kind together, so a pair that is not listed, such as a gallery photo under
 * inventory, finds no types and is refused.
 */
const TYPES = new Map([
  ["inventory item-file", [...PICTURES, "application/pdf"]],
  ["inventory model-photo", PICTURES],
  ["inventory audit-photo", [...PHOTOS, "image/avif", "image/heic"]],
  ["galleries gallery-photo", PHOTOS],
]);

function hasCommonFields(value: unknown): value is InventoryFileDescriptor {
  const { domain, kind, fileId, city, actor, expiresAt, sha256, version, bytes, mime } = asRecord(value);
  // Employees are admitted to gallery photos but not to inventory files.
  const roles = domain === "galleries" ? ["manager", "admin", "employee"] : ["manager", "admin"];
  // The order matters: `isWritingActor` must pass before the role and cities are read. Cities of
  // null put no limit on the city; otherwise the file's city must be among them.
  return (
    TYPES.get(`${domain} ${kind}`)?.includes(asText(mime)) === true &&
    fits(IDENTIFIER, fileId) &&
    isFilledText(city) &&
    isWritingActor(actor) &&
    roles.includes(actor.role) &&
    (actor.cities === null || asList(actor.cities).includes(city)) &&
    isLeaseEnd(expiresAt) &&
    isHash(sha256) &&
    isHash(version) &&
    isPositive(bytes) &&
    bytes <= LARGEST_FILE
  );
}

/**
 * For gallery 12 the read must be `/api/galleries/12/review` or `/api/my/galleries/12/review`, and
 * the last part of the photo's address must be the file id. The content hash itself serves as the
 * version.
 */
function isGalleryPhoto({ ownerItemId, version, sha256, readPath, url, fileId }: InventoryFileDescriptor): boolean {
  return (
    /^[1-9]\d*$/.test(asText(ownerItemId)) &&
    version === sha256 &&
    [`/api/galleries/${ownerItemId}/review`, `/api/my/galleries/${ownerItemId}/review`].includes(readPath) &&
    /^\/api\/g\/[\w-]{16,128}\/photo\/([\w-]+)$/.exec(url)?.[1] === fileId
  );
}

function isAuditPhoto({ month, auditId, lineId, city, readPath, url, fileId }: InventoryFileDescriptor): boolean {
  return (
    fits(/^\d{4}-(0[1-9]|1[0-2])$/, month) &&
    (auditId === null || isPositive(auditId)) &&
    (lineId === null || (isPositive(lineId) && auditId !== null)) &&
    readPath === withQuery("/api/inventory-audit/files", { city, month }) &&
    url === `/api/inventory-audit/files/${fileId}`
  );
}

/**
 * File f2 of item a1 must lie at `/api/inventory/a1/files/f2`, but a model photo f2 at
 * `/api/inventory/model-files/f2`, though its read is still that of the item.
 */
function isFileOfItem({ kind, ownerItemId, readPath, url, fileId }: InventoryFileDescriptor): boolean {
  return (
    IDENTIFIER.test(asText(ownerItemId)) &&
    readPath === `/api/inventory/${ownerItemId}/files` &&
    url === `${kind === "model-photo" ? "/api/inventory/model-files" : readPath}/${fileId}`
  );
}

/** A checked copy, or the refusal. */
export function descriptor(value: unknown): InventoryFileDescriptor {
  if (asRecord(value).domain === "galleries") {
    must(hasCommonFields(value) && isGalleryPhoto(value), "Исходная фотография галереи или доступ не подтверждены.");
    // Cloned, so later changes to the caller's object cannot alter what was checked.
    return structuredClone(value);
  }
  must(hasCommonFields(value), "Исходный файл или доступ не подтверждён. Откройте инвентарь с интернетом.");
  if (value.kind === "audit-photo") must(isAuditPhoto(value), "Не подтверждены месяц и исходная ревизия фотографии.");
  else must(isFileOfItem(value), "Не подтверждена исходная позиция файла.");
  return structuredClone(value);
}

export function galleryDescriptor(media: unknown, context: { capability: unknown; readPath: string }) {
  const { schema, resourceKey, galleryId, photoId, url, sha256, bytes, mime } = asRecord(media);
  const { protocol, city, actor, expiresAt } = asRecord(context.capability);
  // For gallery 12 and photo a7 the key must be `gallery-photo:12:a7`.
  const isNamed =
    isFilledText(galleryId) && isFilledText(photoId) && resourceKey === `gallery-photo:${galleryId}:${photoId}`;
  must(schema === 1 && isNamed && protocol === 3, "Версия фотографии не подтверждена.");
  const owner = { domain: "galleries", kind: "gallery-photo", ownerItemId: galleryId, readPath: context.readPath };
  return descriptor({ ...owner, fileId: photoId, city, actor, expiresAt, url, sha256, version: sha256, bytes, mime });
}

/** A renewed lease is the same version. */
export function isSameVersion(a: InventoryFileDescriptor, b: InventoryFileDescriptor): boolean {
  return isCanonicallyEqual({ ...a, expiresAt: 0 }, { ...b, expiresAt: 0 });
}

/** Whether the owning read lists this version. An unsound inventory entry before it is a refusal. */
export function listsVersion(reply: Reply, wanted: InventoryFileDescriptor): boolean {
  if (wanted.domain === "inventory") {
    return asList(reply.binaryFiles).some((entry) => isSameVersion(descriptor(entry), wanted));
  }
  const context = { capability: reply.offlineOperations, readPath: wanted.readPath };
  // Photos may stand at the top of the reply or under `gallery`.
  return asRecords(reply.photos ?? asRecord(reply.gallery).photos).some(({ offlineMedia }) => {
    try {
      return isSameVersion(galleryDescriptor(offlineMedia, context), wanted);
    } catch {
      // An unsound photo counts as no match and the search goes on.
      return false;
    }
  });
}
