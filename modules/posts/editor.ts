/*
 * Runs the dialog in which a post is written, read, corrected or sent again after a refusal.
 * `open` hands the form dialog a subject; `fill` puts it into the fields and locks them where the
 * person may not edit, and `read` and `send` turn the fields into one write. The texts live in the
 * elements, the photos in their own helper, and `submits` tells the callbacks whether a draft or a
 * submission is being saved. A refused write must be released from the queue before its
 * replacement is sent.
 */
import type { Host } from "../../contracts/host";
import type { PostRecord } from "../../contracts/posts";
import { copyText } from "../../lib/dom/clipboard";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { citiesInUse } from "../../lib/domain/cities-in-use";
import { asRecord, asText } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createFormDialog, type FormDialog } from "../../lib/screen/form-dialog";
import { report } from "../../lib/screen/outcome";
import { photosOf } from "../../lib/screen/own-fields";
import { changeIn, refusalInShort } from "../../lib/screen/theirs";
import { mayEdit, postStatusChip, reasonHtml } from "./board";
import { createPostPhotos } from "./photos";
import type { PostWrites, UnsavedPost } from "./writes";

interface Source {
  /** A new post's baseline; nothing while no list has been read. */
  collectionCurrent(): unknown;
  saved(): unknown;
}

/**
 * An empty subject is a new post, and `post` alone is an edit or a reading. With `isCopy` the post
 * only supplies content: the save carries no id and creates another post.
 */
interface Subject {
  /** None for a new one. */
  post?: PostRecord;
  /** A corrected copy of a rejected post. */
  isCopy?: boolean;
  /** Opens with what the server did not take, and the next save takes its place. */
  unsaved?: UnsavedPost;
}

interface Values {
  title: string;
  body: string;
  city: string;
}

const HELD_BACK = "Сначала открой пост, который не сохранился: он стоит первым";
const CHECK_FIRST = "Не удалось подтвердить сохранение. Проверьте список перед повтором";
const NO_LIST = "Сначала загрузите посты выбранного города — черновик остаётся в форме";

/**
 * Brings a stored post, a write's body and its `before` to the same three texts, so that one can
 * stand in for another.
 */
const textsOf = ({ title, body, city }: { title?: unknown; body?: unknown; city?: unknown }): Values => ({
  title: asText(title),
  body: asText(body),
  city: asText(city),
});

/** A new post, or photos: no other place has them. An edit's texts stand beside the stored ones. */
const holdsMore = ({ post, isCopy, unsaved }: Subject = {}) =>
  unsaved !== undefined && (!post || isCopy === true || unsaved.body.storedPhotos !== undefined);

export function createPostEditor(host: Host, writes: PostWrites, source: Source) {
  const elements = findElements({
    postDialog: "dialog",
    postDialogTitle: "element",
    postVerdict: "element",
    postTitle: "input",
    postBody: "textarea",
    postCity: "select",
    postAttach: "button",
    postPhotosHint: "element",
    postShots: "element",
    postFixBtn: "button",
    postCopyText: "button",
    postSaveDraft: "button",
    postSubmitBtn: "button",
  });
  const photos = createPostPhotos(host, elements);
  // True at rest. Only the draft button turns it off, for the length of one save, so a submission
  // that does not pass through `save` goes for approval.
  let submits = true;

  function fillCities(): void {
    const options = citiesInUse(host.state.cities).map(
      ({ code, title }) => html`<option value="${code}">${title ?? code}</option>`,
    );
    patch(elements.postCity, html`<option value="">Общий (все города)</option>${options}`);
  }

  function lock(isLocked: boolean, { post }: Subject): void {
    // In a disabled field nothing can be selected by a finger or by key.
    elements.postTitle.readOnly = elements.postBody.readOnly = isLocked;
    // A select has no read-only state, so it has to be disabled.
    elements.postCity.disabled = isLocked;
    elements.postCopyText.hidden = !isLocked;
    elements.postSaveDraft.hidden = elements.postSubmitBtn.hidden = isLocked;
    elements.postAttach.hidden = elements.postPhotosHint.hidden = isLocked;
    // `mayEdit` refuses rejected posts, so a stored one opens locked and gets this button; its
    // copy is unlocked and does not.
    elements.postFixBtn.hidden = !isLocked || post?.status !== "rejected";
    photos.lock(isLocked);
  }

  const dialog: FormDialog<Subject> = createFormDialog<Subject, Values>(host, elements.postDialog, {
    guard: () => photos.isChanged() || holdsMore(dialog.subject),
    fill(subject) {
      const { post, isCopy, unsaved } = subject;
      // An edit shows the stored post here even when a refused write exists; `open` lays the
      // refused texts over it afterwards. A copy or a new post takes the refused body at once.
      const shown = post && !isCopy ? post : asRecord(unsaved?.body ?? { ...post });
      fillCities();
      elements.postDialogTitle.textContent = isCopy ? "Исправление поста" : post ? "Пост" : "Новый пост";
      const verdict = post && !isCopy && post.status !== "draft" && postStatusChip(post.status);
      patch(
        elements.postVerdict,
        html`${verdict}${post && reasonHtml(post)}${unsaved && html`<p class="tone-bad">${refusalInShort(unsaved)}</p>`}`,
      );
      elements.postTitle.value = asText(shown.title);
      elements.postBody.value = asText(shown.body);
      // The test is on the subject, not on the city's value: an empty city means all cities and
      // must not be replaced by the chosen one.
      elements.postCity.value = post || unsaved ? asText(shown.city) : host.city.code();
      // Without photos of its own, a refused edit leaves this undefined, and the stored photos are
      // loaded instead.
      const own = unsaved && (!post || unsaved.entry.body.storedPhotos) ? photosOf(unsaved.entry) : undefined;
      const { photoCount } = asRecord(unsaved?.body.before);
      // Begun with 2 photos and now storing 3, the post counts as overtaken, and the stored ones
      // are loaded to join the person's own.
      photos.open(post, own, photoCount !== undefined && photoCount !== post?.photoCount);
      // Comes after `photos.open`, which still draws with the lock of the previous opening; this
      // sets it anew and draws again.
      lock(!isCopy && post !== undefined && !mayEdit(post, host.state.profile), subject);
    },
    read(fields) {
      const values = { title: fields.text("title"), body: fields.text("body"), city: fields.text("city") };
      if (!values.title && !values.body) fields.refuse("Пост пустой — добавь текст", "body");
      return values;
    },
    async send(values, { post, isCopy, unsaved }) {
      const isNew = !post || isCopy === true;
      // May throw while photos are missing. This and the checks below come before the release, so
      // a failure here leaves the refused write in place.
      const sent = await photos.forSaving(isNew);
      // `before` records what the edit started from; if the write is refused, `fill` and `open`
      // read it back.
      const id = !isNew && { id: post.id, before: { ...textsOf(post), photoCount: post.photoCount } };
      const body = { ...values, submit: submits, ...id, ...(sent && { photos: sent }) };
      // With no city the scope is "all" and a new post's key "posts:all", while the body keeps the
      // empty city.
      const scope = values.city || "all";
      const current = isNew ? source.collectionCurrent() : post._offlineCurrent;
      if (current === undefined) throw new Error(NO_LIST);
      const entityKey = isNew ? `posts:${scope}` : post.id;
      const isHeldBack = writes.unsaved().some(({ key, body }) => key !== unsaved?.key && body.entityKey === entityKey);
      // New posts of one scope share a key without being the same post, so only an edit is held
      // back by another unsaved write.
      if (isHeldBack && !isNew) {
        throw new Error(HELD_BACK);
      }
      if (unsaved && !(await writes.release(unsaved))) {
        // Sent again from the queue, it may be on the board by now.
        dialog.adopt({ post, isCopy });
        throw new Error(CHECK_FIRST);
      }
      const title = values.title || "Пост";
      return writes.send({ path: "/api/posts", operation: "upsert", body, city: scope, current, entityKey, title });
    },
    onSending(isBusy) {
      elements.postSaveDraft.ariaBusy = isBusy && !submits ? "true" : null;
    },
    success: false,
    // A copy goes under the id of its rejected post, a new post under its city. A refused write
    // gets no name, as it already holds the texts.
    keptAs: ({ post, unsaved }) => (unsaved ? undefined : (post?.id ?? `new:${host.city.code()}`)),
    done(outcome) {
      const done = submits ? "Пост отправлен на согласование" : "Черновик сохранён";
      report(host, outcome, done, "Пост сохранён на устройстве · ожидает отправки");
      return source.saved();
    },
    closed: photos.close,
  });

  /** What was refused stands in its fields, and beside it what a colleague has written since it was begun. */
  function open(subject: Subject = {}): void {
    const { post, unsaved, isCopy } = subject;
    if (!unsaved) return void dialog.open(subject);
    const present = { subject, key: unsaved.key, ...changeIn(asRecord(unsaved.entry.conflict)) };
    if (!post || isCopy) return void (dialog.open(subject) && dialog.meet(present));
    const fields = {
      title: elements.postTitle,
      body: elements.postBody,
      city: elements.postCity,
    };
    // The form opens with the texts the edit began from, and the refused ones are then written
    // over them. Begun as "A" and typed as "B", the title is filled with "A", then set to "B", and
    // `send` still reports "A" as `before`.
    const begun = { ...post, ...textsOf(asRecord(unsaved.body.before)) };
    if (!dialog.open({ ...subject, post: begun })) return;
    for (const [name, text] of Object.entries(textsOf(unsaved.body))) fields[name as keyof Values].value = text;
    dialog.meet(present);
  }

  async function save(isSubmitted: boolean): Promise<void> {
    // A second press during a save must not change `submits`, which `done` still reads.
    if (dialog.isSending()) return;
    submits = isSubmitted;
    await dialog.submit();
    submits = true;
  }

  bindActions(host, elements.postDialog, {
    click: {
      "post-attach": () => photos.choose(),
      "post-photo-del": (place) => photos.remove(Number(place)),
      "post-photo": (place) => photos.view(Number(place)),
      async "post-copy"() {
        const { postBody, postTitle } = elements;
        if (await copyText(postBody.value || postTitle.value)) host.toast("Текст скопирован", "success");
        else host.toast("Не удалось скопировать", "error");
      },
      "post-draft": () => save(false),
      "post-fix"() {
        const { post } = dialog.subject ?? {};
        if (!post) return;
        const copy = { post, isCopy: true };
        // Swaps the subject without filling the form again, so the texts and loaded photos stay
        // and go out with the new post.
        dialog.adopt(copy);
        lock(false, copy);
        // Only now can a correction come back whose page was lost.
        dialog.markClean();
        elements.postDialogTitle.textContent = "Исправление поста";
        patch(elements.postVerdict, html`${reasonHtml(post)}`);
        host.toast("Копия в черновике — поправь и отправь заново", "info");
        elements.postTitle.focus();
      },
    },
  });

  return { open, dismiss: dialog.dismiss };
}
