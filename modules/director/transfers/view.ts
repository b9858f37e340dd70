/*
 * Turns the prepared transfers of the cities into the panel's markup: a header with totals, then a
 * card for each city with its days. It reads no store and sends no request; amounts, proofs and
 * rights all arrive in one view object that is passed down to each cell. Two conditions are kept
 * apart throughout. Confirmation belongs to a city and decides whether its marks and counters are
 * shown at all, while currency of the amounts belongs to the whole panel and decides whether
 * anything can be acted on.
 */
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { rowName } from "../../../lib/dom/row-name";
import { monthLabelRu, WEEKDAYS_SHORT, weekdayIndex } from "../../../lib/domain/calendar";
import { cityColor, cityDot } from "../../../lib/domain/city";
import { formatDayShort } from "../../../lib/domain/dates";
import { globals } from "../../../lib/globals";
import { meterHtml } from "../../../lib/screen/look/figures";
import { emptyHtml, panelGridHtml } from "../../../lib/screen/look/panels";
import { unknownMarkHtml } from "../../../lib/screen/payments/cells";
import { shipmentCellHtml } from "../../../lib/screen/payments/shipment-cell";
import { type CityTransfers, countersOf, type TransferDay } from "./model";
import "./transfers.css";

interface TransfersView {
  month: string;
  cities: readonly CityTransfers[];
  /** What the month before still owes. */
  earlier?: Html;
  /** The amounts are those of the last month read, which ended well. */
  isCurrent: boolean;
  /**
   * Chooses the reason given in the header while actions are locked.
   */
  monthRead: "failed" | "running" | "idle";
  canMark: boolean;
  canAttach: boolean;
  /** Still to be sent or checked, or so until a moment ago. The others are folded. */
  isOpen(city: string, day: TransferDay): boolean;
}

/**
 * Indexed by the month's number less one, in the form that follows a day: 2026-05-09 reads as 9
 * мая.
 */
const MONTHS = ["янв", "фев", "мар", "апр", "мая", "июн", "июл", "авг", "сен", "окт", "ноя", "дек"];
const UNKNOWN_COUNTERS = "Отправлено — · чеков —";

/**
 * The idle text serves the case where no read runs or has failed, yet some city is still
 * unconfirmed or the amounts are not current.
 */
const WHY_LOCKED = {
  failed: "Не удалось обновить переводы. Повтори загрузку.",
  running: "Загружаем переводы и сверяем суммы…",
  idle: "Сверка переводов не подтверждена. Повтори загрузку.",
};

/**
 * An unconfirmed city gets an unknown mark with no control. A confirmed one keeps its sent state
 * on screen even when the amounts are stale, but then its receipts are withheld and both actions
 * are off.
 */
function cellHtml(view: TransfersView, { row, isConfirmed }: CityTransfers, day: TransferDay): Html {
  if (!isConfirmed) return html`<span class="ship-cell">${unknownMarkHtml("Статус не подтверждён")}</span>`;
  // The day is spread first so that the fields after it win; moved to the end, it would bring back
  // the receipts withheld from stale amounts.
  return shipmentCellHtml({
    ...day,
    name: formatDayShort(day.date),
    city: row.city,
    currency: row.currencyCode,
    hasTransfer: day.hasMoney,
    receipts: view.isCurrent ? day.receipts : undefined,
    canMark: view.isCurrent && view.canMark,
    canAttach: view.isCurrent && view.canAttach,
  });
}

function dayHtml(view: TransfersView, city: CityTransfers, day: TransferDay): Html {
  const { date, transfer, receipts, review } = day;
  const weekday = WEEKDAYS_SHORT[weekdayIndex(date)]?.toLowerCase();
  // Three cases: no entry is dimmed and shown as a dash, a negative amount gets its own look, and
  // zero is printed as an ordinary sum.
  const sum = classes("dirb-ship-sum amount", transfer === undefined ? "is-dim" : transfer < 0 && "is-neg");
  // Done or waiting depends on the receipt, not on the sent mark: a day that is sent without a
  // receipt still looks as if it waits.
  return html`<li class="${classes("dirb-ship-day", receipts ? "is-done" : "is-wait", review && "needs-review")}" data-record data-key="${date}">
    <span><b>${Number(date.slice(8))}</b> <span>${MONTHS[Number(date.slice(5, 7)) - 1]}</span> <small>· <span>${weekday}</span></small></span>
    <span class="${sum}">${transfer === undefined ? "—" : globals.formatMoney(transfer, city.row.currencyCode)}</span>
    ${cellHtml(view, city, day)}
  </li>`;
}

/**
 * Splits the days into those shown at once and those under the fold, both in date order. A day
 * that has just been settled can still be in the first group, since the view's isOpen decides and
 * not the mark.
 */
function daysHtml(view: TransfersView, city: CityTransfers): Html {
  const open = city.days.filter((day) => view.isOpen(city.row.city, day));
  const folded = city.days.filter((day) => !open.includes(day));
  const listHtml = (days: readonly TransferDay[]) => html`<ol>${days.map((day) => dayHtml(view, city, day))}</ol>`;
  return html`${open.length > 0 && listHtml(open)}${
    folded.length > 0 &&
    html`<details data-key="sent"><summary><span>Отправленные</span> <span class="note">${folded.length}</span>${icon("chevron-down", "fold-mark")}</summary>${listHtml(folded)}</details>`
  }`;
}

function cardHtml(view: TransfersView, city: CityTransfers): Html {
  const { row, isConfirmed, days } = city;
  const { listed, sent, withReceipt, withReview } = countersOf(days);
  // Complete needs at least one listed day, so an empty card does not pass as finished. With 15 of
  // 16 sent, or 16 of 16 and one review, it is not complete either.
  const isComplete = isConfirmed && listed > 0 && sent === listed && !withReview;
  // Stale amounts stay visible, but the caption then names their month and says that they are not
  // refreshed.
  const caption = view.isCurrent
    ? "Отправка за месяц"
    : `Последняя подтверждённая отправка · ${monthLabelRu(view.month)} · не обновлена`;
  return html`<article class="${classes("card dirb-ship-card", isComplete && "is-complete", withReview > 0 && "has-review")}" data-key="${row.city}" style="--city:${cityColor(row.city)}"${rowName(row.title)}>
    <header>
      <button class="dirb-ship-cname" type="button" data-dirb-race-city="${row.city}" title="Открыть «${row.title}» в Сводных">${cityDot(row.city)}${typed(row.title)}</button>
      <span class="note">${isConfirmed ? `Отправлено ${sent}/${listed} · чеков ${withReceipt}` : UNKNOWN_COUNTERS}</span>
    </header>
    <p class="dirb-ship-total"><span class="caption" title="${caption}">${caption}</span><strong class="figure">${globals.formatMoney(row.transfer, row.currencyCode)}</strong></p>
    ${meterHtml({ value: sent, of: listed, tone: withReview ? "warn" : isComplete ? "good" : "teal", size: "thin" })}
    ${listed ? daysHtml(view, city) : html`<p class="note dirb-ship-empty">Дней с деньгами пока нет</p>`}
  </article>`;
}

export function transfersHtml(view: TransfersView): Html {
  const { cities, month, earlier, isCurrent, monthRead } = view;
  // The debts of earlier months are shown even when this month has no city to list, as can happen
  // on its first day.
  if (!cities.length)
    return html`${earlier}<div class="panel">${emptyHtml({ icon: "receipt", title: "За этот месяц ещё нет отправок." })}</div>`;
  // One unconfirmed city is enough to replace the totals with dashes, since a sum without it would
  // look like the whole network's.
  const areConfirmed = cities.every(({ isConfirmed }) => isConfirmed);
  const { listed, sent, withReceipt } = countersOf(cities.flatMap(({ days }) => days));
  // With 15 of 16 sent, 93.75 becomes 94. The test for zero keeps a division of 0 by 0 from
  // printing NaN.
  const percent = listed ? Math.round((sent * 100) / listed) : 0;
  // Chosen apart from the reason for the lock: with every city confirmed but the amounts stale,
  // the notice still appears and says that the counters rest on the last confirmed data.
  const counters = areConfirmed
    ? "Счётчики — по последним подтверждённым данным."
    : "Неподтверждённые счётчики показаны прочерком.";
  return html`<header class="dirb-ship-head">
      <div>
        <h3 class="title folds">${icon("receipt")}<span>Переводы · ${monthLabelRu(month)}</span></h3>
        <p class="note">${areConfirmed ? `Отправлено ${sent}/${listed} · чеков ${withReceipt} · ${percent}%` : UNKNOWN_COUNTERS}</p>
      </div>
      ${earlier}
      ${
        !(areConfirmed && isCurrent) &&
        html`<p class="${classes("note dirb-ship-review", monthRead !== "running" && "tone-warn")}" role="status"><span>${WHY_LOCKED[monthRead]}</span> <span>Действия доступны после подтверждения текущих сумм.</span> <span>${counters}</span></p>`
      }
    </header>
    ${panelGridHtml(cities.map((city) => cardHtml(view, city)))}`;
}
