// An achievement, earned or still ahead. The three places that list them differ only in their words.
import type { GameAchievement } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { formatNumber } from "../../../lib/domain/money";
import { meterHtml } from "../../../lib/screen/look/figures";
import "../../../lib/screen/game/badges.css";
import "../../../lib/screen/game/cards.css";

interface AwardWords {
  /** These three stand in for what the achievement lacks. */
  emoji: string;
  label: string;
  desc: string;
  /** The mark of one that is earned; none for a goal. */
  earned?: string;
}

function goalHtml({ progress }: GameAchievement): HtmlValue {
  if (!progress || progress.need <= 0) return false;
  const count = `${formatNumber(progress.have)} / ${formatNumber(progress.need)}`;
  return html`<span class="game-line">${meterHtml({ value: progress.pct, of: 100, size: "thin" })}<span class="note amount">${count}</span></span>`;
}

export function awardHtml(award: GameAchievement, words: AwardWords): Html {
  const hint = [award.label, award.desc].filter(Boolean).join(" · ");
  return html`<article class="${classes("game-line game-award", !words.earned && "is-locked")}" title="${hint}">
    <span class="${classes("game-sign", words.earned && "tone-gold")}">${award.emoji || words.emoji}</span>
    <span class="game-words">
      <b>${award.label || words.label}</b>
      <span class="note">${award.desc || words.desc}</span>
      ${words.earned ? html`<span class="game-done">${icon("badge-check")}${words.earned}</span>` : goalHtml(award)}
    </span>
  </article>`;
}

export function awardsHtml(awards: readonly GameAchievement[], words: AwardWords): Html {
  return html`<div class="game-grid">${awards.map((award) => awardHtml(award, words))}</div>`;
}
