// What a manager has entered about photos and not sent. It outlives the page, for as long as the gallery's lease.

import type { GalleryBaseline, ManagerGalleryPhoto } from "../../../contracts/galleries";
import type { Host } from "../../../contracts/host";
import { onThisClock } from "../../../lib/net/server-clock";
import { asRecord, asText, errorMessage, isRecord } from "../../../lib/parse";
import {
  type Decision,
  decidedPhotos,
  decisionAfter,
  decisionOf,
  decisionsThrough,
  isSameDecision,
  type ReviewValues,
  reviewIn,
  type WrittenFields,
} from "./values";

export interface Draft {
  values: ReviewValues;
  /** The state that it stands on, which the server compares. None after a refusal: it takes that of the next save. */
  baseline?: GalleryBaseline;
  /** The photo's decision in that state. */
  seen?: Decision;
  /** Somebody else has decided the photo since, and the person was told. */
  isOutdated?: boolean;
  /** The command that carries the message. */
  sentKey?: string;
}

interface ReadGallery {
  id: string;
  offlineState?: GalleryBaseline;
  photos: readonly ManagerGalleryPhoto[];
}

const draftId = (galleryId: string) => `gallery-review:${galleryId}`;

function isStored(pair: unknown): pair is [string, Draft] {
  const { values } = asRecord(Array.isArray(pair) ? pair[1] : undefined);
  return isRecord(values) && typeof values.comment === "string" && Array.isArray(values.annotations);
}

export function createReviewDrafts(host: Pick<Host, "toast">) {
  const galleries = new Map<string, Map<string, Draft>>();
  const loads = new Map<string, Promise<void>>();
  const leaseEnds = new Map<string, number>();
  const chains = new Map<string, Promise<void>>();
  const due = new Set<string>();

  const of = (galleryId: string) => galleries.get(galleryId) ?? new Map<string, Draft>();

  async function write(galleryId: string): Promise<void> {
    await loads.get(galleryId);
    due.delete(galleryId);
    const value = { values: [...of(galleryId)] };
    await globalThis.TarkelOfflineOperations?.saveDraft(draftId(galleryId), value, leaseEnds.get(galleryId) ?? 0);
  }

  /** One write after another, and each takes what is there when its turn comes. */
  function store(galleryId: string): void {
    if (!leaseEnds.has(galleryId) || due.has(galleryId)) return;
    due.add(galleryId);
    const chain = (chains.get(galleryId) ?? Promise.resolve())
      .then(() => write(galleryId))
      .catch((error) => host.toast(errorMessage(error, "Черновик пока не сохранён на устройстве"), "error"));
    chains.set(galleryId, chain);
  }

  function put(galleryId: string, photoId: string, draft: Draft | undefined): void {
    const drafts = of(galleryId);
    if (draft) drafts.set(photoId, draft);
    else if (!drafts.delete(photoId)) return;
    galleries.set(galleryId, drafts);
    store(galleryId);
  }

  async function restore(galleryId: string): Promise<void> {
    const { values } = asRecord(await globalThis.TarkelOfflineOperations?.getDraft(draftId(galleryId)));
    const stored = Array.isArray(values) ? values.filter(isStored) : [];
    // What was entered meanwhile is newer.
    galleries.set(galleryId, new Map([...stored, ...of(galleryId)]));
  }

  return {
    get: (galleryId: string, photoId: string) => of(galleryId).get(photoId),
    put,
    /** Those of galleries that are still there. */
    hasAny: (isListed: (galleryId: string) => boolean) =>
      [...galleries].some(([id, drafts]) => drafts.size > 0 && isListed(id)),

    /** Reads the device once per gallery. Without a lease, as for an observer, nothing is stored there. */
    load(galleryId: string, leaseEnd: number | undefined): Promise<void> {
      if (leaseEnd) leaseEnds.set(galleryId, onThisClock(leaseEnd));
      const load = loads.get(galleryId) ?? restore(galleryId).catch((error) => console.warn("[galleries]", error));
      loads.set(galleryId, load);
      return load;
    },

    /**
     * Called whenever the gallery was read or a command has moved on. A draft that says no more than the photo and its
     * commands goes. One whose photo somebody else has decided keeps its baseline, so that the server refuses it once.
     */
    settle({ id: galleryId, offlineState, photos }: ReadGallery, unseen: WrittenFields[], own: WrittenFields[]): void {
      for (const [photoId, draft] of of(galleryId)) {
        const photo = photos.find(({ id }) => id === photoId);
        const after = photo && decisionAfter(photo, unseen, photoId);
        if (!after || (!draft.values.message && isSameDecision(draft.values, after))) {
          put(galleryId, photoId, undefined);
          continue;
        }
        const { baseline, seen, isOutdated = false } = draft;
        if (!seen || baseline?.gallery.reviewRevision === offlineState?.gallery.reviewRevision) continue;
        const isOurs = decisionsThrough(seen, own, photoId).some((step) => isSameDecision(step, photo));
        if (isOurs && baseline) {
          put(galleryId, photoId, { ...draft, baseline: offlineState, seen: decisionOf(photo), isOutdated: false });
        } else if (isOurs === isOutdated) {
          put(galleryId, photoId, { ...draft, isOutdated: !isOurs });
          if (baseline) host.toast("Исходная версия черновика изменилась. Предложение сохранено для сверки", "warn");
        }
      }
    },
  };
}

type ReviewDrafts = ReturnType<typeof createReviewDrafts>;

const photosOf = ({ body }: WrittenFields) => [body.photoId, body.photoIds].flat().map(asText).filter(Boolean);

/**
 * What a refused command said comes back as drafts, unless the person has entered something newer. So does what waited
 * behind it, for as long as that is not in the queue again.
 */
export function keepRefused(
  drafts: ReviewDrafts,
  { id: galleryId, offlineState, photos }: ReadGallery,
  before: readonly WrittenFields[],
  [refused, ...behind]: readonly [WrittenFields, ...WrittenFields[]],
): void {
  const writes = [refused, ...behind];
  for (const photoId of new Set(writes.flatMap(photosOf))) {
    const draft = drafts.get(galleryId, photoId);
    const isRefused = decidedPhotos(refused).includes(photoId);
    const own = writes.filter(({ body }) => body.photoId === photoId);
    // Of a gallery that is not open, only a whole review says enough.
    const review = own.find(({ body }) => body.offlineOperation === "gallery.review");
    const base = photos.find(({ id }) => id === photoId) ?? (review && reviewIn(review));
    if (!base || (draft && !isRefused)) continue;
    const values = draft?.values ?? { ...decisionAfter(base, [...before, ...writes], photoId), message: "" };
    const message = values.message || asText(own.findLast(({ body }) => body.body)?.body.body);
    drafts.put(galleryId, photoId, {
      values: { ...values, message },
      sentKey: draft?.sentKey,
      isOutdated: isRefused && refused.conflict !== undefined,
      ...(!isRefused && { baseline: offlineState, seen: decisionOf(base) }),
    });
  }
}
