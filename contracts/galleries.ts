// Client galleries, as the photographer's cabinet reads them.
import type { OfflineCapabilityLease } from "./offline-operations";
import type { GalleryPhotoMedia } from "./stored-files";

export type GalleryWorkflow = "new" | "reviewing" | "changes" | "ready" | "done";
export type PhotoStatus = "" | "selected" | "retouch" | "reshoot" | "rejected" | "ready";

/** What a gallery's offline commands compare. The list and the review give the same. */
export interface GalleryBaseline {
  gallery: { id: string; city: string; [field: string]: unknown };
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
  kind: "point" | "area";
  x: number;
  y: number;
  w: number;
  h: number;
  note: string;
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
