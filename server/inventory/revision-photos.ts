// What people photograph while they count: a month's gallery, and the proof of a single line.
import type { InventoryBaseline, RevisionPhoto, RevisionPhotosReply } from "../../contracts/inventory";
import { photoMime } from "../../lib/domain/photo-mime";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { type Call, type RequestCall, sentAt } from "../ground/call";
import { readMonth } from "../ground/fields";
import { fileFacts, fileResponse, MEGABYTE, readUpload, storeFile } from "../ground/files";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { removeWhere } from "../ground/records";
import { isManagement, namedCity, seesCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City } from "../ground/world";
import { binariesOf } from "./binaries";
import { type AuditPhoto, currentMonth, inventoryOf, openRevision } from "./records";
import { mayWrite } from "./stock";

const PATH = "/api/inventory-audit/files";
const MAX_BYTES = 20 * MEGABYTE;

/**
 * Not a stored record: a gallery is the city's photos that carry this month.
 */
interface Gallery {
  city: City;
  month: string;
}

/**
 * Includes the gallery, so a deletion has the same entity key and baseline as an upload to that
 * month.
 */
type FoundPhoto = Gallery & { photo: AuditPhoto };

/** The same for all of a month's commands, so that they can follow each other whatever was added meanwhile. */
const galleryBaseline = ({ city, month }: Gallery): InventoryBaseline => ({ city: city.code, month });

const gallery: Entity<Gallery> = {
  entityKey: ({ city, month }) => `inventory-audit-files:${city.code}:${month}`,
  baseline: galleryBaseline,
  conflictCode: "INVENTORY_AUDIT_CONFLICT",
};

const trail = auditTrail<FoundPhoto>({
  entity: "inventory_audit_photo",
  right: isManagement,
  // The id in the log is that of the file, which is also what the routes find a photo by.
  describe: ({ city, photo: { file, month, auditId, lineId } }) => ({
    id: file.id,
    city,
    fields: { month, auditId, lineId, file: fileFacts(file) },
    target: { route: "inventory", recordLabel: file.name },
  }),
});

function namedGallery(call: Call): Gallery {
  return { ...namedCity(call), month: readMonth(call.input.month) };
}

/**
 * The month comes from the photo and not from the request, so a deletion is always filed under the
 * gallery that holds the picture.
 */
function namedPhoto({ world, account, input }: Call): FoundPhoto {
  for (const city of world.cities) {
    // Cities that the caller does not see are skipped, and a photo there gives the same 404 as one
    // that does not exist.
    const photo = seesCity(account, city) && inventoryOf(city).photos.find(({ file }) => file.id === asText(input.id));
    if (photo) return { city, month: photo.month, photo };
  }
  throw new Refusal(404, "Файл не найден");
}

/** A finished stock-take keeps its proof. */
function mayDelete(city: City, { month, auditId }: AuditPhoto): boolean {
  // Both conditions have to hold. A photo of the whole stock can go until its month ends; one of a
  // line can go while its own stock-take is open. If that stock-take outlives its month, its
  // earlier photos stay.
  return month === currentMonth(city) && (auditId === null || openRevision(city)?.id === auditId);
}

/**
 * Lists what a photo may be attached to. The page offers these targets and the upload is checked
 * against them, so the two follow one rule. Without a moment given, the month is judged by the
 * present.
 */
function targetsOf({ city, month }: Gallery, at?: number): RevisionPhotosReply["uploadTargets"] {
  const revision = openRevision(city);
  // An open stock-take keeps offering its lines after its month has passed, but only in the
  // gallery of that month. With none open there are no lines.
  const lines = revision?.month === month ? revision.lines : [];
  return [
    ...(month === currentMonth(city, at) ? [{ auditId: null, lineId: null, label: "Весь склад" }] : []),
    ...lines.map(({ id, name }) => ({ auditId: revision?.id ?? null, lineId: id, label: name })),
  ];
}

function photosReply(call: RequestCall, found: Gallery): RevisionPhotosReply {
  const { city, month } = found;
  const photos = inventoryOf(city).photos.filter((photo) => photo.month === month);
  // One baseline serves the whole reply and every photo that can be deleted, since it names just
  // the city and the month.
  const current = galleryBaseline(found);
  // Whoever may not write still gets the photos, but without the right to delete and without
  // targets for an upload.
  const isWriter = mayWrite(call.account);
  const readPath = `${PATH}?city=${city.code}&month=${month}`;
  const items = photos.map((photo): RevisionPhoto => {
    const { file, by, auditId, lineId } = photo;
    const canDelete = isWriter && mayDelete(city, photo);
    return {
      id: file.id,
      name: file.name,
      mime: file.type,
      by,
      auditId,
      lineId,
      canDelete,
      ...(canDelete && { _offlineCurrent: current }),
    };
  });
  // Each picture is passed on with the address of its bytes and of the list it was found in, next
  // to the line it proves.
  const kept = photos.map(({ file, auditId, lineId }) => ({
    file,
    url: `${PATH}/${file.id}`,
    owner: { kind: "audit-photo" as const, readPath, month, auditId, lineId },
  }));
  return {
    ok: true,
    city: city.code,
    month,
    currentMonth: currentMonth(city),
    items,
    uploadTargets: isWriter ? targetsOf(found) : [],
    binaryFiles: binariesOf(call, city, kept),
    offlineCurrent: current,
    offlineOperations: leaseOf(call, city),
  };
}

/** Phones name their pictures wrongly, and the client goes by these very bytes too. */
async function readPhoto({ input }: Call) {
  const upload = await readUpload(input.name || "Фото ревизии", input.data, { maxBytes: MAX_BYTES });
  // The type is told from the content and replaces the one that came with the upload. Content that
  // is not recognised is refused with 422.
  const type = photoMime(upload.content);
  if (!type) throw new Refusal(422, "Поддерживаются PNG, JPEG, HEIC, WebP, AVIF и GIF");
  return { ...upload, type };
}

export const revisionPhotoRoutes = [
  read(`GET ${PATH}`, { who: isManagement, find: namedGallery, reply: photosReply }),
  read(`GET ${PATH}/:id`, {
    who: isManagement,
    find: namedPhoto,
    reply: (_call, { photo }) => fileResponse(photo.file),
  }),
  write(`POST ${PATH}`, {
    who: isManagement,
    find: namedGallery,
    prepare: readPhoto,
    apply(call, found, upload) {
      // Both sides of the comparison below go through asText, so ids are compared as text whatever
      // form they were sent in.
      const [audit, line] = [asText(call.input.auditId), asText(call.input.lineId)];
      // One of the month's last night may reach the server in the next.
      const target = targetsOf(found, sentAt(call)).find(
        ({ auditId, lineId }) => asText(auditId) === audit && asText(lineId) === line,
      );
      // No target is left when the stock-take was finished in the meantime, or when the month had
      // already changed at the time of sending.
      if (!target) throw new Refusal(409, "Ревизия уже завершена или месяц сменился");
      const { auditId, lineId } = target;
      // Stored after the target is found, so that a refused photo leaves no file behind.
      const file = storeFile(call.world, upload);
      // The ids are those of the target and not of the request, so they have the types that
      // mayDelete compares strictly.
      const photo: AuditPhoto = { file, month: found.month, by: call.account.fullName, auditId, lineId };
      inventoryOf(found.city).photos.push(photo);
      trail.created(call, { ...found, photo }, { action: "inventory.audit_photo" });
      return { ok: true, id: file.id };
    },
    offline: { ...gallery, name: "inventory.audit_photo_upload" },
  }),
  write(`POST ${PATH}/:id/delete`, {
    who: isManagement,
    find: namedPhoto,
    apply(call, found: FoundPhoto) {
      const { city, photo } = found;
      // Checked again here, because the canDelete in a list loaded earlier may no longer hold. The
      // present decides, not the time of sending.
      if (!mayDelete(city, photo)) throw new Refusal(409, "Это фото осталось доказательством завершённой ревизии");
      // Compared by identity, which works because namedPhoto returned the object from this very
      // array.
      removeWhere(inventoryOf(city).photos, (each) => each === photo);
      trail.removed(call, found, { action: "inventory.audit_photo_delete" });
      return { ok: true, id: photo.file.id };
    },
    offline: { ...gallery, name: "inventory.audit_photo_delete" },
  }),
];
