/*
 * Builds the markup of a single table row: one kind for a director expense, the other for a
 * partner's share with its monthly settlement. Both functions take a record and the state of the
 * view and return `Html`; they keep nothing and bind no listeners. The tables patch the rows in by
 * `data-key`, and clicks find their way back through the `data-dir-…` attributes, which carry the
 * expense's id or the partner's key. Renaming such an attribute therefore means changing its
 * handler too.
 */
import type { DirectorExpenseItem, DirectorPartner, SettlementEntry } from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes } from "../../../../lib/dom/marks";
import { formatDayShort } from "../../../../lib/domain/dates";
import { formatNumber } from "../../../../lib/domain/money";
import { buttonHtml, chipHtml } from "../../../../lib/screen/look/controls";
import type { ExpensesView } from "../expenses/list";
import { balanceClass, dirFinanceVoidMeta, sharePercent } from "../figures";

export function expenseRowHtml(item: DirectorExpenseItem, { isReadOnly, hasUnsent }: ExpensesView): Html {
  const { id, amount, comment, reversed } = item;
  // A missing or zero `fileCount` falls back to the receipt flag, so `true` there counts as 1
  // file.
  const files = item.fileCount || Number(item.receipt);
  // A reversed expense can be neither changed nor cancelled again, but its receipts button stays
  // while it has files.
  const mayChange = !reversed && !isReadOnly;
  return html`<tr class="${classes(reversed && "is-reversed", amount < 0 && "is-refund")}" data-key="${id}">
    <td>${formatDayShort(item.date)}</td>
    <td class="amount">${formatNumber(amount)}${amount < 0 && chipHtml("Возврат в кассу", "good")}</td>
    <td>${comment ? typed(comment) : "—"}${reversed && dirFinanceVoidMeta(item.reversal)}</td>
    <td>
      ${
        (!reversed || files > 0) &&
        html`<button class="btn btn-quiet btn-sm" type="button" aria-label="Квитанции расхода" title="${`Квитанции: ${files}`}"
          data-dir-expense-receipt="${id}">${icon("paperclip")}${files || ""}${hasUnsent(id) && " !"}</button>`
      }
      ${mayChange && buttonHtml({ label: "Изменить", isSmall: true, marks: { "data-dir-expense-edit": id } })}
      ${mayChange && buttonHtml({ label: "Отменить расход", isSmall: true, marks: { "data-dir-expense-delete": id } })}
    </td>
  </tr>`;
}

export function splitRowHtml(partner: DirectorPartner, entry: SettlementEntry | undefined, isEditing: boolean): Html {
  // Without a label the key is shown, and in edit mode it is the field's value, so saving stores
  // it as the label.
  const [{ key }, label, percent] = [partner, partner.label || partner.key, sharePercent(partner.pct)];
  // Each input carries the partner's key and the name of its field, and the save finds it by that
  // pair. The payment inputs further down are there in both modes.
  const share = isEditing
    ? html`<td><input class="input" value="${label}" aria-label="Название" data-split-key="${key}" data-split-field="label"></td>
      <td><input class="input" type="number" step="0.1" min="0" max="100" value="${percent}" aria-label="Доля %" data-split-key="${key}" data-split-field="pct"></td>`
    : html`<td>${typed(label)}</td><td>${formatNumber(percent)} %</td>`;
  return html`<tr data-key="${key}">
    ${share}
    <td class="amount">${formatNumber(entry?.accrued)}</td>
    <td class="amount">${formatNumber(entry?.paid)}</td>
    <td class="amount ${balanceClass(entry?.balance ?? 0)}">${formatNumber(entry?.balance)}</td>
    <td>
      <input class="input" type="text" inputmode="numeric" maxlength="20" autocomplete="off" placeholder="+ доплата" aria-label="${`Доплатить ${label}`}"
        title="Прибавится к «Отдано» за месяц" data-dir-settle-input="${key}">
      <input class="input" maxlength="500" placeholder="Комментарий" aria-label="${`Комментарий к выплате ${label}`}" data-dir-settle-comment="${key}">
      ${buttonHtml({ label: "Отдал", marks: { "data-dir-settle": key } })}
    </td>
  </tr>`;
}
