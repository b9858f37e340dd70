// A month's pay-ins, in a lane per partner. A record's lane is its partner's key, never its comment or its author.

import type {
  DirectorPartner,
  SettlementChange,
  SettlementHistory,
  SettlementPaymentRecord,
} from "../../../../contracts/director";
import type { Html } from "../../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { classes } from "../../../../lib/dom/marks";
import { rowName } from "../../../../lib/dom/row-name";
import { monthLabelRu } from "../../../../lib/domain/calendar";
import { sumOf } from "../../../../lib/domain/money";
import { pluralize } from "../../../../lib/text";
import { roubles } from "../../format";
import type { FailedHistory } from "../../reads/data";
import {
  authorHtml,
  deedHtml,
  dirFinanceMoment,
  dirFinanceVoidMeta,
  receiptLinkHtml,
  rowButtonHtml,
  signedRoubles,
} from "../figures";

/**
 * One column of the history. The records keep the order in which the history listed them.
 */
interface Lane {
  key: string;
  label: string;
  title: string;
  records: SettlementPaymentRecord[];
}

interface HistoryView {
  month: string;
  isReadOnly: boolean;
}

/**
 * Partners come first in their given order, even with no records, then unknown keys in order of
 * first appearance. Partners a and b with records for b, x and a blank partner give the lanes a
 * (empty), b, x and legacy.
 */
export function lanesOf(partners: readonly DirectorPartner[], items: readonly SettlementPaymentRecord[]): Lane[] {
  // A missing or blank partner falls into the shared "legacy" lane, so such a record is still
  // shown.
  const laneKey = ({ partner }: SettlementPaymentRecord) => partner?.trim() || "legacy";
  // flatMap flattens the empty array away, so a partner without a key gets no lane; the Set keeps
  // one lane per key.
  const keys = new Set([...partners.flatMap(({ key }) => key || []), ...items.map(laneKey)]);
  return [...keys].map((key) => {
    // No match means that the key belongs to nobody in the current list: its lane is titled as
    // archive and, unless it is "legacy", labelled with the bare key.
    const partner = partners.find((known) => known.key === key);
    const label = partner?.label || (key === "legacy" ? "Архив" : key);
    const records = items.filter((record) => laneKey(record) === key);
    return { key, label, title: partner ? "Выплаты" : "Архив", records };
  });
}

/** A pay-in's own sum, or the month's total that an old record has set. */
export function paymentAmount({ mode, amount, total }: SettlementPaymentRecord): number {
  // For "add" the total is ignored: amount 500 with total 1500 gives 500. In another mode the same
  // record gives 1500, or 500 if the total is missing. With neither figure the answer is 0.
  return (mode === "add" ? amount : (total ?? amount)) ?? 0;
}

function changeHtml(change: SettlementChange): Html {
  const line = (caption: string, before: HtmlValue, after: HtmlValue) =>
    html`<p><span class="note">${caption}</span> <s>${before}</s> → <span>${after}</span></p>`;
  // Both comments are trimmed before they are compared, so an edit that only added spaces at the
  // ends shows no comment line, and a missing comment equals an empty one.
  const [before, after] = [change.beforeComment?.trim() ?? "", change.afterComment?.trim() ?? ""];
  const comment = (text: string) => (text ? typed(text) : "без комментария");
  return html`<li>
    ${deedHtml("Изменил", change.by, change.at)}
    ${change.beforeAmount !== change.afterAmount && line("Сумма", roubles(change.beforeAmount), roubles(change.afterAmount))}
    ${before !== after && line("Комментарий", comment(before), comment(after))}
  </li>`;
}

/**
 * Three outcomes: recorded changes give a list to unfold, an edited record without them gives a
 * note that the details were not kept, and an untouched record gives a falsy value in place of
 * markup.
 */
function changesHtml({ id, edited, changes = [] }: SettlementPaymentRecord, month: string): HtmlValue {
  const [first] = changes;
  if (!first)
    return edited && html`<p class="note dirb-row-note">${icon("history")}Подробности старой правки не записаны</p>`;
  // A single change is summed up by its author and moment; more are only counted, so three give "3
  // в истории".
  const gist =
    changes.length === 1
      ? html`${authorHtml(first.by)} · ${dirFinanceMoment(first.at)}`
      : `${changes.length} в истории`;
  return html`<details class="dirb-changes" data-payh-audit-key="${month}:${id}">
    <summary>${icon("chevron-down", "fold-mark")}<span>Изменения</span><span class="note">${gist}</span></summary>
    <ul>${changes.map(changeHtml)}</ul>
  </details>`;
}

function recordHtml(record: SettlementPaymentRecord, { month, isReadOnly }: HistoryView): Html {
  const { id, voided, receipt, comment, cancellable, cancellationBlockedReason: blocked } = record;
  // Gates the buttons for receipt, edit and cancel. The receipt link stays outside it, so a voided
  // or read-only record still offers its receipt. Where cancellable is undefined, neither the
  // cancel button nor the blocked reason appears; the reason needs an explicit false.
  const mayChange = !voided && !isReadOnly;
  const amount = roubles(paymentAmount(record));
  // The sign before the sum tells the modes apart: "+" for an addition, "=" for a record that set
  // the month's total.
  return html`<li class="${classes("dirb-record", record.edited && "is-edited", voided && "is-voided")}" data-record data-key="${id}" data-dir-payment-id="${id}">
    <div class="dirb-record-text">
      <p class="${classes("dirb-record-comment", !comment && "is-empty")}">${comment ? typed(comment) : "Без комментария"}</p>
      ${deedHtml("Провёл", record.by, record.at)}
    </div>
    <b class="amount">${record.mode === "add" ? `+${amount}` : `= ${amount}`}</b>
    <div class="dirb-record-actions"${rowName(`${amount} · ${record.comment || "Без комментария"}`)}>
      ${receipt && receiptLinkHtml(`/api/dir-settlement-receipt?id=${encodeURIComponent(id)}`, "Чек")}
      ${mayChange && rowButtonHtml(receipt ? "Заменить чек" : "Прикрепить чек", "paperclip", { "data-dirb-settle-history-receipt": id })}
      ${mayChange && record.editable && rowButtonHtml("Исправить выплату", "pencil", { "data-dirb-settle-edit": id, "data-requires-write": true })}
      ${mayChange && cancellable && rowButtonHtml("Отменить выплату", "ban", { "data-dirb-settle-void": id })}
    </div>
    ${voided && dirFinanceVoidMeta({ by: record.deletedBy, at: record.deletedAt, reason: record.deletionReason })}
    ${mayChange && cancellable === false && blocked && html`<p class="note dirb-row-note">${`Отмена недоступна: ${blocked}`}</p>`}
    ${changesHtml(record, month)}
  </li>`;
}

function laneHtml({ key, label, title, records }: Lane, view: HistoryView): Html {
  // Only additions that were not voided are summed, while the count below covers every record.
  // Records of +500, a voided +200 and "= 1500" give a total of 500 beside a count of 3.
  const total = sumOf(records, ({ mode, voided, amount }) => (mode === "add" && !voided ? amount : 0));
  const count = `${records.length} ${pluralize(records.length, "операция", "операции", "операций")} · доплаты`;
  // The label is left out where it equals the title, as in the "legacy" lane, which would
  // otherwise read «Архив» twice.
  return html`<section class="dirb-lane" data-key="${key}" data-payh-partner="${key}">
    <header class="dirb-lane-head">
      <h5><span>${title}</span>${title !== label && html` · ${typed(label)}`}</h5>
      <div><b class="amount">${signedRoubles(total)}</b><p class="note">${count}</p></div>
    </header>
    ${
      records.length
        ? html`<ul class="list">${records.map((record) => recordHtml(record, view))}</ul>`
        : html`<p class="note dirb-status">В этом месяце выплат нет</p>`
    }
  </section>`;
}

/**
 * The heading stays in place in every state; only the body below it changes.
 */
export function dirbSettleHistHtml(
  partners: readonly DirectorPartner[],
  history: SettlementHistory | FailedHistory | undefined,
  view: HistoryView,
): Html {
  // The checks must keep this order: undefined means still loading and has no ok to read, and
  // items are read only after ok has ruled a failure out. A month with no records gets one
  // sentence instead of a row of empty lanes.
  function body(): Html {
    if (!history) return html`<p class="note" data-key="loading">Загрузка…</p>`;
    if (!history.ok)
      return html`<p class="field-error" role="alert">История выплат не загрузилась. Откройте финансы заново, чтобы повторить загрузку.</p>`;
    if (!history.items.length) return html`<p class="note">${`Выплат за ${monthLabelRu(view.month)} ещё нет`}</p>`;
    return html`<div class="dirb-columns">${lanesOf(partners, history.items).map((lane) => laneHtml(lane, view))}</div>`;
  }
  return html`<section class="stack dirb-settle-history"><h4 class="caption">${icon("receipt-text")}История выплат</h4>${body()}</section>`;
}
