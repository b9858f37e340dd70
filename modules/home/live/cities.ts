// The live board's city tiles.
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import type { LiveBoardCity, LiveBoardReply } from "../../../contracts/live-board";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { classes } from "../../../lib/dom/marks";
import { citiesInUse } from "../../../lib/domain/cities-in-use";
import { cityDot, cityFacts } from "../../../lib/domain/city";
import { asNumber } from "../../../lib/parse";
import { chipHtml } from "../../../lib/screen/look/controls";
import { LEVEL_COUNTS, liveAgo, liveRiskTone, moneyIn, tnFloat1, tnInt, tnPct } from "./format";

/**
 * The position is the rank: "bad" is 0 and "good" is 3. `undefined` stands for a level that
 * `liveRiskTone` does not know, so an unjudged city comes after those to watch and before those on
 * schedule.
 */
const TONES_WORST_FIRST = ["bad", "warn", undefined, "good"];

/** The furthest behind its plan first. A city of the app's list shows also when the reply lacks it. */
export function tnSortedCities(reply: LiveBoardReply, known: readonly CityRecord[]): LiveBoardCity[] {
  // Gives a city the fields that the sorting and the tile need. Its plan of 0 sends a city that
  // the reply lacks behind those with a plan.
  const blank = (key: string): LiveBoardCity => {
    const title = known.find(({ code }) => code === key)?.title || key;
    return { key, title, currencyCode: cityFacts(known, key).currency, plan: 0, fact: 0, percent: 0 };
  };
  // The reply's cities go first and the first entry of a key is kept, so a blank never replaces
  // live figures. Fields of the reply are laid over the blank, and an entry with an empty key is
  // dropped.
  const merged = new Map<string, LiveBoardCity>();
  for (const city of [...reply.cities, ...citiesInUse(known).map(({ code }) => blank(code))]) {
    if (city.key && !merged.has(city.key)) merged.set(city.key, { ...blank(city.key), ...city });
  }
  // Gaps in two currencies say nothing about each other.
  const currencies = [reply.currencyCode, ...[...merged.values()].map((city) => city.currencyCode)];
  // Takes the tone and not the raw level, so "risk" and "behind" rank the same, and letter case
  // does not matter.
  const toneRank = (city: LiveBoardCity) => TONES_WORST_FIRST.indexOf(liveRiskTone(city.risk_level));
  // Each comparison counts only when those before it tie: having a plan, tone, currency, gap. The
  // reply's own currency leads the list, so between cities to watch, roubles with gaps of 50 and
  // 10 come before tenge with 9000. Every merged city's currency is in the list, so `indexOf`
  // always finds it.
  return [...merged.values()].sort(
    (first, second) =>
      Number(second.plan > 0) - Number(first.plan > 0) ||
      toneRank(first) - toneRank(second) ||
      currencies.indexOf(first.currencyCode) - currencies.indexOf(second.currencyCode) ||
      asNumber(second.gap_to_plan) - asNumber(first.gap_to_plan),
  );
}

function lineHtml(label: HtmlValue, value: HtmlValue): Html {
  return html`<span class="tn-line"><span>${label}</span><span>${value}</span></span>`;
}

export function cityTileHtml(city: LiveBoardCity, isActive: boolean): Html {
  const { tnMoney, tnMoneyOrDash, tnRate } = moneyIn(city.currencyCode);
  const { key, analysis, last_check: last } = city;
  const levels = LEVEL_COUNTS.map(([letter, level]) => `${letter} ${tnInt(city.statuses?.[level])}`).join(" · ");
  // An unknown age is an empty text and is filtered out, which leaves the sum without a dangling
  // separator. 125 minutes read «2 ч назад»; with no check, or one of 0, the line is a dash.
  const lastCheck = last?.amount ? [tnMoney(last.amount), liveAgo(last.minutes_ago)].filter(Boolean).join(" · ") : "—";
  return html`<button class="${classes("card tn-city", isActive && "is-active")}" type="button" data-record data-key="${key}" data-tn-city="${key}" aria-pressed="${String(isActive)}">
    <span class="tn-city-head">${cityDot(key)}<b>${city.title}</b><span class="note">${city.local_time}</span></span>
    <span class="tn-city-sum"><strong class="figure">${tnMoney(city.fact)}</strong>${chipHtml(`${tnInt(city.exits)} вых`)}</span>
    <span class="note" data-i18n-skip>${levels}</span>
    ${lineHtml("Последний", lastCheck)}
    ${lineHtml("Прогноз", chipHtml(`${tnMoneyOrDash(city.forecast_total)} · ${tnPct(city.forecast_percent)}`, liveRiskTone(city.risk_level)))}
    ${lineHtml("Темп", `${tnRate(city.sum_per_hour)} · ${tnFloat1(city.checks_per_hour)} чек/ч`)}
    ${lineHtml("Чистыми", tnMoneyOrDash(analysis?.cash))}
    ${lineHtml("КПД", `${tnMoneyOrDash(analysis?.avg_per_exit)} / вых`)}
    ${lineHtml(`Ср чек · ${tnInt(city.check_count)} шт`, tnMoneyOrDash(city.avg_check))}
    ${lineHtml("На 1 чел", tnMoneyOrDash(city.avg_per_person))}
  </button>`;
}
