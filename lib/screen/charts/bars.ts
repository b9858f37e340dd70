import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { classes } from "../../dom/marks";
import { formatNumber, formatShortMoney } from "../../domain/money";
import { type Tone, toneClass } from "../look/tone";
import { placeholderHtml } from "./frame";
import { hasValues, type Plot, type PlotSeries, plotHtml } from "./plot";
import { isValue, rounded, scaleOf } from "./scale";

/**
 * Upright bars; several series stand side by side. With a `current` point the others are paler.
 *
 *   barChartHtml({ label: "Сбор по дням", points, series: [{ label: "сбор", tone: "info", values }], current: 15, plan: 150000 })
 */

interface BarChart extends Plot<PlotSeries> {
  /** A dashed ink line across the bars. */
  plan?: number;
  /** For a few bars: the first series' values stand above them, in place of the axis. */
  showsValues?: boolean;
  /** For a point that is told from the others. Without a value it has a low stub of this tone. */
  toneOf?(index: number): Tone | undefined;
  /** The place of the point that has a star over it. */
  best?: number;
  /** With `showsValues`: the word over a grey stub where a point has no value, such as «…» while it is read. */
  missing?(index: number): string;
}

/** Of a point's room: what its bars take together, and the most that one takes of the whole plot. */
const FILLED = 0.72;
const WIDEST = 12;
const STUB_HEIGHT = 34;
const LOW_STUB = 2.5;

export function barChartHtml(chart: BarChart): Html {
  const {
    points,
    series,
    current = -1,
    plan,
    showsValues,
    missing,
    toneOf,
    best = -1,
    format = formatNumber,
    formatAxis = formatShortMoney,
  } = chart;
  const stubs = missing ? [...points.keys()].filter((index) => !isValue(series[0]?.values[index])) : [];
  const placeholder = placeholderHtml(chart, points.length > 0 && (hasValues(series) || stubs.length > 0));
  if (placeholder) return placeholder;
  const scale = scaleOf([...series.flatMap(({ values }) => values), plan]);
  const room = 100 / points.length;
  const left = (index: number) => rounded((index + 0.5) * room);
  const width = Math.min(WIDEST, (room * FILLED) / series.length);
  const gap = series.length > 1 ? width * 0.1 : 0;

  const bars = series.map(({ tone, values }, place) => {
    const shapes = points.map((_, index) => {
      const own = toneOf?.(index);
      const value = values[index] ?? 0;
      if (value === 0 && !own) return false;
      const x = left(index) + (place - series.length / 2) * width + gap / 2;
      const height = Math.max(value === 0 ? LOW_STUB : 0.75, Math.abs(scale.top(value) - scale.top(0)));
      const y = value >= 0 ? scale.top(0) - height : scale.top(0);
      return html`<rect class="${classes("chart-bar", current in points && index !== current && "is-other", own && toneClass(own))}" x="${rounded(x)}%" y="${rounded(y)}%" width="${rounded(width - gap)}%" height="${rounded(height)}%" rx="2"></rect>`;
    });
    return html`<g class="${toneClass(tone)}">${shapes}</g>`;
  });
  const figures = points.map((_, index) => {
    const value = series[0]?.values[index];
    const top = scale.top(Math.max(0, ...series.map(({ values }) => values[index] || 0)));
    return (
      isValue(value) &&
      html`<span class="${classes("chart-word", index === current && "is-current")}" style="--x:${left(index)};top:${top}%" aria-hidden="true">${formatAxis(value)}</span>`
    );
  });
  const stubTop = Math.max(0, scale.top(0) - STUB_HEIGHT);
  const stubBars = stubs.map(
    (index) =>
      html`<rect class="chart-stub" x="${rounded(left(index) - width / 2)}%" y="${stubTop}%" width="${rounded(width)}%" height="${STUB_HEIGHT}%" rx="2"></rect>`,
  );
  const stubWords = stubs.map(
    (index) => html`<span class="chart-word" style="--x:${left(index)};top:${stubTop}%">${missing?.(index)}</span>`,
  );
  const planTop = plan ? `${scale.top(plan)}%` : "";
  return plotHtml(chart, {
    scale,
    left,
    shapes: [
      bars,
      stubBars,
      planTop && html`<line class="chart-plan" x1="0" x2="100%" y1="${planTop}" y2="${planTop}"></line>`,
    ],
    words: [
      showsValues && [figures, stubWords],
      best in points &&
        html`<span class="chart-word" style="--x:${left(best)};top:${scale.top(series[0]?.values[best] ?? 0)}%" aria-hidden="true">★</span>`,
      plan ? html`<span class="chart-word is-current" style="--x:100;top:${planTop}">${format(plan)}</span>` : "",
    ],
    hidesAxis: showsValues,
  });
}
