// The review of one gallery, photo by photo.

import type { ManagerGallery, ManagerGalleryPhoto, ManagerReviewReply } from "../../../contracts/galleries";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { OfflineCapabilityLease } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { warnOnFailure } from "../../../lib/async";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { asRecords, asText, isRecord } from "../../../lib/parse";
import { createModal } from "../../../lib/screen/modal";
import { createReviewMedia } from "../../../lib/screen/photo-review/media";
import { stageHtml, stageMessageHtml } from "../../../lib/screen/photo-review/photo";
import { parsePhotos } from "../../../lib/screen/photo-review/record";
import { createRead } from "../../../lib/screen/read";
import { parseGallery } from "../record";
import type { GalleryWrites } from "../writes";
import "./review.css";
import { bindReviewActions } from "./actions";
import { createReviewDrafts, keepRefused } from "./drafts";
import { reviewEditorHtml } from "./editor";
import { bulkHtml, comparisonHtml, footHtml, headHtml, progressHtml } from "./frame";
import { bindMarking } from "./marking";
import { photoFiltersHtml, reviewPhotoMatches, thumbsHtml } from "./thumbs";
import { decisionAfter, decisionOf, type ReviewValues, type WrittenFields } from "./values";

/**
 * The reply's gallery together with what later steps need from the same reading, so that a photo's
 * data and its capability are replaced as one.
 */
export type Review = ManagerReviewReply["gallery"] & {
  /** None for an observer. */
  capability: OfflineCapabilityLease | undefined;
  readPath: string;
};

const FAILURE = "Галерея недоступна";
/**
 * The toast in toggleCompared spells this number out, so the two have to change together.
 */
const MOST_COMPARED = 4;

/**
 * A throw here rejects a reply without a gallery record or a list of photos. Such a reply never
 * becomes read.data, so the code below can rely on both.
 */
function parseReview({ gallery, offlineOperations }: Reply): Review {
  if (!isRecord(gallery) || !Array.isArray(gallery.photos)) throw new Error(FAILURE);
  const row = parseGallery(gallery, gallery.photos.length);
  // A rating of 0 becomes null, the one form of "not rated" that the strip's filter tests for.
  const photos = parsePhotos(gallery.photos, row.token).map((photo) => ({ ...photo, rating: photo.rating || null }));
  const history = asRecords(gallery.history).map(({ action, actor, createdAt, photoId }) => ({
    action: asText(action),
    actor: asText(actor),
    createdAt: asText(createdAt),
    photoId: asText(photoId) || null,
  }));
  // The first capability is the one used. It is undefined when the global is absent or the reply
  // yields no capabilities.
  const capability = globalThis.TarkelOfflineOperations?.capabilities({ offlineOperations })[0];
  return { ...row, photos, history, capability, readPath: row.reviewUrl };
}

/** What a new opening starts with. */
const blankView = () => ({
  photoId: "",
  /** Where that photo stood. The next one takes its place when it is deleted. */
  shownAt: 0,
  filter: "all",
  bulk: new Set<string>(),
  compared: new Set<string>(),
  isComparing: false,
  isMarking: false,
});

/**
 * The list of galleries is asked for through a function, so each look at it sees the current rows
 * and notices a gallery that has since left.
 */
interface ReviewParts {
  writes: GalleryWrites;
  rows(): readonly ManagerGallery[];
  copyLink(id: string): unknown;
}

/**
 * One dialog serves every gallery. The state is galleryId, view, the last reading and the drafts;
 * draw() rebuilds the screen from them, and actions change them through look() or edit().
 */
export function createGalleryReview(host: Host, { writes, rows, copyLink }: ReviewParts) {
  const { gmViewerDialog: dialog } = findElements({ gmViewerDialog: "dialog" });
  const part = (name: string) => dialog.querySelector<HTMLElement>(`[data-gm-${name}]`);
  const stage = part("view") ?? dialog;
  const drafts = createReviewDrafts(host);
  // Empty while the dialog is closed. Work that waits compares its own id with this one before it
  // touches the screen.
  let galleryId = "";
  let view = blankView();

  const rowOf = (id: string) => rows().find((row) => row.id === id);
  // The address is worked out at the time of reading, so galleryId must be set before a load.
  // Without a gallery there is no address.
  const read = createRead(host, {
    url: () => (galleryId ? `/api/galleries/${encodeURIComponent(galleryId)}/review` : undefined),
    bare: true,
    parse: parseReview,
    paint: takeOver,
    onStatus: draw,
    failure: FAILURE,
  });
  const media = createReviewMedia(host, draw, "Фото сохранено на устройстве для работы без сети");
  // Closing asks only when there is a draft for a gallery that is still in the list. A draft whose
  // gallery has gone does not hold the dialog open.
  const modal = createModal(host, dialog, {
    mayClose: async () =>
      !drafts.hasAny((id) => rowOf(id) !== undefined) ||
      host.confirm(
        "Есть несохранённые изменения. Закрыть разбор? Черновики сохраняются на устройстве в пределах срока доступа.",
      ),
    closed() {
      // Emptied before the reading is cleared, so that a draw caused by the clearing finds no
      // gallery, and drafts that arrive late are not joined.
      galleryId = "";
      read.clear();
    },
  });

  const photos = () => read.data?.photos ?? [];
  /** −1 when somebody has deleted the open photo: the next press was meant for that one, and for no other. */
  const place = () => (view.photoId ? photos().findIndex(({ id }) => id === view.photoId) : 0);
  // Before the first reading there is no state to compare the commands with, so none are reported.
  const unseen = () => (read.data ? writes.unseen(galleryId, read.data.offlineState) : []);
  // The saved photo with the waiting commands laid over it in turn: saved with 3 stars and a
  // waiting bulk rating of 5, it gives 5. Drafts are left out.
  const decisionOn = (photo: ManagerGalleryPhoto) => decisionAfter(photo, unseen(), photo.id);
  // A draft wins over everything else. Without one the message starts empty, because a decision
  // does not contain any.
  const valuesOf = (photo: ManagerGalleryPhoto): ReviewValues =>
    drafts.get(galleryId, photo.id)?.values ?? { ...decisionOn(photo), message: "" };

  /** It has arrived: left in its field, it would be sent again. */
  function emptyMessage({ id }: ManagerGalleryPhoto): void {
    const draft = drafts.get(galleryId, id);
    if (!draft) return;
    const { message } = draft.values;
    // The key goes together with the text, so the same confirmation cannot match this draft a
    // second time.
    drafts.put(galleryId, id, { ...draft, sentKey: undefined, values: { ...draft.values, message: "" } });
    const field = dialog.querySelector<HTMLTextAreaElement>("[data-gm-message-body]");
    // The field is emptied only if it still holds the delivered text and belongs to the photo on
    // screen.
    if (field?.value === message && id === view.photoId) field.value = "";
  }

  // Delivered messages are emptied first, so that drafts.settle judges each draft without text
  // that has already arrived. It is called after loading, after an edit and after any change of
  // the commands.
  function settle(): void {
    for (const { key } of writes.confirmed(galleryId)) {
      const photo = photos().find(({ id }) => drafts.get(galleryId, id)?.sentKey === key);
      if (photo) emptyMessage(photo);
    }
    if (read.data) drafts.settle(read.data, unseen(), writes.confirmed(galleryId));
  }

  async function joinDrafts({ id, capability }: Review): Promise<void> {
    await drafts.load(id, capability?.expiresAt);
    // While the drafts were loading, the dialog may have been closed or another gallery opened.
    // These drafts must not be drawn there.
    if (id !== galleryId) return;
    settle();
    draw();
  }

  // Takes each new reading. With a review the drawing is left to joinDrafts, so the fields are
  // filled from the drafts as well; without one there is nothing to wait for.
  function takeOver(review: Review | undefined): void {
    warnOnFailure("[galleries] saved photos were not opened", () => media.resolve(review));
    if (review) warnOnFailure("[galleries] drafts were not read", () => joinDrafts(review));
    else draw();
  }

  // The order of the tests matters. Photos without an open one mean that it was deleted; a reading
  // without photos means an empty gallery; only then is it a failure or still loading.
  function emptyStage() {
    if (photos().length) return stageMessageHtml("Это фото удалили из галереи. Открой другое");
    if (read.data) return stageMessageHtml("В этой галерее пока нет фотографий");
    const { failure } = read.status;
    return failure
      ? stageMessageHtml(failure.message || "Фото недоступно")
      : stageMessageHtml("Открываем галерею", true);
  }

  function stageContent(photo: ManagerGalleryPhoto | undefined) {
    // Photos deleted since they were marked drop out here. If fewer than two remain, the stage
    // returns to the single photo although isComparing is still set.
    const compared = photos().filter(({ id }) => view.compared.has(id));
    if (view.isComparing && compared.length > 1) return comparisonHtml(compared, media.sourceOf);
    if (!photo) return emptyStage();
    const { id, width, height, filename } = photo;
    // Taken from the draft if there is one, so a new mark is visible before it is saved.
    const { annotations } = valuesOf(photo);
    return stageHtml({ id, width, height, filename, annotations }, media.sourceOf(photo));
  }

  // Can be called at any time, even before the first reading, when the parts show their empty or
  // loading form.
  function draw(): void {
    const review = read.data;
    const photo = photos()[place()];
    // The id of a deleted photo is kept on purpose. Emptied, it would make place() fall back to 0,
    // and the next press would hit the first photo.
    view.photoId = photo?.id ?? view.photoId;
    if (photo) view.shownAt = place();
    stage.classList.toggle("is-marking", view.isMarking);
    patch(part("stage"), stageContent(photo));
    for (const arrow of dialog.querySelectorAll<HTMLElement>("[data-gm-step]")) arrow.hidden = photos().length < 2;
    patch(part("head"), review ? headHtml(review, view.compared.size, view.isComparing) : html``);
    patch(part("bulk-bar"), bulkHtml(view.bulk.size));
    patch(part("foot"), review ? footHtml(review, place(), photos().length) : html``);
    patch(part("photo-filters"), review ? photoFiltersHtml(view.filter) : html``);
    const progress = part("progress");
    if (progress) progress.textContent = review ? progressHtml(review.photos, review.averageRating) : "—";
    // Uses decisionOn and not valuesOf, so the strip shows commands that wait but no drafts.
    const selectionAfter = (each: ManagerGalleryPhoto) => decisionOn(each).selected;
    const states = { ...view, shownId: view.photoId, selectionAfter, sourceOf: media.sourceOf };
    patch(part("thumbs"), thumbsHtml(photos(), states));
    drawEditor(photo);
    // Comes after the editor is patched, since that is what can remove the focused field.
    if (!photo && dialog.open) keepKeys();
  }

  /** With the former photo's field the focus would leave the dialog, and the keys with it. */
  function keepKeys(): void {
    if (!dialog.contains(document.activeElement)) stage.focus({ preventScroll: true });
  }

  function drawEditor(photo: ManagerGalleryPhoto | undefined): void {
    // The hint to upload is for a gallery that was read and is empty. With a deleted photo the
    // editor is simply blank.
    const nothing =
      read.data && !photos().length ? html`<p class="note">Загрузи фотографии, чтобы начать разбор.</p>` : html``;
    const isOutdated = Boolean(photo && drafts.get(galleryId, photo.id)?.isOutdated);
    const history = read.data?.history ?? [];
    const editor = photo && { photo, values: valuesOf(photo), history, isMarking: view.isMarking, isOutdated };
    patch(part("editor"), editor ? reviewEditorHtml(editor) : nothing);
  }

  /** An existing draft always follows the fields, and is gone once they say what is saved. */
  function edit(photoId: string, change: Partial<ReviewValues>): void {
    const photo = photos().find(({ id }) => id === photoId);
    if (!read.data || !photo) return;
    const draft = drafts.get(galleryId, photoId);
    // The first edit records the saved state and the decision it started from. Later edits keep
    // both, even if a newer reading has come in between; otherwise a change made by somebody else
    // would look as if it had been seen.
    const stands = draft?.baseline ? draft : { baseline: read.data.offlineState, seen: decisionOf(photo) };
    const values = { ...valuesOf(photo), ...change };
    const { baseline, seen } = stands;
    // New message text drops the key of the command that carried the old text, or its confirmation
    // would empty what has just been typed. A change of the rating, say, leaves the key alone.
    const sentKey = change.message === undefined ? draft?.sentKey : undefined;
    drafts.put(galleryId, photoId, { ...draft, baseline, seen, values, sentKey });
    settle();
  }

  // Every change of the view goes through here. Scrolling and focus are handled only if another
  // photo is now open, and after drawing, because the active thumbnail has to exist first.
  function look(change: Partial<typeof view>): void {
    const former = view.photoId;
    view = { ...view, ...change };
    draw();
    if (view.photoId === former) return;
    dialog.querySelector(".gm-thumb.is-active")?.scrollIntoView({ block: "nearest", inline: "nearest" });
    keepKeys();
  }

  /** Over all photos, whatever the filter. */
  function step(by: number): void {
    // After a deletion the next photo has moved into the old place, so a step forward stays at
    // shownAt: with photo 2 deleted, it opens the new 2 and a step back opens 1. At the ends it
    // goes round: of 5 photos, 4 + 1 gives 0, and 0 − 1 gives −1, which at() reads as the last.
    const next = place() < 0 && by > 0 ? view.shownAt : view.shownAt + by;
    if (photos().length) look({ photoId: photos().at(next % photos().length)?.id });
  }

  function toggled(set: ReadonlySet<string>, id: string): Set<string> {
    const next = new Set(set);
    // Set.delete tells whether the id was there, so one call both removes it and decides about
    // adding. The copy leaves the set in the current view untouched.
    if (!next.delete(id)) next.add(id);
    return next;
  }

  // What the actions may read and change. The reading is handed out through functions, so a
  // handler bound once still gets the current gallery and photo.
  const controls = {
    gallery: () => read.data,
    photo: () => photos()[place()],
    valuesOf,
    decisionOn,
    draftOf: (photoId: string) => drafts.get(galleryId, photoId),
    // Notes which command carries the draft's message; settle() looks for this key among the
    // confirmed ones.
    carry(photoId: string, sentKey: string): void {
      const draft = drafts.get(galleryId, photoId);
      if (draft) drafts.put(galleryId, photoId, { ...draft, sentKey });
    },
    edit,
    dropDraft(): void {
      drafts.put(galleryId, view.photoId, undefined);
      draw();
    },
    draw,
    step,
    look,
    // In the gallery's order, and without photos that have been deleted since they were chosen.
    bulk: () => photos().filter(({ id }) => view.bulk.has(id)),
    toggleBulk: (id: string) => look({ bulk: toggled(view.bulk, id) }),
    toggleCompared(id: string): void {
      const compared = toggled(view.compared, id);
      // Tested after the toggle: a fifth photo is refused and the view stays as it was, while
      // taking one away always passes. Going from two to one also ends the comparison.
      if (compared.size > MOST_COMPARED) host.toast("Можно сравнить не больше 4 кадров", "error");
      else look({ compared, isComparing: view.isComparing && compared.size > 1 });
    },
    toggleComparing: () => look({ isComparing: !view.isComparing }),
    // Comparison would take the place of the single photo on the stage, so marking switches it
    // off.
    toggleMarking: () => look({ isMarking: !view.isMarking, isComparing: false }),
    filter(filter: string): void {
      // Opens the first photo that passes. If none does, the open photo stays and only the strip
      // changes.
      const first = photos().find((photo) => reviewPhotoMatches(photo, filter));
      look({ filter, ...(first && { photoId: first.id }) });
    },
    copyLink: () => copyLink(galleryId),
    savePhoto: (review: Review, photo: ManagerGalleryPhoto) => media.save(review, photo),
  };
  bindReviewActions(host, dialog, writes, controls);

  bindMarking(
    stage,
    {
      isOn: () => view.isMarking,
      async drawn(spot) {
        // Remembered before the question is asked, since another photo may be open by the time it
        // is answered. The mark belongs to the one it was drawn on.
        const photo = controls.photo();
        const note = await host.prompt({ title: "Что отметить на этом участке?" });
        if (!photo) return;
        const mark = { ...spot, note: note?.trim() ?? "", color: "red" };
        // The marks are read after the answer, so those added in the meantime are kept. An empty
        // note is allowed.
        edit(photo.id, { annotations: [...valuesOf(photo).annotations, mark] });
        look({ isMarking: false });
      },
    },
    host.signal,
  );
  // The same data is taken over again when the connection changes, so that the photos' sources are
  // resolved anew.
  for (const type of ["online", "offline"])
    addEventListener(type, () => read.data && takeOver(read.data), { signal: host.signal });
  addEventListener("tarkel:offline-access-paused", () => void media.resolve(undefined), { signal: host.signal });

  // Having nothing to do counts as success. While commands wait for this gallery no reading
  // starts, and the test is repeated through canContinue because one may be queued while the
  // reading is under way.
  async function refresh(canContinue: StillCurrent = () => true): Promise<boolean> {
    const id = galleryId;
    if (!id || !rowOf(id) || writes.isWaiting(id)) return true;
    return read.refresh({ canContinue: () => canContinue() && !writes.isWaiting(id) });
  }

  return {
    /** At its first photo, or at the named one. */
    open(id: string, photoId = ""): Promise<boolean> {
      // The id comes first because the reading's address depends on it. The fresh view and the
      // clearing keep choices and photos of the former gallery out of this one.
      galleryId = id;
      view = { ...blankView(), photoId };
      read.clear();
      modal.open();
      return read.load();
    },
    close: modal.close,
    refresh,
    /** A command was queued, confirmed or refused. */
    commandsChanged(): void {
      settle();
      if (galleryId) draw();
    },
    // Works for a gallery that is not open too, with its row and no photos standing in for the
    // review. The call at the end reaches the imported function, not this method.
    async keepRefused(id: string, refused: readonly [WrittenFields, ...WrittenFields[]]): Promise<void> {
      const row = rowOf(id);
      if (!row) return;
      await drafts.load(id, row._offlineOperations?.expiresAt);
      // Looked up after the wait, since the open gallery may have changed while the drafts were
      // loading.
      const review = id === galleryId ? read.data : undefined;
      const before = review ? writes.unseen(id, review.offlineState, "confirmed") : [];
      keepRefused(drafts, review ?? { ...row, photos: [] }, before, refused);
    },
  };
}
