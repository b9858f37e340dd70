/*
 * Shows the saved documents and whole folders of one visit, and queues new files for upload.
 * `refresh` reads everything from the device, replaces the state in one step and repaints; the
 * other actions work on that state until the next refresh. An upload needs a saved capability,
 * which names the destination and the actor and employee expected there, so without one a note
 * stands in place of the form. Typed drafts return once, after the form has first been painted.
 */
import type { Html } from "../../../contracts/html";
import type { DocumentCapability, DocumentFolderManifest } from "../../../contracts/offline-resources";
import { canonicalJson } from "../../../lib/canonical-json";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { marksHtml } from "../../../lib/dom/marks";
import { patch } from "../../../lib/dom/patch";
import { filesText } from "../../../lib/domain/counts";
import { asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { saveFile } from "../../../lib/screen/files/download";
import { folderArchive } from "../../../lib/screen/files/saved-archive";
import { fieldsOf } from "../../../lib/screen/form-fields";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import { getDocumentFile, keptDocumentIds, saveDocument } from "../resources/document-files";
import { getSavedDocumentFolder, listDocumentFolders } from "../resources/document-folders";
import { getDocumentCapabilities, listDocuments, uploadDocument } from "../resources/documents";
import { must } from "../resources/forms";
import { savedReads } from "../resources/rows";
import { createDrafts, restore } from "./drafts";
import { type Contents, demandCurrent, type Visit } from "./visit";

/**
 * What a finished upload empties and what counts as a form begun. The place is left out: it always
 * has some choice and stays for the next upload.
 */
const TYPED = ["title", "category", "files"];

type DocumentRow = Record<string, unknown>;

/** One for each place, though many reads may name it. The newest read comes first, so only the key names a place. */
async function destinations(): Promise<Map<string, DocumentCapability>> {
  // A capability without an employee and one with null give the same key. If three reads name one
  // place, the first is kept and the other two are passed over.
  const byPlace = new Map<string, DocumentCapability>();
  for (const capability of await getDocumentCapabilities()) {
    const { destination, expectedEmployee } = capability;
    const key = canonicalJson([destination, expectedEmployee ?? null]);
    if (!byPlace.has(key)) byPlace.set(key, capability);
  }
  return byPlace;
}

async function folderNames(): Promise<Map<string, string>> {
  const folders = (await savedReads("documents")).flatMap(({ value }) => asRecords(value.folders));
  // A folder named by several reads keeps the name that comes last in them.
  return new Map(folders.map(({ id, name }) => [asText(id), asText(name)]));
}

/**
 * Called once for each file, so every file has a `clientKey` of its own while sharing title,
 * category and destination.
 */
function payloadOf(file: File, capability: DocumentCapability, title: string, category: string): object {
  const { actor, destination, expectedEmployee = null } = capability;
  return {
    offlineProtocol: 1,
    clientKey: `document:${crypto.randomUUID()}`,
    expectedActor: actor,
    expectedEmployee,
    destination,
    name: file.name,
    type: file.type || "application/octet-stream",
    city: destination.city,
    folder: destination.folderId,
    owner_id: asText(expectedEmployee?.id),
    title,
    category,
  };
}

export function createDocuments(visit: Visit, place: HTMLElement): Contents {
  const { host } = visit;
  let documents: DocumentRow[] = [];
  /** Those with a copy on this device. */
  let kept = new Set<string>();
  let folders: DocumentFolderManifest[] = [];
  let places = new Map<string, DocumentCapability>();
  let names = new Map<string, string>();
  // Knows files by object, not by name or content: two different files with the same name are both
  // sent. It lasts for this visit only.
  const queued = new WeakSet<File>();
  const isQueued = (file: File) => queued.has(file);
  const drafts = createDrafts(visit, "documents", place, (form) => {
    const isBegun = TYPED.some((name) => fieldsOf(form).exact(name));
    // Which place comes first may change with every read.
    return { record: "upload", isQueued, isPinned: ({ name }) => isBegun && name === "place" };
  });
  // Without it, each later refresh would put the old draft over what has been typed since.
  let isRestored = false;

  function folderHtml({ id, name, fileCount, directories }: DocumentFolderManifest): Html {
    const [files, inner] = [fileCount, directories.length];
    return html`<article class="card offline-entry" data-record data-key="folder ${id}">
      <h4>${typed(name)}</h4>
      <p class="caption">Полная папка · <span>${filesText(files)}</span> · <span>${inner} ${pluralize(inner, "папка", "папки", "папок")}</span></p>
      <div class="toolbar">${buttonHtml({ label: "Скачать сохранённую папку ZIP", icon: "download", marks: { "data-saved-folder": id } })}</div>
    </article>`;
  }

  function documentHtml({ id, title, name, city, ownerId, ownerName, category }: DocumentRow): Html {
    // For id "7" and the deed "keep" this gives `data-document-keep="7"`, the name under which the
    // click is bound below.
    const marks = (deed: string) => ({ [`data-document-${deed}`]: asText(id) });
    const owner = asText(ownerName) ? typed(asText(ownerName)) : asText(ownerId) && html`<span>Сотрудник</span>`;
    return html`<article class="card offline-entry" data-record data-key="${asText(id)}">
      <h4>${title || name ? typed(asText(title || name)) : "Документ"}</h4>
      <p class="caption"><span>${visit.placeOf(city) || "Общий документ"}</span>${owner && html` · ${owner}`}${asText(category) && html` · ${typed(asText(category))}`}</p>
      <div class="toolbar">
        ${buttonHtml({ label: "Сохранить файл для оффлайн", icon: "cloud-download", marks: marks("keep") })}
        ${kept.has(asText(id)) && buttonHtml({ label: "Скачать сохранённый файл", icon: "download", marks: marks("open") })}
      </div>
    </article>`;
  }

  function uploadHtml(): Html {
    if (!visit.writable() || !places.size) {
      return html`<p class="note" data-key="upload">Для загрузки сначала сохраните назначение при наличии связи.</p>`;
    }
    // Read from the page before it is repainted. It is undefined on the first painting, when there
    // is no select yet, and then the browser picks the first option.
    const chosen = place.querySelector<HTMLSelectElement>("[name=place]")?.value;
    const options = [...places].map(([key, { destination, expectedEmployee, ownerName }]) => {
      const { city, folderId } = destination;
      // An unknown folder "f1" in a place without a title, for an unnamed employee, reads "Общий ·
      // f1 · Сотрудник".
      const parts = [visit.placeOf(city) || "Общий", folderId ? names.get(folderId) || folderId : "Корень"];
      const owner = expectedEmployee ? [ownerName || "Сотрудник"] : [];
      const marks = marksHtml({ value: key, selected: key === chosen });
      return html`<option${marks}>${[...parts, ...owner].join(" · ")}</option>`;
    });
    // Nobody else's folder may take the place of the one that was chosen.
    const isLost = chosen !== undefined && !places.has(chosen);
    // While this option stands selected, `upload` finds no capability for it and stops before
    // queuing anything.
    const lost = isLost && html`<option value="" selected>Назначение недоступно</option>`;
    const field = (label: string, control: Html) =>
      html`<label class="field"><span class="field-label">${label}</span>${control}</label>`;
    return html`<details class="offline-offer" data-key="upload">
      <summary>Новый документ${icon("chevron-down")}</summary>
      <form class="form offline-form" data-upload>
        ${field("Исходное назначение", html`<select class="input" name="place">${lost}${options}</select>`)}
        ${field("Название", html`<input class="input" name="title" maxlength="255" autocomplete="off">`)}
        ${field("Категория", html`<input class="input" name="category" maxlength="120" autocomplete="off">`)}
        ${field("Файлы", html`<input class="input" type="file" name="files" multiple>`)}
        <div class="toolbar"><button class="btn btn-main" type="submit"${marksHtml({ disabled: visit.isBusy() })}>Сохранить выбранные файлы для отправки</button></div>
      </form>
    </details>`;
  }

  // The empty panel depends on documents alone, so it also appears below saved folders.
  function paint(): void {
    const title = "Сохранённых записей пока нет. Откройте раздел при наличии связи.";
    const empty = emptyHtml({ icon: "cloud-off", title });
    patch(
      place,
      html`${uploadHtml()}${folders.map(folderHtml)}${documents.length ? documents.map(documentHtml) : empty}`,
    );
  }

  async function refresh(): Promise<void> {
    const reads = [
      listDocuments(),
      listDocumentFolders(),
      destinations(),
      folderNames(),
      isRestored ? [] : drafts.read(),
      keptDocumentIds(),
    ] as const;
    // If one read fails, none of the results is used and the earlier state stays as it was.
    const [listed, saved, writable, named, typed, copies] = await Promise.all(reads);
    if (!visit.current()) return;
    [documents, folders, places, names, kept] = [listed, saved, writable, named, copies];
    paint();
    // With no form yet, as when no destination is saved, the drafts stay unrestored and are read
    // again at the next refresh.
    if (isRestored || !place.querySelector("form")) return;
    isRestored = true;
    for (const draft of typed) restore(place, draft);
  }

  async function keep(id: string, button: HTMLElement): Promise<void> {
    // A second press would overtake the first, which then keeps nothing.
    button.ariaBusy = "true";
    // An empty answer becomes an error, which `attempt` shows; the document is then not marked as
    // kept.
    const isKept = await visit.attempt(async () => must(await saveDocument(id), "Файл недоступен"));
    button.ariaBusy = null;
    if (!isKept) return;
    // Added by hand so that the download button appears at once, without reading the device again.
    kept.add(id);
    paint();
    visit.message("Файл сохранён на устройстве в пределах срока доступа");
  }

  async function open(id: string): Promise<void> {
    await visit.attempt(async () => {
      const saved = await getDocumentFile(id);
      if (!visit.current()) return;
      // Asked after the wait, since the term of access may have run out while the file was being
      // read.
      if (!saved?.valid()) throw new Error("Файл не сохранён или срок доступа истёк");
      const { name } = documents.find((document) => document.id === id) ?? {};
      saveFile(saved.file, saved.manifest.name || asText(name) || "документ");
    });
  }

  async function openFolder(id: string): Promise<void> {
    const isMade = await visit.attempt(async () => {
      const folder = await getSavedDocumentFolder(id);
      must(folder, "Сначала сохраните полную папку с интернетом");
      const archive = await folderArchive(folder);
      // Building the archive takes time, so both the visit and the folder's term are checked again
      // before anything is handed over.
      must(visit.current() && folder.valid(), "Сохранённая папка больше недоступна");
      saveFile(archive, folder.manifest.name);
    });
    if (isMade) visit.message("Архив полной папки создан на устройстве");
  }

  function empty(form: HTMLFormElement): void {
    for (const name of TYPED) {
      const field = form.elements.namedItem(name);
      // The empty string is the one value a script may give a file input, and it clears the chosen
      // files.
      if (field instanceof HTMLInputElement) field.value = "";
    }
  }

  async function upload(form: HTMLFormElement): Promise<void> {
    const fields = fieldsOf(form);
    const input = form.elements.namedItem("files");
    const files = input instanceof HTMLInputElement ? [...(input.files ?? [])] : [];
    if (!files.length) return visit.message("Выберите файл");
    await visit.queue(async () => {
      // Capability, title and category are read once before the loop, so a refresh between two
      // files cannot split them over different places.
      const capability = places.get(fields.exact("place"));
      must(capability, "Назначение недоступно");
      const [title, category] = [fields.text("title"), fields.text("category")];
      for (const file of files) {
        // Lets a failed upload be repeated. If the second of three files fails, the next press
        // passes over the first and continues with the second.
        if (isQueued(file)) continue;
        demandCurrent(visit);
        await uploadDocument(file, payloadOf(file, capability, title, category), capability);
        // Marked as soon as the file is stored and before the visit is checked again, so that
        // losing access at this point does not make it look unsent.
        queued.add(file);
        // The fields are emptied only when the last file is in, and before the drafts are kept, so
        // that finished text does not come back as a draft.
        if (files.every(isQueued)) empty(form);
        drafts.keepAll(form);
        demandCurrent(visit);
      }
    });
  }

  const click = { "document-keep": keep, "document-open": open, "saved-folder": openFolder };
  // The place outlives the visit. Without the signal each opening would add its listeners to the
  // old ones, and one press would act several times.
  bindActions(host, place, { click }, visit.signal);
  place.addEventListener(
    "submit",
    (event) => {
      // Otherwise the browser would submit the form itself and leave the page.
      event.preventDefault();
      if (event.target instanceof HTMLFormElement) void upload(event.target);
    },
    { signal: visit.signal },
  );

  return { refresh, paint };
}
