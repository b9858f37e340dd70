// A row's files and its model's photo. What waits on this device is dashed.
import type { Html } from "../../../contracts/html";
import type { InventoryItem, ItemFilesReply, ModelPhotos } from "../../../contracts/inventory";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { actionsOnCopy, type KeptFiles } from "../frame/device-copies";

export const MOST_FILES = 50;

export interface Waiting {
  /** Names of the files that are on their way. */
  uploads: readonly string[];
  /** Ids of the files that are to go. */
  deletions: readonly string[];
  /** A photo of the model is on its way. */
  modelPhoto: boolean;
}

interface FilesView {
  itemId: string;
  name: string;
  /** As the stock names it: observers are told no more. */
  modelPhoto: InventoryItem["modelPhoto"];
  list: ItemFilesReply;
  kept: KeptFiles;
  waiting: Waiting;
  /** Cameras, lenses and power banks have a photo for all cities. */
  isModel: boolean;
  mayWrite: boolean;
}

/**
 * Order counts: `actionsOnCopy` takes the first as the one that makes a copy and offers it alone
 * until there is one; then the other two are offered without it.
 */
const COPY_ACTIONS = [
  ["data-inv-file-save", "Сохранить офлайн", "download"],
  ["data-inv-file-open", "Открыть офлайн", "cloud-off"],
  ["data-inv-file-forget", "Удалить копию", "eraser"],
] as const;

const WAITS = chipHtml("Ждёт отправки", "local", "clock");

/**
 * With a file: `/api/inventory/12/files/7`; without one: `/api/inventory/12/files`.
 * `copyToolsHtml` compares the first form with the addresses in `binaryFiles`, so the two must
 * stay alike or the copy buttons vanish.
 */
export const filePath = (itemId: string, fileId?: string) =>
  ["/api/inventory", itemId, "files", ...(fileId ? [fileId] : [])].join("/");

/** The newest that is still there. */
function newestOf({ files }: ModelPhotos): { id: string; name: string } | undefined {
  // `filter` returns a new array, so sorting leaves the reply as it was. Times are compared as
  // text, latest first; equal times are settled by the greater id.
  const [newest] = files
    .filter(({ available }) => available)
    .sort((one, other) => other.created_at.localeCompare(one.created_at) || other.id.localeCompare(one.id));
  // Drops the first two colon-separated pieces: `a:b:photo.jpg` gives `photo.jpg`, and colons
  // further on are kept. A name with fewer than two colons comes out empty, and `modelHtml` then
  // shows the row's name.
  return newest && { id: newest.id, name: newest.name.split(":").slice(2).join(":") };
}

/**
 * False when the list doesn't name this address, so no copy buttons are drawn.
 */
function copyToolsHtml({ list, kept }: Pick<FilesView, "list" | "kept">, url: string) {
  return (
    list.binaryFiles.some((file) => file.url === url) &&
    actionsOnCopy(COPY_ACTIONS, kept.has(url)).map(([mark, label, iconName]) =>
      iconButtonHtml({ label, icon: iconName, kind: "quiet", isSmall: true, marks: { [mark]: url } }),
    )
  );
}

/**
 * The address is in the markup twice: for the image, and in the mark from which the click handler
 * gets it to open the picture or its copy.
 */
const pictureHtml = (url: string, name: string) =>
  html`<button type="button" class="inv-photo" aria-label="${name}" data-inv-file-view="${url}"><img src="${url}" alt="${name}" loading="lazy">${icon("image")}</button>`;

function modelHtml({ list, kept, name, modelPhoto, waiting, mayWrite }: FilesView): Html {
  // When the list carries the model's files they decide, even if none is available and the answer
  // is no photo; the stock's own `modelPhoto` serves just when they are absent.
  const photo = list.modelOfflineCurrent ? newestOf(list.modelOfflineCurrent) : modelPhoto;
  const url = `/api/inventory/model-files/${encodeURIComponent(photo?.id ?? "")}`;
  const label = photo?.name || name;
  const about = photo
    ? "Показывается у этой модели во всех городах"
    : mayWrite && "Загрузи один раз — повторно по городам не потребуется";
  const pick = { label: photo ? "Заменить" : "Добавить", isSmall: true, marks: { "data-inv-model-pick": true } };
  return html`<section class="${classes("card inv-model", waiting.modelPhoto && "is-local")}" data-key="model">
    ${photo ? pictureHtml(url, label) : html`<div class="inv-photo">${icon("image")}</div>`}
    <div class="inv-model-text">
      <b>Общее фото модели</b>
      <span>${photo ? typed(label) : "Ещё не добавлено"}</span>
      <span class="note">${about}</span>
      ${waiting.modelPhoto && WAITS}
      <div class="inv-photo-tools">${mayWrite && buttonHtml(pick)}${photo && copyToolsHtml({ list, kept }, url)}</div>
    </div>
  </section>`;
}

function fileHtml(
  { itemId, list, kept, waiting, mayWrite }: FilesView,
  { id, name, mime }: ItemFilesReply["items"][number],
) {
  const url = filePath(itemId, id);
  // A deletion on its way takes away the delete button, so it cannot be asked for twice from here;
  // the file itself stays visible and keeps its link.
  const isGoing = waiting.deletions.includes(id);
  const remove = { label: "Удалить файл", icon: "trash-2", kind: "quiet", isSmall: true } as const;
  return html`<figure class="${classes(isGoing && "is-local")}" data-record data-key="${id}">
    ${
      mime.startsWith("image/")
        ? pictureHtml(url, name)
        : html`<a class="inv-photo" href="${url}" target="_blank" rel="noopener" aria-label="${name}">${icon("file-text")}</a>`
    }
    <figcaption class="note" title="${name}">${typed(name)}</figcaption>
    ${isGoing && chipHtml("Удаление ждёт отправки", "local", "clock")}
    <div class="inv-photo-tools">${copyToolsHtml({ list, kept }, url)}${mayWrite && !isGoing && iconButtonHtml({ ...remove, marks: { "data-inv-file-del": id } })}</div>
  </figure>`;
}

/**
 * Keyed by position, as the queue gives names alone and two waiting files may share one.
 */
const waitingHtml = (name: string, place: number) =>
  html`<figure class="is-local" data-key="waiting-${place}"><div class="inv-photo">${icon("image")}</div>
    <figcaption class="note">${typed(name)}</figcaption>${WAITS}</figure>`;

export function filesHtml(view: FilesView): Html {
  const { list, waiting, isModel, mayWrite } = view;
  // A waiting upload counts as a file: with an empty list and one upload the grid is drawn, not
  // the empty notice.
  const files = [...list.items.map((file) => fileHtml(view, file)), ...waiting.uploads.map(waitingHtml)];
  const text = `Перетащи фото сюда или нажми «Добавить» — до ${MOST_FILES} фото состояния`;
  const none = emptyHtml({ icon: "camera", title: "Файлов пока нет", text: mayWrite && text });
  return html`${isModel && modelHtml(view)}${files.length ? html`<div class="inv-photos" data-key="files">${files}</div>` : none}`;
}
