// A person in the ranking: on the podium, in a row, or without data.
import type { Html } from "../../../contracts/html";
import type { EmployeeRatingV2, LeaderCard } from "../../../contracts/rating";
import type { RosterEmployee } from "../../../contracts/team";
import { html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { componentLabel } from "../../../lib/domain/rating";
import { chipHtml } from "../../../lib/screen/look/controls";
import { panelHtml } from "../../../lib/screen/look/panels";
import { levelHtml, personHtml } from "../../../lib/screen/look/person";
import type { Standing, StandingRow } from "../../../lib/screen/look/podium";
import { gradeHtml } from "../../../lib/screen/rating/components";
import { pluralize } from "../../../lib/text";
import { EMP_LEVEL_SCALE, levelLabel, photoOf } from "../format";
import { type Entrant, type RankMetric, tmbMetricVal } from "./ranking";

/**
 * The same for every person in one drawing of the ranking, so that bars and captions can be
 * compared.
 */
interface RankContext {
  metric: RankMetric;
  /** The metric's highest value. */
  best: number;
  cityTitle: string;
}

/**
 * Shown as the Elo of anybody whose rating carries none.
 */
const FIRST_ELO = 1000;
/**
 * In percent of the full bar, so that a very low value is still visible.
 */
const SHORTEST_BAR = 3;

/**
 * The total score is not a component, so it has no label among theirs.
 */
export function metricLabel(metric: RankMetric): string {
  return metric === "score" ? "Общий балл" : componentLabel(metric);
}

/**
 * Four small figures, with the one the board is ranked by lit up. `third` differs by place:
 * efficiency on the podium, quality in a row. When the chosen metric is none of the four, such as
 * the total score, nothing is lit. A cell with no value shows a dash.
 */
function cellsHtml(rating: EmployeeRatingV2 | undefined, third: RankMetric, chosen: RankMetric): Html {
  const cell = (metric: RankMetric, caption: string, value: number | null = tmbMetricVal(rating, metric)) =>
    html`<span class="${classes(metric === chosen && "is-on")}"><span>${caption}</span><b>${value ?? "—"}</b></span>`;
  // The battle cell shows the Elo itself, not the component's score, so it is passed in and
  // bypasses the default value.
  const elo = rating?.components.battle?.details.elo ?? FIRST_ELO;
  return html`<span class="rank-cells">${[
    cell("plan", "План"),
    cell("reliability", "Надёжность"),
    cell(third, componentLabel(third)),
    cell("battle", "Elo", elo),
  ]}</span>`;
}

/**
 * The part that podium and row share. The figure has three cases: no rating gives the chip "нет
 * данных", a rating without this metric gives a dash, and otherwise the value is shown, 0
 * included. A level outside the scale gets no badge. `data-rank-person` carries the id that the
 * board's click handler uses to open the analysis.
 */
function standingOf({ employee, rating, value, place }: Entrant, { cityTitle }: RankContext): Standing {
  const { id, full_name, level_code } = employee;
  return {
    key: id,
    place,
    name: full_name,
    photo: photoOf(employee),
    badge: EMP_LEVEL_SCALE.includes(level_code) && levelHtml(levelLabel(level_code)),
    note: html`<span class="rank-note"><span>${cityTitle}</span>${rating && gradeHtml(rating)}</span>`,
    figure: rating ? (value ?? "—") : chipHtml("нет данных"),
    marks: { "data-rank-person": id, tabindex: "0", role: "button", "aria-description": "Анализ сотрудника" },
  };
}

export function podiumStanding(entrant: Entrant, context: RankContext): Standing {
  // Somebody without a rating still gets a full footer: "Уверенность низкая · 0 смен".
  const { confidenceLabel, exits = 0 } = entrant.rating ?? {};
  const footer = `Уверенность ${confidenceLabel || "низкая"} · ${exits} ${pluralize(exits, "смена", "смены", "смен")}`;
  const figureNotes = [metricLabel(context.metric), cellsHtml(entrant.rating, "efficiency", context.metric), footer];
  return { ...standingOf(entrant, context), figureNotes };
}

/**
 * A row without a rating gets neither a bar nor cells.
 */
export function rowStanding(entrant: Entrant, context: RankContext): StandingRow {
  const { rating, value } = entrant;
  if (!rating) return standingOf(entrant, context);
  // The bar is measured against the best value: with a best of 84, a value of 42 gives 50, while 1
  // rounds to 1 and is raised to 3. A missing value counts as 0 and also gets the shortest bar.
  // When the best is 0 the bar is 0, which avoids dividing by zero.
  const share = context.best > 0 ? Math.max(SHORTEST_BAR, Math.round(((value ?? 0) * 100) / context.best)) : 0;
  return { ...standingOf(entrant, context), share, aside: cellsHtml(rating, "quality", context.metric) };
}

export function leadersHtml(leaders: readonly LeaderCard[], roster: readonly RosterEmployee[]): Html {
  if (leaders.length === 0) return html``;
  const cards = leaders.map((leader) => {
    // The leader's card has no picture, so it is looked up in the roster by id. A leader who is
    // not there passes an empty object.
    const photo = photoOf(roster.find(({ id }) => id === leader.employeeId) ?? {});
    const person = personHtml({
      name: leader.name || "Руководитель",
      photo,
      note: `${leader.cityTitle} · текущий руководитель`,
    });
    // A score of 0 is shown as 0; only a missing one becomes a dash.
    return html`<div class="toolbar">${person}<span class="push"><strong class="figure">${leader.score ?? "—"}</strong><span class="note">/100</span></span>${gradeHtml(leader)}</div>`;
  });
  const note = "План города · покрытие · команда · удержание · дисциплина · зарубы";
  return panelHtml({ title: "Рейтинг руководителя города", note, body: cards });
}
