/*
 * Turns one regional record into the row of five cards that heads the month. The split runs on
 * mixedCurrency: with one currency the turnover, net and transfer cards each take a single sum
 * from the kpis or totals, with several they take one sum for each currency bucket, and the plan
 * loses its percentage. The salary card lists its buckets either way. Without a summary the cards
 * are still drawn, with zero worked days.
 */
import type { Html } from "../../../contracts/html";
import type { RegionalRecord } from "../../../contracts/regional";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { formatNumber } from "../../../lib/domain/money";
import { planReached } from "../../../lib/domain/verdicts";
import { heroCardsHtml, meterHtml } from "../../../lib/screen/look/figures";
import { OWNERS } from "../../../lib/settings";
import { pluralize } from "../../../lib/text";
import { money } from "../format";
import { ledgerCurrency } from "./days";

type Amount = readonly [value: number | undefined, currency: string];

/** One line for each currency, for they have no common sum. */
function amountsHtml(amounts: readonly Amount[]): Html {
  // Reached in mixed currency while the summary has no buckets, or when the region has no salary
  // buckets. A single missing value does not come here, for its pair still counts as an entry.
  if (!amounts.length) return html`—`;
  return html`<span class="region-amounts" data-live>${amounts.map(([value, currency]) => html`<span>${money(value, currency)}</span>`)}</span>`;
}

function planOf({ plans, mixedCurrency, summary }: RegionalRecord): {
  figure: HtmlValue;
  note: string;
  percent?: number;
} {
  const [plan] = plans ?? [];
  const note = plan ? money(plan.amount, plan.currencyCode) : `задаётся ${OWNERS.byEither}`;
  // One plan amount cannot be measured against turnovers in several currencies, so percent stays
  // unset and heroHtml leaves out the meter.
  if (mixedCurrency) return { figure: "По валютам", note };
  const percent = planReached(summary?.kpis.oborot ?? 0, plan?.amount ?? 0);
  if (percent === null) return { figure: "Не задан", note };
  return { figure: html`<span data-live>${formatNumber(percent)}%</span>`, note, percent };
}

export function heroHtml(regional: RegionalRecord): Html {
  const { summary, currencyBuckets = [], mixedCurrency, payrollScope } = regional;
  // Two fields are called currencyBuckets: the region's own holds salaries, while the summary's,
  // renamed here, holds oborot, net and transfer by currency code.
  const { kpis, totals, currencyBuckets: turnovers = {} } = summary ?? {};
  const currency = ledgerCurrency(regional);
  const of = (whole: number | undefined, part: "oborot" | "net" | "transfer"): Amount[] =>
    mixedCurrency ? Object.entries(turnovers).map(([code, bucket]) => [bucket[part], code]) : [[whole, currency]];
  const workedDays = kpis?.daysWithRevenue ?? 0;
  const plan = planOf(regional);
  const hasHistory = payrollScope?.includesHistoricalCities;
  return heroCardsHtml([
    {
      caption: "Оборот региона",
      icon: "banknote",
      tone: "info",
      figure: amountsHtml(of(kpis?.oborot, "oborot")),
      note: `${formatNumber(workedDays)} ${pluralize(workedDays, "рабочий день", "рабочих дня", "рабочих дней")}`,
    },
    {
      caption: "Чистая региона",
      icon: "wallet",
      tone: "good",
      figure: amountsHtml(of(kpis?.chistaya, "net")),
      note: "единая формула Сводных",
    },
    {
      caption: "К отправке",
      icon: "send",
      tone: "teal",
      figure: amountsHtml(of(totals?.transfer, "transfer")),
      note: "за месяц, с отправленным",
    },
    {
      caption: "План регионала",
      icon: "target",
      tone: "info",
      figure: plan.figure,
      body: plan.percent !== undefined && meterHtml({ value: plan.percent, of: 100, size: "thin" }),
      note: plan.note,
    },
    {
      caption: hasHistory ? "Личная ЗП с историей" : "ЗП регионала",
      icon: "hand-coins",
      tone: "violet",
      figure: amountsHtml(currencyBuckets.map(({ salary, currencyCode }) => [salary, currencyCode])),
      note: hasHistory ? "Личный итог по ID, включая историю" : "начислено по городам региона",
    },
  ]);
}
