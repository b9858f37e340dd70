// The galleries as managers see and review them.

import type {
  ActiveGalleriesReply,
  GalleriesAnalytics,
  GalleryAnnotation,
  GalleryHistoryEntry,
  GalleryReviewMessage,
  ManagerGallery,
  ManagerGalleryPhoto,
  ManagerReviewReply,
} from "../../contracts/galleries";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { groupedBy } from "../../lib/grouped";
import { asRecord, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { readChoice, readReason, readRecords, readText, readWhole } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { recordById } from "../ground/records";
import { isManagement, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { timestamp } from "../ground/world";
import { archiveResponse, namesResponse } from "./downloads";
import {
  demandOwnDecision,
  type FoundGallery,
  type Gallery,
  galleryBaseline,
  galleryEntity,
  galleryTrail,
  isExpired,
  openAnswer,
  type Photo,
  partOfGallery,
  photoTrail,
} from "./records";
import { galleriesOf } from "./store";
import { countsOf, photoUrl, photoView } from "./views";

/**
 * Both the default and the ceiling of a listing. The analytics read the same limit, so their
 * figures cover no more galleries than this.
 */
const MOST_LISTED = 200;
const MOST_MARKS = 100;
const STATUSES = ["", "selected", "retouch", "reshoot", "rejected", "ready"] as const;
const WORKFLOW = ["new", "reviewing", "changes", "ready", "done"] as const;

/**
 * The names must be those in Photo, since decide copies them onto the photo as they are, and
 * photoTrail describes the same five.
 */
type Decision = Pick<Photo, "rating" | "comment" | "status" | "selected" | "annotations">;

/** Those whose link still opens, soonest to close first. */
function activeGalleriesFor({ world, account, input }: Call): FoundGallery[] {
  const limit = readWhole(input.limit ?? MOST_LISTED, "Число записей", 1, MOST_LISTED);
  // The cut comes last, after sorting across all visible cities, so what falls off is what closes
  // latest.
  return visibleCities(world, account)
    .flatMap((city) => galleriesOf(city).map((record) => ({ city, record })))
    .filter((found) => !isExpired(found))
    .sort((one, other) => one.record.expiresAt - other.record.expiresAt)
    .slice(0, limit);
}

/** Who has been moved since is named too. */
function photographerOf({ city, record }: FoundGallery): string {
  const people = city.world.cities.flatMap(({ employees }) => employees);
  // An employee found in no city gives an empty name instead of failing the whole list.
  return people.find(({ id }) => id === record.employeeId)?.fullName ?? "";
}

/**
 * A photo adds at most one open answer, its last message. Two photos answered at 10:00 and 10:05
 * give the text of the second and a count of 2; with no open answer the result is undefined.
 */
function answerIn({ photos }: Gallery): ManagerGallery["answer"] {
  const open = photos.flatMap((photo) => {
    const answer = openAnswer(photo);
    return answer ? { photoId: photo.file.id, ...answer } : [];
  });
  // Comparing as text puts the newest first as long as all stamps are written in the same form.
  const [last] = open.sort((one, other) => other.createdAt.localeCompare(one.createdAt));
  return last && { photoId: last.photoId, body: last.body, count: open.length };
}

/**
 * A device sends offlineState back as expectedCurrent with a queued command, and demandOwnDecision
 * reads the revision from there.
 */
function managerRow(call: Call, found: FoundGallery): ManagerGallery {
  const { city, record } = found;
  const { id, token, title, amount, paid, workflowStatus, photos } = record;
  return {
    id,
    token,
    title,
    photographer: photographerOf(found),
    city: city.code,
    cityTitle: city.title,
    amount,
    paid,
    createdAt: timestamp(record.createdAt),
    expiresAt: timestamp(record.expiresAt),
    ...countsOf(record),
    answer: answerIn(record),
    workflowStatus,
    url: `/g/${token}`,
    reviewUrl: `/api/galleries/${id}/review`,
    downloadUrl: `/api/galleries/${id}/photos.zip`,
    coverUrl: photos[0] ? photoUrl(record, photos[0]) : "",
    offlineState: galleryBaseline(found),
    _offlineOperations: leaseOf(call, city),
  };
}

/**
 * A rating of 0 is stored for a photo not rated yet and goes out as null; readRating turns null
 * back into 0.
 */
function managerPhoto(gallery: Gallery, photo: Photo): ManagerGalleryPhoto {
  return { ...photoView(gallery, photo), rating: photo.rating || null };
}

function analyticsOf(call: Call): GalleriesAnalytics {
  const galleries = activeGalleriesFor(call);
  // Counted over all photos together. An average of the photographers' averages would give one
  // with 2 photos the same weight as one with 200.
  const { photoCount, averageRating } = countsOf({ photos: galleries.flatMap(({ record }) => record.photos) });
  // Grouped by id, so two people of the same name stay apart. Someone with galleries in several
  // cities gets one row, under the city of the first gallery in the group.
  const people = groupedBy(galleries, ({ record }) => record.employeeId);
  const photographers = [...people.values()].map((own) => {
    const photos = own.flatMap(({ record }) => record.photos);
    const counts = countsOf({ photos });
    return {
      employeeName: own[0] ? photographerOf(own[0]) : "",
      city: own[0]?.city.title ?? "",
      photoCount: counts.photoCount,
      selectedCount: counts.selectedCount,
      reshootCount: photos.filter(({ status }) => status === "reshoot").length,
      averageRating: counts.averageRating,
    };
  });
  photographers.sort((one, other) => other.photoCount - one.photoCount);
  return { ok: true, summary: { galleryCount: galleries.length, photoCount, averageRating }, photographers };
}

const findGallery = (call: Call): FoundGallery => recordById(call, galleriesOf, "Галерея не найдена");

/**
 * Looks in this gallery alone, so the id of a photo from another one is answered with 404.
 */
function photoIn({ record }: FoundGallery, id: unknown): Photo {
  const photo = record.photos.find(({ file }) => file.id === asText(id));
  if (!photo) throw new Refusal(404, "Фото не найдено");
  return photo;
}

const namedPhoto = (call: Call, found: FoundGallery) => photoIn(found, call.input.photoId);

/**
 * Repeated ids collapse, so "a", "a", "b" stand for two photos and none is decided or counted
 * twice. One unknown id refuses the whole command, before any photo has been touched.
 */
function bulkPhotos({ input }: Call, found: FoundGallery): Photo[] {
  const ids = Array.isArray(input.photoIds) ? [...new Set(input.photoIds.map((id) => asText(id)))] : [];
  if (!ids.length) throw new Refusal(400, "Отметь хотя бы один кадр");
  return ids.map((id) => photoIn(found, id));
}

function readRating(value: unknown): number {
  return readWhole(value ?? 0, "Оценка", 0, 5);
}

function readFraction(value: unknown): number {
  // Anything but a number becomes NaN, which fails both comparisons and is refused; so is "0.5" as
  // text.
  const fraction = typeof value === "number" ? value : Number.NaN;
  if (fraction >= 0 && fraction <= 1) return fraction;
  throw new Refusal(400, "Отметка выходит за край кадра");
}

/** Exactly as sent: a device drops its draft once the photo reads the same. */
function readMarks(value: unknown): GalleryAnnotation[] {
  // Members not named here are dropped. A point needs w and h as well, for which 0 will do.
  return readRecords(value, "Отметки", MOST_MARKS).map(({ kind, x, y, w, h, note, color }) => ({
    kind: readChoice(kind, "Отметка", ["point", "rect"]),
    x: readFraction(x),
    y: readFraction(y),
    w: readFraction(w),
    h: readFraction(h),
    note: readText(note, "Подпись отметки", 1000),
    color: readText(color, "Цвет отметки", 20),
  }));
}

/**
 * A review replaces the whole decision: a rating left out becomes 0, a status left out becomes
 * empty, and selected is false unless it is exactly true.
 */
function readDecision({ input }: Call): Decision {
  return {
    rating: readRating(input.rating),
    comment: readText(input.comment, "Комментарий", 2000),
    status: readChoice(input.status ?? "", "Решение по кадру", STATUSES),
    selected: input.selected === true,
    annotations: readMarks(input.annotations),
  };
}

/**
 * Unlike a review, a patch leaves alone what it does not name. The test is for undefined, so a
 * rating of 0, an empty status and a false selected are real values that clear what was set.
 */
function readPatch({ input }: Call): Partial<Decision> {
  const { status, rating, selected } = asRecord(input.patch);
  const patch: Partial<Decision> = {
    ...(status !== undefined && { status: readChoice(status, "Решение по кадру", STATUSES) }),
    ...(rating !== undefined && { rating: readRating(rating) }),
    ...(selected !== undefined && { selected: selected === true }),
  };
  // A comment or marks in the patch are not read, so a patch of those alone ends here too.
  if (!Object.keys(patch).length) throw new Refusal(400, "Выбери массовое действие");
  return patch;
}

/**
 * Puts the entry in front, as the history runs newest first. Without a photo, photoId is null: the
 * entry then concerns the gallery or a batch.
 */
function note(
  { world, account }: Call,
  { record }: FoundGallery,
  action: GalleryHistoryEntry["action"],
  photo?: Photo,
): void {
  const createdAt = timestamp(world.now());
  record.history.unshift({ action, actor: account.fullName, createdAt, photoId: photo?.file.id ?? null });
}

/** To pick a photo for the client is no word on what its photographer has answered. */
function isMerelyPicked(photo: Photo, decision: Partial<Decision>): boolean {
  // Compared by content, because the marks are read into a new array every time and would never be
  // identical to the stored one.
  const changed = Object.entries(decision).filter(([name, value]) => !isCanonicallyEqual(value, asRecord(photo)[name]));
  // The length check matters, as every holds for an empty list: a repeated decision would pass for
  // a mere pick and leave the answer open.
  return changed.length > 0 && changed.every(([name]) => name === "selected");
}

/**
 * A decision that changes nothing leaves no trace, and outdates nobody's. Where the photographer has answered since, the same
 * one again is the manager's word on that.
 */
function decide(
  call: Call,
  found: FoundGallery,
  photos: Photo[],
  decision: Partial<Decision>,
  action: "photo.review" | "photo.bulk_review",
): void {
  // One revision serves the whole command: a batch of three photos at revision 4 marks those
  // decided with 5. It is stored further down, and only if something was decided.
  const revision = found.record.reviewRevision + 1;
  const event = { action: `gallery.${action}` } as const;
  // Has to be worked out before the decision is copied onto the photos; afterwards there is no
  // difference left to compare.
  const picked = photos.filter((photo) => openAnswer(photo) && isMerelyPicked(photo, decision));
  const decided = photos.filter((photo) => {
    const item = { ...found, photo };
    // This filter also does the work: the photo takes on the decision inside the callback, and the
    // result says whether that changed it.
    const isChanged = photoTrail.changed(call, item, event, () => Object.assign(photo, decision));
    // Still measured against the old reviewedAt, which is why the new one is written after the
    // loop over all photos.
    const isAnswer = !isChanged && openAnswer(photo) !== undefined;
    if (isAnswer) photoTrail.noted(call, item, event);
    return isChanged || isAnswer;
  });
  const reviewedAt = timestamp(call.world.now());
  const word = { reviewedAt, reviewedBy: call.account.fullName };
  // A picked photo gets the new revision but keeps its reviewedAt. With a decision at 10:00 and an
  // answer at 10:05, a pick at 10:10 leaves the answer open, whereas a full decision moves the
  // stamp to 10:10 and closes it.
  for (const photo of decided) Object.assign(photo, { decidedIn: revision, ...(!picked.includes(photo) && word) });
  if (!decided.length) return;
  found.record.reviewRevision = revision;
  note(call, found, action, action === "photo.review" ? decided[0] : undefined);
}

const selectedOf = ({ record }: FoundGallery) => record.photos.filter(({ selected }) => selected);
const reviewRead = { who: isManagement, find: findGallery };
const reviewWrite = reviewRead;

/**
 * Writes about a part of a gallery use partOfGallery, whose marks keep work on different photos
 * and on the status apart. Deleting the gallery as a whole uses galleryEntity, which has no marks.
 */
export const reviewRoutes = [
  read("GET /api/galleries/active", {
    who: isManagement,
    find: noCity,
    // The list spans cities, so the reply carries the lease for "all", while each row brings that
    // of its own city.
    reply: (call): ActiveGalleriesReply => ({
      ok: true,
      galleries: activeGalleriesFor(call).map((found) => managerRow(call, found)),
      offlineOperations: leaseOf(call, "all"),
    }),
  }),
  read("GET /api/galleries/analytics", { who: isManagement, find: noCity, reply: analyticsOf }),
  read("GET /api/galleries/:id/review", {
    ...reviewRead,
    reply(call, found): ManagerReviewReply {
      const { photos, history } = found.record;
      const gallery = {
        ...managerRow(call, found),
        photos: photos.map((photo) => managerPhoto(found.record, photo)),
        history,
      };
      return { ok: true, gallery, offlineOperations: leaseOf(call, found.city) };
    },
  }),
  read("GET /api/galleries/:id/photos.zip", {
    ...reviewRead,
    reply: (_call, { record }) => archiveResponse(record, record.photos),
  }),
  read("GET /api/galleries/:id/selected.zip", {
    ...reviewRead,
    reply: (_call, found) => archiveResponse(found.record, selectedOf(found)),
  }),
  read("GET /api/galleries/:id/selected.csv", {
    ...reviewRead,
    reply: (_call, found) => namesResponse(found.record, selectedOf(found)),
  }),
  write("POST /api/galleries/:id/photos/:photoId/review", {
    ...reviewWrite,
    // Refuses with a conflict if this photo was decided after the revision the device saw, leaving
    // aside the command's own chain. Seen at 3, a photo decided in 4 is refused and one decided in
    // 2 passes, even if the gallery has reached 5. A request without an expected revision passes.
    guard: (call, found) => demandOwnDecision(call, found, [namedPhoto(call, found)]),
    apply(call, found) {
      const photo = namedPhoto(call, found);
      decide(call, found, [photo], readDecision(call), "photo.review");
      return { ok: true, photo: managerPhoto(found.record, photo) };
    },
    offline: { ...partOfGallery, name: "gallery.review" },
  }),
  write("POST /api/galleries/:id/photos/bulk", {
    ...reviewWrite,
    guard: (call, found) => demandOwnDecision(call, found, bulkPhotos(call, found)),
    apply(call, found) {
      const photos = bulkPhotos(call, found);
      decide(call, found, photos, readPatch(call), "photo.bulk_review");
      // The count is that of the photos named, including those the patch did not change.
      return { ok: true, updated: photos.map((photo) => managerPhoto(found.record, photo)), count: photos.length };
    },
    offline: { ...partOfGallery, name: "gallery.bulk_review" },
  }),
  write("POST /api/galleries/:id/status", {
    ...reviewWrite,
    guard: (call, found) => demandOwnDecision(call, found, "status"),
    apply(call, found) {
      const { record } = found;
      const workflowStatus = readChoice(call.input.status, "Статус галереи", WORKFLOW);
      const isChanged = galleryTrail.changed(call, found, { action: "gallery.status" }, () => {
        record.workflowStatus = workflowStatus;
      });
      // Setting the status it already has raises no revision, so it outdates no queued decision of
      // others.
      if (isChanged) {
        // Both get the raised number: from 4, revision and statusSetIn become 5. The photos' own
        // marks stay, so queued reviews still go through.
        record.statusSetIn = record.reviewRevision += 1;
        note(call, found, "gallery.status");
      }
      return { ok: true };
    },
    offline: { ...partOfGallery, name: "gallery.status" },
  }),
  write("POST /api/galleries/:id/photos/:photoId/messages", {
    ...reviewWrite,
    // Has no guard and raises no revision, because a message overwrites nothing. It does end an
    // open answer, being the last message now, so a photo marked for reshoot or retouch counts as
    // sent back again even if it was called resolved.
    apply(call, found) {
      const photo = namedPhoto(call, found);
      // Trimmed before the check, so blanks alone are refused. A review's comment is not trimmed
      // here, as a device compares it with its draft.
      const body = readText(call.input.body, "Сообщение", 2000).trim();
      if (!body) throw new Refusal(400, "Напиши сообщение");
      const createdAt = timestamp(call.world.now());
      const message: GalleryReviewMessage = { role: "manager", author: call.account.fullName, body, createdAt };
      galleryTrail.changed(call, found, { action: "gallery.message" }, () => photo.messages.push(message));
      note(call, found, "message.add", photo);
      return { ok: true, message };
    },
    offline: { ...partOfGallery, name: "gallery.message" },
  }),
  write("DELETE /api/galleries/:id/photos/:photoId", {
    ...reviewWrite,
    guard: (call, found) => demandOwnDecision(call, found, [namedPhoto(call, found)]),
    apply(call, found) {
      const photo = namedPhoto(call, found);
      // Read before the photo is taken out, so a refused reason leaves the gallery as it was.
      const reason = readReason(call.input.reason);
      const { record } = found;
      // The photo was found in this same array, so indexOf cannot give -1, with which splice would
      // remove the last photo.
      record.photos.splice(record.photos.indexOf(photo), 1);
      record.reviewRevision += 1;
      photoTrail.removed(call, { ...found, photo }, { action: "gallery.photo.delete", reason });
      // Passes no photo, since the gallery no longer holds one with that id; photoTrail has
      // recorded which it was.
      note(call, found, "photo.delete");
      return { ok: true };
    },
    offline: { ...partOfGallery, name: "gallery.photo_delete" },
  }),
  write("DELETE /api/galleries/:id", {
    ...reviewWrite,
    apply(call, found) {
      const reason = readReason(call.input.reason);
      const galleries = galleriesOf(found.city);
      // Relies on galleriesOf handing out the city's own list, not a copy. No history entry is
      // written, as the history goes with the gallery; the trail keeps the reason.
      galleries.splice(galleries.indexOf(found.record), 1);
      galleryTrail.removed(call, found, { action: "gallery.delete", reason });
      return { ok: true };
    },
    offline: { ...galleryEntity, name: "gallery.delete" },
  }),
];
