import type { Host } from "../../contracts/host";
import type { PostRecord } from "../../contracts/posts";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { patch } from "../../lib/dom/patch";
import { errorMessage } from "../../lib/parse";
import { bindActions } from "../../lib/screen/actions";
import { createFormDialog } from "../../lib/screen/form-dialog";
import { postStatusChip } from "./board";
import { createPostPhotos } from "./photos";
import type { PostWrites } from "./writes";

interface Source {
  /** A new post's baseline; nothing while no list has been read. */
  collectionCurrent(): unknown;
  saved(): unknown;
}

interface Subject {
  post?: PostRecord;
  /** Opens as a corrected copy of a rejected post. */
  isCopy?: boolean;
}

const NO_LIST = "Сначала загрузите посты выбранного города — черновик остаётся в форме";

export function createPostEditor(host: Host, writes: PostWrites, source: Source) {
  const elements = findElements({
    postDialog: "dialog",
    postDialogTitle: "element",
    postVerdict: "element",
    postTitle: "input",
    postBody: "element",
    postCity: "select",
    postAttach: "button",
    postShots: "element",
    postFixBtn: "button",
    postSaveDraft: "button",
    postSubmitBtn: "button",
  });
  const photos = createPostPhotos(host, elements);
  let submits = true;

  function fillCities(): void {
    const { cities } = host.state;
    const options = cities.map(({ code, title }) => html`<option value="${code}">${title ?? code}</option>`);
    patch(elements.postCity, html`<option value="">Общий (все города)</option>${options}`);
  }

  function lock(isLocked: boolean, { post }: Subject): void {
    for (const field of [elements.postTitle, elements.postBody, elements.postCity]) {
      field.toggleAttribute("disabled", isLocked);
    }
    elements.postSaveDraft.hidden = elements.postSubmitBtn.hidden = isLocked;
    elements.postAttach.hidden = isLocked;
    elements.postFixBtn.hidden = !isLocked || post?.status !== "rejected";
    photos.lock(isLocked);
  }

  const dialog = createFormDialog<Subject, { body: object; isNew: boolean; city: string }>(host, elements.postDialog, {
    guard: photos.isChanged,
    fill(subject) {
      const { post } = subject;
      fillCities();
      elements.postDialogTitle.textContent = post ? "Пост" : "Новый пост";
      patch(elements.postVerdict, html`${post && post.status !== "draft" && postStatusChip(post.status)}`);
      elements.postTitle.value = post?.title ?? "";
      (elements.postBody as HTMLTextAreaElement).value = post?.body ?? "";
      elements.postCity.value = post ? post.city : host.city.code();
      photos.open(post);
      lock(post?.status === "approved" || post?.status === "rejected", subject);
    },
    read(fields, { post, isCopy }) {
      const [title, body, city] = [fields.text("title"), fields.text("body"), fields.text("city")];
      if (!title && !body) fields.refuse("Пост пустой — добавь текст", "body");
      const isNew = !post || isCopy === true;
      try {
        const sent = photos.forSaving(isNew);
        const id = !isNew && { id: post.id };
        return { isNew, city, body: { title, body, city, submit: submits, ...id, ...(sent && { photos: sent }) } };
      } catch (error) {
        return fields.refuse(errorMessage(error));
      }
    },
    async send({ body, isNew, city }, { post }) {
      const scope = city || "all";
      const current = isNew ? source.collectionCurrent() : post?._offlineCurrent;
      if (current === undefined) throw new Error(NO_LIST);
      const entityKey = isNew || !post ? `posts:${scope}` : post.id;
      const title = elements.postTitle.value.trim() || "Пост";
      return writes.send({ path: "/api/posts", operation: "upsert", body, city: scope, current, entityKey, title });
    },
    success: false,
    done(outcome) {
      if (outcome.kind === "queued") host.toast("Пост сохранён на устройстве · ожидает отправки", "info");
      else host.toast(submits ? "Пост отправлен на согласование" : "Черновик сохранён", "success");
      return source.saved();
    },
    closed: photos.close,
  });

  async function save(isSubmitted: boolean): Promise<void> {
    submits = isSubmitted;
    await dialog.submit();
    submits = true;
  }

  bindActions(host, elements.postDialog, {
    click: {
      "post-attach": () => photos.choose(),
      "post-photo-del": (place) => photos.remove(Number(place)),
      "post-draft": () => save(false),
      "post-fix"() {
        const { post } = dialog.subject ?? {};
        if (!post) return;
        const copy = { post, isCopy: true };
        dialog.adopt(copy);
        lock(false, copy);
        elements.postDialogTitle.textContent = "Исправление поста";
        patch(elements.postVerdict, html``);
        host.toast("Копия в черновике — поправь и отправь заново", "info");
        elements.postTitle.focus();
      },
    },
  });

  return { open: (post?: PostRecord) => dialog.open({ post }), dismiss: dialog.dismiss };
}
