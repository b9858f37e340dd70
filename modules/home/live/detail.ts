// One city of the live board in full. The card of a city's day shows it too, so it needs nothing of a mounted Home.
import type { Html } from "../../../contracts/html";
import type { LiveBoardCity } from "../../../contracts/live-board";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { chipHtml } from "../../../lib/screen/look/controls";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";
import {
  LEVEL_COUNTS,
  lagTone,
  liveAgo,
  liveRiskTone,
  moneyIn,
  pctIfKnown,
  RISK_LABELS,
  tnFloat1,
  tnInt,
  tnPct,
  tnPct1,
} from "./format";
import "./detail.css";

/**
 * The feed keeps the reply's order and is cut from the front, so that order decides which ten
 * checks are seen.
 */
const LIVE_FEED_LIMIT = 10;

/**
 * Label, value, then an optional note and tone. The order matters, as `metricsHtml` takes them
 * apart by position.
 */
type Metric = readonly [label: string, value: string, note?: HtmlValue, tone?: Tone];

/**
 * An empty or missing note leaves its whole element out, which is why the callers can pass the
 * empty text of `pctIfKnown` as it is.
 */
function metricsHtml(metrics: readonly Metric[]): Html {
  return html`<div class="tn-metrics">${metrics.map(
    ([label, value, note, tone]) =>
      html`<p><span class="caption">${label}</span><b class="${toneClass(tone)}">${value}</b>${note && html`<span class="note">${note}</span>`}</p>`,
  )}</div>`;
}

/**
 * Mixes the live figures with those of the sheet. `analysis`, `last_check` and `max_check` may be
 * missing, so they are read with `?.`, and their sums then become dashes.
 */
function dayMetrics(city: LiveBoardCity): Metric[] {
  const { tnMoney, tnMoneyOrDash, tnSigned, tnRate } = moneyIn(city.currencyCode);
  const { analysis, last_check: last, max_check: largest } = city;
  // The day's sum and plan use `tnMoney`, which writes a zero as a sum; `tnMoneyOrDash` turns a
  // zero into a dash. An unjudged forecast takes the "good" tone here, while the header shows no
  // risk chip for it. Cash is "bad" only below zero, so unknown cash is toned "good" beside its
  // dash.
  return [
    ["Сумма за день", tnMoney(city.fact), `${tnPct(city.percent)} · план ${tnMoney(city.plan)}`, "good"],
    [
      "Прогноз до конца",
      tnMoneyOrDash(city.forecast_total),
      `${tnPct(city.forecast_percent)} · ${tnSigned(city.forecast_gap)}`,
      liveRiskTone(city.risk_level) ?? "good",
    ],
    ["Темп чеков", `${tnFloat1(city.checks_per_hour)} чек/ч`, `сумма ${tnRate(city.sum_per_hour)}`, "warn"],
    ["Нужный темп", tnRate(city.needed_per_hour), "до плана"],
    ["Последний чек", tnMoneyOrDash(last?.amount), liveAgo(last?.minutes_ago) || "—"],
    ["Макс чек", tnMoneyOrDash(largest?.amount), largest?.author && typed(largest.author)],
    ["Средний чек", tnMoneyOrDash(city.avg_check), `${tnInt(city.check_count)} шт`],
    ["На 1 человека", tnMoneyOrDash(city.avg_per_person), "", "info"],
    [
      "Чистыми",
      tnMoneyOrDash(analysis?.cash),
      pctIfKnown(analysis?.cash_percent),
      (analysis?.cash ?? 0) < 0 ? "bad" : "good",
    ],
    ["КПД смены", tnMoneyOrDash(analysis?.avg_per_exit), "на выход"],
    ["ЗП+стаж", tnMoneyOrDash(analysis?.salary_total), pctIfKnown(analysis?.salary_percent)],
    ["Лаг данных", tnSigned(analysis?.data_lag), "live − Анализ", lagTone(analysis?.data_lag)],
  ];
}

/**
 * Without `has_data` a note replaces the whole table, so the rows below can read `sheet` without
 * guarding against its absence.
 */
function analysisHtml({ analysis: sheet, currencyCode }: LiveBoardCity): Html {
  if (!sheet?.has_data) return html`<p class="note">В сегодняшней строке листа пока нет данных</p>`;
  // `money` is the variant with the dash: a zero sum of the sheet reads «—», while counts written
  // with `tnInt` keep their 0.
  const { tnMoneyOrDash: money, tnSigned, tnRate } = moneyIn(currencyCode);
  // Percentages here are to one decimal, 12.34 becoming «12.3%», where the day's own are whole. A
  // lag above zero gets a plus sign. A score of null is tested separately, because `tnFloat1`
  // would write it as a number, and only the first of the reasons is shown.
  return metricsHtml([
    ["Сбор всего", money(sheet.analysis_sum), `live ${money(sheet.live_sum)}`],
    ["Чистыми в кассу", money(sheet.cash), pctIfKnown(sheet.cash_percent)],
    ["ЗП+стажировки", money(sheet.salary_total), `стаж ${money(sheet.intern_salary)}`],
    ["% ЗП", tnPct1(sheet.salary_percent), "от сбора"],
    ["Выходы", tnInt(sheet.exits), `риск-статусов ${tnInt(sheet.risk_status_count)}`],
    ["Часы и темп", `${tnFloat1(sheet.hours)} ч`, tnRate(sheet.sum_per_hour)],
    ["КПД смены", money(sheet.avg_per_exit), `чистыми/вых ${money(sheet.cash_per_exit)}`],
    ["Максимумы", money(sheet.max_collection), `ЗП ${money(sheet.max_salary)}`],
    ["Лаг live/Анализ", tnSigned(sheet.data_lag), pctIfKnown(sheet.data_lag_percent)],
    ["Риск-статусы", tnInt(sheet.risk_status_count), pctIfKnown(sheet.risk_status_percent)],
    [
      "Антирейтинг КПД",
      sheet.efficiency_score === null ? "—" : tnFloat1(sheet.efficiency_score),
      sheet.efficiency_reasons?.[0],
    ],
    ["Источник", sheet.date || "—", "лист заполнен"],
  ]);
}

function feedHtml({ feed, currencyCode }: LiveBoardCity): Html {
  // Covers both a missing feed and an empty one.
  if (!feed?.length) return html`<p class="note">Чеков пока нет</p>`;
  const { tnMoney } = moneyIn(currencyCode);
  // A check without an author is signed with its source.
  return html`<ul class="tn-feed">${feed
    .slice(0, LIVE_FEED_LIMIT)
    .map(
      ({ time, amount, author, source }) =>
        html`<li><span class="note">${time}</span>${typed(author || source)}<b>${tnMoney(amount)}</b></li>`,
    )}</ul>`;
}

/** Whoever shows it answers `data-tn-an-toggle`. */
export function tnCityDetailHtml(city: LiveBoardCity, analysisOpen = false): Html {
  // Undefined for a level that is unknown or absent. The risk chip is then left out, since
  // `RISK_LABELS` has texts for the three tones only.
  const tone = liveRiskTone(city.risk_level);
  // The sheet's table is built only while the section is open, so whoever handles the toggle has
  // to render the detail again with the other `analysisOpen`. `aria-expanded` is given as a word
  // because a closed section must say "false", not lack the attribute.
  return html`<div class="tn-detail">
    <header class="tn-detail-head">
      <div><h3 class="title">${city.title || city.key}</h3><span class="note">${[city.local_date, city.local_time].filter(Boolean).join(" · ")}</span></div>
      ${tone && chipHtml(RISK_LABELS[tone], tone)}${chipHtml(`${tnInt(city.exits)} вых`)}
    </header>
    <div class="tn-levels">${LEVEL_COUNTS.map(
      ([letter, level]) =>
        html`<p><span class="note" data-i18n-skip>${letter}</span><b>${tnInt(city.statuses?.[level])}</b></p>`,
    )}</div>
    ${metricsHtml(dayMetrics(city))}
    <section class="tn-analysis">
      <button class="tn-an-toggle" type="button" data-tn-an-toggle aria-expanded="${String(analysisOpen)}">${icon("chevron-right")}Анализ сегодня · из листа</button>
      ${analysisOpen && analysisHtml(city)}
    </section>
    <section class="tn-checks"><h4 class="caption">Лента последних чеков</h4>${feedHtml(city)}</section>
  </div>`;
}
