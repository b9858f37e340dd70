// What a manager decides about a photo, and what the commands that still wait will make of it.
import type { GalleryReviewBody, PhotoStatus } from "../../../contracts/galleries";
import type { WriteBody } from "../../../contracts/outbox";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { asRecord, asRecords, asText } from "../../../lib/parse";

export type Decision = GalleryReviewBody;

/** The editor's fields: the decision, and a message that has not been sent. */
export interface ReviewValues extends Decision {
  message: string;
}

/** A command, as far as it says what it changes. */
export interface WrittenFields {
  body: WriteBody;
  /** It was refused because somebody else had decided the same. */
  conflict?: object;
}

export function decisionOf(photo: Decision): Decision {
  const annotations = photo.annotations.map(({ kind, x, y, w, h, note, color }) => ({ kind, x, y, w, h, note, color }));
  const { rating, comment, status, selected } = photo;
  return { rating: rating || null, comment, status, selected, annotations };
}

/** A comment is sent without the blanks around it. */
export function isSameDecision(one: Decision, other: Decision): boolean {
  const sent = (values: Decision) => ({ ...decisionOf(values), comment: values.comment.trim() });
  return isCanonicallyEqual(sent(one), sent(other));
}

/** Of a review or a bulk decision. */
export function decidedPhotos({ body }: WrittenFields): string[] {
  const isDecision = asText(body.offlineOperation).endsWith("review");
  return isDecision ? [body.photoId, body.photoIds].flat().map(asText).filter(Boolean) : [];
}

export function reviewIn({ body }: WrittenFields): Decision {
  const { rating, comment, status, selected, annotations } = body;
  return {
    rating: Number(rating) || null,
    comment: asText(comment),
    status: asText(status) as PhotoStatus,
    selected: selected === true,
    annotations: asRecords(annotations) as unknown as Decision["annotations"],
  };
}

function changeOf(write: WrittenFields, photoId: string): Partial<Decision> | undefined {
  const { offlineOperation, photoIds, patch, photoId: reviewed } = write.body;
  if (offlineOperation === "gallery.review") return reviewed === photoId ? reviewIn(write) : undefined;
  if (!Array.isArray(photoIds) || !photoIds.includes(photoId)) return undefined;
  const { rating, status, selected } = asRecord(patch);
  return {
    ...(rating !== undefined && { rating: Number(rating) || null }),
    ...(status !== undefined && { status: asText(status) as PhotoStatus }),
    ...(selected !== undefined && { selected: selected === true }),
  };
}

/** The decision as it is, then after each of these writes in turn. */
export function decisionsThrough(decision: Decision, writes: readonly WrittenFields[], photoId: string): Decision[] {
  let latest = decisionOf(decision);
  return [latest, ...writes.map((write) => (latest = { ...latest, ...changeOf(write, photoId) }))];
}

export function decisionAfter(decision: Decision, writes: readonly WrittenFields[], photoId: string): Decision {
  return decisionsThrough(decision, writes, photoId).at(-1) ?? decision;
}
