// What the controls of a review do, and the commands that they send.
import type { ManagerGalleryPhoto } from "../../../contracts/galleries";
import type { Host } from "../../../contracts/host";
import { isEntryField } from "../../../lib/dom/dom";
import { WORKFLOWS } from "../../../lib/domain/gallery-workflows";
import { isReadOnlyProfile } from "../../../lib/domain/offline-actor";
import { SHORTEST_REASON } from "../../../lib/domain/reasons";
import { bindActions } from "../../../lib/screen/actions";
import { pluralize } from "../../../lib/text";
import { isWorkflow } from "../record";
import { type GalleryWrite, type GalleryWrites, galleryApi } from "../writes";
import type { Draft } from "./drafts";
import type { Review } from "./index";
import { type Decision, isSameDecision, type ReviewValues } from "./values";

/**
 * A drag has to go further than this: 55 pixels do nothing, 56 turn to another photo.
 */
const SWIPE_PX = 55;

/**
 * All that the handlers know of the open review comes through here. The gallery and the photo can
 * be gone or replaced after any await, so handlers that still need them then ask again.
 */
interface ReviewControls {
  gallery(): Review | undefined;
  photo(): ManagerGalleryPhoto | undefined;
  /** As the editor shows them. */
  valuesOf(photo: ManagerGalleryPhoto): ReviewValues;
  /** As the commands that wait will leave it. */
  decisionOn(photo: ManagerGalleryPhoto): Decision;
  /**
   * Its baseline, if it has one, goes out with the commands about that photo instead of the
   * gallery's own.
   */
  draftOf(photoId: string): Draft | undefined;
  /**
   * Ties the message text in the draft to the queued command that carries it.
   */
  carry(photoId: string, sentKey: string): void;
  edit(photoId: string, change: Partial<ReviewValues>): void;
  dropDraft(): void;
  /**
   * Separate from `edit`: the handlers for typed text only edit, while those for stars, marks and
   * clearing also redraw.
   */
  draw(): void;
  step(by: number): void;
  look(change: { photoId?: string; bulk?: Set<string> }): void;
  bulk(): ManagerGalleryPhoto[];
  toggleBulk(id: string): void;
  toggleCompared(id: string): void;
  toggleComparing(): void;
  toggleMarking(): void;
  filter(filter: string): void;
  copyLink(): unknown;
  savePhoto(review: Review, photo: ManagerGalleryPhoto): Promise<void>;
}

/** The reason, or nothing when it is missing or the question was answered with no. */
export async function askForDeletion(
  host: Host,
  title: string,
  usual: string,
  question: string,
): Promise<string | undefined> {
  // A dismissed prompt is treated as an empty reason and ends in the same toast.
  const reason = (await host.prompt({ title, value: usual })) ?? "";
  // The length is measured without outer spaces, yet the reason is returned as it was typed.
  if (reason.trim().length < SHORTEST_REASON) return void host.toast("Укажи причину удаления", "error");
  return (await host.confirm(question)) ? reason : undefined;
}

export function bindReviewActions(
  host: Host,
  dialog: HTMLDialogElement,
  writes: GalleryWrites,
  controls: ReviewControls,
): void {
  // These two are called without their object, and other controls are handed to bindActions bare,
  // so none of those may depend on `this`.
  const { photo: shownPhoto, gallery } = controls;
  // Searches anew at each call, so no handler holds on to an element that a redraw may have
  // replaced.
  const field = <Field extends HTMLElement>(name: string) => dialog.querySelector<Field>(`[data-gm-${name}]`);
  const photoPath = ({ id }: ManagerGalleryPhoto, rest = "") => `/photos/${encodeURIComponent(id)}${rest}`;

  // Needs an open gallery: the cast only quiets the compiler, and taking the fields out of
  // undefined would throw. Callers that wait for an answer from the person first check the gallery
  // again.
  function send(
    rest: string,
    write: Pick<GalleryWrite, "operation" | "body" | "method" | "control" | "done"> & { about?: string },
  ) {
    const { id, offlineState, title, readPath } = gallery() as Review;
    // A draft is compared with the state it was begun on, not with the one read since, so that a
    // colleague's decision in between can be noticed. Without `about`, a draft or a baseline in
    // it, the gallery's present state is used.
    const baseline = (write.about && controls.draftOf(write.about)?.baseline) || offlineState;
    return writes.send({ ...write, path: galleryApi(id, rest), baseline, title, readPath });
  }

  function edit(change: Partial<ReviewValues>): void {
    const photo = shownPhoto();
    if (photo) controls.edit(photo.id, change);
  }

  function rate(rating: number): void {
    // Zero becomes null, which is how the values say "no rating"; the commands turn it back into
    // 0.
    edit({ rating: rating || null });
    controls.draw();
  }

  async function save(control?: HTMLElement): Promise<void> {
    const photo = shownPhoto();
    if (!photo || !writes.mayWrite()) return;
    // The message stays behind, since it has a command of its own in `say`. The other values are
    // taken now, so typing after the click does not change what this save sends.
    const { message: _, ...values } = controls.valuesOf(photo);
    const body = () => ({ ...values, rating: values.rating ?? 0, comment: values.comment.trim(), photoId: photo.id });
    const done = "Разбор сохранён";
    await send(photoPath(photo, "/review"), { operation: "review", body, control, about: photo.id, done });
  }

  /** Sends nothing else of the draft, and undoes nothing of what still waits. */
  async function select(photo: ManagerGalleryPhoto | undefined, isSelected?: boolean): Promise<void> {
    if (!photo) return;
    // The checkbox has already flipped by itself when this runs, so a redraw has to put the real
    // state back.
    if (!writes.mayWrite()) return controls.draw();
    const before = controls.decisionOn(photo).selected;
    // The checkbox passes its new state; the thumbnail's button passes none and flips the
    // decision. A photo already chosen thus becomes unchosen by the button.
    const selected = isSelected ?? !before;
    // In the draft at once: whatever is entered while the command is on its way would bring the old choice back.
    if (selected !== before || controls.draftOf(photo.id)) controls.edit(photo.id, { selected });
    controls.draw();
    // Nothing to send, but the draft has been brought into line above if there was one.
    if (selected === before) return;
    // The decision is read when the body is asked for, not at the click, so it takes in commands
    // that were added meanwhile. `selected` stands after the spread so that this choice wins over
    // the one in the decision.
    const body = () => {
      const decision = controls.decisionOn(photo);
      return { ...decision, rating: decision.rating ?? 0, selected, photoId: photo.id };
    };
    const done = selected ? "Кадр добавлен в подборку" : "Кадр убран из подборки";
    const outcome = await send(photoPath(photo, "/review"), { operation: "review", body, about: photo.id, done });
    // A queued command counts as stored, for it will still be sent.
    const isStored = outcome.kind === "queued" || outcome.kind === "accepted";
    // Only this call's own choice is taken back. If the person has clicked again while the command
    // was under way, the draft no longer holds `selected` and the newer choice stays.
    if (!isStored && controls.draftOf(photo.id)?.values.selected === selected) {
      controls.edit(photo.id, { selected: before });
      controls.draw();
    }
  }

  async function applyToBulk(control: HTMLElement): Promise<void> {
    // Held from here on, so that ticks changed during the request alter neither the body nor the
    // drafts updated after it.
    const photos = controls.bulk();
    if (!photos.length || !writes.mayWrite()) return;
    const status = field<HTMLSelectElement>("bulk-status")?.value ?? "none";
    // A missing field gives NaN, which fails the `> 0` test below and leaves the rating out.
    const rating = Number(field<HTMLSelectElement>("bulk-rating")?.value);
    // Only what was chosen goes into the patch. Status "none", rating 4 and an empty box give just
    // a rating of 4; the box can add photos to the selection but not take them out.
    const change = {
      ...(status !== "none" && { status: status as Decision["status"] }),
      ...(rating > 0 && { rating }),
      ...(field<HTMLInputElement>("bulk-selected")?.checked && { selected: true }),
    };
    if (!Object.keys(change).length) return host.toast("Выбери массовое действие", "error");
    const body = () => ({ photoIds: photos.map(({ id }) => id), patch: change });
    const done = `Обновлено ${photos.length} ${pluralize(photos.length, "кадр", "кадра", "кадров")}`;
    const outcome = await send("/photos/bulk", { operation: "bulk_review", body, control, done });
    // After any other outcome the ticks stay, and the person can try again.
    if (outcome.kind !== "queued" && outcome.kind !== "accepted") return;
    // A later save of a draft must not undo it.
    for (const { id } of photos) if (controls.draftOf(id)) controls.edit(id, change);
    controls.look({ bulk: new Set() });
  }

  async function say(control: HTMLElement): Promise<void> {
    const photo = shownPhoto();
    // The text comes from the draft's values, not from the field. Without a photo it is undefined,
    // and the next line stops there.
    const text = photo && controls.valuesOf(photo).message.trim();
    if (!text || !writes.mayWrite()) return;
    const body = () => ({ body: text, photoId: photo.id });
    // Sent without `about`, so it stands on the gallery's present state even when the photo has an
    // older draft.
    const outcome = await send(photoPath(photo, "/messages"), { operation: "message", body, control });
    // While the command is queued the text stays in the draft, marked with the command's key. Once
    // accepted, it is emptied.
    if (outcome.kind === "queued") controls.carry(photo.id, outcome.key);
    else if (outcome.kind === "accepted") controls.edit(photo.id, { message: "" });
  }

  async function remove(): Promise<void> {
    const photo = shownPhoto();
    if (!photo || !writes.mayWrite()) return;
    const question = `Удалить «${photo.filename}» из галереи?`;
    // Taken before the questions are asked, to compare with what stands there after the answers.
    const decision = controls.decisionOn(photo);
    const reason = await askForDeletion(host, "Причина удаления фотографии", "Ошибка загрузки", question);
    // Looked up again, because `photo` is the object from before the questions. One that is no
    // longer in the gallery has nothing to compare and goes on.
    const present = gallery()?.photos.find(({ id }) => id === photo.id);
    if (!reason || !gallery()) return;
    // A review that has come while the question stood open must not go with the photo unseen.
    if (present && !isSameDecision(controls.decisionOn(present), decision))
      return host.toast("Фото за это время разобрал коллега. Посмотри разбор и повтори, если фото не нужно", "error");
    const body = () => ({ reason, photoId: photo.id });
    const done = "Фотография удалена из галереи";
    const outcome = await send(photoPath(photo), { operation: "photo_delete", method: "DELETE", body, done });
    const isGoing = outcome.kind === "accepted" || outcome.kind === "queued";
    // Moves on only if the deleted photo is still the one shown; somebody who has already turned
    // to another stays there.
    if (isGoing && (shownPhoto() ?? photo).id === photo.id) controls.step(1);
  }

  async function setWorkflow(status: string): Promise<void> {
    if (isWorkflow(status) && writes.mayWrite()) {
      const done = `Галерея: ${WORKFLOWS[status][0]}`;
      await send("/status", { operation: "status", body: () => ({ status }), done });
    }
    // Until the server has confirmed it, the stored state shows.
    const select = field<HTMLSelectElement>("workflow");
    // Runs for an unknown status and for a person who may not write as well, so the list falls
    // back in those cases too. With the gallery closed it keeps its value.
    if (select) select.value = gallery()?.workflowStatus ?? select.value;
  }

  function download(address = "", requiresSelected = false): void {
    // Tested before the address, because the addresses of the selected files are built from the id
    // and are never empty.
    if (requiresSelected && !gallery()?.selectedCount) host.toast("Сначала отметь хотя бы один кадр", "error");
    else if (!address) host.toast("Файл пока недоступен", "error");
    else Object.assign(document.createElement("a"), { href: address, download: "", rel: "noopener" }).click();
  }

  // Without a gallery this still yields an address, but both uses pass `requiresSelected`, and
  // download stops when there is no count.
  const fileOf = (name: string) => galleryApi(gallery()?.id ?? "", name);

  // The keys are the `data-` marks written in the markup, and a handler's first argument is the
  // mark's value: `data-gm-star="4"` ends in rate(4).
  bindActions(host, dialog, {
    click: {
      "gm-step": (by) => controls.step(Number(by)),
      "gm-thumb": (photoId) => controls.look({ photoId }),
      "gm-photo-filter": controls.filter,
      "gm-select": (id) => select(gallery()?.photos.find((photo) => photo.id === id)),
      "gm-bulk": controls.toggleBulk,
      "gm-compare": controls.toggleCompared,
      "gm-compare-mode": controls.toggleComparing,
      "gm-bulk-apply": (_mark, control) => applyToBulk(control),
      "gm-star": (star) => rate(Number(star)),
      "gm-mark": controls.toggleMarking,
      "gm-mark-remove"(index) {
        const photo = shownPhoto();
        // toSpliced copies the list, so the annotations of the stored photo are not changed in
        // place.
        if (photo) edit({ annotations: controls.valuesOf(photo).annotations.toSpliced(Number(index), 1) });
        controls.draw();
      },
      "gm-message-send": (_mark, control) => say(control),
      "gm-photo-delete": remove,
      "gm-clear"() {
        // Status, selection, marks and message stay as they are, and nothing is sent before a
        // save.
        edit({ rating: null, comment: "" });
        controls.draw();
      },
      "gm-adopt": controls.dropDraft,
      "gm-review-save": (_mark, control) => save(control),
      async "gm-save-offline"(_mark, control) {
        // Both are taken before the wait, so the photo that was on screen at the click is the one
        // saved, even if the person turns the page.
        const [review, photo] = [gallery(), shownPhoto()];
        control.ariaBusy = "true";
        if (review && photo) await controls.savePhoto(review, photo);
        control.ariaBusy = null;
      },
      "gm-zip": () => download(gallery()?.downloadUrl),
      "gm-selected-zip": () => download(fileOf("/selected.zip"), true),
      "gm-selected-csv": () => download(fileOf("/selected.csv"), true),
      "gm-photo-file": () => download(shownPhoto()?.url),
      "gm-link": controls.copyLink,
    },
    input: {
      "gm-review-comment": (_mark, { value }) => edit({ comment: value }),
      "gm-message-body": (_mark, { value }) => edit({ message: value }),
    },
    change: {
      "gm-review-status": (_mark, { value }) => edit({ status: value as Decision["status"] }),
      "gm-review-selected": (_mark, box) => select(shownPhoto(), (box as HTMLInputElement).checked),
      "gm-workflow": (_mark, { value }) => setWorkflow(value),
    },
  });

  function onKey(event: KeyboardEvent): void {
    const { key, code, target } = event;
    // A select does not count as typing, so the shortcuts go on working after a status was picked.
    const isTyping = isEntryField(target) && !(target instanceof HTMLSelectElement);
    // Combinations such as Ctrl+C or Alt+Left belong to the browser.
    if (isTyping || event.defaultPrevented || event.altKey || event.ctrlKey || event.metaKey) return;
    const by = { ArrowLeft: -1, ArrowRight: 1 }[key];
    if (by) {
      event.preventDefault();
      controls.step(by);
    } else if (/^[1-5]$/.test(key)) isReadOnlyProfile(host.state.profile ?? {}) || rate(Number(key));
    // By its place too: most people here type Cyrillic.
    else if (code === "KeyC" || key.toLowerCase() === "c") {
      // Otherwise the letter that opened the comment would also be typed into it.
      event.preventDefault();
      field("review-comment")?.focus();
    }
  }

  let pressedAt: number | undefined;
  // Found once, when the actions are bound, unlike the fields above. Without a view the whole
  // dialog takes the swipes.
  const stage = field("view") ?? dialog;
  const { signal } = host;
  dialog.addEventListener("keydown", onKey, { signal });
  stage.addEventListener("pointerdown", ({ clientX }) => (pressedAt = clientX), { signal });
  stage.addEventListener(
    "pointerup",
    ({ clientX }) => {
      // A release without a press on the stage counts as no movement. A press at 300 and a release
      // at 220 give -80, which leads to the next photo.
      const moved = clientX - (pressedAt ?? clientX);
      pressedAt = undefined;
      // While an area is being marked, a drag draws the frame and must not turn the page.
      if (Math.abs(moved) > SWIPE_PX && !stage.classList.contains("is-marking")) controls.step(moved > 0 ? -1 : 1);
    },
    { signal },
  );
}
