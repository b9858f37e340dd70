import type { Html } from "../../contracts/html";
import type { ReceiptFile } from "../../contracts/receipts";
import { html } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { dottedDate } from "../../lib/domain/dates";
import { withQuery } from "../../lib/net/api";
import { uploadsHtml } from "../../lib/screen/files/uploads";
import { endpointOf, type Session } from "./session";

function statusText({ view: { error, running, listed }, uploads }: Session): string {
  if (uploads.progress) return "Загружаем чек…";
  if (error) return error;
  if (running || !listed) return "Проверяем чеки…";
  if (listed.missing) return `Старых файлов недоступно: ${listed.missing}. Сохранённые привязки не удалены.`;
  return `Прикреплено: ${listed.items.length}`;
}

function fileHtml({ view: { request, running } }: Session, file: ReceiptFile): Html {
  const { path, params } = endpointOf(request);
  const address = withQuery(path, { ...params, fileId: file.id });
  const name = html`<span data-i18n-skip>${file.name || "Чек"}</span>`;
  const preview = file.isImage
    ? html`<img src="${address}" alt="" loading="lazy">`
    : html`<span class="chip">PDF</span>`;
  return html`<li data-key="${file.id}">
    ${file.missing ? html`<span class="muted">${name} · файл недоступен</span>` : html`<a href="${address}" target="_blank" rel="noopener"${file.isImage && html` data-receipt-photo="${file.name}"`}>${preview}${name}</a>`}
    ${request.canDelete && html`<button class="btn btn-quiet btn-icon" type="button" data-receipt-delete="${file.id}" aria-label="Удалить ${file.name || "чек"}"${running > 0 && html` disabled`}>${icon("trash-2")}</button>`}
  </li>`;
}

export function dialogHtml(session: Session, cityTitle: string): Html {
  const { request, listed, running, error } = session.view;
  const busy = running > 0 && html` disabled`;
  return html`<div class="dialog-head">
      <div>
        <h2 class="title">${request.kind === "shipment" ? "Чеки отправки" : "Чеки выплаты регионалу"}</h2>
        <p class="caption">${cityTitle} · ${dottedDate(request.date)}</p>
      </div>
      <button class="btn btn-quiet btn-icon" type="button" data-dialog-dismiss aria-label="Закрыть">${icon("x")}</button>
    </div>
    <p class="note">До 10 чеков · PNG, JPEG или PDF · до 20 МБ каждый</p>
    <p class="receipts-status${error && " tone-bad"}" role="status">${statusText(session)}</p>
    <ul class="receipt-files">${listed?.items.map((file) => fileHtml(session, file))}</ul>
    ${uploadsHtml(session.uploads)}
    <div class="actions">
      <button class="btn" type="button" data-key="refresh" data-receipts-refresh${busy}>Обновить</button>
      ${request.canAttach && session.hasUnsentFiles() && html`<button class="btn" type="button" data-key="retry" data-receipts-retry${busy}>Повторить оставшиеся</button>`}
      ${request.canAttach && html`<button class="btn btn-main" type="button" data-key="add" data-receipts-add${busy}>Добавить чеки</button>`}
    </div>`;
}
