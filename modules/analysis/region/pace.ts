/*
 * Draws the panel about people, hours, checks and the trend of turnover for the whole region.
 * Almost everything here depends on whether the region has one currency or several. With one,
 * counts are joined by amounts per exit, per hour and per check; with several, those amounts give
 * way to words that point to the strips by currency. Counts such as exits, hours and people are
 * shown either way.
 */
import type { RegionAnalysis } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import { stripHtml, type Tile } from "../../../lib/screen/look/figures";
import { panelHtml } from "../../../lib/screen/look/panels";
import { pluralize } from "../../../lib/text";
import { moneyText } from "../days/words";
import { changeOrNoneHtml, hoursNumber, pointsText, traceHtml } from "./words";

type Region = RegionAnalysis["regional"];

/** Money of several currencies has no sum and no mean. */
function currencyOf({ mixedCurrency, currencyBuckets }: Region): string | undefined {
  // Undefined stands for several currencies, and callers test it before they print an amount. A
  // region without any bucket falls back to roubles.
  return mixedCurrency ? undefined : (currencyBuckets[0]?.currencyCode ?? "RUB");
}

/** Whatever is of one currency alone says of which, where the region has several. */
function inCurrency(words: string, { mixedCurrency, currencyBuckets }: Region): string {
  // With several currencies the first bucket names the figure: if its code is KZT, the plan is
  // headed «План городов · KZT». With one currency, or without a bucket, the words stay as they
  // are.
  const code = mixedCurrency && currencyBuckets[0]?.currencyCode;
  return code ? `${words} · ${code}` : words;
}

function tilesOf(region: Region): Tile[] {
  const { monthly } = region;
  const { timeCoverage: time, checkConsistency } = monthly;
  const currency = currencyOf(region);
  // Called only in branches where a currency is known, so no mixed amount gets printed.
  const money = (amount: number | null) => moneyText(amount, currency);
  const apart = "экономика выше по валютам";
  // The plan tile tells a missing share, shown as a dash, from a share of 0%. The tile of checks
  // turns to a warning as soon as there is one orphan.
  return [
    {
      caption: "Выходы",
      icon: "footprints",
      tone: "info",
      figure: formatNumber(monthly.exits),
      note: currency ? `${money(monthly.revPerExit)} / выход` : apart,
    },
    {
      caption: "Учтённые часы",
      icon: "clock-3",
      tone: "violet",
      figure: hoursNumber(monthly.hours),
      note: currency ? `${money(time.rate)} / час · ${time.eligible} из ${time.total} выходов` : apart,
    },
    {
      caption: "Средний чек",
      icon: "receipt",
      tone: checkConsistency.orphanCount > 0 ? "warn" : "good",
      figure: currency ? money(monthly.avgCheck) : "по валютам",
      note: `${formatNumber(monthly.checkCount)} ${pluralize(monthly.checkCount, "исходный чек", "исходных чека", "исходных чеков")}`,
    },
    {
      caption: "Люди",
      icon: "users",
      tone: "warn",
      figure: formatNumber(monthly.people),
      note: pointsText(monthly.points),
    },
    {
      caption: inCurrency("План городов", region),
      icon: "target",
      tone: "bad",
      figure: monthly.planPct === null ? "—" : `${monthly.planPct}%`,
      note: `${monthly.goalCities} из ${monthly.totalCities} с планом`,
    },
  ];
}

export function paceHtml(region: Region): Html {
  const { monthly, daily } = region;
  const currency = currencyOf(region);
  const money = (amount: number) => moneyText(amount, currency);
  // A missing trend is not a falling one, so the line then keeps its neutral tone.
  const isFalling = monthly.trendPct !== null && monthly.trendPct < 0;
  // Takings and both forecasts appear together or not at all, because each of them is a sum over
  // the region.
  const trend = currency
    ? html`<strong class="figure">${money(monthly.revenue)}</strong>
        <span class="note">прогноз ${money(monthly.forecastRevenue)} · ЗП прогноз ${money(monthly.salaryForecast)}</span>`
    : html`<strong class="figure">по валютам</strong> <span class="note">Денежные итоги разделены по валютам выше</span>`;
  // The words about the previous month are added only when there is a change to compare. The trace
  // is drawn even with several currencies, and its caption then names the first one.
  return panelHtml({
    title: "Люди, время и качество сбора",
    icon: "gauge",
    note: html`${changeOrNoneHtml(monthly.trendPct)} ${monthly.trendPct !== null && inCurrency("к прошлому месяцу", region)}`,
    body: html`${stripHtml(tilesOf(region), { isCompact: true })}
      <div class="analysis-trend"><div><span class="caption">${inCurrency("Динамика оборота", region)}</span><p>${trend}</p></div>${traceHtml(
        daily.map(({ oborot }) => oborot),
        isFalling ? "bad" : "info",
      )}</div>`,
  });
}
