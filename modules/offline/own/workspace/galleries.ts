// «Фото клиенту без связи»: a new client gallery, and photos for one that exists or still waits itself.
import type { PortalGalleryRow } from "../../../../contracts/galleries";
import type { Host } from "../../../../contracts/host";
import { html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { paint, paintText } from "../../../../lib/dom/paint";
import { GALLERY_PHOTO_TYPES, GALLERY_TITLE_LENGTH, localGalleryId } from "../../../../lib/domain/own-writes";
import { newClientKey } from "../../../../lib/net/client-key";
import { asText, errorMessage } from "../../../../lib/parse";
import { isGalleryPhoto, prepareForQueue } from "../../../../lib/screen/files/gallery-photo";
import { fieldOf } from "../../../../lib/screen/form-fields";
import { enqueue } from "../enqueue";
import { galleries } from "../galleries";
import { keyOf } from "../snapshots";
import { openOwnPage } from "./page";

/**
 * Both forms are found by their order, creation first and photos second, so swapping them here
 * would swap their handlers. The file input is hidden; the button beside it opens the picker.
 */
const FORMS = html`<form class="form card" data-own-creation novalidate>
    <label class="field">
      <span class="field-label">Новая галерея</span>
      <input class="input" name="title" maxlength="${GALLERY_TITLE_LENGTH}" placeholder="Название для клиента" autocomplete="off" required>
    </label>
    <p class="note">Ссылка появится после создания на сервере. Сумма и денежные операции здесь не меняются.</p>
    <div class="actions"><button class="btn" type="submit">Создать в очереди</button></div>
  </form>
  <form class="form card" data-own-photos novalidate>
    <label class="field"><span class="field-label">Галерея</span><select class="input" name="gallery"></select></label>
    <div class="toolbar">
      <button class="btn" type="button" data-own-choose>${icon("image-plus")}Выбрать фото</button>
      <span data-own-chosen></span>
      <input type="file" name="photos" aria-label="Фотографии" accept="${GALLERY_PHOTO_TYPES.join()}" multiple hidden>
    </div>
    <p class="note">Файлы будут сохранены на телефоне до отправки.</p>
    <div class="actions"><button class="btn btn-main" type="submit">Сохранить фотографии</button></div>
  </form>`;

function optionHtml({ id, title, offlinePending }: PortalGalleryRow) {
  return html`<option value="${id}" data-i18n-skip>${title}${offlinePending && " · в очереди"}</option>`;
}

/**
 * Opens the shared page, fills it with the two forms and wires them to the queue. Gives false when
 * the page cannot be opened, for instance because no copy of the galleries is kept.
 */
export async function openGalleriesWorkspace(host: Host): Promise<boolean> {
  // A placeholder until the forms exist: the options below need a callback now, while
  // showGalleries can work only after the select has been painted. The arrow in the options reads
  // this variable at each call.
  let repaint: () => unknown = () => undefined;
  const page = await openOwnPage(host, {
    section: "galleries",
    title: "Фото клиенту без связи",
    draftTrouble: "Черновик не сохранён. Название остаётся в поле",
    painted: () => repaint(),
    // A file input's choice is not part of the draft, so leaving would lose it. Throwing is how
    // the page is told to stay open; the text of the error is what the person reads.
    async leave() {
      const unsaved = "Выбранные фото ещё не сохранены";
      if (chosen.files?.length && !(await host.confirm(`${unsaved}. Закрыть без них?`))) throw new Error(unsaved);
    },
  });
  if (!page) return false;
  const { workspace, run, keepDraft } = page;
  const { say, isCurrent } = workspace;
  paint(page.fields, FORMS);
  // Taken by position, in the order of FORMS.
  const [creation, photos] = page.fields.querySelectorAll("form");
  if (!creation || !photos) throw new Error("The workspace has no forms");
  const title = fieldOf(creation, "title");
  const gallery = fieldOf(photos, "gallery") as HTMLSelectElement;
  const chosen = fieldOf(photos, "photos") as HTMLInputElement;
  /** By file, then by gallery: a repeat after a failure is the same photo to the server. */
  const keys = new Map<File, Map<string, { clientKey: string; isQueued: boolean }>>();
  /** Of the typed title. The draft keeps it, so that a page that ended during the saving makes no second gallery. */
  let titleKey = asText(page.draft?.clientKey);
  // Number of the latest look at the galleries. A slower, older look compares its own number with
  // this one and gives way.
  let looks = 0;

  function showChosen(): void {
    const count = chosen.files?.length;
    paintText(photos?.querySelector("[data-own-chosen]"), count ? `Выбрано фотографий: ${count}` : "");
  }

  /** Chosen files stay with the gallery that was picked for them. */
  async function showGalleries(created?: string): Promise<void> {
    // Free means that no files are chosen and no save is running; otherwise repainting the list
    // could move photos to another gallery.
    const isFree = () => !chosen.files?.length && !page?.isBusy();
    // A call from create passes the new id and skips this check, because create itself runs as a
    // save and the page is busy by then.
    if (!created && !isFree()) return;
    const look = ++looks;
    const rows = await galleries();
    // Everything is asked again after the wait: files may have been chosen, a save begun, a newer
    // look started or access ended while the rows were read.
    if (look !== looks || !isCurrent() || (!created && !isFree())) return;
    // One that has arrived meanwhile goes by another name.
    const picked = created && !chosen.files?.length ? created : gallery.value;
    // A waiting gallery is listed under an id made from its client key, and under the server's id
    // once it has arrived. With localGalleryId("k1") selected and a row { id: "77", clientKey:
    // "k1" } now in the list, the second comparison matches and the selection moves on to "77".
    const kept = rows.find(({ id, clientKey }) => [id, clientKey && localGalleryId(clientKey)].includes(picked));
    paint(gallery, html`${rows.map(optionHtml)}`);
    // If the earlier choice is gone, the first gallery is taken; with no galleries at all the
    // value is empty.
    gallery.value = kept?.id ?? rows[0]?.id ?? "";
  }

  // The order carries the guarantee: key, draft with the key, queue, then clearing the draft. If
  // the page ends between the last two, the reopened form still holds the same key and a repeat is
  // the same gallery.
  const create = () =>
    run(async () => {
      if (!title.value.trim()) throw new Error("Укажи название");
      // A key left from a failed attempt or from the draft is used again; a new one is made when
      // there is none.
      titleKey ||= newClientKey();
      const creation = { title: title.value, clientKey: titleKey };
      await keepDraft(creation);
      const entry = await enqueue("gallery-create", creation);
      // Reached after enqueue has succeeded, so a failure leaves both title and key for the next
      // press. Setting the value from code fires no input event, hence the key is emptied here
      // too.
      [title.value, titleKey] = ["", ""];
      await keepDraft(null);
      // Selects the new gallery, unless photos are already chosen: those stay with the gallery
      // picked for them.
      await showGalleries(localGalleryId(keyOf(entry)));
      say("Галерея сохранена в очередь. Можно добавить фотографии");
    });

  // Puts one photo in the queue for one gallery, at most once for this choice of files. The same
  // file for another gallery gets a key of its own, since that is a different photo to the server.
  async function queuePhoto(file: File, galleryId: string): Promise<void> {
    const attempts = keys.get(file) ?? new Map();
    const attempt = attempts.get(galleryId) ?? { clientKey: newClientKey(), isQueued: false };
    // Remembered before the slow work, so that an attempt that fails in preparing or in enqueue is
    // repeated under the same key.
    keys.set(file, attempts.set(galleryId, attempt));
    if (attempt.isQueued) return;
    const photo = await prepareForQueue(file);
    if (!photo || !isGalleryPhoto(photo))
      throw new Error("Не удалось подготовить фотографию. Исходный файл остаётся выбранным");
    const { clientKey } = attempt;
    await enqueue("gallery-photo", { galleryId, file: photo, filename: photo.name, clientKey });
    // Set after enqueue has resolved; set earlier, a failed photo would be skipped on the next try
    // and be lost.
    attempt.isQueued = true;
  }

  // Saves the chosen files one after another and stops at the first failure. With two files, the
  // second unreadable, it reports 1 saved and leaves both chosen; a repeat passes over the first
  // through its isQueued mark, counts it, and tries the second again.
  const savePhotos = () =>
    run(async () => {
      const files = [...(chosen.files ?? [])];
      if (!files.length) throw new Error("Выбери изображения");
      let done = 0;
      try {
        for (const file of files) {
          // Asked before each file, because preparing a photo takes time and access can end in
          // between.
          if (!isCurrent()) throw new Error("Локальный доступ изменился");
          say(`Готовлю и сохраняю фото ${done + 1} из ${files.length}`);
          await queuePhoto(file, gallery.value);
          done += 1;
        }
      } catch (error) {
        // The reason goes into a sentence that adds its own full stop, so one at its end is cut
        // off.
        const reason = errorMessage(error, "Ошибка").replace(/\.$/, "");
        throw new Error(`Сохранено: ${done}. ${reason}. Неотправленные файлы остаются выбранными`);
      }
      // Emptying the input from code fires no change event, so the count is redrawn by hand. The
      // keys go as well: the same file chosen anew later is a new photo.
      chosen.value = "";
      showChosen();
      keys.clear();
      say(`Сохранено на телефоне: ${done} · ожидают отправки`);
    });

  photos.querySelector("[data-own-choose]")?.addEventListener("click", () => chosen.click());
  chosen.addEventListener("change", showChosen);
  title.value = asText(page.draft?.title);
  // A changed title means another gallery, so the old key must not follow it. The draft is written
  // without a key until create makes one.
  title.addEventListener("input", () => {
    titleKey = "";
    void keepDraft({ title: title.value });
  });
  for (const [form, submit] of [
    [creation, create],
    [photos, savePhotos],
  ] as const) {
    form.addEventListener("submit", (event) => {
      event.preventDefault();
      void submit();
    });
  }
  // From here on each paint of the page also refreshes the list. The first paint has to come after
  // this line, or the select would stay empty until the next change in the queue.
  repaint = showGalleries;
  await page.paint();
  return true;
}
