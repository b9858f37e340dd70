import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes } from "../../../lib/dom/marks";
import { BADGE_EMOJI, STEP_TITLES, stepTitle } from "../../../lib/domain/academy";
import { daysText } from "../../../lib/domain/counts";
import { formatNumber } from "../../../lib/domain/money";
import { tabsHtml } from "../../../lib/screen/look/controls";
import type { AcademyTab, LearnerState } from "./state";

const TABS: readonly { value: AcademyTab; label: string; icon: string }[] = [
  { value: "path", label: "Путь", icon: "route" },
  { value: "knowledge", label: "База знаний", icon: "search" },
  { value: "quiz", label: "Квиз", icon: "swords" },
  { value: "board", label: "Рейтинг", icon: "trophy" },
];

function badgeHtml(code: string): Html {
  const isKnown = Object.hasOwn(BADGE_EMOJI, code);
  return html`<span class="chip" title="${isKnown ? "Бейдж" : code}">${isKnown ? BADGE_EMOJI[code] : "🏅"}</span>`;
}

/** A learner without a streak may come without its record. */
const streakOf = ({ streak }: NonNullable<LearnerState["lp"]>) => streak?.current ?? 0;

function levelHtml(lp: NonNullable<LearnerState["lp"]>): Html {
  const { level, levelTitle, levelEmoji, xp } = lp;
  return html`<div class="acad-level">
    <span class="chip" title="${`${levelTitle || "Уровень знаний"} · ${xp || 0} XP`}">${levelEmoji || "🎓"} ${level || 1}</span>
    <button class="${classes("btn btn-sm", streakOf(lp) > 0 && "is-lit")}" type="button" data-acad-streak title="Серия обучения">🔥 ${streakOf(lp)}</button>
  </div>`;
}

export function headerHtml({ profile, lp }: LearnerState): Html {
  const step = profile?.rank || 1;
  return html`<div class="card acad-head">
    <span class="acad-crest" aria-hidden="true">🎓<b>${step}</b></span>
    <div class="acad-head-text">
      <h2>${profile?.rankTitle || stepTitle(step) || "Ученик"}</h2>
      <p>${dotted(`Ступень ${step} из 5 · ${profile?.points || 0} очков`)}</p>
    </div>
    ${lp && levelHtml(lp)}
    <span class="acad-steps" aria-hidden="true">${STEP_TITLES.map((_title, index) => html`<i class="${classes(index < step && "is-lit")}"></i>`)}</span>
    ${Boolean(profile?.badges.length) && html`<p class="acad-badges">${profile?.badges.map(badgeHtml)}</p>`}
  </div>`;
}

/** With the cabinet's board on: no crest, and the game folded away. */
export function quietHeaderHtml({ profile, lp }: LearnerState): Html {
  const title = profile?.rankTitle || stepTitle(profile?.rank || 1) || "Начало пути";
  return html`<div class="acad-quiet-head">
    <span class="caption">Рост в профессии</span>
    <h2>Твоё обучение</h2>
    <p>${`Учебная ступень: ${title}`}</p>
    ${
      lp &&
      html`<details class="panel acad-fold">
        <summary><span>Игровой прогресс</span>${icon("chevron-down", "fold-mark")}</summary>
        <div class="acad-fold-body"><p>${`${lp.level || 1} уровень знаний · ${formatNumber(Math.round(lp.xp || 0))} XP`}</p><p>${`Серия обучения: ${daysText(streakOf(lp))}`}</p></div>
      </details>`
    }
  </div>`;
}

export function academyTabsHtml(chosen: AcademyTab, isBuilt: (tab: AcademyTab) => boolean): Html {
  const choices = TABS.filter(({ value }) => isBuilt(value));
  return tabsHtml({ label: "Разделы Академии", mark: "data-acad-tab", chosen, choices });
}
