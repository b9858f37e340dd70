// The network's pace in one line, and a city's on its card.
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import {
  cashPaceMoney,
  homeCashPaceDelta,
  homeCashPaceDeltaText,
  homeCashPaceTone,
} from "../../../lib/screen/cash-pace/delta";
import type { HomeCashPace, PaceCity } from "../../../lib/screen/cash-pace/record";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { meterHtml } from "../../../lib/screen/look/figures";
import type { Tone } from "../../../lib/screen/look/tone";
import { pluralize } from "../../../lib/text";
import "./pace.css";

/** Any takings at all show as a sliver. */
const LEAST_FILL = 0.02;

/**
 * The larger of the two fills the rail, so takings above the usual do not run over its end: 150
 * against 100 gives 150. The floor of 1 keeps the scale from being zero before the first takings.
 */
const scaleOf = (actual: number | null, expected: number) => Math.max(actual ?? 0, expected, 1);

function railHtml(actual: number | null, expected: number, tone: Tone): Html {
  const scale = scaleOf(actual, expected);
  // Small takings are raised to a fiftieth of the scale: 5 against an expected 1000 is drawn as
  // 20. Zero, a negative sum and an unknown one leave the rail empty.
  const value = actual && actual > 0 ? Math.max(actual, scale * LEAST_FILL) : 0;
  return meterHtml({ value, of: scale, mark: expected, tone });
}

function factHtml(label: HtmlValue, value: HtmlValue, className = ""): Html {
  return html`<p class="pace-fact"><span class="note">${label}</span><b class="${className}">${value}</b></p>`;
}

function targetHtml({ total, currencyCode }: HomeCashPace): HtmlValue {
  // Without a target the line is left out; a target of 0 would still be shown.
  if (total.target === null) return false;
  const money = (amount: number | null) => cashPaceMoney(amount, currencyCode);
  // Says why there is no hourly speed. Cities past their usual hours are named as the cause if
  // there are any, otherwise the pace is simply not calculated. It is used only when
  // `targetRequiredPerHour` is null.
  const unreachable =
    total.lateCities > 0
      ? `${total.lateCities} ${pluralize(total.lateCities, "город вышел", "города вышли", "городов вышли")} за обычное время`
      : "темп не рассчитан";
  const pace = total.targetRequiredPerHour === null ? unreachable : `${money(total.targetRequiredPerHour)}/ч`;
  const parts = [`нужно сейчас ${money(total.targetNeededNow)}`, `осталось ${money(total.targetRemaining)}`, pace];
  return html`<p class="pace-fact pace-goal"><b>Цель ${money(total.target)}</b><span class="note">${dotted(parts)}</span></p>`;
}

/** To every city's pace, with its target and the speed that it needs. */
function allCitiesHtml(): Html {
  return html`<a class="btn btn-quiet btn-sm pace-all" href="#analysis?tab=cash-pace" aria-label="Открыть Темп кассы в Анализе">Темп кассы${icon("arrow-right")}</a>`;
}

/**
 * Stands in for the whole summary, so the target line is gone too; only the way to the analysis
 * remains.
 */
function withoutBenchmarkHtml(verdict: string, note: string): Html {
  return html`<div class="pace-summary is-insufficient">${factHtml("Обычно сейчас", verdict)}<span class="note">${note}</span>${allCitiesHtml()}</div>`;
}

/**
 * Mixed currencies are ruled out first, because one sum over them would mean nothing, and then a
 * network without a benchmark. Everything below can therefore count on `total.expected` being a
 * number.
 */
export function paceSummaryHtml(record: HomeCashPace): Html {
  const { total, currencyCode } = record;
  if (record.mixedCurrency)
    return withoutBenchmarkHtml("По валютам отдельно", "Ориентир показан внутри карточек городов");
  if (total.expected === null || total.eligibleCities === 0)
    return withoutBenchmarkHtml("Мало данных", `Нужно минимум ${record.minimumSamples} закрытых дня на город`);
  // The comparison prefers `comparableActual`, while «Факт сети» prints the full `actual`. The
  // deviation therefore need not equal the difference between the two sums shown beside it.
  const fact = total.comparableActual ?? total.actual;
  const delta = homeCashPaceDelta(fact, total.expected);
  const tone = homeCashPaceTone(delta);
  const percent = typeof delta?.percent === "number" ? `${Math.abs(delta.percent)}%` : "—";
  // The sign is written by hand before an absolute sum, and the percentage goes without one: an
  // amount of −1500 at −12 percent reads as a minus, the money for 1500, then «12%». A difference
  // of zero gets a plus.
  const deviation = delta
    ? `${delta.amount >= 0 ? "+" : "−"}${cashPaceMoney(Math.abs(delta.amount), currencyCode)} · ${percent}`
    : "—";
  // The limits told to a screen reader come from the same `scaleOf` as the drawn rail, so both
  // describe one scale. An unknown fact is announced as 0.
  return html`<div class="pace-summary is-${tone}">
    ${factHtml("Обычно сейчас", cashPaceMoney(total.expected, currencyCode))}
    ${factHtml("Факт сети", cashPaceMoney(total.actual, currencyCode))}
    ${factHtml(`${total.eligibleCities}/${total.totalCities} городов`, deviation, `tone-${tone}`)}
    <div class="pace-rail" role="progressbar" aria-label="Сопоставимый факт относительно обычного сбора" aria-valuemin="0"
      aria-valuemax="${Math.round(scaleOf(fact, total.expected))}" aria-valuenow="${Math.round(fact ?? 0)}">${railHtml(fact, total.expected, tone)}</div>
    ${targetHtml(record)}
    ${allCitiesHtml()}
  </div>`;
}

export function paceLoadingHtml(): Html {
  return html`<p class="pace-state">${icon("activity")}<span>Считаю обычный сбор к этой минуте…</span></p>`;
}

/**
 * The key tells this line from the loading one, which has the same tag and class. The mark on the
 * button is what the retry action in `createCashPace` answers to.
 */
export function paceErrorHtml(message: string): Html {
  const retry = buttonHtml({
    label: "Повторить",
    icon: "refresh-cw",
    isSmall: true,
    marks: { "data-homeb-pace-retry": true },
  });
  return html`<p class="pace-state" data-key="error">${icon("cloud-off")}<span>${message}</span>${retry}</p>`;
}

/**
 * A city past its usual hours with something still to collect gets the warning instead of a speed.
 * If nothing remains, or the remainder is unknown, it falls through to the hourly need, and
 * without one there is no line.
 */
function cityTargetHtml({ late, targetRemaining, targetRequiredPerHour, currencyCode }: PaceCity): HtmlValue {
  if (late && (targetRemaining ?? 0) > 0)
    return html`<span class="pace-need" data-key="late">${icon("clock-alert")}обычное время сбора уже прошло</span>`;
  return (
    targetRequiredPerHour !== null &&
    html`<span class="pace-need">${icon("gauge")}нужно ${cashPaceMoney(targetRequiredPerHour, currencyCode)}/ч</span>`
  );
}

export function cityPaceHtml(city: PaceCity, minimumSamples: number): Html {
  const { actual, expected, currencyCode, sampleDays } = city;
  // A city that is not included gets this even when it has an expected sum. The rail is drawn
  // empty, as 0 of 1, and the note counts the days so far against the minimum, such as 2 of 3.
  if (!city.included || expected === null) {
    return html`<span class="pace-strip is-insufficient">
      <span class="pace-usual"><span>Обычно сейчас</span><b>Мало данных</b></span>
      ${meterHtml({ value: 0, of: 1 })}<span class="note">${sampleDays} из ${minimumSamples} дней минимум</span>
    </span>`;
  }
  const delta = homeCashPaceDelta(actual, expected);
  // One tone colours the strip, the verdict and the rail.
  const tone = homeCashPaceTone(delta);
  const verdict = html`<span class="tone-${tone}">${homeCashPaceDeltaText(delta, currencyCode, true)}</span>`;
  // Low confidence does not withhold the figures; it only adds a warning to the count of days.
  return html`<span class="pace-strip is-${tone}">
    <span class="pace-usual"><span>${city.asOfTime ? `Обычно к ${city.asOfTime}` : "Обычно сейчас"}</span><b>${cashPaceMoney(expected, currencyCode)}</b></span>
    ${railHtml(actual, expected, tone)}
    <span class="note">${dotted([verdict, city.lowConfidence ? `мало данных (${sampleDays} дн.)` : `${sampleDays} дн.`])}</span>
    ${cityTargetHtml(city)}
  </span>`;
}
