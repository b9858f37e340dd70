// A photographer's galleries for clients, and what a manager has said about their photos.
import type { GalleryBaseline, GalleryReviewPhoto, GalleryWorkflow } from "../../contracts/galleries";
import { auditTrail } from "../ground/audit";
import { randomHex } from "../ground/bytes";
import type { StoredFile } from "../ground/files";
import type { Entity } from "../ground/offline/operation";
import { newId } from "../ground/records";
import { isManagement } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { pictureSize } from "./picture-size";

const DAY_MS = 86_400_000;
const LIFE_MS = 3 * DAY_MS;
const EXTENSION_MS = 2 * DAY_MS;
const MOST_EXTENSIONS = 3;

export type Photo = Omit<GalleryReviewPhoto, "id" | "url" | "filename" | "orientation" | "offlineMedia"> & {
  file: StoredFile;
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
  /** Raised by whatever a manager changes, so that an answer to an older review is a conflict. */
  reviewRevision: number;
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
    viewCount: 0,
    downloadCount: 0,
    photos: [],
  };
}

export function newPhoto(file: StoredFile): Photo {
  return {
    file,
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
