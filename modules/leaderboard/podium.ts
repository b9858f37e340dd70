// The first three. They stand in the order of their places; the sheet sets them out as 2–1–3.
import type { Html } from "../../contracts/html";
import { dotted } from "../../lib/dom/dotted";
import { html, typed } from "../../lib/dom/html";
import { icon } from "../../lib/dom/icon";
import { gamifReduceMotion } from "../../lib/dom/less-motion";
import { marksHtml } from "../../lib/dom/marks";
import { patch } from "../../lib/dom/patch";
import { asNumber } from "../../lib/parse";
import { GAMIF_MEDAL, gamifBadgeChip, shownBadges } from "../../lib/screen/game/badges";
import { meterHtml } from "../../lib/screen/look/figures";
import { avatarHtml } from "../../lib/screen/look/person";
import { animateCountUp, confettiBurst, staggerReveal } from "../../lib/screen/motion/motion";
import {
  figureTexts,
  gamifOpenAttrs,
  gapText,
  lbbFmtVal,
  leaderboardCitiesText,
  levelPillHtml,
  memeHtml,
  photoOf,
  streakHtml,
  type View,
} from "./pieces";
import { lbbRowKey, type Metric, PODIUM_PLACES, type Standing } from "./ranking";
import "./podium.css";

const SHOWN_BADGES = 4;

function cardHtml(standing: Standing, metric: Metric, view: View): Html {
  const { row, place, value, share } = standing;
  const figures = [...(metric === "revenue" ? [] : [view.money(row.revenue)]), ...figureTexts(row, metric, view)];
  const badges = shownBadges(row.badges).slice(0, SHOWN_BADGES);
  const gap = gapText(standing, metric, view);
  // The count-up writes the figure. Another figure is another element, so two runs never share one.
  return html`<div class="podium-card" data-place="${place}" data-key="${lbbRowKey(row)}"${marksHtml(gamifOpenAttrs(row))}>
    <span class="podium-face">${place === 1 && icon("crown")}${avatarHtml({ name: row.employee, photo: photoOf(row.employee_id), size: "lg" })}</span>
    <span class="podium-who">
      <span class="podium-line"><b>${typed(row.employee)}</b>${memeHtml(standing, view)}</span>
      <span class="podium-line note">${levelPillHtml(row)}${typed(leaderboardCitiesText(row, view))}</span>
    </span>
    <span class="podium-step">
      <span class="podium-medal" aria-hidden="true">${GAMIF_MEDAL[place]}</span>
      <b class="podium-place">${place}</b>
      ${row.streak.longest > 0 && streakHtml(row)}
      <strong class="podium-value amount" data-key="${lbbFmtVal(value, metric, view)}" data-lbb-countup="${value}"></strong>
      <span class="podium-figures note">${dotted(figures)}</span>
      ${meterHtml({ value: share, of: 100, size: "thin" })}
      ${gap && html`<span class="podium-gap note">${gap}</span>`}
      ${badges.length > 0 && html`<span class="game-strip">${badges.map((badge) => gamifBadgeChip(badge, view.money, true))}</span>`}
    </span>
  </div>`;
}

export function paintPodium(element: Element, standings: readonly Standing[], metric: Metric, view: View): void {
  const cards = standings.slice(0, PODIUM_PLACES).map((standing) => cardHtml(standing, metric, view));
  patch(
    element,
    html`<div class="podium" role="group" aria-label="Тройка лидеров" data-count="${cards.length}">${cards}</div>`,
  );
  const format = (value: number) => lbbFmtVal(value, metric, view);
  for (const figure of element.querySelectorAll<HTMLElement>("[data-lbb-countup]:empty")) {
    animateCountUp(figure, asNumber(figure.dataset.lbbCountup), gamifReduceMotion(), { format });
  }
}

/** For a presentation's first paint only: rows come one after another, and the winner gets confetti. */
export function makeEntrance(podium: Element, rows: NodeListOf<Element>, [winner]: readonly Standing[]): void {
  if (gamifReduceMotion()) return;
  for (const row of rows) row.classList.add("reveal");
  staggerReveal(rows, false);
  if (winner?.value) confettiBurst(podium.querySelector('[data-place="1"]'));
}
