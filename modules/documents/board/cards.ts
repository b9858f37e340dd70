/*
 * Paints one file as a card of the board: cover, tick, menu, title, facts, chips and one main
 * action. What can be clicked depends on the file: a note that the person may open gets buttons
 * marked for the note action, and anything else gets a plain heading and a download link. The
 * pieces shared with the classic list are taken from the common cards module, so a change there
 * shows in both views.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { cityTitleByCode } from "../../../lib/domain/city";
import { chipsHtml, docbHighlight, documentMenuHtml, downloadMarks, fileMetaHtml, type Look, tickHtml } from "../cards";
import { type DriveDocument, docbExtLabel, docbToneFor, docsFormatDate, docsIconFor, titleOf } from "../record";

function titleHtml(look: Look, document: DriveDocument): Html {
  const title = docbHighlight(titleOf(document), look.view.search);
  return document.isNote && look.offers.document("note")
    ? html`<button class="docb-title" type="button" data-docs-do="note">${title}</button>`
    : html`<h4 class="docb-title">${title}</h4>`;
}

/**
 * The condition is the same as in titleHtml and has to stay so, or the title and the main button
 * would lead to different actions.
 */
function mainActionHtml(look: Look, document: DriveDocument): Html {
  return document.isNote && look.offers.document("note")
    ? html`<button class="btn btn-sm btn-block" type="button" data-docs-do="note">Открыть</button>`
    : html`<a class="btn btn-sm btn-block"${marksHtml(downloadMarks(document))}>Скачать</a>`;
}

/** Notifications find a card by its class and id. */
export function docbCardHtml(look: Look, document: DriveDocument): Html {
  // The file name gets its own line only beside a title that differs from it: title “Аренда” with
  // name “scan.pdf” shows both, while an empty or equal title leaves the line out.
  const { id, name, title, mime, isNote } = document;
  const { search } = look.view;
  const className = classes(
    "card docb-card",
    `docb-tone-${docbToneFor(name, mime)}`,
    look.picked.has(id) && "is-selected",
  );
  return html`<article class="${className}" data-key="${id}" data-id="${id}"${rowName(titleOf(document), cityTitleByCode(look.host.state.cities, document.city), docsFormatDate(document.uploadedAt))}>
    <div class="docb-cover">${icon(isNote ? "sticky-note" : docsIconFor(name, mime))}<small data-i18n-skip>${docbExtLabel(name)}</small></div>
    ${tickHtml(look, document)}${documentMenuHtml(look, document)}
    <div class="docb-body">
      ${titleHtml(look, document)}
      ${title !== "" && title !== name && html`<p class="note">${docbHighlight(name, search)}</p>`}
      <p class="note">${fileMetaHtml(document, search)}</p>
      ${chipsHtml(look, document, search)}
    </div>
    ${mainActionHtml(look, document)}
  </article>`;
}
