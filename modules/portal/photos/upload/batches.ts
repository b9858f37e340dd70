// One pass over prepared photos: cut into requests by size, each tried again while the failure looks passing.
import { GALLERY_PHOTO_TYPES } from "../../../../lib/domain/own-writes";
import type { Answer } from "../../../../lib/net/api";
import { asNumber } from "../../../../lib/parse";
import { routeLimits } from "../../../../lib/screen/files/gallery-photo";

const ATTEMPTS = 3;
const ATTEMPT_WAIT_MS = 700;

export interface PreparedGalleryPhoto {
  dataUrl: string;
  filename: string;
  /** The length of `dataUrl`. */
  bytes: number;
}

export interface Line {
  post(photos: PreparedGalleryPhoto[]): Promise<Answer>;
  sleep(ms: number): Promise<unknown>;
}

export interface PassResult {
  added: number;
  failed: PreparedGalleryPhoto[];
  reason: string;
  /** The server's words about a limit that was reached. */
  limit: string;
}

/** The server refuses a whole request for one file that it does not take, so such a file travels alone. */
const isDoubtful = ({ dataUrl }: PreparedGalleryPhoto) =>
  !GALLERY_PHOTO_TYPES.some((type) => dataUrl.startsWith(`data:${type};`));

export function takeBySize(photos: readonly PreparedGalleryPhoto[], budget: number): PreparedGalleryPhoto[] {
  let size = 0;
  const end = photos.findIndex((photo, place) => {
    size += photo.bytes;
    return place > 0 && (size > budget || photos.slice(place - 1, place + 1).some(isDoubtful));
  });
  return photos.slice(0, end < 0 ? undefined : end);
}

/** An earlier attempt may have brought these. The server adds none twice, and then does not count them. */
const sentBefore = new WeakSet<PreparedGalleryPhoto>();

async function postBatch(line: Line, batch: PreparedGalleryPhoto[]): Promise<{ added: number } | { reason: string }> {
  for (let attempt = 1; ; attempt++) {
    const answer = await line.post(batch).catch(() => undefined);
    const status = answer?.response.status ?? 0;
    if (answer && status > 0 && status < 500 && status !== 429) {
      const { response, reply } = answer;
      return response.ok && reply.ok === true
        ? { added: batch.some((photo) => sentBefore.has(photo)) ? batch.length : asNumber(reply.added) }
        : { reason: reply.error || `HTTP ${status}` };
    }
    for (const photo of batch) sentBefore.add(photo);
    if (attempt === ATTEMPTS) return { reason: answer ? `шлюз ${status}` : "сеть" };
    await line.sleep(ATTEMPT_WAIT_MS * attempt);
  }
}

export async function runPass(
  line: Line,
  photos: readonly PreparedGalleryPhoto[],
  onBatch: (left: number, failed: number) => void,
): Promise<PassResult> {
  const result: PassResult = { added: 0, failed: [], reason: "", limit: "" };
  for (let left = photos; left.length; ) {
    const batch = takeBySize(left, routeLimits().requestBudget);
    const outcome = await postBatch(line, batch);
    if ("added" in outcome) {
      result.added += outcome.added;
    } else if (/лимит|limit/i.test(outcome.reason)) {
      return { ...result, failed: [...result.failed, ...left], limit: outcome.reason };
    } else {
      result.failed.push(...batch);
      result.reason = outcome.reason;
    }
    left = left.slice(batch.length);
    onBatch(left.length, result.failed.length);
  }
  return result;
}
