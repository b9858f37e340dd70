import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { isValue } from "./scale";
import "./shapes.css";

/** A small line without axes, beside a figure. It takes the tone of what it stands in and the size of its box. */

export type Point = readonly [x: number, y: number];

function written([x, y]: Point): string {
  return `${x.toFixed(1)} ${y.toFixed(1)}`;
}

/** A Catmull-Rom curve through all the points, as path data. */
export function finSmoothPath(points: readonly Point[]): string {
  const curves = points.slice(1).map((to, index) => {
    const from = points[index] ?? to;
    const before = points[index - 1] ?? from;
    const after = points[index + 2] ?? to;
    const leaving: Point = [from[0] + (to[0] - before[0]) / 6, from[1] + (to[1] - before[1]) / 6];
    const arriving: Point = [to[0] - (after[0] - from[0]) / 6, to[1] - (after[1] - from[1]) / 6];
    return ` C ${written(leaving)}, ${written(arriving)}, ${written(to)}`;
  });
  return `M ${written(points[0] ?? [0, 0])}${curves.join("")}`;
}

type Series = readonly (number | null | undefined)[];

function linesHtml(values: readonly number[], previous: readonly number[]): Html {
  const all = [...values, ...previous];
  if (all.every((value) => value === 0)) return html`<line class="spark-base" x1="0" y1="28" x2="120" y2="28"></line>`;
  const low = Math.min(0, ...all);
  const span = Math.max(...all) - low || 1;
  const x = (index: number) => 2 + (index / Math.max(1, values.length - 1, previous.length - 1)) * 116;
  const path = (series: readonly number[]) =>
    finSmoothPath(series.map((value, index) => [x(index), 28 - ((value - low) / span) * 26]));
  const line = path(values);
  const under =
    previous.length > 0
      ? html`<path class="spark-previous" d="${path(previous)}"></path>`
      : html`<path class="spark-area" d="${line} L ${x(values.length - 1).toFixed(1)} 30 L 2.0 30 Z"></path>`;
  return html`${under}<path class="spark-line" d="${line}"></path>`;
}

/** `previous` is drawn dashed on the same scale, in place of the area. */
export function finSparkline(series: Series, previous: Series = []): Html {
  const numbers = (values: Series) => values.map((value) => (isValue(value) ? value : 0));
  return html`<svg class="spark" viewBox="0 0 120 30" preserveAspectRatio="none" aria-hidden="true">${linesHtml(numbers(series), numbers(previous))}</svg>`;
}
