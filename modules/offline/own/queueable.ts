/*
 * Decides by path and exact shape whether a body may wait in the outbox. The common stamps are
 * checked and taken off first, and what remains goes to the check for its path. Each of these
 * checks refuses members that it does not know, so a new field in a composed body has to be added
 * here too.
 */
import type { WriteBody } from "../../../contracts/outbox";
import { isPrincipal } from "../../../lib/domain/identity";
import {
  GALLERY_PHOTO_TYPES,
  GALLERY_TITLE_LENGTH,
  galleryOfPhotoPath,
  QUEUED_PHOTO_BYTES,
} from "../../../lib/domain/own-writes";
import { PATHS } from "./acting";
import { isContacts } from "./values";

/** The only bodies that may wait under an own path. */

const fits = (form: RegExp, value: unknown) => typeof value === "string" && form.test(value);
const isNothing = (rest: WriteBody) => Object.keys(rest).length === 0;

/**
 * The length counts the text as it stands, blanks included, while a text of blanks alone is not
 * filled.
 */
function isFilled(value: unknown, length = Number.POSITIVE_INFINITY): value is string {
  return typeof value === "string" && value.trim() !== "" && value.length <= length;
}

export function isQueueablePhoto(file: unknown): file is Blob {
  return (
    file instanceof Blob && file.size > 0 && file.size <= QUEUED_PHOTO_BYTES && GALLERY_PHOTO_TYPES.includes(file.type)
  );
}

/**
 * The name needs two words: "A B" passes, "A" does not. An absent telegram is fine, but an empty
 * one is refused.
 */
function isContactEdit(fields: WriteBody): boolean {
  const { expectedAccountPrincipal, expectedCurrent, full_name, telegram, vk_user_id, ...rest } = fields;
  return (
    isNothing(rest) &&
    isPrincipal(expectedAccountPrincipal) &&
    isContacts(expectedCurrent) &&
    isFilled(full_name, 120) &&
    /\S\s+\S/.test(full_name) &&
    (telegram === undefined || isFilled(telegram, 80)) &&
    vk_user_id === expectedCurrent.vk_user_id
  );
}

function isCreation({ expectedActorId, title, ...rest }: WriteBody): boolean {
  return isNothing(rest) && isPrincipal(expectedActorId) && isFilled(title, GALLERY_TITLE_LENGTH);
}

function isPhoto({ expectedActorId, file, filename, sha256, bytes, ...rest }: WriteBody): boolean {
  const isDescribed = fits(/^[0-9a-f]{64}$/, sha256) && typeof filename === "string" && filename.length <= 255;
  return (
    isNothing(rest) && isPrincipal(expectedActorId) && isQueueablePhoto(file) && file.size === bytes && isDescribed
  );
}

export function queueable(path: string, body: WriteBody): boolean {
  const { offlineProtocol, clientKey, expectedEmployeeId, city, ...fields } = body;
  const isStamped = offlineProtocol === 1 && fits(/^[\w.:-]{8,80}$/, clientKey) && isFilled(expectedEmployeeId);
  if (!isStamped || !isFilled(city) || city === "all") return false;
  if (path === PATHS.profile) return isContactEdit(fields);
  // An empty gallery id means that the path is no photo path, so an unknown path ends as false.
  return path === PATHS.galleries ? isCreation(fields) : galleryOfPhotoPath(path) !== "" && isPhoto(fields);
}
