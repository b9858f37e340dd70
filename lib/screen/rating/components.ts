// A rating's score and what it is made of, the same for the manager and for the photographer.
import type { Html } from "../../../contracts/html";
import type { EmployeeRatingV2, PersonRating, RatingComponent, RatingRole } from "../../../contracts/rating";
import { dotted } from "../../dom/dotted";
import { type HtmlValue, html } from "../../dom/html";
import { icon } from "../../dom/icon";
import { classes } from "../../dom/marks";
import { clampScore, componentLabel } from "../../domain/rating";
import { chipHtml } from "../look/controls";
import { meterHtml } from "../look/figures";
import type { Tone } from "../look/tone";
import "./rating.css";

/**
 * Keyed by the component keys that come with a rating. A key that is not listed still gets an
 * icon, through `UNKNOWN_LOOK` in `componentIcon`, so a new component needs no entry here to be
 * drawn.
 */
const LOOKS: Readonly<Record<string, { icon: string }>> = {
  plan: { icon: "target" },
  reliability: { icon: "shield-check" },
  efficiency: { icon: "zap" },
  quality: { icon: "gem" },
  battle: { icon: "swords" },
  growth: { icon: "trending-up" },
  coverage: { icon: "calendar-check" },
  team: { icon: "users" },
  retention: { icon: "user-check" },
  discipline: { icon: "clock-3" },
};
const UNKNOWN_LOOK = { icon: "circle-dot" };
/**
 * Grades outside this table are drawn "muted" by `gradeHtml`; among them is "new", which
 * `parseGrade` puts in for an empty grade.
 */
const GRADE_TONES: Readonly<Record<string, Tone>> = { top: "gold", strong: "good", steady: "info", growing: "copper" };

export function componentIcon(key: string): string {
  return (LOOKS[key] ?? UNKNOWN_LOOK).icon;
}

/** Somebody who both shoots and leads is shown as a photographer. */
export function shownEntry({
  photographer,
  leader,
}: PersonRating): { entry: EmployeeRatingV2; role: RatingRole } | undefined {
  // With neither entry the result is undefined, so callers have to handle a person without a
  // rating.
  return photographer
    ? { entry: photographer, role: "photographer" }
    : leader && { entry: leader, role: "city_leader" };
}

export function gradeHtml({ grade, gradeLabel }: Pick<EmployeeRatingV2, "grade" | "gradeLabel">): Html {
  return chipHtml(gradeLabel, GRADE_TONES[grade] ?? "muted");
}

/**
 * Only a null or undefined score becomes a dash; a real 0 is shown as 0.
 */
export function scoreHeadHtml(entry: EmployeeRatingV2, caption: HtmlValue, notes: readonly string[]): Html {
  return html`<header class="rating-head">
    <p class="caption">${caption}</p>
    <h3><span class="rating-score">${entry.score ?? "—"}</span><span class="note">/100</span>${gradeHtml(entry)}</h3>
    <p class="note">${dotted(notes)}</p>
  </header>`;
}

/**
 * The minus is a typographic one, so the number is negated before it is written: -3 gives "−3", 4
 * gives "+4". Zero counts as no loss and comes out as "+0" in the good tone.
 */
export function signed(change: number): Html {
  return html`<b class="rating-change ${change < 0 ? "tone-bad" : "tone-good"}">${change < 0 ? `−${-change}` : `+${change}`}</b>`;
}

/**
 * Each entry is keyed by its number of days. For "30" with 10 mature, 8 retained and a score of
 * 80, the text is "30д 8/10 · 80".
 */
function cohortsHtml({ available, details: { cohorts = {} } }: RatingComponent): Html {
  if (!available) return html`<span class="note">Нет зрелой когорты 30/60/90 дней</span>`;
  return html`${Object.entries(cohorts).map(
    ([days, { mature, retained, score }]) =>
      html`<span class="note" title="${`Зрелая когорта: ${mature}, удержаны: ${retained}`}"><b>${`${days}д`}</b> ${retained}/${mature} · ${clampScore(score)}</span>`,
  )}`;
}

function cardHtml(key: string, component: RatingComponent, targets?: Readonly<Record<string, number>>): Html {
  const { score, weight, available, details } = component;
  // `||` and not `??`, because `parseDetails` turns a missing label into an empty string.
  const label = key === "quality" ? details.metricLabel || "Стабильность и качество продаж" : componentLabel(key);
  const shown = targets?.[key] ?? clampScore(score);
  // Only an explicit false counts as lacking photos; `parseDetails` reads a missing flag as true.
  const lacksPhotos = key === "quality" && details.photographicQualityAvailable === false;
  // An unavailable component gets just the neutral-estimate words, even if its photos are lacking
  // as well.
  const caveat = available ? lacksPhotos && "без фотооценок" : "нейтральная оценка, мало данных";
  // Without a target, an unavailable component leaves the meter at 0 whatever its score, to agree
  // with the "Н/Д" in the card's head. An available one with a null score has a dash there
  // instead.
  const gauge =
    targets?.[key] === undefined
      ? meterHtml({ value: available ? shown : 0, of: 100 })
      : html`<input type="range" min="0" max="100" step="1" value="${clampScore(score)}" aria-label="${`Цель ${label}`}" data-rating-sim-target="${key}">`;
  return html`<li class="${classes("rating-card", !available && "is-estimate", score === null && "is-missing")}" data-key="${key}" data-rating-component="${key}">
    <span class="rating-card-head">${icon(componentIcon(key))}<span>${label}</span><b>${available ? (score === null ? "—" : shown) : "Н/Д"}</b></span>
    ${gauge}
    <span class="note"><span>${`Вес ${weight}%`}</span>${caveat && html` · <span>${caveat}</span>`}</span>
    ${key === "retention" && cohortsHtml(component)}
  </li>`;
}

/** A component that has one of the `targets` shows it on a slider. */
export function componentCardsHtml({ components }: EmployeeRatingV2, targets?: Readonly<Record<string, number>>): Html {
  // The cards stand in the order of the keys in `components`; nothing sorts them.
  return html`<ul class="rating-cards">${Object.entries(components).map(([key, component]) => cardHtml(key, component, targets))}</ul>`;
}
