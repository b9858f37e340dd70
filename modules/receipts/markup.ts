/*
 * Turns a receipts session into the markup of its dialog: heading, status, attached files, uploads
 * and buttons. `dialogHtml` asks the session whether it is still current, whether it is busy and
 * what it allows, and the smaller functions fill in the status and the rows. Nothing is kept here,
 * so a change in the session shows only when the markup is made again. A session that is no longer
 * current loses its files and uploads, and its status says to open the dialog anew.
 */
import type { Html } from "../../contracts/html";
import type { ReceiptFile } from "../../contracts/receipts";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { withQuery } from "../../lib/net/api";
import { uploadsHtml } from "../../lib/screen/files/uploads";
import type { Session } from "./session";

/**
 * An outdated session comes before all else, as its error or count would belong to another account
 * or period. An error is shown even while an upload is in progress.
 */
function statusText({ view: { error, listed }, uploads, isCurrent }: Session): string {
  if (!isCurrent()) return "Аккаунт или выбранный период изменился. Закрой окно и открой чеки заново.";
  if (error) return error;
  if (uploads.progress) return "Загружаем чек…";
  if (!listed) return "Проверяем чеки…";
  if (listed.missing) return `Старых файлов недоступно: ${listed.missing}. Сохранённые привязки не удалены.`;
  return `Прикреплено: ${listed.items.length}`;
}

/**
 * `fileId` is spread in last, so it wins over a parameter of the same name in the record.
 */
export function fileAddress({ record }: Session, file: ReceiptFile): string {
  return withQuery(record.path, { ...record.params, fileId: file.id });
}

function fileHtml(session: Session, file: ReceiptFile): Html {
  const address = fileAddress(session, file);
  // Only a real name goes through `typed`. The fallback is the page's own word.
  const name = file.name ? typed(file.name) : html`<span>Чек</span>`;
  const preview = file.isImage
    ? html`<img src="${address}" alt="" loading="lazy">`
    : html`<span class="chip">PDF</span>`;
  return html`<li data-record data-key="${file.id}">
    ${file.missing ? html`<span class="muted">${name} · файл недоступен</span>` : html`<a href="${address}" target="_blank" rel="noopener"${file.isImage && html` data-receipt-photo="${file.id}"`}>${preview}${name}</a>`}
    ${session.canDelete() && html`<button class="btn btn-quiet btn-icon" type="button" data-receipt-delete="${file.id}" data-requires-write aria-label="Удалить ${file.name || "чек"}"${session.isBusy() && html` disabled`}>${icon("trash-2")}</button>`}
  </li>`;
}

export function dialogHtml(session: Session): Html {
  const { record, view, uploads } = session;
  const isCurrent = session.isCurrent();
  // Also disables the close button, so this markup offers no closing by it while work is under
  // way. The refresh button is disabled for an outdated session even when that is idle.
  const busy = session.isBusy() && html` disabled`;
  return html`<div class="dialog-head">
      <div>
        <h2 class="title">${record.title}</h2>
        ${record.subtitle && html`<p class="caption">${record.subtitle}</p>`}
      </div>
      <button class="btn btn-quiet btn-icon" type="button" data-dialog-dismiss aria-label="Закрыть"${busy}>${icon("x")}</button>
    </div>
    <p class="note">До 10 чеков · PNG, JPEG или PDF · до 20 МБ каждый</p>
    <p class="receipts-status${(view.error || !isCurrent) && " tone-bad"}" role="status">${statusText(session)}</p>
    <ul class="receipt-files">${isCurrent && view.listed?.items.map((file) => fileHtml(session, file))}</ul>
    ${isCurrent && uploadsHtml(uploads)}
    <div class="actions">
      <button class="btn" type="button" data-key="refresh" data-receipts-refresh${isCurrent ? busy : html` disabled`}>Обновить</button>
      ${session.canAttach() && uploads.waiting.length > 0 && html`<button class="btn" type="button" data-key="retry" data-receipts-retry${busy}>Повторить оставшиеся</button>`}
      ${session.canAttach() && html`<button class="btn btn-main" type="button" data-key="add" data-receipts-add${busy}>Добавить чеки</button>`}
    </div>`;
}
