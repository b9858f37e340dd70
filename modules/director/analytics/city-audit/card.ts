// One city of the audit. Scores, problems and advice are the server's, and are shown as they come.

import type { AuditedCity, AuditIssue, CityAuditMetrics } from "../../../../contracts/city-audit";
import type { Html } from "../../../../contracts/html";
import { type HtmlValue, html } from "../../../../lib/dom/html";
import { icon } from "../../../../lib/dom/icon";
import { rowName } from "../../../../lib/dom/row-name";
import { chipHtml } from "../../../../lib/screen/look/controls";
import { avatarHtml } from "../../../../lib/screen/look/person";
import type { Tone } from "../../../../lib/screen/look/tone";
import { pluralize, twoDigits } from "../../../../lib/text";
import { roubles } from "../../format";
import { cityNameHtml } from "../panels/frame";

/**
 * Looked up by the priority's key. A key outside this table gives undefined, so the chip is then
 * drawn with no tone of its own.
 */
const TONES: Readonly<Record<string, Tone>> = { critical: "bad", high: "warn", attention: "info", stable: "good" };
/**
 * Stands in when a row brings no riskMax. It agrees with the method text under the list: five
 * blocks of at most 3 points each make 15.
 */
const HIGHEST_RISK = 15;

type Metric = readonly [label: string, value: HtmlValue, hint?: HtmlValue];

/**
 * Tests the type and not truthiness, so that a real 0 is written as a figure: a share of 0 reads
 * "0%", while null and undefined give the absent text.
 */
function written(value: number | null | undefined, write: (value: number) => string, absent = "—"): string {
  return typeof value === "number" ? write(value) : absent;
}

const percent = (value: number) => `${value}%`;

function metricsHtml(metrics: readonly Metric[]): Html {
  return html`<dl class="city-audit-metrics">${metrics.map(
    ([label, value, hint]) =>
      html`<div><dt class="note">${label}</dt><dd><b>${value}</b>${hint && html`<small class="note">${hint}</small>`}</dd></div>`,
  )}</dl>`;
}

/**
 * The figures visible on a closed card. Counts that are undefined become 0, but the average and
 * the retention have no default and pass through written, because a 0 there would claim a measured
 * result.
 */
function mainMetrics(metrics: CityAuditMetrics): Metric[] {
  const { revenuePerHour = 0, revenuePerExit = 0, interviews = 0, newcomers = 0 } = metrics;
  // The cohort month gets no default here: the || further down turns an empty string into a dash
  // as well as undefined.
  const { firstDayPeople = 0, firstDayShifts = 0, matureCohortMonth } = metrics;
  return [
    ["₽ / час", roubles(revenuePerHour)],
    ["₽ / выход", roubles(revenuePerExit)],
    ["Собесы → новые", `${interviews} → ${newcomers}`],
    [
      "ПД · средний",
      written(metrics.firstDayAverage, roubles),
      `${firstDayPeople} чел. · ${firstDayShifts} ${pluralize(firstDayShifts, "смена", "смены", "смен")}`,
    ],
    ["До 5-й смены", written(metrics.matureRetention5Pct, percent, "Н/Д"), `когорта ${matureCohortMonth || "—"}`],
  ];
}

/**
 * Drawn only inside an open card. The leading point and the top person are hints to their figures,
 * so an absent name leaves the figure itself in place.
 */
function furtherMetrics(metrics: CityAuditMetrics): Metric[] {
  const { revenue = 0, people = 0, exits = 0, points = 0, topPoint, topPerson } = metrics;
  const { sleepers = 0, lateClosures = 0, openPastDays = 0 } = metrics;
  return [
    ["Оборот", roubles(revenue)],
    ["Людей / выходов", `${people} / ${exits}`],
    ["Точек", points, topPoint && `лидер: ${topPoint}`],
    ["Топ-точка", written(metrics.topPointShare, percent)],
    ["Топ-сотрудник", written(metrics.topPersonShare, percent), topPerson],
    ["Пиковый час", written(metrics.peakHour, (hour) => `${twoDigits(hour)}:00`)],
    ["Спящие", sleepers],
    ["Поздние / открытые", `${lateClosures} / ${openPastDays}`],
  ];
}

/**
 * The two captions appear for the main issue alone. Any field may be missing, even all three, and
 * a dash then holds its place. Keep the arrow function where further issues are mapped: passed
 * bare, this function would be given the index as isMain.
 */
function issueHtml({ title, reason, action }: AuditIssue, isMain = false): Html {
  return html`<div class="city-audit-issue">
    <div>${isMain && html`<span class="note">Основная ошибка</span>`}<b>${title || "—"}</b><p>${reason || "—"}</p></div>
    <div>${isMain && html`<span class="note">Действие на 7 дней</span>`}<p>${action || "—"}</p></div>
  </div>`;
}

/**
 * Takes the count without the main issue, which the closed card already shows. Three issues leave
 * two further ones, so the button reads "Ещё 2 · показатели"; with one or none it offers the
 * figures only.
 */
function toggleText(isOpen: boolean, furtherIssues: number): string {
  if (isOpen) return "Скрыть детали";
  return furtherIssues > 0 ? `Ещё ${furtherIssues} · показатели` : "Показатели и данные";
}

/**
 * Draws from the row and isOpen alone and keeps no state. The toggle carries city, not the title
 * on display, because the caller remembers open cards by that key; changing one side alone would
 * stop cards from opening.
 */
export function auditedCityHtml(row: AuditedCity, isOpen: boolean): Html {
  const { city, priority, riskScore = 0, riskMax = HIGHEST_RISK, metrics = {}, issues = [], dataQuality = [] } = row;
  const { leaderName, leaderAvatar, leaderScore } = metrics;
  // The server's order decides: its first issue becomes the main one and the rest wait for the
  // open card. With an empty list main is an empty object, so the block is still drawn, with
  // dashes.
  const [main = {}, ...further] = issues;
  // Without a priority the card takes the "stable" class, but no chip appears, since the chip also
  // needs the priority's label.
  const [title, level] = [row.title || city || "—", priority?.key ?? "stable"];
  // A flag without a label shows its key, so that a new kind of flag from the server is still
  // visible.
  const flags = dataQuality.map(({ key, label }) => html`<li>${label || key}</li>`);
  return html`<article class="card city-audit-card is-${level}" data-key="${city}"${rowName(title)}>
    <header>
      ${avatarHtml({ name: leaderName || title, photo: leaderAvatar?.trim() })}
      <div>
        <h4>${cityNameHtml(title)}${priority?.label && chipHtml(priority.label, TONES[level])}</h4>
        <p class="note"><span>${leaderName || "Руководитель не назначен"}</span> · <span>${written(leaderScore, (score) => `${score}/100`, "нет рейтинга")}</span></p>
      </div>
      <p class="city-audit-risk"><span class="note">риск</span> <strong class="figure">${riskScore}/${riskMax}</strong></p>
    </header>
    ${metricsHtml(mainMetrics(metrics))}${issueHtml(main, true)}
    <button class="btn btn-quiet btn-sm" type="button" data-city-audit-toggle="${city}" aria-expanded="${String(isOpen)}"
      >${toggleText(isOpen, further.length)}${isOpen ? icon("chevron-up") : icon("chevron-down")}</button>
    ${
      isOpen &&
      html`<div class="city-audit-details">
        ${metricsHtml(furtherMetrics(metrics))}${further.map((issue) => issueHtml(issue))}
        ${flags.length > 0 && html`<div class="note"><b>Качество данных</b><ul>${flags}</ul></div>`}
      </div>`
    }
  </article>`;
}
