import type { PostRecord, PostsReply } from "../../contracts/posts";
import type { Reply } from "../../contracts/reply";
import { isPostStatus } from "../../lib/domain/post-statuses";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";

/** Ids may come as numbers. What a post has nothing of may be left out or null, and an unknown status is a draft's. */
export function parsePost(value: unknown): PostRecord {
  const post = asRecord(value);
  const status = asText(post.status);
  return {
    id: asText(post.id),
    title: asText(post.title),
    body: asText(post.body),
    city: asText(post.city),
    status: isPostStatus(status) ? status : "draft",
    photoCount: asNumber(post.photoCount),
    createdBy: asText(post.createdBy),
    createdByName: asText(post.createdByName),
    createdAt: asText(post.createdAt),
    updatedAt: asText(post.updatedAt),
    decidedAt: asText(post.decidedAt),
    decidedByName: asText(post.decidedByName),
    decisionNote: asText(post.decisionNote),
    _offlineCurrent: post._offlineCurrent,
  };
}

export function parsePosts(reply: Reply): PostsReply {
  return {
    ...(reply as unknown as PostsReply),
    items: asRecords(reply.items).map(parsePost),
    pendingCount: asNumber(reply.pendingCount),
  };
}
