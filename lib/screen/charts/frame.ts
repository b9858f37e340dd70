import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes } from "../../dom/marks";
import { type Tone, toneClass } from "../look/tone";
import "./plot.css";

/** What all charts share: the legend, and the two states that keep a chart's height. `--plot` sets that height. */

export interface ChartState {
  /** While there is nothing to show yet; a text is written under the bars. */
  loading?: boolean | string;
  /** The line of an empty chart. */
  empty?: string;
}

const LOADING_HEIGHTS = [45, 65, 52, 80, 58, 92, 70];

/** What stands in place of the chart, or nothing when it can be drawn. */
export function placeholderHtml({ loading, empty = "Нет данных" }: ChartState, hasData: boolean): Html | undefined {
  if (loading) {
    return html`<div class="chart-loading" aria-busy="true">
      <div>${LOADING_HEIGHTS.map((height) => html`<span class="skeleton-line" style="height:${height}%"></span>`)}</div>
      ${loading !== true && html`<p class="note">${loading}</p>`}
    </div>`;
  }
  if (!hasData) return html`<div class="empty chart-empty">${icon("chart-no-axes-column")}<p>${empty}</p></div>`;
  return undefined;
}

interface LegendItem {
  label: HtmlValue;
  /** Ink where there is none. */
  tone?: Tone;
  shape?: "box" | "outline" | "line" | "dashed";
}

export function legendHtml(items: readonly LegendItem[]): Html {
  return html`<span class="legend">${items.map(
    ({ label, tone, shape = "box" }) =>
      html`<span><span class="${classes("swatch", `is-${shape}`, toneClass(tone))}"></span>${label}</span>`,
  )}</span>`;
}
