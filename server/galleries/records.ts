// A photographer's galleries for clients, and what a manager has said about their photos.
import type {
  GalleryBaseline,
  GalleryHistoryEntry,
  GalleryReviewMessage,
  GalleryReviewPhoto,
  GalleryWorkflow,
} from "../../contracts/galleries";
import { DAY_MS } from "../../lib/durations";
import { asRecord } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import { randomHex } from "../ground/bytes";
import type { RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import type { StoredFile } from "../ground/files";
import type { Entity } from "../ground/offline/operation";
import { newId } from "../ground/records";
import { isManagement } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { pictureSize } from "./picture-size";

const LIFE_MS = 3 * DAY_MS;
const EXTENSION_MS = 2 * DAY_MS;
const MOST_EXTENSIONS = 3;

export type Photo = Omit<GalleryReviewPhoto, "id" | "url" | "filename" | "orientation" | "offlineMedia"> & {
  file: StoredFile;
  /** The gallery's revision at the last decision about this photo. */
  decidedIn: number;
};

export interface Gallery {
  id: string;
  /** Whoever knows it sees the photos. */
  token: string;
  employeeId: string;
  clientKey?: string;
  title: string;
  amount: number | null;
  paid: boolean;
  workflowStatus: GalleryWorkflow;
  createdAt: number;
  expiresAt: number;
  extendedCount: number;
  /** Raised by every decision of a manager. */
  reviewRevision: number;
  /** The revision at the last change of the status. */
  statusSetIn: number;
  /** Newest first. */
  history: GalleryHistoryEntry[];
  viewCount: number;
  downloadCount: number;
  photos: Photo[];
}

export interface FoundGallery {
  city: City;
  record: Gallery;
}

export function newGallery(
  city: City,
  fields: Pick<Gallery, "employeeId" | "title" | "amount" | "createdAt" | "clientKey">,
): Gallery {
  return {
    ...fields,
    id: newId(city.world),
    token: randomHex(16),
    paid: false,
    workflowStatus: "new",
    expiresAt: fields.createdAt + LIFE_MS,
    extendedCount: 0,
    reviewRevision: 0,
    statusSetIn: 0,
    history: [],
    viewCount: 0,
    downloadCount: 0,
    photos: [],
  };
}

export function newPhoto(file: StoredFile): Photo {
  return {
    file,
    decidedIn: 0,
    ...pictureSize(file),
    rating: 0,
    status: "",
    selected: false,
    resolved: false,
    comment: "",
    qualityFlags: [],
    annotations: [],
    messages: [],
    reviewedAt: "",
    reviewedBy: "",
  };
}

/** The photographer's last word on a photo, until a manager decides or writes again. */
export function openAnswer({ messages, reviewedAt }: Photo): GalleryReviewMessage | undefined {
  const last = messages.at(-1);
  return last?.role === "photographer" && last.createdAt >= reviewedAt ? last : undefined;
}

/** It is the photographer's turn, also where a manager was not content with what was called mended. */
function isSentBack(photo: Photo): boolean {
  const isWanted = photo.status === "reshoot" || photo.status === "retouch";
  return isWanted && !(photo.resolved && openAnswer(photo));
}

/** Of a finished gallery nothing is asked any more. */
export const sentBackCountOf = ({ photos, workflowStatus }: Gallery) =>
  workflowStatus === "done" ? 0 : photos.filter(isSentBack).length;

export const isExpired = ({ city, record }: FoundGallery) => record.expiresAt <= city.world.now();
export const canExtend = ({ extendedCount }: Gallery) => extendedCount < MOST_EXTENSIONS;

/** An expired gallery gets its two days from now. */
export function extend({ city, record }: FoundGallery): void {
  record.expiresAt = Math.max(record.expiresAt, city.world.now()) + EXTENSION_MS;
  record.extendedCount += 1;
}

/** Without the client's visits and the photos that are still arriving from the device. */
export function galleryBaseline({ city, record }: FoundGallery): GalleryBaseline {
  const { id, title, extendedCount, reviewRevision } = record;
  return { gallery: { id, city: city.code, title, extendedCount, reviewRevision } };
}

export const galleryEntity: Entity<FoundGallery> = {
  entityKey: ({ record }) => `gallery:${record.id}`,
  baseline: galleryBaseline,
  conflictCode: "GALLERY_CONFLICT",
};

const photoMark = ({ file }: Photo) => `photo:${file.id}`;

/** For commands about one thing in a gallery, which somebody else's work on another does not outdate. */
export const partOfGallery: Entity<FoundGallery> = {
  ...galleryEntity,
  marks: ({ record }) => ({
    status: record.statusSetIn,
    extensions: record.extendedCount,
    ...Object.fromEntries(record.photos.map((photo) => [photoMark(photo), photo.decidedIn])),
  }),
};

function expectedOf({ body }: RequestCall, member: string): unknown {
  return asRecord(asRecord(body.expectedCurrent).gallery)[member];
}

/** Refuses a queued decision when somebody else has decided the same since. `photos` are what it is about, or the status. */
export function demandOwnDecision(call: RequestCall, { record }: FoundGallery, photos: Photo[] | "status"): void {
  const expected = expectedOf(call, "reviewRevision");
  if (expected === undefined) return;
  const decided: [string, number][] =
    photos === "status" ? [["status", record.statusSetIn]] : photos.map((photo) => [photoMark(photo), photo.decidedIn]);
  if (decided.every(([mark, at]) => Number(call.chain.without(mark, at) ?? 0) <= Number(expected))) return;
  throw conflict("Разбор изменён другим руководителем. Сверь данные и повтори");
}

/** An extension counts once, whatever a manager has decided meanwhile. */
export function demandSameExtensions(call: RequestCall, { record }: FoundGallery): void {
  const expected = expectedOf(call, "extendedCount");
  if (expected === undefined || call.chain.without("extensions", record.extendedCount) === expected) return;
  throw conflict("Срок галереи уже изменён");
}

export const galleryTrail = auditTrail<FoundGallery>({
  entity: "gallery",
  right: isManagement,
  describe: ({ city, record }) => ({
    id: record.id,
    city,
    fields: {
      title: record.title,
      amountMinor: record.amount && record.amount * 100,
      paid: record.paid,
      workflowStatus: record.workflowStatus,
      expiresAt: timestamp(record.expiresAt),
      photoCount: record.photos.length,
      messageCount: record.photos.flatMap(({ messages }) => messages).length,
      resolvedCount: record.photos.filter(({ resolved }) => resolved).length,
    },
    target: { route: "galleries", employeeId: record.employeeId, recordLabel: record.title },
  }),
});

export const photoTrail = auditTrail<FoundGallery & { photo: Photo }>({
  entity: "gallery_photo",
  right: isManagement,
  describe: ({ city, record, photo }) => ({
    id: photo.file.id,
    city,
    fields: {
      rating: photo.rating,
      status: photo.status,
      selected: photo.selected,
      comment: photo.comment,
      annotations: photo.annotations,
    },
    target: { route: "galleries", employeeId: record.employeeId, recordLabel: `${record.title} · ${photo.file.name}` },
  }),
});
