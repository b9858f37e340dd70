/*
 * Works out and draws the money of a region, one strip of figures for each currency, since amounts
 * of different currencies are never added up. bucketMoney combines the ready totals of a bucket
 * with sums over the cities of the same currency, and bucketHtml puts both into tiles. The test
 * against a plan share is also used by the city cards and the list of findings, each with its own
 * limit.
 */
import type { RegionAnalysis, RegionAnalysisCity } from "../../../contracts/analysis";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { towardsPlan } from "../../../lib/domain/compared";
import { citiesText } from "../../../lib/domain/counts";
import { sumOf } from "../../../lib/domain/money";
import { paceOf, planReached } from "../../../lib/domain/verdicts";
import { meterHtml, stripHtml } from "../../../lib/screen/look/figures";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { moneyText } from "../days/words";
import { changeOrNoneHtml } from "./words";

type Region = RegionAnalysis["regional"];
type Bucket = Region["currencyBuckets"][number];

interface BucketMoney {
  goal: number;
  /** What counts towards it. */
  taken: number;
  /** In whole per cent of the goal; null without one. */
  reached: number | null;
  forecast: number;
  /** Against the same finished days of the month before, in whole per cent. */
  change: number | null;
  regionalSalary: number;
}

/**
 * Whether the month will end below this part of the plan. What is reached so far tells it of a finished month alone: until
 * the last days every running one is far from its plan.
 */
export function endsBelow(percent: number, { forecastRevenue, monthGoal }: RegionAnalysisCity): boolean {
  // Without a forecast, or without a goal to measure it by, nothing is claimed and the answer is
  // false. With a limit of 85 and a goal of 100, a forecast of 84 is below and one of 85 is not.
  const expected = forecastRevenue === null ? null : planReached(forecastRevenue, monthGoal);
  return expected !== null && expected < percent;
}

export function bucketMoney(
  { currencyCode, oborot, salary, regionalDirectorSalary }: Bucket,
  { cities, plans = [] }: Pick<Region, "cities" | "plans">,
): BucketMoney {
  const own = cities.filter((city) => city.currencyCode === currencyCode);
  const total = (amountOf: (city: RegionAnalysisCity) => number) => sumOf(own, amountOf);
  const plan = plans.find((each) => each.currencyCode === currencyCode)?.amount;
  // A plan of the region's own goes first. A plan of 0 counts as none, which is why this is not a
  // ?? but a ||, and the goals of the cities are added up instead.
  const goal = plan || total(({ monthGoal }) => monthGoal);
  const ofPlanned = towardsPlan(
    own,
    (city) => city.monthGoal,
    (city) => city.oborot,
  );
  // Has to follow the same choice as the goal. Against a regional plan the whole turnover of the
  // currency counts: 800 of a plan of 1000 is 80 per cent. Against the summed goals only what
  // towardsPlan returns does.
  const taken = plan ? oborot : ofPlanned;
  // A city without a forecast adds its takings so far, so it does not drop out of the sum. The
  // regional salary is what remains of the salary after the director's part, which has its own
  // tile: 120 less 50 is 70, and a negative remainder becomes 0.
  return {
    goal,
    taken,
    reached: planReached(taken, goal),
    forecast: total(({ forecastRevenue, revenue }) => forecastRevenue ?? revenue),
    change: paceOf(own),
    regionalSalary: Math.max(0, salary - regionalDirectorSalary),
  };
}

function bucketHtml(bucket: Bucket, region: Region): Html {
  const { currencyCode, oborot, cities, net, transfer, regionalDirectorSalary } = bucket;
  const money = (amount: number) => moneyText(amount, currencyCode);
  const { goal, taken, reached, forecast, change, regionalSalary } = bucketMoney(bucket, region);
  // The forecast is shown with or without a goal; only the words before it depend on one.
  const words = `прогноз ${money(forecast)}`;
  return stripHtml([
    {
      caption: `Оборот · ${currencyCode}`,
      icon: "banknote",
      tone: "info",
      size: "hero",
      figure: money(oborot),
      change: changeOrNoneHtml(change),
      note: citiesText(cities),
    },
    {
      caption: "План",
      icon: "target",
      figure: reached === null ? "не задан" : `${reached}%`,
      beside: reached !== null && meterHtml({ value: taken, of: goal, tone: taken >= goal ? "good" : "info" }),
      note: goal > 0 ? `из ${money(goal)} · ${words}` : words,
    },
    { caption: "Чистая", icon: "wallet", tone: "good", figure: money(net) },
    { caption: "К отправке", icon: "send", tone: "teal", figure: money(transfer), note: "вместе с отправленным" },
    { caption: "ЗП регионала", icon: "hand-coins", tone: "violet", figure: money(regionalSalary) },
    { caption: "ЗП регдиректора", icon: "hand-coins", tone: "violet", figure: money(regionalDirectorSalary) },
  ]);
}

export function moneyHtml(region: Region): Html {
  const { currencyBuckets } = region;
  if (currencyBuckets.length > 0) return html`${currencyBuckets.map((bucket) => bucketHtml(bucket, region))}`;
  const title = "Финансовые итоги региона ещё не сформированы.";
  return html`<div class="panel">${emptyHtml({ icon: "wallet", title })}</div>`;
}
