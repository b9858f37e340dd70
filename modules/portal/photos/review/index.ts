// The manager's review of a gallery, photo by photo, with the photographer's answers.
import type { StillCurrent } from "../../../../contracts/globals/shell";
import type { Host } from "../../../../contracts/host";
import { warnOnFailure } from "../../../../lib/async";
import { findElements } from "../../../../lib/dom/elements";
import { html } from "../../../../lib/dom/html";
import { noteMoved } from "../../../../lib/dom/not-taken";
import { patch } from "../../../../lib/dom/patch";
import { bindActions } from "../../../../lib/screen/actions";
import { createModal } from "../../../../lib/screen/modal";
import { createReviewMedia } from "../../../../lib/screen/photo-review/media";
import { stageHtml, stageMessageHtml } from "../../../../lib/screen/photo-review/photo";
import { createRead } from "../../../../lib/screen/read";
import { myUrl } from "../../cabinet";
import { createAnswer, type Shown } from "./answer";
import { headerHtml, noteHtml, thumbHtml } from "./markup";
import { parseReview, REVIEW_FAILURE, reviewPath } from "./record";
import "./review.css";

/**
 * A key that is not listed gives undefined, which onKey treats as no step.
 */
const STEPS: Readonly<Record<string, number | undefined>> = { ArrowLeft: -1, ArrowRight: 1 };

export function createReview(host: Host) {
  const elements = findElements({
    portalGalleryReviewDialog: "dialog",
    galleryReviewPrevious: "button",
    galleryReviewNext: "button",
  });
  const dialog = elements.portalGalleryReviewDialog;
  const part = (name: string) => dialog.querySelector(`[data-pgr-${name}]`);
  // Empty while the dialog is closed. The read then has no address, and refresh answers true
  // without asking for anything.
  let galleryId = "";
  let photoId = "";

  const read = createRead(host, {
    url: () => (galleryId ? myUrl(reviewPath(galleryId)) : undefined),
    parse: parseReview,
    paint: showFromRightPlace,
    onStatus: draw,
    failure: REVIEW_FAILURE,
  });
  const media = createReviewMedia(host, draw);
  // The callback shown reads the current photo at the moment it is called, so an answer goes by
  // what is on screen then and not by what was there at creation.
  const answer = createAnswer(host, part("note"), shown, read.reload);
  const modal = createModal(host, dialog, {
    closed() {
      galleryId = "";
      read.clear();
    },
  });

  const photos = () => read.data?.photos ?? [];
  /** A photo that is gone gives way to the first. */
  const shownIndex = () =>
    Math.max(
      0,
      photos().findIndex(({ id }) => id === photoId),
    );

  // Undefined both before the data has come and when the gallery has no photos; emptyStageHtml
  // tells the two cases apart by read.data.
  function shown(): Shown | undefined {
    const photo = photos()[shownIndex()];
    return read.data && photo && { review: read.data, photo };
  }

  function emptyStageHtml() {
    if (read.data) return stageMessageHtml("В галерее нет фотографий");
    const { failure } = read.status;
    return failure ? stageMessageHtml(failure.message) : stageMessageHtml("Открываем разбор", true);
  }

  // Repaints every part from the current state and may run at any time: on a status change, after
  // a step between photos, and whenever an offline copy appears or is revoked. It also writes
  // photoId back, so that a photo which has vanished is replaced by the one now shown.
  function draw(): void {
    const now = shown();
    const index = shownIndex();
    const { failure, savedAt } = read.status;
    // Compare before photoId is overwritten on the next line. Since show sets photoId before it
    // draws, the ids differ here when the photo changed without a step by the user, for instance
    // when the one on screen was deleted and the first took its place.
    if (now && photoId !== now.photo.id) noteMoved(dialog);
    photoId = now?.photo.id ?? "";
    patch(part("stage"), now ? stageHtml(now.photo, media.sourceOf(now.photo)) : emptyStageHtml());
    // Data that stays on screen after a failed read, or that comes with a savedAt mark, is
    // announced as delayed.
    patch(part("header"), read.data ? headerHtml(read.data, index, Boolean(failure || savedAt)) : html``);
    patch(
      part("thumbs"),
      html`${photos().map((photo, place) => thumbHtml(photo, place, place === index, media.sourceOf(photo)))}`,
    );
    patch(part("note"), now ? noteHtml(now.review, now.photo) : html``);
    elements.galleryReviewPrevious.hidden = elements.galleryReviewNext.hidden = photos().length < 2;
    // Must follow the patch of the note, which is what brings the reply box into the page without
    // any text.
    answer.sync();
  }

  // The drawing does not wait for the offline copies: media.resolve repaints as it finds them, and
  // a failure there is a warning and not a lost review.
  function showFromRightPlace(): void {
    warnOnFailure("[galleries] saved photos were not opened", () => media.resolve(read.data));
    draw();
  }

  // Steps wrap round in both directions. With 4 photos, next from the last gives 4 % 4 = 0, the
  // first; previous from the first gives -1 % 4 = -1, which at() reads as the last. With no photos
  // the index is NaN, at() finds nothing and photoId becomes empty.
  function show(index: number): void {
    photoId = photos().at(index % photos().length)?.id ?? "";
    draw();
    dialog.querySelector(".pgr-thumb.is-active")?.scrollIntoView({ block: "nearest", inline: "nearest" });
  }

  /** In a text the arrows move the caret. */
  function onKey({ key, target }: KeyboardEvent): void {
    const step = STEPS[key];
    // An empty reply box has no caret to move, so there the arrows still change the photo.
    if (step && !(target instanceof HTMLTextAreaElement && target.value)) show(shownIndex() + step);
  }

  // The photo is taken before the wait, so moving on meanwhile does not change which one is saved.
  // The busy mark comes off after a failure too, because media.save turns its errors into toasts.
  async function savePhoto(_mark: string, control: HTMLElement): Promise<void> {
    const now = shown();
    control.ariaBusy = "true";
    if (now) await media.save(now.review, now.photo);
    control.ariaBusy = null;
  }

  bindActions(host, dialog, {
    click: {
      "pgr-prev": () => show(shownIndex() - 1),
      "pgr-next": () => show(shownIndex() + 1),
      "pgr-thumb": (index) => show(Number(index)),
      "pgr-reply": (_mark, control) => answer.send(false, control),
      "pgr-fixed": (_mark, control) => answer.send(true, control),
      "pgr-save-offline": savePhoto,
    },
    input: { "pgr-reply-body": answer.persistReply },
  });
  dialog.addEventListener("keydown", onKey, { signal: host.signal });
  // The source of a picture depends on navigator.onLine, so a change of connection calls for new
  // copies and a new drawing.
  for (const type of ["online", "offline"]) addEventListener(type, showFromRightPlace, { signal: host.signal });

  return {
    /** Nothing of the gallery before it stays: neither its reply box nor its late read. */
    open(id: string): Promise<boolean> {
      // Set before the load, because the read builds its address from galleryId.
      galleryId = id;
      read.clear();
      modal.open();
      return read.load();
    },
    close: modal.close,
    reload: () => read.reload(),
    // With no gallery open there is nothing to renew, and that counts as success.
    refresh: async (context: { canContinue: StillCurrent }) => !galleryId || read.refresh(context),
  };
}
