/*
 * Builds the whole body of the review dialog from a Review. reviewHtml puts together the summary,
 * the panel for today's date, the folded source data and the footer. The step decides which
 * buttons exist and which are disabled, so a repaint after a change of step is what blocks a
 * second press. Each action button carries its name in data-review, by which the dialog's click
 * handler finds what to run.
 */
import type { CheckDeliveryItem } from "../../../contracts/check-delivery";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { NOBODYS_DELIVERY } from "../../../lib/domain/check-delivery";
import { dottedDate, isIsoDate } from "../../../lib/domain/dates";
import {
  checkDeliveryFacts,
  checkDeliveryMoney,
  checkDeliverySource,
  cityTitle,
  factsHtml,
  foldedHtml,
  nameHtml,
  sourceTime,
} from "./incident-facts";
import type { RecordedCheck, TodayRecordPreview } from "./incident-rules";

/** One opening of the review dialog. It makes one write at most; a further action takes a fresh read. */
export interface Review {
  item: CheckDeliveryItem;
  canRetry: boolean;
  /**
   * Goes back to the server with a retry; a recording sends the preview's own revision instead.
   */
  revision: unknown;
  /**
   * One path runs open, retrying, retried; the other runs open, today, recording, recorded.
   * Cancelling leads from today back to open, while the two final steps are left by a fresh read.
   */
  step: "open" | "retrying" | "retried" | "today" | "recording" | "recorded";
  status: string;
  /** Why the check cannot be recorded with today's date. */
  todayStatus: string;
  /**
   * Absent until the server's offer has arrived and passed its checks; without it there is no
   * button for today's date.
   */
  preview?: TodayRecordPreview;
  /** What was typed before the person went back. */
  reason: string;
  result: string;
  /**
   * Set after provenRecord has accepted the reply, so "recorded" without it means that the outcome
   * is unconfirmed.
   */
  record?: RecordedCheck;
}

/**
 * The action has to be a key of the dialog's ACTIONS, otherwise a press does nothing.
 */
function button(action: string, label: string, { main = false, disabled = false, hint = "" } = {}): Html {
  return html`<button class="btn${main && " btn-main"}" type="button" data-key="${action}" data-review="${action}"${hint && html` title="${hint}"`}${disabled && html` disabled`}>${label}</button>`;
}

function todayPanelHtml({ step, reason, result }: Review, preview: TodayRecordPreview): Html {
  // The reason can be edited in the step "today" alone. During and after the recording it is
  // locked, and at "recorded" a working refresh button replaces the confirmation.
  const disabled = step !== "today";
  // An absent employee needs no words here, because parseTodayPreview refuses such an offer. The
  // amount is divided by 100 for checkDeliveryMoney: 90 050 goes in as 900.5.
  const facts = factsHtml([
    ["Город", cityTitle(preview.city)],
    ["Сотрудник", nameHtml(preview.employee, "")],
    ["Сумма", checkDeliveryMoney({ city: preview.city, amount: preview.amountMinor / 100 })],
    ["Дата записи", dottedDate(preview.targetBusinessDate)],
    ["Исходная дата", dottedDate(preview.sourceBusinessDate) || "Не передана"],
    ["Время источника", sourceTime(preview.sourceEventAt, preview.city)],
  ]);
  return html`<section class="review-today">
    <h3 tabindex="-1">Записать сегодняшней датой</h3>
    ${facts}
    <p class="note">Исходное сообщение сохранится. Чек будет учтён в указанном рабочем дне.</p>
    <label class="field"><span class="field-label">Причина записи сегодняшней датой</span><textarea class="input" rows="2" maxlength="500" required${disabled && html` disabled`}>${reason}</textarea></label>
    <p class="review-result" role="status">${result}</p>
    <div class="actions">
      ${button("cancel", "Отмена", { disabled })}
      ${step === "recorded" ? button("refresh", "Обновить состояние") : button("record", "Подтвердить запись", { main: true, disabled })}
    </div>
  </section>`;
}

function footerHtml({ item, step, canRetry, preview, record }: Review): Html {
  // An event without a business date can still lead to a workday once its check has a proven
  // record with a date.
  const hasDate = isIsoDate((record ?? item).businessDate);
  // Covers both a recording under way and one that ended in an error: until the stored day is
  // known, the button could lead to the wrong one.
  const isUnconfirmed = (step === "recording" || step === "recorded") && !record;
  // While the request runs the button stays in place, disabled; at "retried" the refresh button
  // takes over.
  const mayRetry = canRetry && (step === "open" || step === "retrying");
  return html`<div class="actions">
    ${preview && step === "open" && button("today", "Записать сегодняшней датой")}
    ${button("workday", "Открыть рабочий день", { disabled: !hasDate || isUnconfirmed, hint: hasDate ? "" : "Источник не передал рабочую дату" })}
    ${mayRetry && button("retry", "Повторить обработку", { main: true, disabled: step === "retrying" })}
    ${step === "retried" && button("refresh", "Обновить состояние")}
  </div>`;
}

export function reviewHtml(review: Review): Html {
  const { item, step, preview } = review;
  // The panel stays after the step "today" because the result of the recording is printed inside
  // it.
  const showsToday = step === "today" || step === "recording" || step === "recorded";
  // When the reason against today's date repeats the main status word for word, it is printed
  // once. The note about an event without an employee is left out when that event is already
  // resolved.
  return html`<div class="dialog-head">
      <h2 class="title">Чек из бота</h2>
      <button class="btn btn-quiet btn-icon" type="button" data-dialog-dismiss aria-label="Закрыть разбор">${icon("x")}</button>
    </div>
    <div class="review-summary">
      <b>${nameHtml(item.employee, "Сотрудник не определён")} · <span class="amount">${checkDeliveryMoney(item)}</span></b>
      <span class="caption">Дата источника: ${dottedDate(item.businessDate) || "Не передана"}</span>
      <p class="review-status" role="status">${review.status}</p>
      ${!item.employee && item.status !== "resolved" && html`<p class="note">${NOBODYS_DELIVERY}</p>`}
      <p class="caption review-today-status" role="status">${review.todayStatus !== review.status && review.todayStatus}</p>
    </div>
    ${preview && showsToday && todayPanelHtml(review, preview)}
    ${foldedHtml("Данные источника", [checkDeliverySource(item), checkDeliveryFacts(item)])}
    ${footerHtml(review)}`;
}
