// The galleries as their photographer sees and changes them.
import type { GalleryListReply, GalleryReviewMessage, GalleryReviewReply } from "../../contracts/galleries";
import { principalOf } from "../../lib/domain/identity";
import { GALLERY_PHOTO_TYPES, GALLERY_TITLE_LENGTH, LISTED_GALLERIES } from "../../lib/domain/own-writes";
import { asRecords, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readRecords, readText, readWhole } from "../ground/fields";
import { MEGABYTE, readUpload, storeFile, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { digestOf, ownReceipt } from "../ground/offline/receipts";
import { profileOf } from "../ground/profile";
import { recordById } from "../ground/records";
import { isPhotographer } from "../ground/rights";
import { read, write } from "../ground/route";
import { timestamp } from "../ground/world";
import { type Cabinet, cabinetRead, cabinetWrite, findCabinet, mayOpenCabinet } from "../portal/photographer";
import { archiveResponse, namesResponse } from "./downloads";
import {
  canExtend,
  demandSameExtensions,
  extend,
  type FoundGallery,
  galleryEntity,
  galleryTrail,
  newGallery,
  newPhoto,
  partOfGallery,
} from "./records";
import { amountInCabinet, galleriesOf, ownGalleries, removeOwn } from "./store";
import { galleryReview, galleryRow } from "./views";

const MISSING = "Галерея не найдена";
/**
 * Bounds both the photos of one request and those of a whole gallery.
 */
const MOST_PHOTOS = 500;
const PHOTO_RULES = {
  maxBytes: 25 * MEGABYTE,
  only: { types: GALLERY_PHOTO_TYPES, refusal: "В галерею можно добавить только фото JPEG, PNG, WebP или GIF" },
};

/** Somebody else's gallery is missing, not forbidden: a 403 would end the device's offline work. */
function findOwn(call: Call): Cabinet & FoundGallery {
  // The cabinet is settled first and only its galleries are searched, so an unknown id and a
  // colleague's id end in the same 404. The result carries both cabinet and record, which lets the
  // handlers below use either.
  const cabinet = findCabinet(call);
  const record = ownGalleries(cabinet).find(({ id }) => id === asText(call.input.id));
  if (!record) throw new Refusal(404, MISSING);
  return { ...cabinet, record };
}

/** The links of a review name no previewed photographer. */
function findForDownload(call: Call): FoundGallery {
  // A photographer is held to their own galleries. Others whom the route admits need not say whose
  // cabinet they are in: without that, the tests expect 200 for manager and 403 for regional2.
  return isPhotographer(call.account) ? findOwn(call) : recordById(call, galleriesOf, MISSING);
}

const cabinetRow = (found: FoundGallery) => ({ ...galleryRow(found), amount: amountInCabinet(found) });

function ownRow(call: Call, found: FoundGallery) {
  return { ...cabinetRow(found), _offlineOperations: leaseOf(call, found.city) };
}

function listGalleries(call: Call, cabinet: Cabinet): GalleryListReply {
  const { city, employee, isPreview } = cabinet;
  const found = ownGalleries(cabinet).map((record) => ({ city, record }));
  // A preview leaves here with plain rows: no leases and no offline block, which the
  // photographer's own list has.
  if (isPreview) return { ok: true, galleries: found.map(cabinetRow) };
  // The actor is the signed-in account, while employeeId below is taken from the cabinet.
  const actorRef = principalOf(profileOf(call.world, call.account));
  return {
    ok: true,
    galleries: found.map((each) => ownRow(call, each)),
    offlineGallery: { protocol: 1, employeeId: employee.id, city: city.code, actorRef },
    offlineOperations: leaseOf(call, city),
  };
}

function createGallery(call: Call, cabinet: Cabinet) {
  const { city, employee } = cabinet;
  // Trimming comes before the fallback, so a title of spaces also becomes the default one.
  const title = readText(call.input.title, "Название", GALLERY_TITLE_LENGTH).trim() || "Галерея";
  // A missing sum is read as 0 and 0 is stored as null, so a gallery without a sum has one form.
  const amount = readWhole(call.input.amount ?? 0, "Сумма") || null;
  // Reaching the limit already refuses, since the new gallery would be one more.
  if (ownGalleries(cabinet).length >= LISTED_GALLERIES) throw new Refusal(422, "Достигнут лимит галерей. Удали старые");
  const clientKey = asText(call.input.clientKey) || undefined;
  const record = newGallery(city, { employeeId: employee.id, clientKey, title, amount, createdAt: call.world.now() });
  galleriesOf(city).push(record);
  galleryTrail.created(call, { city, record }, { action: "gallery.create" });
  return { ok: true, id: record.id, gallery: ownRow(call, { city, record }) } as const;
}

/**
 * Runs as the prepare step, so that apply receives finished uploads. Files are read one after
 * another, and a single refused file fails the whole request before any of its photos is added.
 */
async function readPhotos({ input }: Call): Promise<Upload[]> {
  const uploads: Upload[] = [];
  for (const { filename, dataUrl } of readRecords(input.photos, "Фото", MOST_PHOTOS)) {
    uploads.push(await readUpload(filename || "photo.jpg", dataUrl, PHOTO_RULES));
  }
  // Checked after the loop, because an empty list passes through it without a refusal.
  if (!uploads.length) throw new Refusal(400, "Выбери изображения");
  return uploads;
}

/** Also into an expired gallery: a photo that waited on a phone must not be lost to the hour of its arrival. */
function addPhotos(call: Call, found: FoundGallery, uploads: Upload[]) {
  // This is the gallery's own array, not a copy. The count and the lookup in the reply therefore
  // include what the change has just pushed.
  const { photos } = found.record;
  // Photos are matched by the hash of their content, so the same picture under another name counts
  // as held.
  const heldAs = (upload?: Upload) => photos.find(({ file }) => file.sha256 === upload?.sha256);
  // The map leaves one upload for each hash, then those already in the gallery are dropped. With 3
  // photos held, sending one of them and a new one twice makes 3 uploads, 2 hashes and 1 fresh
  // photo, so the gallery ends with 4.
  const fresh = [...new Map(uploads.map((upload) => [upload.sha256, upload])).values()].filter((each) => !heldAs(each));
  // Only fresh photos count towards the limit. Repeating an upload into a full gallery still
  // succeeds, as 500 + 0 is not over 500, while 499 + 2 is refused as a whole and stores no file.
  if (photos.length + fresh.length > MOST_PHOTOS)
    throw new Refusal(422, "Достигнут лимит фото в галерее. Создай новую");
  galleryTrail.changed(call, found, { action: "gallery.photo.upload" }, () =>
    photos.push(...fresh.map((upload) => newPhoto(storeFile(call.world, upload)))),
  );
  // The id belongs to the first upload whether it was added now or held before, so a repeated
  // request is given the same photo.
  return { added: fresh.length, photoCount: photos.length, photoId: heldAs(uploads[0])?.file.id };
}

const photoReceipt = ownReceipt(({ body, reply: { sourceGalleryId, galleryId, photoId } }) => {
  // Only these three fields of a photo go into the digest, which leaves out its data.
  const photos = asRecords(body.photos).map(({ filename, sha256, bytes }) => ({ filename, sha256, bytes }));
  // The spread comes first, so that the reduced photos and the gallery id from the path replace
  // what the body holds under those names.
  const requestHash = digestOf({ ...body, photos, galleryId: sourceGalleryId });
  // The hash and size are those of the first photo, the same one that photoId names in the reply.
  return { sourceGalleryId, galleryId, photoId, sha256: photos[0]?.sha256, bytes: photos[0]?.bytes, requestHash };
});

function answerOnPhoto(call: Call, found: Cabinet & FoundGallery) {
  // The search stays within the gallery found for this photographer, so a photo of another gallery
  // is missing here.
  const photo = found.record.photos.find(({ file }) => file.id === asText(call.input.photoId));
  if (!photo) throw new Refusal(404, "Фото не найдено");
  const body = readText(call.input.body, "Ответ", 2000).trim();
  if (!body) throw new Refusal(400, "Напиши ответ");
  const createdAt = timestamp(call.world.now());
  const message: GalleryReviewMessage = { role: "photographer", author: found.employee.fullName, body, createdAt };
  galleryTrail.changed(call, found, { action: "gallery.message" }, () => {
    photo.messages.push(message);
    // An answer can mark the photo resolved but cannot reopen it, and only a literal true counts.
    photo.resolved ||= call.input.resolved === true;
  });
  return { ok: true, message, resolved: photo.resolved } as const;
}

/**
 * Keeps the gallery's order. The archive numbers what it is given, so the first selected photo is
 * 001 wherever it stands in the gallery.
 */
const selectedOf = ({ record }: FoundGallery) => record.photos.filter(({ selected }) => selected);
const ownWrite = { ...cabinetWrite, find: findOwn };
/**
 * Spread after galleryEntity in the photo upload, where its null baseline replaces any that the
 * entity brings. Adding photos does not depend on the state the device last saw.
 */
const comparesNothing = { protocol: 1, baseline: null, conflictCode: galleryEntity.conflictCode } as const;

export const cabinetRoutes = [
  read("GET /api/my/galleries", { ...cabinetRead, reply: listGalleries }),
  write("POST /api/my/galleries", {
    ...cabinetWrite,
    apply: createGallery,
    offline: {
      ...comparesNothing,
      name: "gallery.create",
      // A gallery that is yet to be created has no id to build a key from, so creations share this
      // one.
      entityKey: () => "gallery:new",
      receipt: ownReceipt(({ reply }) => ({ galleryId: reply.id })),
    },
  }),
  write("POST /api/my/galleries/:id/photos", {
    ...ownWrite,
    prepare: readPhotos,
    apply(call, found, uploads) {
      // One id is the record's, the other is the path's as it was sent. photoReceipt reads both
      // from the reply.
      const names = { galleryId: found.record.id, sourceGalleryId: call.http.req.param("id") };
      return { ok: true, ...names, ...addPhotos(call, found, uploads) };
    },
    offline: { ...galleryEntity, ...comparesNothing, name: "gallery.photo.upload", receipt: photoReceipt },
  }),
  write("DELETE /api/my/galleries/:id", {
    ...ownWrite,
    apply(call, found) {
      removeOwn(found);
      galleryTrail.removed(call, found, { action: "gallery.delete" });
      return { ok: true };
    },
    offline: { ...galleryEntity, name: "gallery.own_delete" },
  }),
  write("POST /api/my/galleries/:id/extend", {
    ...ownWrite,
    guard: demandSameExtensions,
    apply(call, found) {
      // Asked before the extension to refuse it, and again after it to tell whether another is
      // left. The tests allow three, so the third reply already says false.
      if (!canExtend(found.record)) throw new Refusal(422, "Эту галерею больше нельзя продлить");
      galleryTrail.changed(call, found, { action: "gallery.extend" }, () => extend(found));
      // Read after the change, so the reply holds the new expiry and count.
      const { expiresAt, extendedCount } = galleryRow(found);
      return { ok: true, expiresAt, extendedCount, canExtend: canExtend(found.record) };
    },
    offline: { ...partOfGallery, name: "gallery.extend" },
  }),
  read("GET /api/my/galleries/:id/review", {
    who: mayOpenCabinet,
    find: findOwn,
    // Spreading false adds no key, so a preview's reply has no offlineOperations at all.
    reply: (call, found): GalleryReviewReply => ({
      ok: true,
      gallery: galleryReview(found),
      ...(!found.isPreview && { offlineOperations: leaseOf(call, found.city) }),
    }),
  }),
  write("POST /api/my/galleries/:id/photos/:photoId/messages", {
    ...ownWrite,
    apply: answerOnPhoto,
    offline: { ...partOfGallery, name: "gallery.message" },
  }),
  read("GET /api/my/galleries/:id/selected.zip", {
    who: mayOpenCabinet,
    find: findForDownload,
    reply: (_call, found) => archiveResponse(found.record, selectedOf(found)),
  }),
  read("GET /api/my/galleries/:id/selected.csv", {
    who: mayOpenCabinet,
    find: findForDownload,
    reply: (_call, found) => namesResponse(found.record, selectedOf(found)),
  }),
];
