import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { emptyHtml } from "../../lib/screen/look/panels";
import { docbCardHtml } from "./board/cards";
import { cityChipHtml, docbHighlight, type Look, placeHtml } from "./cards";
import type { DriveFolder } from "./record";

function folderHitHtml(look: Look, { id, name, city, pathText }: DriveFolder): Html {
  return html`<button class="card docs-hit" type="button" data-record data-key="folder ${id}" data-docs-go="${id}">
    ${icon("folder")}<span><b>${docbHighlight(name || "Папка", look.view.search)}</b><span class="note" data-i18n-skip>${pathText || "Диск"}</span></span>${cityChipHtml(look, city)}
  </button>`;
}

/** What a search found in the whole drive; each hit leads to its folder. */
export function resultsHtml(look: Look): Html {
  const { listing } = look;
  if (!listing) return html``;
  const { documents, folders, matched } = listing;
  if (!documents.length && !folders.length) {
    return emptyHtml({ icon: "search", title: "Ничего не найдено на диске" });
  }
  const hits = documents.map(
    (document) => html`<div class="docs-found" data-key="${document.id}">${docbCardHtml(look, document)}
      ${placeHtml(document)}
    </div>`,
  );
  return html`<p class="note" role="status"><span>Найдено файлов: ${matched.count}</span> · <span>папок: ${matched.folders}</span></p>
    ${folders.length > 0 && html`<div class="docs-folders" data-key="folders">${folders.map((folder) => folderHitHtml(look, folder))}</div>`}
    ${hits.length > 0 && html`<div class="docs-grid" data-key="hits">${hits}</div>`}`;
}
