/*
 * Builds the rating block of the dialog from a person's rating: score, component cards, history
 * and recommendations, with the simulator's ready markup at the end. Which entry and role are
 * shown is settled once, and all parts are drawn from that choice.
 */
import type { Html } from "../../../contracts/html";
import type { EmployeeRatingV2, PersonRating } from "../../../contracts/rating";
import { dotted } from "../../../lib/dom/dotted";
import { html } from "../../../lib/dom/html";
import { formulaName } from "../../../lib/domain/rating";
import { componentCardsHtml, scoreHeadHtml, shownEntry } from "../../../lib/screen/rating/components";
import { historyChartHtml, recommendationsHtml } from "../../../lib/screen/rating/progress";
import { pluralize } from "../../../lib/text";

const LEADER_BASIS =
  "Текущий руководитель · показатели города за выбранный период. Не личная историческая оценка всего срока.";

function detailHtml(entry: EmployeeRatingV2, version: string, sign: string): Html {
  const { rank, confidenceLabel, basis, exits, components } = entry;
  // Battles are optional. Without an Elo the whole battle fact is dropped, and the default of 0
  // wins matters just when an Elo has come without them.
  const { elo, wins = 0 } = components.battle?.details ?? {};
  const head = scoreHeadHtml(
    entry,
    html`<span>Объективный рейтинг</span> · <span>${formulaName(version || "v1")}</span>`,
    [rank ? `№${rank} в рейтинге` : "пока без места", `уверенность ${confidenceLabel || "низкая"}`],
  );
  // Zero or missing exits fall back to the plan's closed days, then to 0: exits of 0 with 12
  // closed days show 12.
  const facts = [
    `закрытых смен/дней: ${exits || components.plan?.details.closedDays || 0}`,
    elo !== undefined && `Elo ${elo} · ${wins} ${pluralize(wins, "победа", "победы", "побед")}`,
    `Ставка в ${sign} на баллы не влияет`,
  ].filter(Boolean);
  return html`<section class="card stack employee-rating-detail">
    ${head}${componentCardsHtml(entry)}
    ${basis === "current_city_leader" && html`<p class="note">${LEADER_BASIS}</p>`}
    <p class="note">${dotted(facts)}</p>
  </section>`;
}

export function ratingHtml(rating: PersonRating, sign: string, simulator: Html): Html {
  const shown = shownEntry(rating);
  // With no entry to show, the result is empty, simulator included, and the figures stand without
  // a rating.
  if (!shown) return html``;
  const { entry, role } = shown;
  return html`<div class="stack emp-an-rating" data-key="rating">
    ${detailHtml(entry, rating.ruleVersion, sign)}${historyChartHtml(rating.history, role)}${recommendationsHtml(entry)}${simulator}
  </div>`;
}
