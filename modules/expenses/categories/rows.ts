/*
 * Builds the category editor's list as markup: a row for each category, or a hint when there are
 * none. The row's buttons carry the category's id, so a handler can tell from the pressed button
 * which category to save or switch.
 */
import type { ExpenseCategory } from "../../../contracts/expense-files";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { rowName } from "../../../lib/dom/row-name";

/**
 * The caption tells the present state, while the toggle's label and icon tell what a press will
 * do, so the two read as opposites. A disabled category keeps its field and save button and can
 * still be renamed.
 */
function rowHtml({ id, name, active }: ExpenseCategory): Html {
  const toggleLabel = active ? `Отключить категорию ${name}` : `Включить категорию ${name}`;
  return html`<div class="expense-category-row ${!active && "is-inactive"}" data-key="${id}" data-expense-category-id="${id}"${rowName(name)}>
    <input class="input" value="${name}" maxlength="40" autocomplete="off" aria-label="Название категории ${name}" data-requires-write="shown">
    <span class="caption">${active ? "Активна · доступна в расходах" : "Отключена · только в истории"}</span>
    <button class="btn" type="button" data-expense-category-save="${id}" data-requires-write>Сохранить</button>
    <button class="btn btn-quiet btn-icon" type="button" data-expense-category-toggle="${id}" data-requires-write
      title="${active ? "Отключить" : "Включить"}" aria-label="${toggleLabel}">${active ? icon("archive") : icon("archive-restore")}</button>
  </div>`;
}

export function categoryRowsHtml(items: readonly ExpenseCategory[]): Html {
  if (!items.length) return html`<p class="muted">Категорий пока нет. Добавьте первую ниже.</p>`;
  return html`${items.map(rowHtml)}`;
}
