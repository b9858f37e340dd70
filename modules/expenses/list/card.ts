// One record as a row of the board or of the classic list. Other screens find it by `.expense-card[data-id]`.
import type { ExpenseRecord } from "../../../contracts/expenses";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, marksHtml } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { formatDayShort } from "../../../lib/domain/dates";
import { isPending, MAX_COMMENT_LENGTH } from "../../../lib/domain/expenses";
import { CARD_FOLD } from "../../../lib/screen/look/brief-card";
import { chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { currencySign, moneyText } from "../../../lib/screen/money-field";
import { expenseCategoryOptionsHtml } from "../categories/catalogue";
import type { Draft } from "./edits";

/**
 * All that a row is drawn from: the functions below read nothing else of the screen's state, so
 * whatever changes here shows only after another drawing.
 */
export interface Card {
  record: ExpenseRecord;
  /** What is typed and not yet saved. */
  draft: Draft | undefined;
  /**
   * Read by the board row alone; the classic one has no checkbox.
   */
  isSelected: boolean;
  /** Its files that wait on the device. */
  waitingFiles: number;
  currency: string;
  mayWrite: boolean;
  mayApprove: boolean;
}

/**
 * The action has to be one of the words that the click handler of the list knows: "approve",
 * "reject" or "delete". The button carries no id, since the handler finds the record from the
 * button's place in the page.
 */
function actionHtml(action: string, label: string, iconName: string): Html {
  return iconButtonHtml({
    label,
    icon: iconName,
    kind: "quiet",
    isSmall: true,
    marks: { "data-action": action, "data-requires-write": true },
  });
}

function approvalHtml({ record, mayApprove }: Card): Html | false {
  if (record.approval === "approved") return chipHtml("Одобрено", "good");
  if (record.approval === "rejected") return chipHtml("Отклонено", "bad");
  // False without the right to approve, so a waiting record then shows its chip and no buttons.
  const decisions = mayApprove && [actionHtml("approve", "Одобрить", "check"), actionHtml("reject", "Отклонить", "x")];
  return isPending(record) && html`${chipHtml("Ожидает", "warn")}${decisions}`;
}

function amountHtml({ record, draft, currency, mayWrite }: Card, label: string): Html {
  // `??` and not `||`: a typed 0 over a saved 500 must show as 0 while it is being saved.
  const amount = draft?.amount ?? record.amount;
  // A phone's digit pad has no minus, so a refund gets the full keyboard.
  const marks = { inputmode: amount < 0 ? "text" : "numeric", value: moneyText(amount), readonly: !mayWrite };
  return html`<label class="exp-amount"><input class="input input-inline amount" data-edit="amount" data-requires-write="shown" aria-label="${label}"
    maxlength="20" autocomplete="off"${marksHtml(marks)}><span aria-hidden="true">${currencySign(currency)}</span></label>`;
}

function commentHtml({ record, draft, mayWrite }: Card, placeholder: string): Html {
  // A comment that was cleared is an empty string in the draft and stays empty here, where `||`
  // would bring the saved text back. A reader without the right to write gets no placeholder, as
  // there is nothing to fill in.
  const marks = { value: draft?.comment ?? record.comment, readonly: !mayWrite, placeholder: mayWrite && placeholder };
  const resubmit =
    record.approval === "rejected" &&
    mayWrite &&
    html`<button class="exp-resubmit" type="button" data-finb-resubmit="${record.id}">Исправить и отправить снова</button>`;
  return html`<div class="exp-comment"><input class="input input-inline" data-edit="comment" data-requires-write="shown" aria-label="Комментарий"
    maxlength="${MAX_COMMENT_LENGTH}" autocomplete="off"${marksHtml(marks)}>${resubmit}</div>`;
}

/**
 * The count comes from the caller, because the two kinds of row count differently. The label falls
 * back to the title unless a row gives its own.
 */
function filesHtml({ record, waitingFiles }: Card, count: number, title: string, label = title): Html {
  const className = classes(
    "btn btn-quiet btn-sm exp-files",
    count > 0 && "has",
    waitingFiles > 0 ? "is-queued" : "card-folds",
  );
  // Saved and waiting files stay apart: 2 saved and 1 waiting give "2+1", none saved and 1 waiting
  // give "+1", and none at all leaves the badge empty.
  const badge = `${count || ""}${waitingFiles ? `+${waitingFiles}` : ""}`;
  return html`<button class="${className}" type="button" data-finb-files="${record.id}" title="${title}"
    aria-label="${label}">${icon(waitingFiles ? "cloud-upload" : "paperclip")}<span>${badge}</span></button>`;
}

/**
 * The frame shared by both rows: the caller's cells come first, then the approval and the delete
 * button. The card's own attributes are set here, so that other code finds either kind of row in
 * the same way.
 */
function rowHtml(card: Card, className: string, cells: readonly Html[]): Html {
  const { record, draft, mayWrite } = card;
  const states = classes(record.approval === "rejected" && "is-rej", isPending(record) && "is-pend");
  const { date, amount, comment } = record;
  // Built from the saved record and not from the draft, so the row keeps its name until a
  // correction is saved. An empty comment is dropped, which leaves no separator dangling at the
  // end.
  const name = [formatDayShort(date), `${moneyText(amount)} ${currencySign(card.currency)}`, comment].filter(Boolean);
  // A draft exists for as long as its card is being saved, so its mere presence sets the mark,
  // even when all its fields have become undefined.
  const marks = { "data-key": record.id, "data-id": record.id, "data-kind": record.kind, "data-saving": draft && "1" };
  // Hands the stylesheet the length of the currency sign in characters.
  const room = { style: `--sign:${currencySign(card.currency).length}` };
  return html`<article class="board-row brief-card expense-card ${className} ${states}"${rowName(name.join(" · "))}${marksHtml({ ...marks, ...room })}><div class="board-line">
    ${cells}<div class="exp-approval">${approvalHtml(card)}</div>
    ${CARD_FOLD}<div class="exp-delete on-hover card-folds">${mayWrite && actionHtml("delete", "Удалить расход", "trash-2")}</div>
  </div></article>`;
}

export function boardCardHtml(card: Card): Html {
  const { record, draft, isSelected, waitingFiles, mayWrite } = card;
  const { id, date, fileCount } = record;
  // An empty category in the draft wins over the saved one too, and the select then gets
  // "is-empty" instead of "card-folds".
  const category = draft?.category ?? record.category;
  // With no files, whoever may write is invited to attach one; a reader sees a plain count of 0.
  const ofFiles = fileCount || !mayWrite ? `Файлы чека: ${fileCount}` : "Прикрепить фото/чек";
  // The date is cut by position, which relies on the form YYYY-MM-DD: characters 8 and 9 are the
  // day, 5 and 6 the month, 2 and 3 the short year. An empty date leaves a dash for the day.
  return rowHtml(card, classes("finb-card", isSelected && "is-sel"), [
    html`<label class="tick finb-check" data-finb-sel="${id}"><input class="check" type="checkbox" aria-label="Выделить расход"${marksHtml({ checked: isSelected })}></label>`,
    html`<time class="exp-date" datetime="${date}"><b>${date.slice(8, 10) || "—"}</b><small>${date.slice(5, 7)}.${date.slice(2, 4)}</small></time>`,
    amountHtml(card, "Сумма"),
    html`<select class="${classes("input input-inline exp-category", category ? "card-folds" : "is-empty")}" data-edit="category" data-requires-write="shown"
      aria-label="Категория"${marksHtml({ disabled: !mayWrite })}>${expenseCategoryOptionsHtml(category, { placeholder: true })}</select>`,
    commentHtml(card, "комментарий…"),
    filesHtml(card, fileCount, waitingFiles ? `Чек ожидает отправки: ${waitingFiles}` : ofFiles),
  ]);
}

export function classicCardHtml(card: Card): Html {
  const { record, waitingFiles } = card;
  // A record may have a receipt while its file count is 0; it then counts as one file, so that the
  // button does not look empty.
  const count = record.fileCount || (record.hasReceipt ? 1 : 0);
  const title = waitingFiles ? `Квитанции: ${count} · ожидают отправки: ${waitingFiles}` : `Квитанции: ${count}`;
  // Neither a checkbox nor a category here, so a classic row offers only the sum and the comment
  // for correction.
  return rowHtml(card, "is-classic", [
    html`<time class="exp-date" datetime="${record.date}">${formatDayShort(record.date)}</time>`,
    amountHtml(card, "Сумма расхода"),
    commentHtml(card, "Комментарий"),
    filesHtml(card, count, title, "Открыть квитанции расхода"),
  ]);
}
