// The same month at several moments: what two screens say of it is the same, and it does not change with the hour.
import { expect, test, vi } from "vitest";
import type { AnalysisInsights, CityLeague, RegionAnalysis } from "../../contracts/analysis";
import type { DirectorSummary } from "../../contracts/director";
import type { SummaryMonthPayload, SummaryTargetRecord } from "../../contracts/summary";
import { paceOf } from "../../lib/domain/verdicts";
import { parseSheet } from "../../modules/analysis/month/sheet";
import { findingsOf } from "../../modules/analysis/region/attention";
import { changeOf } from "../../modules/director/overview/figures";
import { cityByCode } from "../../server/ground/rights";
import { startInProcess, TEST_DATE } from "../../server/in-process";
import { dayOf } from "../../server/workday/days";
import { financeOf } from "../../server/workday/finance";
import { mountScreen } from "../support/mount-screen";

/**
 * August, so that the cases below can reach a 31st; July is there only for the director's summary
 * that the change is counted from.
 */
const [MONTH, BEFORE] = ["2026-08", "2026-07"];
const CITY = "severogorsk";
const HOURS = ["10:40", "22:00"];
/** Add-on sales are in the turnover, and not in what the analysis foresees: so far may the two be apart. */
const ADDONS = 0.08;

/**
 * Starts a server whose clock stands at the moment and gathers what the screens would say of one
 * city. A moment of "2026-08-15T10:40" becomes "2026-08-15T10:40:00+03:00" for the clock and
 * "2026-08-15" for today. Nothing is compared here: that is left to the test.
 */
async function toldAt(moment: string, city: string, manager: string) {
  const server = startInProcess({ now: `${moment}:00+03:00` });
  const today = moment.slice(0, 10);
  const get = async <Body>(path: string, login = "owner") => (await server.api(login).get<Body>(path)).body;
  const sheetOf = async (month: string) =>
    parseSheet(await get(`/api/analysis?city=${city}&month=${month}`), {
      city,
      cityTitle: "",
      month,
      businessDate: today,
    });
  const { cities: league } = await get<CityLeague>(`/api/analysis/cities?month=${MONTH}`);
  const insights = await get<AnalysisInsights>(`/api/analysis/insights?city=${city}&month=${MONTH}`);
  // The date in the query stays the first of the month; only the server's clock moves. This answer
  // is asked for as the regional manager, the others as the owner.
  const { regional } = await get<RegionAnalysis>(
    `/api/reg-summary?month=${MONTH}&date=${MONTH}-01&detail=analysis`,
    manager,
  );
  const target = await get<SummaryTargetRecord>(`/api/targets?city=${city}&month=${MONTH}`);
  const { totals } = await get<SummaryMonthPayload>(`/api/summary?city=${city}&month=${MONTH}`);
  const [summary, previous] = [
    await get<DirectorSummary>(`/api/dir-summary?month=${MONTH}`),
    await get<DirectorSummary>(`/api/dir-summary?month=${BEFORE}`),
  ];
  const sheet = await sheetOf(MONTH);
  const inRegion = regional.cities.find(({ code }) => code === city);
  const inNetwork = summary.byCity.find((row) => row.city === city);
  // Figures that have to agree share an array, one entry for each source. A city missing from a
  // source leaves undefined there, which differs from any number beside it. The findings get a
  // region cut down to this one city, so that a neighbour behind its plan cannot answer for it.
  return {
    paces: [league.find((row) => row.city === city)?.trendPct, insights.trendPct, inRegion?.trendPct],
    networkPaces: [
      changeOf({ summary, previous, today }, ({ oborot }) => oborot),
      paceOf(league.filter(({ currencyCode }) => currencyCode === "RUB")),
    ],
    reached: [target.pct, inRegion?.planPct],
    targets: [target.target, inRegion?.monthGoal, insights.monthGoal.target],
    averageDays: [totals.average.sum, inNetwork?.avgDay],
    needed: insights.monthGoal.needPerDay,
    goal: insights.monthGoal.goal,
    forecasts: { takings: sheet.forecast, summary: target.projected, region: inRegion?.forecastRevenue },
    isBehind: findingsOf({ ...regional, cities: inRegion ? [inRegion] : [] }).some(({ title }) =>
      title.includes("плана"),
    ),
    plan: target.target,
  };
}

// Four days by two cities make eight cases. The manager goes along because the regional answer is
// read under that login.
test.each(
  ["01", "02", "15", "31"].flatMap((day) => [
    [day, "severogorsk", "regional"],
    [day, "aksai", "regional2"],
  ]),
)("on the %s of a month every screen tells the same of %s, in the morning and at night", async (day, city, manager) => {
  // The two moments have a server each, so nothing done at one is seen at the other. Promise.all
  // keeps the order of HOURS: morning first, night second.
  const told = await Promise.all(HOURS.map((hour) => toldAt(`${MONTH}-${day}T${hour}`, city, manager)));
  const [morning, night] = told;
  if (!morning || !night) throw new Error("nothing was told");
  for (const { forecasts, isBehind, targets, needed, goal, ...same } of told) {
    const { paces, networkPaces, reached, averageDays } = same;
    // A group is held against its own first entry repeated: [4, 4, 5] is compared with [4, 4, 4]
    // and fails.
    for (const verdicts of [paces, networkPaces, reached, targets, averageDays])
      expect(verdicts).toEqual(verdicts.map(() => verdicts[0]));
    expect(forecasts.region).toBe(forecasts.summary);
    // With 1,000,000 foreseen by the summary, the analysis must foresee more than 920,000. A
    // missing forecast counts as 0 and fails.
    expect((forecasts.takings ?? 0) / forecasts.summary).toBeGreaterThan(1 - ADDONS);
    // For a target of 1,000,000 the finding must appear at a forecast of 844,000 and be absent at
    // 846,000.
    expect(isBehind).toBe(forecasts.summary < (targets[0] ?? 0) * 0.845);
    // Nothing is needed per day exactly when the forecast has reached the goal, equality included.
    expect(needed === null).toBe(forecasts.summary >= goal);
  }
  // On the first there must be no pace, told as null; on the other days it must not be null.
  expect(morning.paces[0] === null).toBe(day === "01");
  // Only these three must be identical at both hours. The forecast may move during the day and
  // gets its own bounds below.
  const steady = ({ paces, networkPaces, averageDays }: typeof morning) => [paces, networkPaces, averageDays];
  expect(steady(night)).toEqual(steady(morning));
  // A good day may lift it, an unfinished one never lowers it.
  expect(night.forecasts.summary / morning.forecasts.summary).toBeGreaterThanOrEqual(1);
  // From 1,000,000 in the morning it may grow to just under 1,020,000 by night.
  expect(night.forecasts.summary / morning.forecasts.summary).toBeLessThan(1.02);
});

test("whether a day has reached its plan is the same on each screen, with the add-on sales that lift it over", async () => {
  const server = startInProcess();
  // The test changes this record in place, before a screen is mounted, and counts on the server
  // answering from the same object.
  const day = dayOf(cityByCode(server.world, CITY), TEST_DATE);
  const { baseSum, addonSales } = financeOf(day);
  // Without add-on sales the plan would equal the base, and a screen that forgot them would still
  // show the right percentage.
  expect(addonSales).toBeGreaterThan(0);
  // Between the two.
  day.plan = baseSum + Math.round(addonSales / 2);
  // The plan is kept in two units, and both have to move together.
  day.managedPlanMinor = day.plan * 100;
  // A base of 10,000 with 1,000 of add-ons gives a plan of 10,500: 95% without them, 105% with
  // them.
  const expected = `${Math.round(((baseSum + addonSales) * 100) / day.plan)}%`;
  const told: Record<string, string | undefined> = {};
  const { open } = await mountScreen("today", "owner", { server, city: CITY });
  // Spaces are dropped first, so "105 %" is read as "105%". It waits for a digit before a percent
  // sign, as a screen may still be loading, and keeps the first percentage found.
  const read = async (name: string, selector: string) => {
    const text = () => document.querySelector(selector)?.textContent?.replace(/\s/g, "") ?? "";
    await vi.waitUntil(() => /\d%/.test(text()), { timeout: 10_000 });
    told[name] = /\d+%/.exec(text())?.[0];
  };
  // Both are read before Home is opened, while the workday is still on the page.
  await read("the workday's turnover", "#betaStrip .hero-pct");
  await read("the workday's plan", "#planProgress");
  await open("home");
  await read("Home", `#homebCitiesCards [data-homeb-city=${CITY}] .homeb-card-percent`);
  await read("the race", `#homebRace [data-homeb-city=${CITY}] .note`);
  await open("regional");
  await read("plans", `[data-network-row^=${CITY}] .network-money b`);
  // The expectation is built from the names that were read, so a failure shows which screen
  // differs.
  expect(told).toEqual(Object.fromEntries(Object.keys(told).map((name) => [name, expected])));
});
