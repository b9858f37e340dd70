// The same month at several moments: what two screens say of it is the same, and it does not change with the hour.
import { expect, test } from "vitest";
import type { AnalysisInsights, CityLeague, RegionAnalysis } from "../../contracts/analysis";
import type { DirectorSummary } from "../../contracts/director";
import type { SummaryTargetRecord } from "../../contracts/summary";
import { changePct } from "../../lib/domain/compared";
import { paceOf } from "../../modules/analysis/insights/pace";
import { parseSheet } from "../../modules/analysis/month/sheet";
import { statsOf } from "../../modules/analysis/month/stats";
import { findingsOf } from "../../modules/analysis/region/attention";
import { changeOf } from "../../modules/director/overview/figures";
import { startInProcess } from "../../server/in-process";

const [MONTH, BEFORE] = ["2026-08", "2026-07"];
const HOURS = ["10:40", "22:00"];
/** Add-on sales are in the turnover, and in no takings: so far may two screens be apart. */
const ADDONS = { points: 3, part: 0.08 };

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
  const { comparison } = await get<AnalysisInsights>(`/api/analysis/insights?city=${city}&month=${MONTH}`);
  const { regional } = await get<RegionAnalysis>(
    `/api/reg-summary?month=${MONTH}&date=${MONTH}-01&detail=analysis`,
    manager,
  );
  const target = await get<SummaryTargetRecord>(`/api/targets?city=${city}&month=${MONTH}`);
  const [summary, previous] = [
    await get<DirectorSummary>(`/api/dir-summary?month=${MONTH}`),
    await get<DirectorSummary>(`/api/dir-summary?month=${BEFORE}`),
  ];
  const sheet = await sheetOf(MONTH);
  const inRegion = regional.cities.find(({ code }) => code === city);
  const trajectory = paceOf(sheet, statsOf(sheet.days), await sheetOf(BEFORE));
  return {
    league: league.find((row) => row.city === city)?.trendPct,
    insights: comparison && changePct(comparison.current.revenue, comparison.previous.revenue),
    trajectory: trajectory.isToMonth ? trajectory.change : null,
    region: inRegion?.trendPct,
    network: changeOf({ summary, previous, today }, ({ oborot }) => oborot),
    forecasts: { takings: sheet.forecast, summary: target.projected, region: inRegion?.forecastRevenue },
    isBehind: findingsOf({ ...regional, cities: inRegion ? [inRegion] : [] }).some(({ title }) =>
      title.includes("плана"),
    ),
    plan: target.target,
  };
}

test.each(
  ["01", "02", "15", "31"].flatMap((day) => [
    [day, "severogorsk", "regional"],
    [day, "aksai", "regional2"],
  ]),
)("on the %s of a month every screen tells the same of %s, in the morning and at night", async (day, city, manager) => {
  const told = await Promise.all(HOURS.map((hour) => toldAt(`${MONTH}-${day}T${hour}`, city, manager)));
  const [morning, night] = told;
  if (!morning || !night) throw new Error("nothing was told");
  for (const { league, insights, trajectory, region, forecasts, isBehind, plan } of told) {
    expect([insights, trajectory, region === null]).toEqual([league, league, league === null]);
    expect(Math.abs((region ?? 0) - (league ?? 0))).toBeLessThanOrEqual(ADDONS.points);
    expect(forecasts.region).toBe(forecasts.summary);
    expect((forecasts.takings ?? 0) / forecasts.summary).toBeGreaterThan(1 - ADDONS.part);
    expect(isBehind).toBe(forecasts.summary < plan * 0.845);
  }
  expect(morning.league === null).toBe(day === "01");
  expect([night.league, night.region, night.network]).toEqual([morning.league, morning.region, morning.network]);
  // A good day may lift it, an unfinished one never lowers it.
  expect(night.forecasts.summary / morning.forecasts.summary).toBeGreaterThanOrEqual(1);
  expect(night.forecasts.summary / morning.forecasts.summary).toBeLessThan(1.02);
});
