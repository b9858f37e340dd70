// Client galleries, as the photographer's cabinet reads them.
import type { OfflineCapabilityLease } from "./offline-operations";
import type { GalleryPhotoMedia } from "./stored-files";

export type GalleryWorkflow = "new" | "reviewing" | "changes" | "ready" | "done";
export type PhotoStatus = "" | "selected" | "retouch" | "reshoot" | "rejected" | "ready";

/**
 * What a gallery's offline commands compare. The list and the review give the same. `reviewRevision` rises with every
 * decision of a manager; a command is stale only when that of its own photos, or of the status, is newer.
 */
export interface GalleryBaseline {
  gallery: { id: string; city: string; reviewRevision: number; [field: string]: unknown };
}

export interface PortalGalleryRow {
  /** "local-" and the write's key while the gallery waits on the device. */
  id: string;
  title: string;
  /** The client's link is /g/<token>. */
  token: string;
  expiresAt: string;
  photoCount: number;
  /** What the client pays, in whole units. */
  amount?: number | null;
  paid?: boolean;
  workflowStatus?: string;
  reviewedCount?: number;
  /** Photos that a manager wants taken or retouched again. */
  sentBackCount?: number;
  averageRating?: number;
  viewCount?: number;
  downloadCount?: number;
  canExtend?: boolean;
  extendedCount?: number;
  /** The key of the write that made it: a device whose reply was lost knows its own gallery by it. */
  clientKey?: string;
  offlineState?: GalleryBaseline;
  _offlineOperations?: OfflineCapabilityLease;
  offlinePending?: boolean;
  offlineError?: string;
}

export interface GalleryCapability {
  protocol: 1;
  employeeId: string;
  city: string;
  /** The account's principal, not the photographer's "emp:…". */
  actorRef: string;
}

/** GET /api/my/galleries. A preview gets neither lease. */
export interface GalleryListReply {
  ok: true;
  galleries: PortalGalleryRow[];
  offlineGallery?: GalleryCapability;
  offlineOperations?: OfflineCapabilityLease;
}

/** Places and sizes are fractions of the photo's width and height. */
export interface GalleryAnnotation {
  kind: "point" | "rect";
  x: number;
  y: number;
  w: number;
  h: number;
  note: string;
  color: string;
}

export interface GalleryReviewMessage {
  role: "photographer" | "manager";
  author: string;
  body: string;
  createdAt: string;
}

export interface GalleryReviewPhoto {
  id: string;
  url: string;
  filename: string;
  /** 0 to 5. */
  rating: number;
  status: PhotoStatus;
  selected: boolean;
  resolved: boolean;
  comment: string;
  /** 0 where it is not known. */
  width: number;
  height: number;
  orientation: "landscape" | "portrait" | "square" | "";
  qualityFlags: ({ code: string; label?: string } | string)[];
  annotations: GalleryAnnotation[];
  /** Oldest first. */
  messages: GalleryReviewMessage[];
  reviewedAt: string;
  reviewedBy: string;
  offlineMedia?: GalleryPhotoMedia;
}

export interface PortalGalleryReview {
  id: string;
  title: string;
  workflowStatus: string;
  selectedCount: number;
  resolvedCount: number;
  photos: GalleryReviewPhoto[];
  offlineState?: GalleryBaseline;
}

/** GET /api/my/galleries/<id>/review. */
export interface GalleryReviewReply {
  ok: true;
  gallery: PortalGalleryReview;
  offlineOperations?: OfflineCapabilityLease;
}

export interface ManagerGalleryPhoto extends Omit<GalleryReviewPhoto, "rating"> {
  rating: number | null;
}

export interface GalleryHistoryEntry {
  /** "photo.review", "photo.bulk_review", "photo.delete", "message.add" or "gallery.status". */
  action: string;
  actor: string;
  createdAt: string;
  /** Null for what concerns the whole gallery, or several photos. */
  photoId: string | null;
}

/** A gallery in the managers' list. Photos come with its review alone. */
export interface ManagerGallery {
  id: string;
  token: string;
  title: string;
  photographer: string;
  city: string;
  cityTitle: string;
  /** In whole units of the city's currency; null for nothing to pay. */
  amount: number | null;
  paid: boolean;
  createdAt: string;
  expiresAt: string;
  photoCount: number;
  /** Those with a rating, a comment or a decision. */
  reviewedCount: number;
  selectedCount: number;
  resolvedCount: number;
  averageRating: number | null;
  /** What the photographer has answered last, while no manager has reacted to it. `count` is that of such photos. */
  answer?: { photoId: string; body: string; count: number };
  workflowStatus: GalleryWorkflow;
  /** The client's page. */
  url: string;
  reviewUrl: string;
  /** The original photos, without counting as a client's visit. */
  downloadUrl: string;
  /** Empty for a gallery without photos. */
  coverUrl: string;
  /** Without it the gallery can be looked at, and nothing in it changed. */
  offlineState?: GalleryBaseline;
  _offlineOperations?: OfflineCapabilityLease;
}

/** GET /api/galleries/active?limit= */
export interface ActiveGalleriesReply {
  ok: true;
  galleries: ManagerGallery[];
  offlineOperations: OfflineCapabilityLease;
}

/** GET /api/galleries/<id>/review */
export interface ManagerReviewReply {
  ok: true;
  gallery: ManagerGallery & { photos: ManagerGalleryPhoto[]; history: GalleryHistoryEntry[] };
  offlineOperations: OfflineCapabilityLease;
}

/** GET /api/galleries/analytics: the same galleries as the list's. */
export interface GalleriesAnalytics {
  ok: true;
  summary: { galleryCount: number; photoCount: number; averageRating: number | null };
  /** Those with the most photos first. */
  photographers: {
    employeeName: string;
    city: string;
    photoCount: number;
    selectedCount: number;
    reshootCount: number;
    averageRating: number | null;
  }[];
}

/** POST /api/galleries/<id>/photos/<photoId>/review, all members; `rating` 0 or null for none. */
export interface GalleryReviewBody {
  rating: number | null;
  comment: string;
  status: PhotoStatus;
  selected: boolean;
  annotations: GalleryAnnotation[];
}
