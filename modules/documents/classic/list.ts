// The classic view: one list of folders and files beside the rail of blocks.

import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { filesText } from "../../../lib/domain/counts";
import { boardHtml, boardRowHtml } from "../../../lib/screen/look/board";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { captionHtml } from "../caption";
import {
  chipsHtml,
  cityChipHtml,
  docbHighlight,
  documentMenuHtml,
  downloadMarks,
  fileMetaHtml,
  folderMenuHtml,
  folderMetaHtml,
  type Look,
  placeHtml,
  tickHtml,
  viewMarks,
} from "../cards";
import { type DriveDocument, type DriveFolder, docsIconFor, titleOf } from "../record";
import { isSearch, isWhole } from "../view";

/**
 * The link shows only an icon, so the label has to say both the action and the file it is for.
 */
function linkHtml(label: string, name: string, iconName: string, marks: Marks): Html {
  return html`<a class="btn btn-quiet btn-sm btn-icon" title="${label}" aria-label="${label} ${name}"${marksHtml(marks)}>${icon(iconName)}</a>`;
}

function documentRowHtml(look: Look, document: DriveDocument): Html {
  const { id, name, title, mime, isNote } = document;
  const { search } = look.view;
  // A note gets no preview link, only the download. That link is labelled with the file name, the
  // name it is saved under, while the preview uses the title.
  const links = html`${!isNote && linkHtml("Просмотр", titleOf(document), "eye", viewMarks(document))}${linkHtml("Скачать", name, "download", downloadMarks(document))}`;
  // The way to the folder is added only when isWhole holds for the view. The file name joins the
  // facts only if a non-empty title differs from it; otherwise an empty string is passed and
  // fileMetaHtml drops it.
  return boardRowHtml({
    key: id,
    tick: tickHtml(look, document),
    lead: icon(isNote ? "sticky-note" : docsIconFor(name, mime)),
    title: docbHighlight(titleOf(document), search),
    note: html`${isWhole(look.view) && placeHtml(document)}${fileMetaHtml(document, search, title !== "" && title !== name ? name : "")}`,
    cells: [
      chipsHtml(look, document, search),
      html`<span class="docs-row-actions">${links}${documentMenuHtml(look, document)}</span>`,
    ],
    marks: { "data-id": id },
  });
}

function folderRowHtml(look: Look, folder: DriveFolder): Html {
  // Folders and files are rows of one list, so the word before the id keeps a folder's key apart
  // from the files' keys. A folder gets no tick: only files can be picked.
  const { id, name, city } = folder;
  return boardRowHtml({
    key: `folder ${id}`,
    lead: icon("folder"),
    title: html`<button class="docs-folder-name" type="button" aria-label="Открыть папку ${name}" data-docs-go="${id}">${docbHighlight(name, look.view.search)}</button>`,
    note: folderMetaHtml(folder),
    cells: [
      html`<div class="docs-chips">${cityChipHtml(look, city)}${look.chipsOf(id)}</div>`,
      html`<span class="docs-row-actions">${folderMenuHtml(look, folder)}</span>`,
    ],
    marks: { "data-folder-id": id },
  });
}

function summaryHtml({ listing, view }: Look): Html {
  // The total counts files before the filters and matched those left after them. A listing not yet
  // read counts as 0 for both.
  const total = listing?.totals.count ?? 0;
  const matched = listing?.matched.count ?? 0;
  // The search is asked about first, so one without hits reports zero files found and does not
  // claim that the drive has none.
  if (isSearch(view)) return html`<span>Поиск по диску</span> · <span>${filesText(matched)}</span>`;
  if (!total) return html`Файлов пока нет`;
  // The second figure appears only when a filter has cut something: 40 files with 12 matching show
  // both numbers, 40 with 40 only the first.
  return html`<span>${filesText(total)}</span>${matched !== total && html` · <span>показано ${matched}</span>`}`;
}

function categoryHtml({ listing, view }: Look): Html {
  // The chosen category is added even if the listing has no file of it. Without its option the
  // select would fall back to “Все” while the filter still held. The set keeps it from appearing
  // twice.
  const names = new Set([...(listing?.categories.keys() ?? []), ...(view.category ? [view.category] : [])]);
  // The collator's compare is already bound to it, so it can be handed to sort on its own.
  const options = [...names]
    .sort(new Intl.Collator("ru").compare)
    .map(
      (name) =>
        html`<option value="${name}" data-key="${name}" data-i18n-skip ${name === view.category && "selected"}>${name}</option>`,
    );
  // The first option has the empty value, which stands for no category filter.
  return html`<select id="docsFilterCategory" class="input" aria-label="Категория" data-docs-category-select><option value="">Все</option>${options}</select>`;
}

export function classicHtml(look: Look): Html {
  const { listing } = look;
  // Nothing is painted before the first read, so the empty text cannot flash up while the files
  // are still unknown.
  if (!listing) return html``;
  const { documents, folders } = listing;
  // Spaces alone are no filter. The test decides only the wording: change the filters, or upload
  // the first document.
  const isFiltered = look.view.category !== "" || look.view.search.trim() !== "";
  const text = isFiltered ? "Ничего не найдено — измени фильтры." : "Пока пусто — загрузи первый документ.";
  // Folders stand before files, and the empty message takes their place only when both lists are
  // empty. The caption is painted in either case, so the order can still be changed under an empty
  // list.
  return boardHtml({
    label: "Документы",
    columns: "17rem 6.5rem",
    filters: html`<p class="note" role="status">${summaryHtml(look)}</p>${categoryHtml(look)}`,
    rows: [
      folders.map((folder) => folderRowHtml(look, folder)),
      documents.map((document) => documentRowHtml(look, document)),
      !documents.length && !folders.length && emptyHtml({ icon: "file", title: text }),
    ],
    foot: captionHtml(look),
  });
}
