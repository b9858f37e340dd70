import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { classes } from "../../dom/marks";
import { toneClass } from "../look/tone";
import { placeholderHtml } from "./frame";
import { hasValues, type Plot, type PlotSeries, plotHtml } from "./plot";
import { isValue, rounded, scaleOf } from "./scale";
import { finSmoothPath, type Point } from "./sparkline";

/**
 * Lines over days, with dashed references.
 *
 *   lineChartHtml({
 *     label: "Траектория месяца", points, format: money,
 *     series: [{ label: "факт", tone: "good", values: fact, hasArea: true }, { label: "план", tone: "info", values: plan, isReference: true }],
 *   })
 */

export interface LineSeries extends PlotSeries {
  /** Dashed: the previous period (muted) or the plan (info). */
  isReference?: boolean;
  /** The fading area of a trajectory. */
  hasArea?: boolean;
  isSmooth?: boolean;
}

/** A missing value breaks the line: it is not a zero. */
function runsOf(points: readonly (Point | undefined)[]): Point[][] {
  const runs: Point[][] = [[]];
  for (const point of points) {
    if (point) runs.at(-1)?.push(point);
    else runs.push([]);
  }
  return runs.filter((run) => run.length > 0);
}

function runHtml(run: readonly Point[], series: LineSeries, zero: number, isLast: boolean): Html {
  const { tone, isReference, hasArea, isSmooth } = series;
  const [[start] = [0], [x, y] = [0, 0]] = [run[0], run.at(-1)];
  const path = isSmooth ? finSmoothPath(run) : `M ${run.map((point) => point.join(" ")).join(" L ")}`;
  const hasDot = run.length === 1 || (isLast && !isReference);
  return html`<g class="${toneClass(tone)}">
    <svg viewBox="0 0 100 100" preserveAspectRatio="none">
      ${hasArea && html`<path class="chart-area" d="${path} L ${x} ${zero} L ${start} ${zero} Z"></path>`}
      <path class="${classes("chart-line", isReference && "is-reference")}" d="${path}"></path>
    </svg>
    ${hasDot && html`<circle cx="${x}%" cy="${y}%" r="4"></circle>`}
  </g>`;
}

export function lineChartHtml(chart: Plot<LineSeries>): Html {
  const { points, series } = chart;
  const placeholder = placeholderHtml(chart, points.length > 0 && hasValues(series));
  if (placeholder) return placeholder;
  const scale = scaleOf(series.flatMap(({ values }) => values));
  const left = (index: number) => (points.length === 1 ? 50 : rounded((index / (points.length - 1)) * 100));
  // The first series is the one that matters, so it is drawn last.
  const shapes = [...series].reverse().map((one) => {
    const runs = runsOf(
      points.map((_, index) => {
        const value = one.values[index];
        return isValue(value) ? [left(index), scale.top(value)] : undefined;
      }),
    );
    return runs.map((run, index) => runHtml(run, one, scale.top(0), index === runs.length - 1));
  });
  return plotHtml(chart, { scale, left, shapes, hasDots: true });
}
