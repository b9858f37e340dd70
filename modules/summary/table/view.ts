/*
 * Turns a month and the columns to show into the ledger table, and names the left-out columns in a
 * note. A day's cells come from the column's own renderer or else from the day's figure, while the
 * totals are built from the month's figures and the decade plans. The functions keep no state of
 * their own, so they can be called again at each paint.
 */
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { planReached } from "../../../lib/domain/verdicts";
import { type LedgerTotal, ledgerHtml } from "../../../lib/screen/look/ledger";
import { toneClass } from "../../../lib/screen/look/tone";
import { type Day, DECADES, decadeFulfilTone, type Figures, type Month, wasWorked } from "../month/model";
import { type Cells, type Column, transferHtml } from "./columns";

function fulfilmentHtml(sum: number, plan: number): Html | undefined {
  // Without a percentage the cell gets nothing. The tone "ok" goes by the name "good" in the
  // look's classes.
  const percent = planReached(sum, plan);
  if (percent === null) return undefined;
  const tone = decadeFulfilTone(percent);
  return html`<b class="${toneClass(tone === "ok" ? "good" : tone)}">${percent}%</b>`;
}

function totalsOf({ totals }: Month, columns: readonly Column[], { targets }: Cells): LedgerTotal[] {
  // Later entries win: what a row brings itself replaces the figures and the transfer cell. That
  // is how the average blanks its exits and shows its bare transfer figure.
  const row = (figures: Figures, own: LedgerTotal): LedgerTotal => ({
    ...Object.fromEntries(columns.map(({ key, figure }) => [key, figure && figures[figure]])),
    transfer: transferHtml(figures),
    ...own,
  });
  const decades = DECADES.map(({ number, key, label, hint }) =>
    row(totals[key], {
      date: html`${label}<small>${hint}</small>`,
      sent: fulfilmentHtml(totals[key].sum, targets.planOf(number)),
      comment: targets.planHtml(number),
    }),
  );
  const average = row(totals.average, {
    date: html`Среднее<small>в день</small>`,
    exits: undefined,
    transfer: totals.average.transfer,
  });
  // Before the first day has ended nothing is known of one.
  return [row(totals.total, { date: "Итого" }), ...decades, ...(totals.average.sum > 0 ? [average] : [])];
}

/**
 * A month without a worked day gets no totals at all.
 */
export function tableHtml(month: Month, columns: readonly Column[], cells: Cells): Html {
  // The column's own renderer goes first; a column with neither renderer nor figure gives an empty
  // cell.
  const cellOf = ({ cell, figure }: Column, day: Day): HtmlValue => (cell ? cell(day, cells) : figure && day[figure]);
  return ledgerHtml({
    label: month.monthLabel,
    columns: columns.map((column) => ({ ...column, cell: (day: Day) => cellOf(column, day) })),
    rows: month.days,
    row: (day) => ({
      // With the city, so that no field and no selected cell passes over to another city's day.
      key: `${month.city} ${day.date}`,
      isToday: day.date === month.todayDate,
      isDim: !wasWorked(day),
      marks: { "data-date": day.date },
    }),
    totals: month.days.some(wasWorked) ? totalsOf(month, columns, cells) : [],
    isDense: true,
    isMatrix: true,
  });
}

/** Beside the editor, which brings them back. */
export function sparedHtml(columns: readonly Column[]): Html {
  if (!columns.length) return html``;
  const names = columns.map(({ label }, place) => html`${place > 0 && ", "}<span>${label}</span>`);
  return html`<span>Скрыты:</span> ${names}`;
}
