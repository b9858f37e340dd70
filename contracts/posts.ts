// Posts that are approved inside the system before they go out.
import type { OfflineCapabilityLease } from "./offline-operations";

export type PostStatus = "draft" | "pending" | "approved" | "rejected";

export interface PostRecord {
  id: string;
  title: string;
  body: string;
  /** Empty for a post that is common to all cities. */
  city: string;
  status: PostStatus;
  photoCount: number;
  /** The author's profile `id`, as text. */
  createdBy: string;
  createdByName: string;
  /** ISO 8601 with "Z", as all times here. */
  createdAt: string;
  updatedAt: string;
  /** Empty until it is decided. */
  decidedAt: string;
  decidedByName: string;
  /** Why it was rejected; everybody who sees the post sees it. */
  decisionNote: string;
  _offlineCurrent: unknown;
}

/** GET /api/posts?city=&status=: newest first. A city's posts include the common ones; "all" gives what the caller sees. */
export interface PostsReply {
  ok: true;
  items: PostRecord[];
  /** Of that city, whatever status is asked for. */
  pendingCount: number;
  /** A new post compares nothing, and this is its baseline. */
  offlineCurrent: Record<string, never>;
  offlineOperations: OfflineCapabilityLease;
  /** For "all" and each of the caller's cities: the dialog may choose any of them. */
  offlineCityCapabilities: OfflineCapabilityLease[];
}

/** GET /api/posts/<id>. Its photos are at /api/posts/<id>/photo?i=0 and on. */
export interface PostReply {
  ok: true;
  post: PostRecord;
}
