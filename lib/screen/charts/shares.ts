import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { formatNumber, sumOf } from "../../domain/money";
import { percentOf } from "../look/figures";
import { type Tone, toneClass } from "../look/tone";
import { type ChartState, placeholderHtml } from "./frame";
import "./shapes.css";

/**
 * Parts of a whole.
 *
 *   ringHtml({ percent: 53, caption: money(fact), note: `из ${money(goal)}` })
 *   categoriesHtml({ parts: [{ label: "Аренда", value: 12100 }], format: money })
 */

interface Ring extends ChartState {
  /** `null` where there is no goal. Over 100 the ring is full and the figure goes on. */
  percent: number | null;
  tone?: Tone;
  caption?: HtmlValue;
  note?: HtmlValue;
}

export function ringHtml(ring: Ring): Html {
  const { percent, tone = "info", caption, note } = ring;
  const filled = percentOf(percent ?? 0, 100);
  return (
    placeholderHtml(ring, true) ??
    html`<div class="ring-chart">
      <svg class="${toneClass(tone)}" viewBox="0 0 120 120" aria-hidden="true">
        <circle class="ring-track" cx="60" cy="60" r="55"></circle>
        ${filled > 0 && html`<circle class="ring-fill" cx="60" cy="60" r="55" pathLength="100" stroke-dasharray="${filled} 100"></circle>`}
      </svg>
      <strong class="figure">${percent !== null && Number.isFinite(percent) ? `${formatNumber(Math.round(percent))}%` : "—"}</strong>
      ${caption && html`<b>${caption}</b>`}${note && html`<span class="note">${note}</span>`}
    </div>`
  );
}

interface Categories extends ChartState {
  /** A negative part (a refund) is listed, and has no share. */
  parts: readonly { label: HtmlValue; value: number; tone?: Tone }[];
  /** How many are named under the bar; all unless said. */
  listed?: number;
  format?(value: number): string;
}

const CATEGORY_TONES: readonly Tone[] = ["info", "good", "teal", "warn", "violet", "muted"];

/** One divided bar, and under it every part by name. */
export function categoriesHtml(chart: Categories): Html {
  const { parts, listed, format = formatNumber } = chart;
  const whole = sumOf(parts, ({ value }) => Math.max(0, value || 0));
  const placeholder = placeholderHtml(chart, whole > 0);
  if (placeholder) return placeholder;
  const drawn = parts.map((part, index) => ({
    ...part,
    paint: `${toneClass(part.tone ?? CATEGORY_TONES[index] ?? "muted")}${index % 2 ? " is-second" : ""}`,
  }));
  return html`<div class="categories">
    <div class="categories-bar" aria-hidden="true">${drawn.map(
      ({ value, paint }) =>
        value > 0 && html`<span class="${paint}" style="flex-grow:${percentOf(value, whole)}"></span>`,
    )}</div>
    <ul>${drawn
      .slice(0, listed)
      .map(
        ({ label, value, paint }) =>
          html`<li><span class="swatch ${paint}"></span><span>${label}</span><b>${format(value)}</b><span class="muted">${value < 0 ? "—" : `${Math.round((value / whole) * 100) || 0}%`}</span></li>`,
      )}</ul>
  </div>`;
}
