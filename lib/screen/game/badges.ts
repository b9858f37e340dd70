// The small pieces that the boards and the personal card share.
import type { GameBadge, GameLevel } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { meterHtml } from "../look/figures";
import { type Tone, toneClass } from "../look/tone";
import "./badges.css";

export type Money = (amount: number) => string;

export const GAMIF_MEDAL: Readonly<Record<number, string>> = { 1: "🥇", 2: "🥈", 3: "🥉" };
const GAMIF_BADGE_TIERS = new Map<string, Tone>([
  ["gold", "gold"],
  ["silver", "muted"],
  ["bronze", "copper"],
  ["purple", "violet"],
  ["green", "good"],
  ["red", "bad"],
]);

/** The server names the icon, but only those that are named in this code are shipped. */
const BADGE_ICONS = ["crown", "medal", "zap", "footprints", "crosshair", "receipt"];
const PODIUM_TONES: readonly Tone[] = ["gold", "muted", "copper"];
const STRIP_LENGTH = 4;

export function lbRankClass(rank: number | null): string {
  return toneClass(PODIUM_TONES[(rank ?? 0) - 1]);
}

export function shownBadges(badges: readonly GameBadge[]): GameBadge[] {
  return badges.filter(({ code }) => !code.startsWith("level"));
}

function valueText({ code, value }: GameBadge, money: Money): string {
  if (value === undefined) return "";
  if (code.startsWith("top") || code === "record") return money(value);
  if (code === "marathon" || code === "centurion") return String(value);
  return code === "sniper" ? `${money(value)}/вых` : "";
}

/** A full chip waits for `staggerReveal`. */
export function gamifBadgeChip(badge: GameBadge, money: Money, mini = false): Html {
  const tone = toneClass(GAMIF_BADGE_TIERS.get(badge.tier) ?? "info");
  const sign = icon(BADGE_ICONS.includes(badge.icon) ? badge.icon : "award");
  const hint = [badge.title, badge.desc].filter(Boolean).join(" · ");
  if (mini) return html`<span class="game-sign is-mini ${tone}" role="img" title="${hint}">${sign}</span>`;
  return html`<div class="game-badge reveal ${tone}">
    <span class="game-sign">${sign}</span>
    <span class="game-words"><b>${badge.title}</b><span class="note">${badge.desc}</span></span>
    <b class="amount">${valueText(badge, money)}</b>
  </div>`;
}

export function gamifBadgeStrip(row: { badges: readonly GameBadge[] }): Html {
  const badges = shownBadges(row.badges);
  if (!badges.length) return html`—`;
  const more = badges.length - STRIP_LENGTH;
  return html`<span class="game-strip">${badges.slice(0, STRIP_LENGTH).map((badge) => gamifBadgeChip(badge, String, true))}${
    more > 0 &&
    html`<span class="game-sign is-mini tone-muted" title="${`Ещё ${more} — в карточке достижений`}">+${more}</span>`
  }</span>`;
}

export function levelStarHtml({ level, max }: GameLevel): Html {
  return html`<span class="game-star ${toneClass(max ? "gold" : "info")}">${icon("star")}${level}</span>`;
}

export function gamifLevelMini(level: GameLevel | undefined): Html {
  if (!level) return html`—`;
  const bar = meterHtml({ value: level.progress, of: 100, size: "thin" });
  return html`<span class="game-line">${levelStarHtml(level)}<span class="game-words"><span>${level.title}</span>${bar}</span></span>`;
}
