/*
 * Turns a month's expenses into markup: a total line, then one row per item, or a short note when
 * there are no items. The view argument says whether changes are allowed and which rows still have
 * unsent receipts, so nothing is stored here between calls. Rows and buttons get the expense id as
 * data attributes and no click handlers, so whoever handles the clicks relies on those attribute
 * names.
 */
import type { DirectorExpenseItem, DirectorExpenses } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html, typed } from "../../../../lib/dom/html";
import { classes } from "../../../../lib/dom/marks";
import { rowName } from "../../../../lib/dom/row-name";
import { formatDayShort } from "../../../../lib/domain/dates";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { roubles } from "../../format";
import { dirFinanceVoidMeta, receiptLinkHtml, rowButtonHtml } from "../figures";

interface ExpensesView {
  isReadOnly: boolean;
  /** Some of the expense's receipts did not get through, and wait for another try. */
  hasUnsent(id: string): boolean;
}

function expenseHtml(item: DirectorExpenseItem, { isReadOnly, hasUnsent }: ExpensesView): Html {
  const { id, amount, comment, reversed, receipt } = item;
  // A reversed expense, or a read-only view, loses the edit and cancel buttons. The receipts
  // button stays if there is a receipt or a file count above zero, but under its viewing label.
  const mayChange = !reversed && !isReadOnly;
  const receiptsMarks = { "data-dir-expense-receipt": id, "data-unsent": hasUnsent(id) };
  const className = classes("dirb-record is-dated", amount < 0 && "is-refund", reversed && "is-reversed");
  return html`<li class="${className}" data-record data-key="${id}" data-dir-expense-id="${id}">
    <time class="note">${formatDayShort(item.date)}</time>
    <div class="dirb-record-text toolbar">
      ${amount < 0 && chipHtml("Возврат в кассу", "good")}<span class="dirb-record-comment">${comment ? typed(comment) : "—"}</span>
    </div>
    <b class="amount">${roubles(amount)}</b>
    <div class="dirb-record-actions"${rowName(`${roubles(amount)} · ${comment || formatDayShort(item.date)}`)}>
      ${receipt && receiptLinkHtml(`/api/dir-expense-receipt?id=${encodeURIComponent(id)}`)}
      ${
        (mayChange || receipt || item.fileCount > 0) &&
        rowButtonHtml(mayChange ? "Квитанции расхода" : "Просмотреть квитанции", "paperclip", receiptsMarks)
      }
      ${mayChange && rowButtonHtml("Изменить дир-расход", "pencil", { "data-dir-expense-edit": id, "data-requires-write": true })}
      ${mayChange && rowButtonHtml("Отменить расход", "ban", { "data-dir-expense-delete": id, "data-requires-write": true })}
    </div>
    ${reversed && dirFinanceVoidMeta(item.reversal)}
  </li>`;
}

/**
 * The total is printed as it came and is not summed from the rows. Reversed items stay in the
 * list, so adding up the visible amounts need not give the same number.
 */
export function expensesHtml({ total, items }: DirectorExpenses, view: ExpensesView): Html {
  return html`<p class="dirb-direxp-total"><span>Итого</span><b class="title amount">${roubles(total)}</b></p>
    ${
      items.length
        ? html`<ul class="list dirb-direxp-list">${items.map((item) => expenseHtml(item, view))}</ul>`
        : html`<p class="note dirb-status">Дир-расходов за месяц нет</p>`
    }`;
}
