import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { formatNumber, formatShortMoney } from "../../domain/money";
import { type Tone, toneClass } from "../look/tone";
import type { ChartState } from "./frame";
import { isValue, labelledPlaces, type Scale } from "./scale";

/**
 * The axes and the value cards of lines and bars. Everything is placed in per cent and the words are HTML, so a
 * chart fits any width without being measured, and no label is stretched.
 */

interface PlotPoint {
  /** On the axis: «12». */
  label: string;
  /** On the value card: «12 июля, вс». */
  title?: string;
  /** With these the point is a button. */
  press?: Marks;
  /** For a point that is too narrow for a button of its own: `bindActions` hears its taps and its Enter all the same. */
  marks?: Marks;
}

export interface PlotSeries {
  label: string;
  tone: Tone;
  /** One for each point; `null` where there is none, such as days to come. */
  values: readonly (number | null | undefined)[];
}

export interface Plot<Series extends PlotSeries> extends ChartState {
  /** The chart's name for a screen reader. */
  label: string;
  points: readonly PlotPoint[];
  series: readonly Series[];
  /** The place of today, or of the running month, among the points. */
  current?: number;
  /** Writes a value in full; a plain number unless given. */
  format?(value: number): string;
  /** Writes the axis; short money unless given. */
  formatAxis?(value: number): string;
}

interface Drawing {
  scale: Scale;
  /** Where a point stands, in per cent of the width. */
  left(index: number): number;
  /** Inside the SVG. */
  shapes: HtmlValue;
  /** Words over the shapes. */
  words?: HtmlValue;
  hasDots?: boolean;
  hidesAxis?: boolean;
}

export function hasValues(series: readonly PlotSeries[]): boolean {
  return series.some(({ values }) => values.some((value) => isValue(value) && value !== 0));
}

function spotHtml(plot: Plot<PlotSeries>, { scale, left, hasDots }: Drawing, index: number, isStop: boolean): Html {
  const { points, series, format = formatNumber } = plot;
  const { label = "", title = label, press, marks: own } = points[index] ?? {};
  const known = series.flatMap((one) => {
    const value = one.values[index];
    return isValue(value) ? [{ ...one, value }] : [];
  });
  // A point answers for the room up to halfway to its neighbours.
  const from = index === 0 ? 0 : (left(index - 1) + left(index)) / 2;
  const to = index === points.length - 1 ? 100 : (left(index) + left(index + 1)) / 2;
  const marks = marksHtml({
    class: classes("chart-spot", left(index) > 50 && "is-late"),
    style: `--x:${left(index)};width:${(to - from).toFixed(3)}%`,
    tabindex: isStop ? 0 : -1,
    ...own,
    ...press,
  });
  const dots = known.map(
    ({ tone, value }) => html`<span class="chart-dot ${toneClass(tone)}" style="top:${scale.top(value)}%"></span>`,
  );
  const rows = known.map((one) => html` <span>${one.label}</span> <b>${format(one.value)}</b>`);
  const content = html`${hasDots && dots}<span class="chart-card"><strong>${title}</strong>${rows}</span>`;
  return press ? html`<button type="button"${marks}>${content}</button>` : html`<div${marks}>${content}</div>`;
}

export function plotHtml(plot: Plot<PlotSeries>, drawing: Drawing): Html {
  const { label, points, current = -1, formatAxis = formatShortMoney } = plot;
  const { scale, left, shapes, words, hidesAxis } = drawing;
  const ticks = hidesAxis ? [0] : scale.ticks;
  const stop = current in points ? current : 0;
  const grid = ticks.map(
    (tick) =>
      html`<line class="${tick === 0 ? "chart-zero" : "chart-grid"}" x1="0" x2="100%" y1="${scale.top(tick)}%" y2="${scale.top(tick)}%"></line>`,
  );
  const values = ticks.map((tick) => html`<span style="--top:${scale.top(tick)}">${formatAxis(tick)}</span>`);
  const labels = labelledPlaces(points.length, current).map(
    (index) =>
      html`<span class="${classes(index === current && "is-current")}" style="--x:${left(index)}">${points[index]?.label}</span>`,
  );
  return html`<div class="chart" role="group" aria-label="${label}">
    ${!hidesAxis && html`<div class="chart-values" aria-hidden="true">${values}</div>`}
    <div class="chart-plot" data-arrows>
      <svg aria-hidden="true">${grid}${shapes}</svg>${words}
      ${points.map((_, index) => spotHtml(plot, drawing, index, index === stop))}
    </div>
    <div class="chart-labels" aria-hidden="true">${labels}</div>
  </div>`;
}
