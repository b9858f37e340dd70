/*
 * Turns the state of the files dialog into markup, from top to bottom: a note on files waiting on
 * the device, the list or a message in its place, and the add button. `filesHtml` joins these from
 * one `FilesView` and keeps no state, so the same view gives the same markup.
 */
import type { ExpenseFileRecord } from "../../../contracts/expense-files";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { fileIcon, filesPath } from "./records";

interface FilesView {
  expenseId: string;
  /**
   * The two words stand for a list that is not there; an empty array means that it was read and
   * holds nothing.
   */
  items: readonly ExpenseFileRecord[] | "loading" | "failed";
  /** How many wait on the device. */
  waiting: number;
  /** The add button's text while an upload runs. */
  progress: string;
  /**
   * False hides the delete and add buttons and leaves the file links.
   */
  mayChange: boolean;
}

function waitingHtml(waiting: number): Html {
  // A single file gets a sentence of its own. For more, the number stands at the end, so the words
  // need no plural forms: 3 gives "Чеков ожидают отправки: 3".
  const text =
    waiting === 1 ? "Чек сохранён на устройстве и будет отправлен автоматически" : `Чеков ожидают отправки: ${waiting}`;
  return html`<div class="expense-file is-waiting" data-key="waiting" role="status">
    ${icon("cloud-upload")}<span class="expense-file-name">${text}</span>
    <button class="btn btn-sm" type="button" data-finb-file-retry>Повторить</button>
  </div>`;
}

function rowHtml({ id, name, mime }: ExpenseFileRecord, { expenseId, mayChange }: FilesView): Html {
  const remove = html`<button class="btn btn-quiet btn-icon" type="button" data-finb-file-del="${id}"
    title="Удалить файл" aria-label="Удалить файл">${icon("trash-2")}</button>`;
  return html`<li class="expense-file" data-record data-key="${id}" data-fid="${id}">
    ${fileIcon(mime)}
    <a class="expense-file-name" href="${filesPath(expenseId, id)}" target="_blank" rel="noopener">${name ? typed(name) : "файл"}</a>
    ${mayChange && remove}
  </li>`;
}

function itemsHtml(view: FilesView): Html {
  const { items } = view;
  // Both words are dealt with before the length is asked, since a string has a length too and
  // would pass for a list with items.
  if (items === "loading") return html`<p class="muted">Загружаю…</p>`;
  if (items === "failed") return html`<p class="field-error">Не удалось загрузить файлы</p>`;
  if (!items.length) return html`<p class="muted">Файлов пока нет — прикрепи фото чека</p>`;
  return html`<ul class="expense-files">${items.map((file) => rowHtml(file, view))}</ul>`;
}

/** The add button does not wait for the list: without a network there is none, and a file can still wait. */
export function filesHtml(view: FilesView): Html {
  const { waiting, progress, mayChange } = view;
  const add = html`<button class="btn ${progress && "is-loading"}" type="button" data-finb-file-add${progress && html` disabled`}>
    ${progress ? icon("loader-circle") : icon("paperclip")}<span>${progress || "Добавить фото/PDF"}</span>
  </button>`;
  // The comparison gives false for none, where the bare number would give 0.
  return html`${waiting > 0 && waitingHtml(waiting)}${itemsHtml(view)}${mayChange && add}`;
}
