import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { datesOfMonth, WEEKDAYS_SHORT, weekdayIndex } from "../../domain/calendar";
import type { Tone } from "../look/tone";
import { type ChartState, placeholderHtml } from "./frame";
import { isValue } from "./scale";
import "./shapes.css";

/**
 * Cells in one tone, the stronger the more. The cell under the pointer or the focus tells its value in the last line.
 *
 *   monthHeatHtml({ label: "Тепло месяца", month, tone: "good", day: (date) => ({ value, title: `${date} · ${money(value)}` }) })
 *   heatHtml({ label: "Деньги по часам", columns: hours, rows: WEEKDAYS_SHORT, cells })
 */

interface HeatCell {
  /** `null` for what is still to come. */
  value: number | null;
  /** The value line: «Сб 14:00 · 9 400 ₽». */
  title: string;
  /** Inside the cell. */
  text?: HtmlValue;
  isCurrent?: boolean;
  /** With these the cell is a button. */
  press?: Marks;
}

interface HeatLook extends ChartState {
  label: string;
  tone?: Tone;
}

interface Heat extends HeatLook {
  columns: readonly string[];
  rows?: readonly string[];
  /** Row after row; `null` leaves a place free. */
  cells: readonly (HeatCell | null)[];
}

const [PALEST, STRONGEST] = [8, 70];
/** From here on, light figures cannot be read on the dark theme's bright cells; dark ones can from a little further on. */
const [BRIGHT, READABLE_DARK] = [57, 63];

function heatOf(value: number, peak: number): number {
  const heat = Math.round(PALEST + (value / peak) * (STRONGEST - PALEST));
  return heat > BRIGHT ? Math.max(heat, READABLE_DARK) : heat;
}

function cellHtml({ value, title, text, isCurrent, press }: HeatCell, peak: number, isStop: boolean): Html {
  const heat = isValue(value) && value > 0 ? heatOf(value, peak) : 0;
  const marks = marksHtml({
    class: classes("heat-cell", value === null && "is-ahead", heat > BRIGHT && "is-bright", isCurrent && "is-current"),
    style: heat > 0 && `--heat:${heat}%`,
    tabindex: isStop ? 0 : -1,
    ...press,
  });
  const content = html`<span aria-hidden="true">${text}</span><span class="heat-value">${title}</span>`;
  return press ? html`<button type="button"${marks}>${content}</button>` : html`<div${marks}>${content}</div>`;
}

export function heatHtml(chart: Heat): Html {
  const { label, tone = "info", columns, rows, cells } = chart;
  const peak = Math.max(0, ...cells.map((cell) => cell?.value || 0));
  const placeholder = placeholderHtml(chart, peak > 0);
  if (placeholder) return placeholder;
  const stop = cells.find((cell) => cell?.isCurrent) ?? cells.find(Boolean);
  const grid = cells.map((cell, index) => [
    rows && index % columns.length === 0 && html`<span class="heat-row">${rows[index / columns.length]}</span>`,
    cell ? cellHtml(cell, peak, cell === stop) : html`<span></span>`,
  ]);
  const steps = [PALEST, 30, 50, STRONGEST].map(
    (heat) => html`<span class="heat-step" style="--heat:${heat}%"></span>`,
  );
  return html`<div class="heat" role="group" aria-label="${label}" style="--heat-tone:var(--${tone === "muted" ? "ink-3" : tone});--across:${columns.length}">
    <div class="${classes("heat-grid", rows && "has-rows")}" data-arrows="${columns.length}">
      ${rows && html`<span></span>`}${columns.map((name) => html`<span class="heat-column">${name}</span>`)}${grid}
    </div>
    <p class="note heat-legend" aria-hidden="true"><span>меньше</span>${steps}<span>больше</span></p>
  </div>`;
}

/** A month "YYYY-MM" as a calendar. */
export function monthHeatHtml({
  month,
  day,
  ...look
}: HeatLook & { month: string; day(date: string): HeatCell }): Html {
  const before = Array.from({ length: weekdayIndex(`${month}-01`) }, () => null);
  const days = datesOfMonth(month).map((date, index) => ({ text: index + 1, ...day(date) }));
  return heatHtml({ ...look, columns: WEEKDAYS_SHORT, cells: [...before, ...days] });
}
