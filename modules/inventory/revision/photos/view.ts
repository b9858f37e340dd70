/*
 * Turns a month's photo list and the state around it into the markup of the photo dialog.
 * galleryHtml draws the notice of an interrupted upload, then the stored photos followed by those
 * still in the outbox, or an invitation when there are neither. Nothing here listens or keeps
 * state: buttons carry data-invap marks with an id or URL, and the dialog's code acts on them.
 */
import type { Html } from "../../../../contracts/html";
import type { RevisionPhoto, RevisionPhotosReply } from "../../../../contracts/inventory";
import { dotted } from "../../../../lib/dom/dotted";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../../lib/screen/look/controls";
import { emptyHtml, noticeHtml } from "../../../../lib/screen/look/panels";
import { actionsOnCopy, type KeptFiles } from "../../frame/device-copies";

/**
 * Used for reading the list, for uploads and, with an id added, for a photo's own URL.
 */
export const PHOTOS_PATH = "/api/inventory-audit/files";

/**
 * photos is already narrowed to what is on screen, while list stays the whole month's and is asked
 * only about months and binary files.
 */
interface Gallery {
  list: RevisionPhotosReply;
  kept: KeptFiles;
  photos: readonly RevisionPhoto[];
  /** Names of those that wait in the outbox. */
  waiting: readonly string[];
  /** An upload was cut short. */
  hasRest: boolean;
  isReadOnly: boolean;
}

/**
 * Candidates only: actionsOnCopy picks from them by whether a copy is kept.
 */
const COPY_ACTIONS = [
  ["data-invap-save", "Сохранить на устройство", "download"],
  ["data-invap-open", "Открыть оффлайн", "cloud-off"],
  ["data-invap-forget", "Удалить местную копию", "eraser"],
] as const;

function photoHtml({ list, kept, isReadOnly }: Gallery, { id, name, mime, by, canDelete }: RevisionPhoto): Html {
  const url = `${PHOTOS_PATH}/${id}`;
  // Three conditions together: the list is of the current month, this photo may be deleted, and
  // the dialog is not read-only.
  const mayDelete = list.month === list.currentMonth && canDelete && !isReadOnly;
  const tool = (label: string, iconName: string, marks: Record<string, string>) =>
    iconButtonHtml({ label, icon: iconName, kind: "quiet", isSmall: true, marks });
  // Anything that is not an image becomes a plain link in a new tab. Copy tools appear only for
  // photos listed in binaryFiles, matched by id, while kept copies are looked up by URL.
  return html`<figure data-record data-key="${id}">
    ${
      mime.startsWith("image/")
        ? html`<button type="button" class="inv-photo" aria-label="${name}" data-invap-view="${url}"><img src="${url}" alt="${name}" loading="lazy">${icon("image")}</button>`
        : html`<a class="inv-photo" href="${url}" target="_blank" rel="noopener">${icon("file-text")}</a>`
    }
    <figcaption class="note">${dotted([typed(name), by && typed(by)].filter(Boolean))}</figcaption>
    <div class="inv-photo-tools">
      ${list.binaryFiles.some((file) => file.fileId === id) && actionsOnCopy(COPY_ACTIONS, kept.has(url)).map(([mark, label, iconName]) => tool(label, iconName, { [mark]: url }))}
      ${mayDelete && tool("Удалить фото", "trash-2", { "data-invap-del": id })}
    </div>
  </figure>`;
}

/**
 * Keyed by its place because only a name is known here, and two waiting files may share one.
 */
function waitingHtml(name: string, place: number): Html {
  return html`<figure class="is-local" data-key="waiting-${place}"><div class="inv-photo">${icon("image")}</div>
    <figcaption class="note">${typed(name)}</figcaption>${chipHtml("Ждёт отправки", "local", "clock")}</figure>`;
}

export function galleryHtml(gallery: Gallery): Html {
  const { photos, waiting, hasRest, isReadOnly } = gallery;
  const rest = html`${buttonHtml({ label: "Продолжить сохранённую загрузку", isSmall: true, marks: { "data-invap-resume": true } })}
    ${buttonHtml({ label: "Убрать черновик загрузки", kind: "quiet", isSmall: true, marks: { "data-invap-discard": true } })}`;
  const none = emptyHtml({
    icon: "camera",
    title: "Фото пока нет",
    text: !isReadOnly && "Скинь фото склада — плёнка ревизии за месяц",
  });
  // Waiting photos count as well, so a first upload made offline replaces the invitation at once.
  // The empty area opens the chooser unless the dialog is read-only.
  return html`${hasRest && noticeHtml({ text: "Загрузка прервалась · фотографии сохранены на устройстве", icon: "clock", actions: rest })}
    ${
      photos.length + waiting.length > 0
        ? html`<div class="inv-photos">${photos.map((photo) => photoHtml(gallery, photo))}${waiting.map(waitingHtml)}</div>`
        : html`<div ${!isReadOnly && "data-invap-cta"}>${none}</div>`
    }`;
}
