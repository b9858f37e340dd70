import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { formatNumber } from "../../domain/money";
import { meterHtml, percentOf } from "../look/figures";
import type { Tone } from "../look/tone";
import { type ChartState, placeholderHtml } from "./frame";
import "./shapes.css";

/**
 * Lying bars in the order given: a ranking, a funnel, a poll, this month against the last.
 *
 *   rankedBarsHtml({ rows: [{ label: "Аренда", value: 12100, after: "39%" }], tone: "bad", format: money })
 */

export interface RankedRow {
  label: HtmlValue;
  /** In place of its number in the list. */
  place?: HtmlValue;
  /** A negative one is written, and has no bar. */
  value: number;
  /** In place of the formatted value. */
  text?: HtmlValue;
  /** Before the value, and after it. */
  note?: HtmlValue;
  after?: HtmlValue;
  /** A thin grey bar under the row's own. */
  previous?: number;
  /** The ink mark. */
  usual?: number;
  tone?: Tone;
  /** Where a row has this, the others are paler. */
  isCurrent?: boolean;
  /** With these the row is a button. */
  press?: Marks;
}

interface RankedBars extends ChartState {
  rows: readonly RankedRow[];
  tone?: Tone;
  /** The full length; the largest value unless given. */
  of?: number;
  format?(value: number): string;
  hasPlaces?: boolean;
  /** 4 px in a rail, 12 in a funnel; 6 unless said. */
  size?: "thin" | "funnel";
  /** Name, bar and value in one line. */
  isInline?: boolean;
}

export function rankedBarsHtml(chart: RankedBars): Html {
  const { rows, tone, format = formatNumber, hasPlaces, size, isInline } = chart;
  const placeholder = placeholderHtml(chart, rows.length > 0);
  if (placeholder) return placeholder;
  const of =
    chart.of ?? Math.max(...rows.flatMap(({ value, previous, usual }) => [value || 0, previous || 0, usual || 0]));
  const hasCurrent = rows.some((row) => row.isCurrent);
  const lines = rows.map((row, index) => {
    const { label, value, text = format(value), note, after, previous, usual, press } = row;
    const className = classes("ranked-row", hasCurrent && !row.isCurrent && "is-other");
    const content = html`${hasPlaces && html`<span class="ranked-place">${row.place ?? index + 1}</span>`}
      <span class="ranked-label">${label}</span>
      <span class="ranked-value">${note && html`<span class="note">${note}</span>`}<b>${text}</b>${after && html`<span class="note ranked-after">${after}</span>`}</span>
      <span class="ranked-bar">${meterHtml({ value, of, tone: row.tone ?? tone, mark: usual })}${
        previous !== undefined && html`<span class="ranked-previous" style="width:${percentOf(previous, of)}%"></span>`
      }</span>`;
    return press
      ? html`<button class="${className}" type="button" data-record${marksHtml(press)}>${content}</button>`
      : html`<div class="${className}">${content}</div>`;
  });
  return html`<div class="${classes("ranked", size && `is-${size}`, isInline && "is-inline", hasPlaces && "has-places")}">${lines}</div>`;
}
