// Posts that are written, approved or rejected inside the system. Nothing is published from here.
import type { PostRecord, PostStatus } from "../../contracts/posts";
import { auditTrail } from "../ground/audit";
import { fileFacts, type StoredFile } from "../ground/files";
import type { Entity } from "../ground/offline/operation";
import { worldRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import { type City, timestamp } from "../ground/world";
import { seedPosts } from "./seed";

/**
 * A stored post, changed in place by the routes. `revision` starts at 1 and goes up with each
 * recorded change.
 */
export interface Post {
  id: string;
  title: string;
  body: string;
  /** Null for a post that is common to all cities. */
  city: City | null;
  status: PostStatus;
  photos: StoredFile[];
  author: { id: number; fullName: string };
  createdAt: number;
  updatedAt: number;
  /**
   * Set in the same step as the status approved or rejected; a draft or pending post has none.
   */
  decision?: { byName: string; at: number; note: string };
  revision: number;
}

/**
 * What a finder hands to a route. The city stands beside the record because postEntity and
 * postTrail take the scope from there.
 */
export interface FoundPost {
  city: City | null;
  record: Post;
}

/** Oldest first. */
export const postsOf = worldRecords("posts.posts", seedPosts);

/**
 * What a device must have seen for its queued change to fit. The status alone would miss an edit
 * that leaves a post pending; the revision catches it.
 */
export const postBaseline = ({ id, status, revision }: Post) => ({ id, status, revision });

/**
 * A missing city or decision becomes an empty string. Photos go out as a count only, and a client
 * fetches them one by one by index, from 0 to `photoCount` - 1.
 */
export function postRecord(post: Post): PostRecord {
  const { id, title, body, city, status, photos, author, decision } = post;
  return {
    id,
    title,
    body,
    city: city?.code ?? "",
    status,
    photoCount: photos.length,
    createdBy: String(author.id),
    createdByName: author.fullName,
    createdAt: timestamp(post.createdAt),
    updatedAt: timestamp(post.updatedAt),
    decidedAt: decision ? timestamp(decision.at) : "",
    decidedByName: decision?.byName ?? "",
    decisionNote: decision?.note ?? "",
    _offlineCurrent: postBaseline(post),
  };
}

export const postEntity: Entity<FoundPost> = {
  entityKey: ({ record }) => record.id,
  baseline: ({ record }) => postBaseline(record),
  conflictCode: "POST_CONFLICT",
  // A common post has the scope "all", the same word under which listPosts gives out its lease,
  // though postRecord sends its city as an empty string.
  city: ({ city }) => city?.code ?? "all",
};

export const postTrail = auditTrail<FoundPost>({
  entity: "post",
  right: isManagement,
  describe: ({ city, record }) => ({
    id: record.id,
    city,
    fields: {
      title: record.title,
      body: record.body,
      city: record.city?.code ?? "",
      status: record.status,
      note: record.decision?.note ?? "",
      photos: record.photos.map(fileFacts),
    },
    target: { route: "posts", recordLabel: record.title },
  }),
});
