// One photographer's period: place, level by takings, figures and badges. Also fits a board's drawer.

import type { GameLevel, GamePeriodCard } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import { html, typed } from "../../dom/html";
import { icon } from "../../dom/icon";
import { paint } from "../../dom/paint";
import { GAMIF_PERIOD_LABEL } from "../../domain/game-periods";
import { asNumber } from "../../parse";
import { meterHtml } from "../look/figures";
import { avatarHtml } from "../look/person";
import { animateCountUp, confettiBurst, staggerReveal } from "../motion/motion";
import { GAMIF_MEDAL, gamifBadgeChip, lbRankClass, levelStarHtml, type Money, shownBadges } from "./badges";
import "./cards.css";

const BAR_START_MS = 20;

function headHtml({ profile, card, rank, fieldSize, period, isTop, hero }: GamePeriodCard): Html {
  const name = profile.full_name || card.employee || "—";
  const { current, longest } = card.streak;
  return html`<header class="stack game-card-head ${lbRankClass(rank)}">
    ${isTop && html`<p class="game-line game-hero">${icon("crown")}${hero === "week" ? "Герой недели" : "Герой периода"}</p>`}
    <div class="game-line">
      ${avatarHtml({ name })}
      <span class="game-words">
        <b class="title">${typed(name)}</b>
        <span class="caption">
          <b class="game-place">${rank ? `${GAMIF_MEDAL[rank] ?? ""} #${rank}` : "—"}</b>
          <span>${rank ? `из ${fieldSize}` : "нет закрытых выходов"}</span>
          ${GAMIF_PERIOD_LABEL[period] && html`· <span>${GAMIF_PERIOD_LABEL[period]}</span>`}
        </span>
      </span>
      <span class="game-streak"><b class="title ${!current && "is-out"}">${icon("flame")}${current}</b> <span class="note">${`стрик · рекорд ${longest}`}</span></span>
    </div>
  </header>`;
}

function levelHtml(level: GameLevel, money: Money): Html {
  const toNext = level.next && `До «${level.next}» осталось ${money(level.toNext)}`;
  return html`<div class="game-line">
      ${levelStarHtml(level)}
      <span class="game-words">
        <b><span>${`Уровень ${level.level}`}</span> · <span>${level.title}</span></b>
        <span class="caption">${level.max ? "Максимальный уровень достигнут" : toNext}</span>
      </span>
      <b class="title" data-count-percent>0%</b>
    </div>
    ${meterHtml({ value: 0, of: 100, tone: level.max ? "gold" : "info", size: "thick" })}`;
}

function cardHtml(reply: GamePeriodCard, money: Money): Html {
  const { level, revenue, exits, avgPerExit, bestDay } = reply.card;
  const badges = shownBadges(reply.card.badges);
  const figure = (caption: string, value: number, kind = "money") =>
    html`<div class="game-tile"><span class="caption">${caption}</span> <b class="figure amount" data-count="${value}" data-count-as="${kind}"></b></div>`;
  return html`<div class="panel card stack game-card">
    ${headHtml(reply)}${levelHtml(level, money)}
    <div class="game-tiles">${figure("Сбор", revenue)}${figure("Выходы", exits, "count")}${figure("Сбор / выход", avgPerExit)}${figure("Рекорд за день", bestDay)}</div>
    <h3 class="game-heading">Достижения ${badges.length > 0 && html`<span class="note">${badges.length}</span>`}</h3>
    ${
      badges.length
        ? html`<div class="game-grid">${badges.map((badge) => gamifBadgeChip(badge, money))}</div>`
        : html`<p class="muted">Пока нет бейджей за этот период — закрытые смены принесут первые достижения.</p>`
    }
  </div>`;
}

/** The container is this card's own: what else goes into it must be put there with `paint`. */
export function renderGamifCard(
  container: Element,
  reply: GamePeriodCard,
  { money, reduce = false }: { money: Money; reduce?: boolean },
): void {
  // Anew, also where only the progress differs, which the markup does not hold.
  paint(container, html``);
  paint(container, cardHtml(reply, money));
  const { progress } = reply.card.level;
  for (const figure of container.querySelectorAll<HTMLElement>("[data-count]")) {
    const { count, countAs } = figure.dataset;
    animateCountUp(figure, asNumber(count), reduce, { format: countAs === "money" ? money : String });
  }
  const percent = container.querySelector("[data-count-percent]");
  if (percent) animateCountUp(percent, progress, reduce, { format: (value) => `${value}%`, dur: 800 });

  const bar = container.querySelector<HTMLElement>(".bar");
  const fill = () => bar?.style.setProperty("--value", `${progress}%`);
  if (reduce || document.hidden) fill();
  else setTimeout(fill, BAR_START_MS);

  staggerReveal(container.querySelectorAll(".game-badge"), reduce);
  if (reply.isTop && !reduce) confettiBurst(container.querySelector(".game-card-head"));
}
