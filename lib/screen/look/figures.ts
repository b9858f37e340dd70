import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes, type Marks, marksHtml } from "../../dom/marks";
import { formatNumber, hasCode } from "../../domain/money";
import { evenRowsHtml } from "./even-rows";
import { type Tone, toneClass } from "./tone";
import "./figures.css";

/**
 * Figures: the strip, hero cards, a change, a bar, label–value rows.
 *
 *   stripHtml([{ caption: "Чистая", icon: "wallet", tone: "good", figure: money(net), note: "67% от оборота" }])
 */

export interface Tile {
  caption: HtmlValue;
  icon?: string;
  /** Colours the icon and a sparkline, never the figure. */
  tone?: Tone;
  figure?: HtmlValue;
  /** Right after the figure: a `changeHtml`. */
  change?: HtmlValue;
  /** In the room beside the figure: a sparkline or a bar. */
  beside?: HtmlValue;
  /** Under the figure, at full width. */
  body?: HtmlValue;
  note?: HtmlValue;
  /** The note only explains the figure: on phones the «…» of the view bar brings it out. */
  noteFolds?: boolean;
  /** 28 px, or the 40 px of an overview's one figure. */
  size?: "hero" | "lead";
  /** With these the tile is a button. */
  press?: Marks;
}

/** Also the content of a block in a `.tile-strip`. */
export function tileHtml(tile: Tile): Html {
  const { caption, icon: name, tone, figure, change, beside, body, note, noteFolds, size, press } = tile;
  const className = classes("tile", size && "tile-hero", size === "lead" && "tile-lead");
  const content = html`<span class="caption">${name && icon(name, toneClass(tone))}${caption}</span>
    ${
      figure !== undefined &&
      html`<span class="figure-line"><strong class="${classes(size ? "figure-hero" : "figure", hasCode(figure) && "has-code")}">${figure}</strong>${change}${
        beside && html`<span class="figure-beside ${toneClass(tone)}">${beside}</span>`
      }</span>`
    }
    ${body}${note && html`<span class="${classes("note", noteFolds && "folds")}">${note}</span>`}`;
  return press
    ? html`<button class="${className}" type="button"${marksHtml(press)}>${content}</button>`
    : html`<div class="${className}">${content}</div>`;
}

/** `isCompact` is the 18 px strip under hero cards and in a drawer. */
export function stripHtml(tiles: readonly Tile[], { isCompact = false } = {}): Html {
  return html`<div class="${classes("strip", isCompact && "strip-compact")}">${tiles.map(tileHtml)}</div>`;
}

export function heroCardsHtml(tiles: readonly Tile[]): Html {
  return html`<div class="strip hero-cards">${evenRowsHtml(tiles.map((tile) => tileHtml({ size: "hero", ...tile })))}</div>`;
}

/** «▲ 11%». Nothing when there is nothing to compare with. For spending, `lessIsBetter`. */
export function changeHtml(percent: number | null | undefined, { suffix = "", lessIsBetter = false } = {}): Html {
  if (typeof percent !== "number" || !Number.isFinite(percent)) return html``;
  const whole = Math.round(Math.abs(percent));
  const isGood = percent > 0 !== lessIsBetter;
  const tone = whole === 0 ? "muted" : isGood ? "good" : "bad";
  const arrow = whole > 0 && html`<small>${percent > 0 ? "▲" : "▼"}</small>`;
  return html`<span class="change ${toneClass(tone)}">${arrow}${formatNumber(whole)}%${suffix && html` <span>${suffix}</span>`}</span>`;
}

/** A part of a whole in per cent, fit for a width: 0 to 100, and 0 where there is no whole. */
export function percentOf(part: number, whole: number): number {
  return whole > 0 && part > 0 ? Math.min(100, Math.round((part / whole) * 1000) / 10) : 0;
}

interface Meter {
  value: number;
  /** The full length of the bar. */
  of: number;
  tone?: Tone;
  /** The ink mark: what is usual by now, or the plan. */
  mark?: number;
  markHint?: string;
  size?: "thin" | "thick";
}

/** A picture of a figure that stands beside it in words. */
export function meterHtml({ value, of, tone = "info", mark, markHint, size }: Meter): Html {
  const bar = classes("bar", size && `bar-${size}`, toneClass(tone));
  return html`<span class="meter" aria-hidden="true"><span class="${bar}" style="--value:${percentOf(value, of)}%"></span>${
    mark !== undefined &&
    html`<span class="meter-mark" style="left:${percentOf(mark, of)}%"${marksHtml({ title: markHint })}></span>`
  }</span>`;
}

export type Fact = readonly [label: HtmlValue, value: HtmlValue, tone?: Tone];

export function factsHtml(facts: readonly Fact[]): Html {
  return html`<div class="msum-list">${facts.map(
    ([label, value, tone]) =>
      html`<div class="msum-row"><span>${label}</span><b class="${toneClass(tone)}">${value}</b></div>`,
  )}</div>`;
}
