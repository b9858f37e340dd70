/*
 * Pins down how a region's reply becomes money per currency and a list of findings. The cases feed
 * small invented cities to bucketMoney and findingsOf, and one goes through readRegion first to
 * cover the raw reply. The helpers build a city or a plan that is complete and unremarkable, so
 * each case states only the fields it is about.
 */
import { expect, it } from "vitest";
import type { RegionAnalysisCity } from "../../../contracts/analysis";
import { findingsOf } from "./attention";
import { bucketMoney } from "./money";
import { readRegion } from "./record";

/**
 * By default a rouble city with 900 taken of a 1000 goal, a forecast of 1800 and a flat trend,
 * which gives no finding. `over` is spread last and so wins.
 */
function city(title: string, over: Partial<RegionAnalysisCity>): RegionAnalysisCity {
  return {
    code: title,
    title,
    currencyCode: "RUB",
    oborot: 900,
    revenue: 900,
    net: 500,
    monthGoal: 1000,
    planPct: 90,
    forecastRevenue: 1800,
    currentSame: 800,
    prevSame: 1000,
    trendPct: 0,
    daily: [],
    exits: 1,
    hours: 1,
    people: 1,
    points: 1,
    avgCheck: null,
    revPerExit: null,
    regionalSalary: 0,
    regionalDirectorSalary: 0,
    checkConsistency: { orphanCount: 0, orphanTotal: 0, checksQueries: [] },
    ...over,
  };
}

/**
 * The takings match two default cities, 900 each. The director's 70 is above the salary of 50 on
 * purpose, so that the difference would fall below zero.
 */
const BUCKET = {
  currencyCode: "RUB",
  cities: 2,
  oborot: 1800,
  net: 1000,
  transfer: 0,
  salary: 50,
  regionalDirectorSalary: 70,
};
const plan = (amount: number) => ({ currencyCode: "RUB", amount, note: "" });

// Cities A and B plan 1000 each, so the goal is 2000 and 1800 taken is 90%. The tenge city's nine
// million must stay out. The compared days give 1600 against 2000, which is −20%. A region's plan
// of 3600 replaces the sum and halves what is reached, while a plan of 0 counts as none.
it("a currency's goal is the region's plan, or what its own cities plan; its pay is never below nothing", () => {
  const cities = [city("A", {}), city("B", {}), city("C", { currencyCode: "KZT", monthGoal: 9_000_000 })];
  const own = { goal: 2000, taken: 1800, reached: 90, forecast: 3600, change: -20, regionalSalary: 0 };
  expect(bucketMoney(BUCKET, { cities, plans: [plan(0)] })).toEqual(own);
  expect(bucketMoney(BUCKET, { cities, plans: [plan(3600)] })).toEqual({ ...own, goal: 3600, reached: 50 });
  expect(bucketMoney(BUCKET, { cities: [city("A", { prevSame: 0 })], plans: [] }).change).toBeNull();
});

// Both answers are 90 by different routes. Without a region's plan, C's 900 is left out: 1800 of
// 2000. With a plan of 3000 all the takings count: 2700 of 3000.
it("a city without a plan does not fulfil that of the others, but its takings count for the region's", () => {
  const [bucket, cities] = [{ ...BUCKET, oborot: 2700 }, [city("A", {}), city("B", {}), city("C", { monthGoal: 0 })]];
  const reached = [[], [plan(3000)]].map((plans) => bucketMoney(bucket, { cities, plans }).reached);
  expect(reached).toEqual([90, 90]);
});

// The row has no `currentSame`, so its 900 stands in: 900 against 1000 is −10%.
it("a server that does not part the compared days' takings has the whole month compared", () => {
  const cities = [{ code: "a", oborot: "900.00", prevSame: 1000 }];
  const region = readRegion({ regional: { monthly: {}, cities } }, []);
  expect(region && bucketMoney(BUCKET, region).change).toBe(-10);
});

// Every city here has the goal of 1000 from the helper, so the forecasts mean 99% and 84%.
it("a plan is judged by the forecast, and by nothing where there is none", () => {
  const [region, none] = [{ tasks: { active: 0, review: 0, overdue: 0 }, integrity: { total: 0, critical: 0 } }, null];
  const titleOf = (over: Partial<RegionAnalysisCity>) => findingsOf({ ...region, cities: [city("A", over)] })[0]?.title;
  const early = { revenue: 40, oborot: 40, planPct: 4 };
  // Only 40 is taken so far, yet the 4% raises nothing by itself: the forecast decides, and a null
  // forecast leaves the city unjudged.
  expect([990, 840, none].map((forecastRevenue) => titleOf({ ...early, forecastRevenue }))).toEqual([
    "Критичных сигналов нет",
    "1 город ниже 85% плана по прогнозу",
    "Критичных сигналов нет",
  ]);
  // Here the takings already equal the forecast, and the title drops the words about a forecast.
  expect(titleOf({ revenue: 840, forecastRevenue: 840 })).toBe("1 город ниже 85% плана");
});

it("only real trouble asks for attention, and a region without any says so", () => {
  const quiet = { tasks: { active: 5, review: 1, overdue: 0 }, integrity: { total: 2, critical: 0 } };
  const titles = (cities: RegionAnalysisCity[], counts = quiet) =>
    findingsOf({ cities, ...counts }).map(({ title, names }) => (names ? `${title} (${names})` : title));
  // 850 of 1000 is exactly 85%, and the limit is strict, so the city is not below it.
  expect(titles([city("A", { forecastRevenue: 850 })])).toEqual(["Критичных сигналов нет"]);
  const cities = [
    city("A", { revenue: 840, forecastRevenue: 840, trendPct: -3 }),
    city("B", { monthGoal: 0, planPct: null, trendPct: null }),
  ];
  // The comparison covers the order too: discrepancies, overdue tasks, plan, trend, then cities
  // without a plan. B has no goal, so it is missing from the finding on the plan.
  expect(titles(cities, { tasks: { ...quiet.tasks, overdue: 2 }, integrity: { total: 2, critical: 1 } })).toEqual([
    "1 критичное расхождение",
    "2 просроченные задачи",
    "1 город ниже 85% плана (A)",
    "Отрицательный тренд: 1 (A −3%)",
    "Без плана: 1 (B)",
  ]);
});
