// Where a rating has come from, and where it could go.
import type { Html } from "../../../contracts/html";
import type { EmployeeRatingV2, RatingRole, RatingSnapshot } from "../../../contracts/rating";
import { html } from "../../dom/html";
import { dottedDate } from "../../domain/dates";
import { sumOf } from "../../domain/money";
import { clampScore, componentLabel, formulaName } from "../../domain/rating";
import { lineChartHtml } from "../charts/line";
import { panelHtml } from "../look/panels";
import { signed } from "./components";

/**
 * Expects the newest snapshot first and draws from the oldest to the newest.
 */
export function historyChartHtml(history: readonly RatingSnapshot[], role: RatingRole): Html {
  // If no snapshot names a role, all of them are taken as the asked role's. As soon as one does,
  // those without a role are left out.
  const knowsRoles = history.some(({ role_key }) => role_key);
  // `filter` has already made a new array, so `reverse` does not touch the caller's history.
  // Scores of 80, 75 and 70 become 70, 75 and 80, and the change in the note is +10.
  const items = history.filter(({ role_key }) => !knowsRoles || role_key === role).reverse();
  if (items.length === 0) return html`<p class="card note">История появится после первого снимка рейтинга</p>`;
  const values = items.map(({ score }) => clampScore(score));
  // The axis has room for the first five characters of the date only; the title keeps it whole.
  const points = items.map(({ snapshot_date, period_to }) => {
    const date = dottedDate(snapshot_date || period_to);
    return { label: date.slice(0, 5), title: date || "Снимок" };
  });
  // The change is between the first and the last shown snapshot, not between neighbours. With a
  // single snapshot it is +0. The foot names the formula of the newest one.
  return panelHtml({
    title: "Динамика по замороженным снимкам",
    note: html`<span>${signed((values.at(-1) ?? 0) - (values[0] ?? 0))} <span>${`за ${items.length} сним.`}</span></span>`,
    body: lineChartHtml({
      label: "История рейтинга",
      points,
      series: [{ label: "Рейтинг", tone: "info", values }],
      format: (score) => `${score}/100`,
    }),
    foot: formulaName(items.at(-1)?.basisLabel ?? ""),
  });
}

/**
 * The list keeps the order of the reply, and the numbers are places in it. An empty label falls
 * back to the component's own name.
 */
export function recommendationsHtml({ recommendations }: EmployeeRatingV2): Html {
  if (recommendations.length === 0) return html`<p class="card note">Явных просадок нет — удерживай стабильность</p>`;
  const items = recommendations.map(
    ({ component, label, currentScore, targetScore, potentialPoints, action }, place) => html`<li>
      <span class="count">${place + 1}</span>
      <span class="rating-advice-text"><span><b>${label || componentLabel(component)}</b> ${clampScore(currentScore)} → ${clampScore(targetScore)}</span><span class="note">${action || "Поднять показатель"}</span></span>
      ${signed(potentialPoints)}
    </li>`,
  );
  // The total adds up the same points that stand at the single items: 3 and 5 give "+8".
  // `parseRating` lets none below zero through, so the fixed plus sign holds.
  return panelHtml({
    title: "ТОЧКИ РОСТА",
    note: `Потенциал +${sumOf(recommendations, ({ potentialPoints }) => potentialPoints)} балл.`,
    body: html`<ol class="rating-advice">${items}</ol>`,
    foot: "Прогноз по текущей формуле, не обещание места",
  });
}
