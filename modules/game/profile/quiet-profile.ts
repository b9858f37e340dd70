// The game tab while the home board is on: what is earned comes first, and contests stay folded away.

import type { GameProfile } from "../../../contracts/game";
import type { Html } from "../../../contracts/html";
import type { AppState } from "../../../contracts/state";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { daysText } from "../../../lib/domain/counts";
import { GAMIF_PERIOD_LABEL } from "../../../lib/domain/game-periods";
import { levelOfCode } from "../../../lib/domain/levels";
import { asRecord, asText } from "../../../lib/parse";
import { segmentsHtml } from "../../../lib/screen/look/controls";
import { factsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { cabinetMoney, nextLevelText, xpText } from "../words";
import { awardHtml, awardsHtml } from "./awards";
import { renderGamifBattle, renderGamifFame, renderGamifLeague, renderGamifQuests } from "./contests";

/**
 * Handed along with the locked badges; `EARNED` spreads it, replaces `desc` and adds `earned`.
 */
const GOAL = { emoji: "🏅", label: "Значок", desc: "Следующая цель" };
const EARNED = { ...GOAL, desc: "Награда получена", earned: "Получено" };

/**
 * An empty period counts as none because of `||`, so a state without a choice means the month.
 * `periodTabsHtml` marks its tab from here.
 */
export function chosenPeriod(state: AppState): string {
  return state.portalGamifPeriod || "month";
}

/**
 * The tabs are the entries of `GAMIF_PERIOD_LABEL`, so a period added there appears here without a
 * change.
 */
export function periodTabsHtml(state: AppState): Html {
  const choices = Object.entries(GAMIF_PERIOD_LABEL).map(([value, label]) => ({ value, label }));
  return segmentsHtml({ label: "Период", mark: "data-gamif-period", chosen: chosenPeriod(state), choices });
}

/**
 * In somebody else's cabinet (`portalAs`) only the previewed employee is read, with no fallback,
 * so that your own qualification never stands in their place. In your own, `profile` serves until
 * `portalEmployee` is there.
 */
function qualificationOf({ portalAs, portalPreviewEmployee, portalEmployee, profile }: AppState): string {
  const { level_code, levelCode, level } = asRecord(portalAs ? portalPreviewEmployee : (portalEmployee ?? profile));
  // The first of the three that is neither null nor undefined decides.
  const code = asText(level_code ?? levelCode ?? level);
  // A code that `levelOfCode` has no answer for is shown as it came; with no code at all the text
  // points to the photographer's profile.
  return code ? levelOfCode(code) || code : "В профиле фотографа";
}

function levelHtml({ level, xp }: GameProfile, state: AppState): Html {
  // At the top level the bar is full whatever `progress` says. One value feeds both
  // `aria-valuenow` and the meter, so that what is read aloud and what is drawn agree.
  const progress = level.max ? 100 : level.progress;
  return html`<section class="panel card stack">
    <div class="game-line">
      <span class="game-sign is-large game-crest tone-violet">${level.emoji || "🐣"}<b>${level.level}</b></span>
      <span class="game-words">
        <span class="note">Игровой уровень · XP</span> <b class="title">${level.title || "Начало пути"}</b>
        <span class="caption">${level.max ? "Максимальный игровой уровень" : nextLevelText(level) || "Продолжай работу и обучение"}</span>
      </span>
      <b class="amount">${xpText(xp)}</b>
    </div>
    <div role="progressbar" aria-label="Прогресс игрового уровня" aria-valuenow="${progress}">${meterHtml({ value: progress, of: 100, tone: "violet", size: "thick" })}</div>
    <div class="game-line">
      ${icon("briefcase")}
      <span class="game-words">
        <span class="caption">Рабочая квалификация</span> <b>${qualificationOf(state)}</b> <span class="note">Отдельно от игрового уровня</span>
      </span>
    </div>
  </section>`;
}

/**
 * `key` becomes the fold's `data-key`, its only identity in the markup. Keep it fixed between
 * renders and different from the others in `quietProfileHtml`.
 */
function foldHtml(key: string, title: string, note: HtmlValue, body: HtmlValue): Html {
  return html`<details class="panel game-fold" data-key="${key}">
    <summary><span>${title}</span> <span class="note">${note}</span>${icon("chevron-down")}</summary>
    <div class="stack">${body}</div>
  </details>`;
}

function recordsHtml({ streak, records }: GameProfile): Html {
  return factsHtml([
    ["Серия чеков", daysText(streak.current)],
    ["Рекорд серии", daysText(streak.longest)],
    ["Лучшая смена", cabinetMoney(records.bestShiftRub)],
  ]);
}

function contestsHtml({ league, cityBattle, fame }: GameProfile): Html {
  return html`<p class="muted">Текущие результаты действующих соревнований.</p>
    <div class="game-columns">${renderGamifLeague(league)}${renderGamifBattle(cityBattle)}</div>${renderGamifFame(fame)}`;
}

/** For `patch`, which leaves the folds as the person has them, and the period's card in its area. */
export function quietProfileHtml(profile: GameProfile, state: AppState): Html {
  const { achievements, locked, quests } = profile;
  // The goal with the highest `pct` is the nearest, and one without progress counts as 0: of 20,
  // none and 75 the last is taken. `toSorted` works on a copy, so `locked` keeps its own order for
  // the fold of all goals, where this badge appears again. With nothing locked `nearest` is
  // undefined and its panel is left out.
  const [nearest] = locked.toSorted((one, other) => (other.progress?.pct ?? 0) - (one.progress?.pct ?? 0));
  const earned = achievements.length
    ? awardsHtml(achievements, EARNED)
    : html`<p class="muted">Первые награды появятся здесь. Они не влияют на доступ к работе.</p>`;
  const goals = locked.length ? awardsHtml(locked, GOAL) : html`<p class="muted">Все доступные значки получены</p>`;
  return html`<header class="game-words">
      <span class="note">Личный прогресс</span> <h2 class="title">Твои достижения</h2>
      <p class="caption">Полученное остаётся с тобой. Следующую цель выбираешь ты.</p>
    </header>
    ${levelHtml(profile, state)}
    ${panelHtml({ title: "Уже получено", note: String(achievements.length), body: earned })}
    ${nearest && panelHtml({ title: "Ближайшая цель", body: awardHtml(nearest, GOAL), marks: { "data-key": "nearest" } })}
    ${foldHtml("goals", "Все цели", locked.length, [goals, renderGamifQuests(quests)])}
    ${foldHtml("records", "Серии и личные рекорды", "", recordsHtml(profile))}
    ${foldHtml("contests", "Соревнования", "По твоему выбору", contestsHtml(profile))}
    ${foldHtml("results", "Результаты работы за период", "", [periodTabsHtml(state), html`<div data-game-results></div>`])}`;
}
