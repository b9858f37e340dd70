// The files that stand under the form until the expense is saved.
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { MAX_EXPENSE_FILE_BYTES, MAX_EXPENSE_FILES, TOO_MANY_FILES } from "../files/limits";
import { fileIcon, shortName } from "../files/records";

/**
 * Files that are too large are taken out before the count, so they use up no place. A file of
 * exactly the size limit passes.
 */
export function stageFiles(staged: readonly File[], added: readonly File[]): { files: File[]; problems: string[] } {
  const tooLarge = added.filter(({ size }) => size > MAX_EXPENSE_FILE_BYTES);
  const files = [...staged, ...added.filter((file) => !tooLarge.includes(file))];
  const problems = tooLarge.map(({ name }) => `«${name}» больше 20 МБ`);
  // Counted before the cut below. What was already staged stands first, so the cut falls on the
  // files added last.
  if (files.length > MAX_EXPENSE_FILES) problems.push(TOO_MANY_FILES);
  return { files: files.slice(0, MAX_EXPENSE_FILES), problems };
}

/**
 * Each button carries the file's position in this array, so the list must be painted again after a
 * removal.
 */
export function stagedHtml(files: readonly File[]): Html {
  // A file of 300 bytes rounds to 0 and is shown as 1 КБ.
  return html`${files.map(
    ({ name, type, size }, index) => html`<li class="expense-file is-waiting">
      ${fileIcon(type)}
      <span class="expense-file-name">${typed(shortName(name))} · <span class="muted">${`${Math.max(1, Math.round(size / 1024))} КБ`}</span></span>
      <button class="btn btn-quiet btn-icon" type="button" data-exp-unstage="${index}" aria-label="Убрать">${icon("x")}</button>
    </li>`,
  )}`;
}
