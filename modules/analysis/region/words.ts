/*
 * Small pieces of text and markup for the region's figures. Each takes a bare number or list, and
 * the two that draw markup put a short note in place of a figure that cannot be shown.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import { finSparkline } from "../../../lib/screen/charts/sparkline";
import { changeHtml } from "../../../lib/screen/look/figures";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";

export function pointsText(count: number): string {
  return `${formatNumber(count)} ${pluralize(count, "точка", "точки", "точек")}`;
}

/** With one decimal at most. */
export function hoursNumber(hours: number): string {
  // 7.25 becomes 72.5, rounds to 73 and reads as 7.3.
  return formatNumber(Math.round(hours * 10) / 10);
}

export function changeOrNoneHtml(change: number | null): Html {
  // Only null means there is nothing to compare with; a change of 0 is a real figure and goes on
  // to changeHtml.
  return change === null ? html`<span class="note">нет базы</span>` : changeHtml(change);
}

export function traceHtml(daily: readonly number[], tone: Tone): Html {
  // An empty list and a month of zeros both end here, so no flat line is drawn.
  if (!daily.some((amount) => amount > 0)) return html`<span class="note">нет динамики</span>`;
  return html`<span class="analysis-trace ${toneClass(tone)}" role="img" aria-label="Динамика по дням">${finSparkline(daily)}</span>`;
}
