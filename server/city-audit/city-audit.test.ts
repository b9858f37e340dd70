/*
 * Checks the city audit at two levels: through its HTTP path on a server started in process, and
 * directly through retentionOf and scoreOf with hand-made figures. Tests over HTTP start their own
 * server, because one of them edits the world in place and asks again. The direct ones need no
 * world, so their expected numbers can be worked out from the input.
 */
import { expect, it } from "vitest";
import type { CityAuditMetrics, CityManagementAudit } from "../../contracts/city-audit";
import type { DirectorSummary } from "../../contracts/director";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import { dayOf } from "../workday/days";
import { retentionOf } from "./metrics";
import { scoreOf } from "./score";

const PATH = "/api/dir/city-audit";

it("audits the rouble cities by the board's own turnover, and follows a change of their days", async () => {
  const server = startInProcess();
  const owner = server.api("owner");
  const audit = async () => (await owner.get<CityManagementAudit>(PATH)).body;
  // Asks the server anew on each call, so the second reading below reflects the edited day.
  const home = async () => (await audit()).cities?.find(({ city }) => city === "severogorsk");
  const { byCity, cities: roubleCities } = (await owner.get<DirectorSummary>("/api/dir-summary?month=2026-07")).body;
  const { cities = [], summary } = await audit();
  // Both sides are keyed by city, so the order does not matter, but a city missing from the audit
  // or added to it fails the test.
  expect(Object.fromEntries(cities.map(({ city, metrics }) => [city, metrics?.revenue]))).toEqual(
    Object.fromEntries(
      byCity.filter(({ city }) => roubleCities.includes(city)).map(({ city, oborot }) => [city, oborot]),
    ),
  );
  expect([summary?.missingLeaders, cities[0]?.issues?.[0]?.title]).toEqual([1, "Нет руководителя"]);

  const before = await home();
  expect(before?.dataQuality?.map(({ key }) => key)).toEqual(["lateClosures"]);
  const day = dayOf(cityByCode(server.world, "severogorsk"), "2026-07-10");
  // Reopens a past day, which should then count as one open day. The shifts get a short name of a
  // point and large takings, so the expected topPoint also proves that the short name is resolved
  // to the main one.
  day.closedWith = undefined;
  for (const { fields } of day.shifts) Object.assign(fields, { location_name: "наба", revenue: 900_000 });
  expect((await home())?.metrics).toMatchObject({ openPastDays: 1, topPoint: "Набережная" });
});

it("on the first of a month no city is blamed for what it has not had the time to bring", async () => {
  const { body } = await startInProcess({ now: "2026-08-01T10:40:00+03:00" })
    .api("owner")
    .get<CityManagementAudit>(PATH);
  const findings = body.cities?.flatMap(({ issues = [] }) => issues.map(({ title }) => title));
  // These findings would only reflect that the month is a few hours old, so none may appear. The
  // answer must not praise the city either, and reports the month itself as its data remark.
  const early = ["Нет сборов", "Низкий сбор в час", "Нет притока новичков", "Сбор держится на одной точке"];
  expect(early.filter((title) => findings?.includes(title))).toEqual([]);
  expect(JSON.stringify(body)).not.toContain("Все пять блоков в норме");
  expect([body.month, body.summary?.urgent, body.cities?.[0]?.dataQuality?.[0]?.key]).toEqual(["2026-08", 0, "month"]);
});

it.each([
  ["observer", 200],
  ["director", 200],
  ["regional", 403],
  ["manager", 403],
])("answers %s with %i", async (login, status) => {
  expect((await startInProcess().connect(login)(PATH)).status).toBe(status);
});

it("retention counts a newcomer's days from the first one, and leaves this month's newcomers out", () => {
  const worked = (person: string, firstDay: string, ...dates: string[]) =>
    dates.map((date) => ({ person, date, isFirstDay: date === firstDay, name: "", point: "", takings: 0, hours: 0 }));
  // "stayed" has five dates from the first day on, running into July, and is retained. "left" has
  // one date before the first day, which does not count, and 3 June twice, which counts once,
  // leaving four. One of two gives 50; May has no newcomers and gives undefined.
  const shifts = [
    ...worked("stayed", "2026-06-29", "2026-06-29", "2026-06-30", "2026-07-01", "2026-07-02", "2026-07-03"),
    ...worked("left", "2026-06-02", "2026-06-01", "2026-06-02", "2026-06-03", "2026-06-03", "2026-06-04", "2026-06-05"),
    ...worked("new", "2026-07-01", "2026-07-01"),
  ];
  expect([retentionOf(shifts, "2026-06"), retentionOf(shifts, "2026-05")]).toEqual([50, undefined]);
});

const SOUND = { revenue: 1, revenuePerHour: 1000, newcomers: 1, people: 10, leaderName: "Ольга" };
const FAILING = { revenuePerHour: 750, matureRetention5Pct: 40, topPersonShare: 35, openPastDays: 3 };

// Each row changes the sound city and names the expected score, priority and first issue. An
// explicit undefined matters for leaderName, since the spread then overrides the name. Even the
// unchanged city scores 5, not 0.
it.each<[CityAuditMetrics, number, string, string]>([
  [{}, 5, "stable", "Серьёзных отклонений нет"],
  [{ topPointShare: 40, topPersonShare: 20 }, 6, "stable", "Сбор держится на одной точке"],
  [{ revenuePerHour: 900, leaderName: undefined }, 8, "attention", "Нет руководителя"],
  [{ revenue: 0, newcomers: 0, people: 0, sleepers: 9 }, 10, "high", "Нет сборов"],
  [FAILING, 13, "critical", "Низкий сбор в час"],
])("%j scores %i", (change, ...expected) => {
  const { riskScore, priority, issues } = scoreOf({ ...SOUND, ...change }, 1000);
  expect([riskScore, priority.key, issues[0]?.title]).toEqual(expected);
});
