// What the board and the classic list show of a file and of a folder: chips, links and the menu of actions.

import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { type Marks, marksHtml } from "../../lib/dom/marks";
import { rowName } from "../../lib/dom/row-name";
import { cityDot, cityTitleByCode } from "../../lib/domain/city";
import { filesText } from "../../lib/domain/counts";
import { folded } from "../../lib/domain/find-text";
import { bytesText } from "../../lib/screen/files/size";
import { chipHtml } from "../../lib/screen/look/controls";
import { pluralize } from "../../lib/text";
import type { DocumentAction, FolderAction } from "./context";
import type { Listing } from "./listing";
import type { Offers } from "./offers";
import type { Picked } from "./picked";
import { type DriveDocument, type DriveFolder, docbIsNew, docsFormatDate, expiryOf, titleOf } from "./record";
import type { View } from "./view";

/** All that the painting goes by. */
export interface Look {
  /**
   * Only the state is needed here, for the city titles.
   */
  host: Pick<Host, "state">;
  view: Readonly<View>;
  /** Nothing until it is read. */
  listing: Listing | undefined;
  /**
   * The ticked files, asked by id; a card or row compares nothing else to know whether it is
   * selected.
   */
  picked: Picked;
  /**
   * A load is running; the caption disables its buttons for loading more and picking all
   * meanwhile.
   */
  isLoading: boolean;
  /** The next page is on its way. */
  isPaging: boolean;
  /** Why the last load or page failed; empty when it did not. */
  failure: string;
  /** Whether a part brings the action and the person may use it. */
  offers: Offers;
  /**
   * Further chips for the file or folder with this id, shown after the built-in ones.
   */
  chipsOf(id: string): HtmlValue;
}

/** The first place that the search names. It is escaped before it is marked. */
export function docbHighlight(text: string, search: string): Html {
  // Text and search are folded in the same way, so that they can be compared. Spaces around the
  // search are dropped first.
  const [place, needle] = [folded(text), folded(search.trim())];
  // The position is found in the folded text but used to cut the original, so it holds only if
  // folding kept the length; otherwise nothing is marked. An empty search gives -1 here, because
  // indexOf would find it at 0 and an empty mark would be painted.
  const at = needle && place.length === text.length ? place.indexOf(needle) : -1;
  if (at < 0) return typed(text);
  const end = at + needle.length;
  // “Договор аренды” searched for “аренд” has at 8 and end 13: “Договор ” stays before the mark
  // and “ы” after it. The three slices go into the template separately, so each is escaped as text
  // and only the mark is markup.
  return html`<span data-i18n-skip>${text.slice(0, at)}<mark class="docb-hl">${text.slice(at, end)}</mark>${text.slice(end)}</span>`;
}

/**
 * A code without a title gives no chip. The outer template turns that case into empty Html, so
 * callers can put the result in place without a check.
 */
export function cityChipHtml({ host }: Look, code: string): Html {
  const title = cityTitleByCode(host.state.cities, code);
  return html`${title && html`<span class="chip">${cityDot(code)}${title}</span>`}`;
}

function fileUrl({ id }: Pick<DriveDocument, "id">, kind: "view" | "download"): string {
  return `/api/documents/${id}/${kind}`;
}

/** `data-docs-file` is how the device's own copy takes the place of the link. */
export function downloadMarks(document: DriveDocument): Marks {
  // The saved file takes the document's name, not the title that people see on the card.
  return { href: fileUrl(document, "download"), download: document.name, "data-docs-file": "download" };
}

export function viewMarks(document: DriveDocument): Marks {
  // The file opens in a new tab, which gets neither a handle on this window nor the address it
  // came from.
  const outside = { target: "_blank", rel: "noopener noreferrer" };
  return { href: fileUrl(document, "view"), ...outside, "data-docs-file": "view" };
}

/**
 * The search marks only the category here. The expiry chip is wrapped in a span for its tooltip,
 * and without an expiry the wrapper is left out too, so no empty element remains among the chips.
 */
export function chipsHtml(look: Look, document: DriveDocument, search = ""): Html {
  const expiry = expiryOf(document);
  const badge = expiry && chipHtml(expiry.text, expiry.tone, "calendar");
  return html`<div class="docs-chips">
    ${docbIsNew(document) && chipHtml("новый", "info", "sparkles")}${cityChipHtml(look, document.city)}${document.ownerId && chipHtml("Сотрудник", "muted", "user")}
    ${document.category && html`<span class="chip">${docbHighlight(document.category, search)}</span>`}
    ${badge && html`<span title="Срок действия документа">${badge}</span>`}${look.chipsOf(document.id)}
  </div>`;
}

/**
 * The order is name, size, date, uploader. The name is passed only where the title hides it. The
 * search marks the two texts typed by people and leaves size and date alone; empty parts are
 * filtered out before joining, so no separator stands beside a gap.
 */
export function fileMetaHtml({ size, uploadedAt, uploadedByName }: DriveDocument, search = "", name = ""): Html {
  const typedByPeople = (text: string) => text && docbHighlight(text, search);
  const facts = [bytesText(size), docsFormatDate(uploadedAt), typedByPeople(uploadedByName)];
  return dotted([typedByPeople(name), ...facts].filter(Boolean));
}

/**
 * Zeros are falsy and fall out of the line: 2 subfolders, no files and size 0 give just “2 папки”.
 * “пусто” appears only when both counts are 0.
 */
export function folderMetaHtml({ subCount, docCount, size }: DriveFolder): Html {
  const parts = [
    subCount && `${subCount} ${pluralize(subCount, "папка", "папки", "папок")}`,
    docCount && filesText(docCount),
    !subCount && !docCount && "пусто",
    size && bytesText(size),
  ];
  return dotted(parts.filter(Boolean));
}

/** Where a hit lies, as the way there. */
export function placeHtml({ folderId, pathText }: Pick<DriveDocument, "folderId" | "pathText">): Html {
  // An empty path means the root, which is shown as “Диск”. The button carries the same mark as
  // the folder names and the menu's open item, so one handler can serve them all.
  return html`<button class="docs-place" type="button" data-docs-go="${folderId}"><span>Открыть папку:</span> <span data-i18n-skip>${pathText || "Диск"}</span></button>`;
}

/**
 * One entry of a menu. Its marks say what it does, and whether it is a link or a button follows
 * from them.
 */
interface Item {
  label: string;
  icon: string;
  /** An address makes it a link. */
  marks: Marks;
  /**
   * Adds the class that sets a destructive action apart.
   */
  isDanger?: boolean;
}

function itemHtml({ label, icon: name, marks, isDanger }: Item): Html {
  const className = isDanger ? "menu-item is-danger" : "menu-item";
  const body = html`${icon(name)}${label}`;
  // With an address the entry must be a real link, or the browser would not act on href and
  // download. Without one it is a button, known by its data mark.
  return marks.href
    ? html`<a class="${className}"${marksHtml(marks)}>${body}</a>`
    : html`<button class="${className}" type="button"${marksHtml(marks)}>${body}</button>`;
}

/** Of one name, so that the browser keeps at most one open. */
function menuHtml(label: string, items: readonly (Item | false)[]): Html {
  return html`<details class="docs-menu" name="docs-menu">
    <summary class="btn btn-quiet btn-sm btn-icon" title="Действия" aria-label="${label}">${icon("ellipsis")}</summary>
    <div class="menu">${items.map((item) => item && itemHtml(item))}</div>
  </details>`;
}

export function documentMenuHtml(look: Look, document: DriveDocument): Html {
  // Gives false for an action that is not offered; menuHtml skips such entries, so the list below
  // can be written in its final order.
  const offered = (action: DocumentAction, label: string, name: string, isDanger = false): Item | false =>
    look.offers.document(action) && { label, icon: name, isDanger, marks: { "data-docs-do": action } };
  // Viewing and downloading are not asked of the offers, so they are there for a person with no
  // other action. A note has no preview and is opened through its own action instead. Sharing
  // needs a city, since an empty one already means common to all.
  const { isNote, expiresAt, city } = document;
  return menuHtml(`Действия: ${titleOf(document)}`, [
    offered("keep", "Сохранить оффлайн", "cloud-download"),
    isNote && offered("note", "Открыть / изменить", "sticky-note"),
    !isNote && { label: "Просмотр", icon: "eye", marks: viewMarks(document) },
    { label: isNote ? "Скачать .txt" : "Скачать", icon: "download", marks: downloadMarks(document) },
    offered("rename", "Переименовать", "pencil"),
    offered("move", "Переместить", "folder-input"),
    offered("expiry", expiresAt ? "Срок действия…" : "Задать срок действия", "calendar"),
    city !== "" && offered("share", "Сделать общим", "globe"),
    offered("remove", "Удалить", "trash-2", true),
  ]);
}

export function folderMenuHtml(look: Look, folder: DriveFolder): Html {
  const { id, name } = folder;
  // The folder itself is handed over, because the answer may differ between folders: renaming or
  // deleting somebody else's takes a further right.
  const offered = (action: FolderAction, label: string, iconName: string, isDanger = false): Item | false =>
    look.offers.folder(action, folder) && { label, icon: iconName, isDanger, marks: { "data-docs-folder-do": action } };
  // Opening and the zip download do not depend on the offers.
  return menuHtml(`Действия с папкой ${name}`, [
    { label: "Открыть", icon: "folder-open", marks: { "data-docs-go": id } },
    offered("keep", "Сохранить полную папку оффлайн", "cloud-download"),
    {
      label: "Скачать папку (zip)",
      icon: "file-archive",
      marks: { href: `/api/document-folders/${id}/download`, download: `${name}.zip`, "data-docs-file": "folder" },
    },
    offered("rename", "Переименовать", "pencil"),
    offered("remove", "Удалить", "trash-2", true),
  ]);
}

export function tickHtml({ picked }: Look, document: DriveDocument): Html {
  // The label names the file, so that a screen reader can tell one checkbox from the next.
  const marks = {
    "data-docb-select": document.id,
    "aria-label": `Выбрать ${titleOf(document)}`,
    checked: picked.has(document.id),
  };
  return html`<label class="tick docb-check" title="Выделить"><input class="check" type="checkbox"${marksHtml(marks)}></label>`;
}

/** The name opens the folder from anywhere on its card. */
export function folderCardHtml(look: Look, folder: DriveFolder): Html {
  // The name button, the city chip and the search mark all come from the same folder record;
  // data-folder-id on the card lets a handler find the folder from a menu entry inside it.
  const { id, name, city } = folder;
  return html`<article class="card docs-folder" data-key="folder ${id}" data-folder-id="${id}"${rowName(name, cityTitleByCode(look.host.state.cities, city))}>
    ${icon("folder")}
    <div class="docs-folder-text">
      <button class="docs-folder-name" type="button" title="${name}" aria-label="Открыть папку ${name}" data-docs-go="${id}">${docbHighlight(name, look.view.search)}</button>
      <p class="note">${folderMetaHtml(folder)}</p>
      <div class="docs-chips">${cityChipHtml(look, city)}${look.chipsOf(id)}</div>
    </div>
    ${folderMenuHtml(look, folder)}
  </article>`;
}
