/*
 * Turns a parsed page of penalties into HTML: filter fields, summary figures, rows with their
 * cancel button, and paging. The functions keep no state between calls, so a change shows only
 * when the caller draws again with new arguments. No handlers are attached here; the controls
 * carry data attributes that tell the listening code what was pressed and for which case or
 * offset. A row asks its context for the city's time zone, the right to cancel and whether a
 * cancellation is under way. Summary amounts arrive in minor units and are divided by 100, whereas
 * a case's amountRub is formatted as it is.
 */
import type { PenaltySums, UnclosedPenaltyCase, UnclosedPenaltySummary } from "../../../contracts/approvals";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { cityDot } from "../../../lib/domain/city";
import { dottedDate } from "../../../lib/domain/dates";
import { CARD_FOLD } from "../../../lib/screen/look/brief-card";
import { buttonHtml, chipHtml } from "../../../lib/screen/look/controls";
import { factsHtml, stripHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import { fieldHtml, inputHtml, type Option, selectHtml } from "../filter-fields";
import { cityMoment, journalMoney } from "../wording";
import { PAGE_SIZE, type Penalties, type PenaltyFilter, USUAL_FILTER } from "./reply";

export const STATUSES = [
  ["all", "Все"],
  ["active", "Действуют"],
  ["cancelled", "Отменены"],
] as const;

interface RowContext {
  timezoneOf(city: string): string;
  mayCancel: boolean;
  isCancelling(id: string): boolean;
}

const casesText = (count: number) => `${count} ${pluralize(count, "кейс", "кейса", "кейсов")}`;

export function penaltyMoney({ amountRub, currency }: UnclosedPenaltyCase): string {
  return journalMoney({ amount: amountRub, currencyCode: currency });
}

/**
 * Each currency is formatted apart and joined with " + ", since amounts in different currencies
 * cannot be added. A field of 125050 becomes 125050 / 100 = 1250.5. Without currencies the joined
 * text is empty, and a zero in RUB takes its place.
 */
function approvalPenaltySummaryMoney(
  { currencies }: UnclosedPenaltySummary,
  field: Exclude<keyof PenaltySums, "currency">,
): string {
  const sums = currencies.map((row) => journalMoney({ amount: row[field] / 100, currencyCode: row.currency }));
  return sums.join(" + ") || journalMoney({ amount: 0, currencyCode: "RUB" });
}

export function filtersHtml(filter: PenaltyFilter, cities: readonly Option[]): Html {
  // A chosen city that the list lacks is added with its code as the title; otherwise the select
  // would have no option for the filter's value.
  const known =
    !filter.city || cities.some(([code]) => code === filter.city)
      ? cities
      : [...cities, [filter.city, filter.city] as const];
  // toSorted makes a copy, so the caller's list keeps its order. The entry for all cities stands
  // outside the sort and so stays first.
  const options: Option[] = [
    ["", "Все города"],
    ...known.toSorted(([, first], [, second]) => first.localeCompare(second, "ru")),
  ];
  return html`<div class="journal-fields">
    ${fieldHtml("Месяц рабочего дня", inputHtml("month", filter.month, { "data-penalty-month": true, "aria-label": "Месяц штрафов" }), Boolean(filter.month), "Пусто — всё время")}
    ${fieldHtml("Город", selectHtml(options, filter.city, { "data-penalty-city": true, "aria-label": "Город штрафа" }), Boolean(filter.city))}
    ${fieldHtml("Статус", selectHtml(STATUSES, filter.status, { "data-penalty-status": true, "aria-label": "Статус штрафа" }), filter.status !== USUAL_FILTER.status)}
    ${fieldHtml("День смены с", inputHtml("date", filter.from, { "data-penalty-from": true }), Boolean(filter.from))}
    ${fieldHtml("По", inputHtml("date", filter.to, { "data-penalty-to": true }), Boolean(filter.to))}
  </div>`;
}

/** Without a summary that the server has just confirmed, the figures read «—». */
export function metricsHtml(summary: UnclosedPenaltySummary | undefined): Html {
  const money = (field: Exclude<keyof PenaltySums, "currency">) =>
    summary ? approvalPenaltySummaryMoney(summary, field) : "—";
  const cancelled = summary?.cancelledCaseCount ?? 0;
  const wholly = `${cancelled} ${pluralize(cancelled, "полностью отменённый кейс", "полностью отменённых кейса", "полностью отменённых кейсов")}`;
  // Without a summary the counts fall back to 0, which would read as a fact, so a no-break space
  // replaces the whole note.
  const note = (text: string) => (summary ? text : "\u00a0");
  return stripHtml([
    {
      caption: "Всего за период",
      figure: summary?.caseCount ?? "—",
      note: note(`${money("accruedAmountMinor")} начислено`),
    },
    { caption: "Действуют", figure: money("activeAmountMinor"), note: note(casesText(summary?.activeCaseCount ?? 0)) },
    { caption: "Отменено", figure: money("cancelledAmountMinor"), note: note(wholly) },
  ]);
}

export function periodNoteHtml({ overallSummary }: Penalties): Html {
  const cancelled = approvalPenaltySummaryMoney(overallSummary, "cancelledAmountMinor");
  return html`<span>Суммы по всем кейсам выбранного города и периода, не только этой странице.</span>
    <span>Отмена относится к исходному рабочему дню; сумма включает частичные отмены.</span>
    <span>${`За всё время: ${casesText(overallSummary.caseCount)} · отменено ${cancelled}.`}</span>`;
}

function cancellationHtml({ cancelledBy, reversalDate, cancelReason }: UnclosedPenaltyCase, when: string): Html {
  return html`<p class="note"><span>${`Отменён ${when}`}</span>${cancelledBy && html` · ${typed(cancelledBy)}`}${
    reversalDate && html` · <span>${`проводка ${dottedDate(reversalDate)}`}</span>`
  }</p>${cancelReason && html`<p>${typed(cancelReason)}</p>`}`;
}

/**
 * The cancel button needs three things at once: the viewer's right, the case's own canCancel, and
 * a case not yet cancelled. The stage is capped for display, so a stageCount of 5 is shown as 3.
 * When lastAccruedAt is empty, the creation time stands for the last accrual.
 */
function approvalPenaltyRow(item: UnclosedPenaltyCase, context: RowContext): Html {
  const { id, cancelled } = item;
  // Times are given in the zone of the case's city, not the viewer's. A dash stands where
  // cityMoment returns null or undefined.
  const moment = (stamp: string) => cityMoment(stamp, context.timezoneOf(item.city)) ?? "—";
  const isBusy = context.isCancelling(id);
  // While this case is being cancelled the button stays in its place, relabelled and disabled,
  // against a second press.
  const cancel = {
    label: isBusy ? "Отменяю…" : "Отменить",
    isSmall: true,
    marks: { "data-approval-penalty-cancel": id, "data-requires-write": true, disabled: isBusy },
  };
  return html`<article class="${classes("journal-row brief-card", cancelled && "is-cancelled")}" data-key="${id}" data-approval-penalty-id="${id}"${rowName(`${item.cityTitle} · Рабочий день ${dottedDate(item.sourceDate)}`)}>
    <div>
      <p class="journal-name">${cityDot(item.city)}<b>${typed(item.cityTitle)}</b><span>${`Рабочий день ${dottedDate(item.sourceDate)}`}</span></p>
      <p class="card-folds">${item.reason}</p>
      <p class="note card-folds">${`Начислен ${moment(item.createdAt)} · время города`}</p>
      ${cancelled && cancellationHtml(item, moment(item.cancelledAt))}
    </div>
    <details class="card-folds">
      <summary>Проводки и история${icon("chevron-down", "fold-mark")}</summary>
      ${factsHtml([
        ["В «Отправку»", dottedDate(item.effectiveDate) || "—"],
        ["Ступень просрочки", Math.min(3, item.stageCount)],
        ["Последнее начисление", moment(item.lastAccruedAt || item.createdAt)],
        ["Кейс", typed(id)],
      ])}
      <p class="note">
        <span>Отмена не удаляет исходное начисление.</span>
        <span>${cancelled ? "Обратные проводки созданы." : "Денежные правила и сумма не изменены."}</span>
      </p>
    </details>
    <div class="journal-end">
      <strong class="amount approvals-amount">${penaltyMoney(item)}</strong>
      ${cancelled && html`<p class="note card-folds">Исходная сумма · отменена</p>`}
      <div class="toolbar">
        ${cancelled ? chipHtml("Отменён") : chipHtml("Действует", "bad")}
        ${context.mayCancel && item.canCancel && !cancelled && buttonHtml(cancel)}
      </div>
    </div>
    ${CARD_FOLD}
  </article>`;
}

export function ledgerHtml({ ledger, overallSummary }: Penalties, context: RowContext): Html {
  if (ledger.length) return html`${ledger.map((item) => approvalPenaltyRow(item, context))}`;
  // The overall summary picks the empty text, because the filtered one is 0 whenever nothing
  // matches. If there are cases overall, the rows are missing on account of the filter or the
  // offset, and a reset is offered instead.
  if (!overallSummary.caseCount) {
    return emptyHtml({
      icon: "badge-check",
      title: "Штрафов пока нет",
      text: "Новые начисления появятся здесь автоматически.",
    });
  }
  const action = buttonHtml({ label: "Сбросить фильтры", marks: { "data-approval-penalty-reset": true } });
  return emptyHtml({ icon: "search-x", title: "По фильтру ничего нет", action });
}

/** Each button carries the offset that it leads to. */
export function pagesHtml({ page: { offset, total, hasMore }, ledger }: Penalties, isReading: boolean): Html {
  // The target is an absolute offset, not a step, and is kept from going below 0: back from offset
  // 50 gives 50 - 100 = -50, written as 0. Both buttons are disabled during a read, whatever the
  // page offers.
  const button = (label: string, target: number, isOffered: boolean) =>
    buttonHtml({
      label,
      isSmall: true,
      marks: { "data-penalty-page": Math.max(0, target), disabled: isReading || !isOffered },
    });
  // Offsets count from 0 but the note from 1: offset 200 with 50 rows of 250 reads 201–250. An
  // empty first page reads 0–0 instead of 1–0.
  return html`<span class="note" data-penalty-page-note>${`Показано ${ledger.length ? offset + 1 : 0}–${offset + ledger.length} из ${total}`}</span>
    ${button("Назад", offset - PAGE_SIZE, offset > 0)}${button("Далее", offset + PAGE_SIZE, hasMore)}`;
}
