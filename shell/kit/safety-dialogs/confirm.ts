/*
 * Asks a yes-or-no question in the page's #confirmDialog and answers it as a promise. The open
 * question lives in `pending`: askConfirm first declines whatever is left there, stores the new
 * question and fills the dialog. Both buttons, a backdrop click and a close end in answer(), which
 * settles it once. The listeners are put on a dialog element a single time and look `pending` up
 * when they run.
 */
import type { ConfirmOptions, ConflictVersion } from "../../../contracts/dialogs";
import type { Html } from "../../../contracts/html";
import { onBackdropClick } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { ignoreOpeningPress } from "../../../lib/dom/opening-press";
import { paint } from "../../../lib/dom/paint";
import { showQuestion } from "../../../lib/screen/kept-dialogs";
import { onClosed } from "./modal";

let pending: { resolve(answer: boolean): void; declined?(): void } | undefined;
let wired: HTMLDialogElement | undefined;

function findDialog(): HTMLDialogElement | undefined {
  const dialog = document.getElementById("confirmDialog");
  return dialog instanceof HTMLDialogElement ? dialog : undefined;
}

function answer(yes: boolean): void {
  // `pending` is emptied before the dialog closes, so the close report that follows finds nothing
  // left to answer.
  const asked = pending;
  if (!asked) return;
  pending = undefined;
  findDialog()?.close();
  asked.resolve(yes);
}

export function bindConfirmDialog(): void {
  const dialog = findDialog();
  if (!dialog || dialog === wired) return;
  wired = dialog;
  const decline = () => answer(false);
  dialog.querySelector("#confirmOkBtn")?.addEventListener("click", () => answer(true));
  dialog.querySelector("#confirmCancelBtn")?.addEventListener("click", () => {
    // Runs for the cancel button alone, not for Escape or the backdrop, and has to come before
    // decline() empties `pending`.
    pending?.declined?.();
    decline();
  });
  ignoreOpeningPress(dialog);
  onBackdropClick(dialog, decline);
  onClosed(dialog, decline);
}

function versionHtml({ label, value, details = [] }: ConflictVersion): Html {
  return html`<div>
    <span class="caption">${label}</span><strong class="title">${value}</strong>
    ${details.map((line) => html`<span class="caption" data-i18n-skip>${line}</span>`)}
  </div>`;
}

function write(element: Element | null | undefined, text: string): void {
  if (!element) return;
  element.textContent = text;
  element.toggleAttribute("hidden", !text);
}

function show(dialog: HTMLDialogElement, message: string, options: ConfirmOptions): void {
  const { okLabel, cancelLabel, danger = false, notice = false, versions = [] } = options;
  // Cuts after the first question mark, or at the first line break of a notice. In "Удалить фото?
  // Это…" the mark is at 12, so the title is the first 13 characters. With no mark, -1 + 1 gives 0
  // and the whole message becomes the title.
  const titleEnd = message.indexOf(notice ? "\n" : "?") + 1 || message.length;
  const title = message.slice(0, titleEnd).trimEnd();
  const deletes = /удал/i.test(title);
  const isConflict = versions.length > 0;
  const ok = dialog.querySelector<HTMLElement>("#confirmOkBtn");
  const versionsHost = dialog.querySelector("#confirmVersions");

  write(dialog.querySelector("#confirmTitle"), title);
  write(dialog.querySelector("#confirmDetail"), message.slice(titleEnd).trim());
  write(ok?.querySelector("span") ?? ok, okLabel || (deletes ? "Удалить" : "Да"));
  // An empty text hides the button, so a notice offers nothing to cancel.
  write(dialog.querySelector("#confirmCancelBtn"), notice ? "" : cancelLabel || "Отмена");
  ok?.classList.toggle("is-danger", danger || deletes);
  paint(versionsHost, html`${versions.map(versionHtml)}`);
  versionsHost?.toggleAttribute("hidden", !isConflict);
  dialog.classList.toggle("is-conflict", isConflict);
  // The focus goes to "cancel", the first of its buttons: whoever presses Enter unread pays, approves and deletes nothing.
  showQuestion(dialog, notice);
  // Has to follow showQuestion, which places the focus itself.
  if (options.changesNothing) ok?.focus();
}

export function askConfirm(message?: string, options: ConfirmOptions = {}): Promise<boolean> {
  const dialog = findDialog();
  if (!dialog) return Promise.resolve(false);
  bindConfirmDialog();
  // The browser may not have told yet that the one before was closed.
  answer(false);
  return new Promise((resolve) => {
    pending = { resolve, declined: options.declined };
    show(dialog, message || "Подтвердить действие?", options);
  });
}
