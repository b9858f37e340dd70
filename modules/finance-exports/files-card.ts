// «Файлы экспорта»: a folded card at the end of the page, which moves into its dialog while that is open.
import type { Host } from "../../contracts/host";
import type { Html } from "../../contracts/html";
import { findElements } from "../../lib/dom/elements";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { patch } from "../../lib/dom/patch";
import { bindActions } from "../../lib/screen/actions";
import { saveFile } from "../../lib/screen/files/download";
import { createModal } from "../../lib/screen/modal";
import { madeAt } from "./download";
import { captureOfflineAccess, exportGuard, exportRows, type FinanceExportRecord } from "./store";

function stateHtml(record: FinanceExportRecord): Html {
  if (record.status === "ready") return html`<span class="caption">готов · серверный файл от ${madeAt(record)}</span>`;
  if (record.status === "pending") return html`<span class="chip is-local">ожидает подключения</span>`;
  // Whatever is neither ready nor pending ends up here and shows the error kept with it.
  return html`<span class="caption tone-bad">не готов: ${record.error}</span>`;
}

function cardHtml(records: readonly FinanceExportRecord[], isOpen: boolean): Html {
  // The button depends on the bytes and not on the status, so a record that still holds a file can
  // be saved in any state.
  const lines = records.map(
    (record) => html`<li data-record data-key="${record.id}">
      <p>${typed(record.fileName)} — ${stateHtml(record)}</p>
      ${record.blob && html`<button class="btn btn-sm" type="button" data-export-save="${record.id}">Скачать</button>`}
    </li>`,
  );
  return html`<details id="financeExportFiles" class="card export-files" aria-live="polite" ${isOpen && "open"}>
    <summary>${icon("download")}<span>Файлы экспорта (${records.length})</span>${icon("chevron-down", "fold-mark")}</summary>
    <ul>${lines}</ul>
    <button class="btn btn-sm btn-quiet" type="button" data-export-resume>${icon("refresh-cw")}Проверить подключение</button>
  </details>`;
}

/** A screen that is opened for the first time joins the page behind the card. */
function keepLast(place: HTMLElement, signal: AbortSignal): void {
  const page = place.parentElement;
  if (!page) return;
  // Moving the card to the end is itself a change of the page's children and calls the observer
  // again. By then nothing follows the card, so the second call does nothing and there is no loop.
  const arrivals = new MutationObserver(() => place.nextElementSibling && page.append(place));
  arrivals.observe(page, { childList: true });
  signal.addEventListener("abort", () => arrivals.disconnect());
}

export function createFilesCard(host: Host, resume: () => unknown) {
  const elements = findElements({
    financeExportPlace: "element",
    financeExportDialog: "dialog",
    financeExportList: "element",
  });
  // Closing the dialog paints again, which puts the card back on the page.
  const modal = createModal(host, elements.financeExportDialog, { closed: paint });
  // The records travel with their own check, so a list read under an earlier account or access
  // stops being offered as soon as that check fails.
  let listed: { records: FinanceExportRecord[]; isValid(): boolean } | undefined;
  // Counts listings and withdrawals, so that only the latest of them may change what is shown.
  let newestListing = 0;

  // Expiry is judged at each call, so a record can drop out between two paints without a new
  // listing.
  const offered = () => (listed?.isValid() ? listed.records.filter(({ expiresAt }) => expiresAt > Date.now()) : []);

  // The card is drawn in one of two places, never both, as its markup carries a fixed id. With no
  // records the page hides its place, while the dialog says that there are none.
  function paint(): void {
    const [records, isInDialog] = [offered(), modal.isOpen()];
    const card = records.length > 0 && cardHtml(records, isInDialog);
    const none = html`<p class="caption">Сохранённых файлов пока нет. Подготовьте экспорт при подключении.</p>`;
    patch(elements.financeExportList, html`${isInDialog && (card || none)}`);
    patch(elements.financeExportPlace, html`${!isInDialog && card}`);
    elements.financeExportPlace.hidden = isInDialog || !card;
  }

  function withdraw(): void {
    // Makes any listing still being read out of date, so it cannot bring the records back after
    // they were withdrawn.
    newestListing += 1;
    // Cleared before the dialog closes, because closing paints and would otherwise show the old
    // records on the page.
    listed = undefined;
    modal.close();
    paint();
  }

  async function renderExports(): Promise<void> {
    const own = ++newestListing;
    // Both are taken before the wait, so a change of account or access during the read makes the
    // result invalid.
    const [guard, isAccessOn] = [exportGuard(), captureOfflineAccess()];
    // A store that cannot be read counts as an empty one.
    const records = await exportRows(guard).catch(() => []);
    // With two calls under way the first holds 1 and the second 2. If the first finishes last, 1
    // is no longer the newest number and its records are dropped.
    if (own !== newestListing) return;
    listed = { records, isValid: () => isAccessOn() && guard.isValid() };
    if (listed.isValid()) paint();
    else withdraw();
  }

  async function openSavedExports(): Promise<boolean> {
    await renderExports();
    // The listing may have been withdrawn during the wait; the dialog then stays closed and the
    // caller gets false.
    if (!listed?.isValid()) return false;
    // Opened before painting, since `paint` asks the dialog whether it is open to decide where the
    // card goes.
    modal.open();
    paint();
    return true;
  }

  function save(id: string): void {
    // Searched among what is offered now, not what was drawn: a file that expired under an open
    // card is not saved, and the list is read again instead.
    const record = offered().find((known) => known.id === id);
    if (record?.blob) saveFile(record.blob, record.fileName);
    else void renderExports();
  }

  async function checkConnection(_: string, control: HTMLElement): Promise<void> {
    control.ariaBusy = "true";
    await resume();
    control.ariaBusy = null;
    const isWaiting = offered().some(({ status }) => status === "pending");
    host.toast(
      isWaiting ? "Связи пока нет. Файлы подготовятся сами, когда она появится" : "Связь есть, все файлы готовы",
    );
  }

  keepLast(elements.financeExportPlace, host.signal);
  // The actions are bound to both places and not to the card, which is drawn in one or the other.
  for (const root of [elements.financeExportPlace, elements.financeExportDialog]) {
    bindActions(host, root, { click: { "export-save": save, "export-resume": checkConnection } });
  }
  return { renderExports, withdraw, openSavedExports };
}
