// «Города»: the month of every city that the person sees.
import type { CityLeague, LeagueCity } from "../../../contracts/analysis";
import type { CityRecord } from "../../../contracts/city";
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { html, typed } from "../../../lib/dom/html";
import { monthLabelRu, WEEKDAYS_SHORT } from "../../../lib/domain/calendar";
import { cityDot, cityFacts } from "../../../lib/domain/city";
import { withQuery } from "../../../lib/net/api";
import { asFigure, asNumber, asNumbers, asRecord, asRecords, asText } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { finSparkline } from "../../../lib/screen/charts/sparkline";
import { hintIcon } from "../../../lib/screen/hint-icon";
import { boardHtml, boardRowHtml, groupHeadHtml } from "../../../lib/screen/look/board";
import { changeHtml, meterHtml, stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { createRead } from "../../../lib/screen/read";
import { pluralize } from "../../../lib/text";
import { checkWarningHtml } from "../checks/warning";
import type { Analysis, Tab } from "../context";
import { exitsText, moneyText } from "../days/words";
import { createOwnPlace } from "../own-place";
import { type Standing, standingsOf } from "./standing";

const FAILED = "Не удалось загрузить данные";
const HINT =
  "Города по сбору за месяц, без допродаж. Линия — сбор по дням, процент — оборот к тем же дням прошлого месяца. Суммы разных валют не складываются.";

/** A city whose currency the reply does not name counts in its own. */
function parseLeague(reply: Reply, asked: { month: string; known: readonly CityRecord[] }): Omit<CityLeague, "ok"> {
  // A reply without a list is a failure, not a month without cities. An empty list does pass, and
  // contentHtml answers it with its own message.
  if (!Array.isArray(reply.cities)) throw new Error(FAILED);
  const cities = asRecords(reply.cities).map((row) => {
    // The cast checks nothing at run time, which is why the figures used for sums and comparisons
    // are read again from the raw row below.
    const city = row as unknown as LeagueCity;
    const { eligibleHours, eligible, total } = asRecord(row.timeCoverage);
    // The spread comes first, so the three figures that were read as numbers replace the raw ones,
    // while the rest of the coverage stays as it was sent.
    const timeCoverage = {
      ...city.timeCoverage,
      eligibleHours: asNumber(eligibleHours),
      eligible: asNumber(eligible),
      total: asNumber(total),
    };
    const currencyCode = city.currencyCode || cityFacts(asked.known, asText(row.city)).currency;
    // Order matters here too: the raw city goes in first and the parsed fields overwrite it.
    // Counts and sums go through asNumbers, while rates, trend and weekdays go through asFigure,
    // since for them null means "not known" and is told apart from 0 later on.
    return {
      ...city,
      ...asNumbers(row, ["exits", "revenue", "daysActive", "people", "points", "currentSame", "prevSame"]),
      bestWeekday: asFigure(row.bestWeekday),
      worstWeekday: asFigure(row.worstWeekday),
      trendPct: asFigure(row.trendPct),
      revPerHour: asFigure(row.revPerHour),
      revPerExit: asFigure(row.revPerExit),
      currencyCode,
      timeCoverage,
      daily: city.daily ?? [],
    };
  });
  // The month named in the reply wins over the one asked for, so the caption agrees with the
  // figures under it.
  return { month: asText(reply.month) || asked.month, cities };
}

function citiesText(count: number): string {
  return `${count} ${pluralize(count, "город", "города", "городов")} в работе`;
}

/**
 * The first tile is always there. The leader and the weakest city get a tile only when the
 * standing has found one, so the strip holds from one to three.
 */
function networkTiles({ currency, active, takings, pace, leader, weakest }: Standing, month: string): Tile[] {
  const money = (amount: number | null) => moneyText(amount, currency);
  const tiles: Tile[] = [
    {
      caption: `Сеть · ${monthLabelRu(month)}`,
      icon: "network",
      tone: "info",
      size: "hero",
      figure: money(takings),
      change: changeHtml(pace),
      note: `${citiesText(active.length)}${pace === null ? "" : " · темп к прошлому месяцу"}`,
    },
  ];
  if (leader) {
    // A leader with 300 of 1200 gives 25%. With takings of 0 the division has no useful result,
    // but the next line then picks the other text and this one is not shown.
    const share = `${money(leader.revenue)} · ${Math.round((leader.revenue / takings) * 100)}% сети`;
    const note = takings > 0 ? share : "сбора ещё нет";
    tiles.push({ caption: "Лидер", icon: "crown", tone: "gold", figure: typed(leader.title), note });
  }
  if (weakest) {
    const note = `${money(weakest.revPerHour)}/ч — худшая эффективность`;
    tiles.push({ caption: "Слабое звено", icon: "link-2-off", tone: "warn", figure: typed(weakest.title), note });
  }
  return tiles;
}

/** The server counts weekdays from Sunday. */
function weekdayName(weekday: number): string {
  // Shifts a week that starts on Sunday to one that starts on Monday: Sunday, 0, becomes 6 and
  // Monday, 1, becomes 0. A number outside the week still lands inside it if positive, and the
  // fallback covers the rest.
  return WEEKDAYS_SHORT[(weekday + 6) % 7] ?? "";
}

function weekdaysHtml({ bestWeekday: best, worstWeekday: worst }: LeagueCity): Html | false {
  // Without a strongest day nothing is shown, not even a known weakest one. Null is compared
  // explicitly because 0 is a real day, Sunday.
  if (best === null) return false;
  const weak = worst !== null && html` <span class="muted"><span>${weekdayName(worst)}</span>↓</span>`;
  return html`<span title="Сильный/слабый день недели"><span>${weekdayName(best)}</span>↑${weak}</span>`;
}

function cityHtml(city: LeagueCity, { currency, leader }: Standing): Html {
  const { exits, revenue, daysActive, people, points, revPerHour, revPerExit, trendPct, daily } = city;
  const money = (amount: number) => moneyText(amount, currency);
  // A city without exits keeps its row, but gets words in place of the counts, a meter in place of
  // the line and a dash for the amount.
  const isQuiet = exits === 0;
  // A city without points leaves false in the list, and the filter below drops it before the parts
  // are joined.
  const counts = [exitsText(exits), `${daysActive} дн`, `${people} чел`, points > 0 && `${points} тчк`];
  // Before the first check of a month both are 0, which says nothing yet.
  const rates = [revPerHour ? `${money(revPerHour)}/ч` : "", revPerExit ? `${money(revPerExit)}/вых` : ""];
  // An unknown trend does not count as falling, so the line is then drawn in the good tone.
  const isFalling = trendPct !== null && trendPct < 0;
  const trace =
    !isQuiet && daily.some((amount) => amount > 0)
      ? html`<span class="analysis-trace ${isFalling ? "tone-warn" : "tone-good"}" title="Сбор по дням месяца">${finSparkline(daily)}</span>`
      : html`<span class="analysis-trace">${meterHtml({ value: revenue, of: leader?.revenue ?? 0 })}</span>`;
  // The row carries the city's code in data-open-city, which the open-city action bound in
  // createCities receives as its argument.
  const row = boardRowHtml({
    key: city.city,
    title: html`${cityDot(city.city)} ${typed(city.title)}`,
    note: isQuiet ? "выходов нет" : counts.filter(Boolean).join(" · "),
    opens: { "data-open-city": city.city, title: "Открыть «Дни» этого города" },
    cells: [
      trace,
      html`<span title="К прошлому месяцу на эту же дату">${changeHtml(trendPct)}</span>`,
      weekdaysHtml(city),
      html`<span class="note analysis-rates">${rates.map((rate) => rate && html`<span>${rate}</span>`)}</span>`,
      html`<b class="amount">${isQuiet ? "—" : money(revenue)}</b>`,
    ],
  });
  // The warning follows the row as its sibling and is empty for a city without orphaned checks.
  // Its money is in the standing's currency, like the row's.
  return html`${row}${checkWarningHtml(city.checkConsistency, money)}`;
}

/**
 * The first standing is the network's and is listed without a heading. Each of the others starts
 * with a heading that carries its own sum, so no amount in another currency seems to belong to the
 * total above. Every row gets its own standing, as the meter measures against that standing's
 * leader.
 */
function leagueHtml([network, ...others]: readonly Standing[]): Html {
  const cities = (standing: Standing) => standing.cities.map((city) => cityHtml(city, standing));
  return boardHtml({
    label: "Лига городов",
    columns: "clamp(5rem, 32vw - 16rem, 13rem) 3.5rem 4.5rem clamp(6.5rem, 32vw - 12rem, 12rem) 7rem",
    filters: html`<h3 class="analysis-heading">Лига городов ${hintIcon(HINT)}</h3><span class="note">по сбору, без допродаж · нажатие открывает «Дни» города</span>`,
    rows: [
      network && cities(network),
      others.map((standing) => [
        groupHeadHtml({
          key: standing.currency,
          name: "В другой валюте",
          note: `${moneyText(standing.takings, standing.currency)} · вне суммы сети`,
        }),
        cities(standing),
      ]),
    ],
  });
}

function contentHtml({ cities, month }: Omit<CityLeague, "ok">, currency: string): Html {
  // True for an empty list as well, so a reply without cities gets the same message. Only exits
  // decide: a month with takings but no exits is shown as empty too.
  if (cities.every(({ exits }) => exits === 0)) {
    const title = "За этот месяц выходов нет ни в одном городе";
    return html`<div class="panel">${emptyHtml({ icon: "calendar-off", title, text: "Выбери другой месяц." })}</div>`;
  }
  const standings = standingsOf(cities, currency);
  // The tiles describe the first standing alone, the one in the chosen city's currency; the table
  // below takes them all.
  return html`${stripHtml(networkTiles(standings[0], month))}${leagueHtml(standings)}`;
}

export function createCities(analysis: Analysis): Tab {
  const { host, page } = analysis;
  const place = createOwnPlace();
  const league = createRead(host, {
    url: () => withQuery("/api/analysis/cities", { month: analysis.month() }),
    bare: true,
    // The month and the known cities are read when the reply is parsed. They are the fallback for
    // a reply that names no month, or a row that names no currency.
    parse: (reply) => parseLeague(reply, { month: analysis.month(), known: host.state.cities }),
    onNews: analysis.repaint,
    notice: place.notice,
    failure: FAILED,
  });

  async function openCity(code: string): Promise<void> {
    // A city that is already chosen skips the selection and opens its days at once. For another
    // one the days open only after select has finished and given a true result; otherwise the
    // person stays on this tab.
    if (code === host.city.code() || (await host.city.select(code))) analysis.openTab("days");
  }

  // Bound to the whole page, not to this tab's own place, so a data-open-city mark works anywhere
  // on the page.
  bindActions(host, page, { click: { "open-city": openCity } });

  return {
    id: "cities",
    label: "Города",
    // With a single city there is nothing to compare, and the tab is not offered. The list is read
    // on each call, so the answer follows the state.
    isAllowed: () => host.state.cities.length > 1,
    liveCity: () => "",
    read: league,
    // The currency is taken from the chosen city on each paint, so choosing a city with another
    // currency regroups the same data without a new request. Before there is data the place is
    // shown empty.
    paint: (element) => place.show(element, league.data ? contentHtml(league.data, host.city.currency()) : html``),
  };
}
