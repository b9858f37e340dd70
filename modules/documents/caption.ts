// The line at the end of every listing: how much is loaded, the order and the next page.
import type { DocumentSort } from "../../contracts/documents";
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import { buttonHtml } from "../../lib/screen/look/controls";
import type { Look } from "./cards";
import type { DriveAction } from "./context";

/**
 * The Record type demands a label for every DocumentSort, so a new order does not compile until it
 * is named here. The select lists the orders as they are written.
 */
const SORTS: Readonly<Record<DocumentSort, string>> = {
  date: "Новые сначала",
  oldest: "Старые сначала",
  name: "По названию",
  size: "По размеру",
};

export function isSort(value: string): value is DocumentSort {
  return value in SORTS;
}

/**
 * While the next page is on its way the loading text replaces the figures, although a listing is
 * there. Otherwise loaded stands against matched: 50 files read out of 120 give “50 из 120”.
 */
function loadedHtml({ listing, isPaging }: Look): Html {
  if (isPaging || !listing) return html`Загрузка…`;
  const { documents, folders, matched } = listing;
  return html`<span>Загружено файлов ${documents.length} из ${matched.count}</span> · <span>папок ${folders.length} из ${matched.folders}</span>`;
}

export function captionHtml(look: Look): Html {
  const { view, listing, isLoading, failure } = look;
  // Only “pickAll” is held back during a load, when the set of matching files may be changing.
  const act = (action: DriveAction, label: string) =>
    look.offers.drive(action) &&
    buttonHtml({
      label,
      isSmall: true,
      marks: { "data-docs-drive": action, disabled: isLoading && action === "pickAll" },
    });
  const options = Object.entries(SORTS).map(
    ([sort, label]) => html`<option value="${sort}" ${sort === view.sort && "selected"}>${label}</option>`,
  );
  // One button serves both for the next page and for a retry. After a failure it is shown even
  // without a cursor, since a failed first load leaves no listing to take one from. It is disabled
  // during a load, so a second press cannot ask again.
  const more = {
    label: failure ? "Повторить загрузку" : "Загрузить ещё",
    marks: { "data-docs-more": true, disabled: isLoading },
  };
  return html`<footer class="toolbar docs-caption" data-key="caption">
    <span class="note" role="status">${loadedHtml(look)}</span>${failure !== "" && html`<span class="note tone-bad" role="alert">${failure}</span>`}
    ${(failure !== "" || listing?.nextCursor) && buttonHtml({ ...more, isSmall: true })}
    <label class="docs-order"><span>Порядок</span><select class="input" aria-label="Порядок документов" data-docs-sort>${options}</select></label>
    ${act("pickAll", "Выбрать все файлы по фильтру")}
  </footer>`;
}
