/*
 * Asks the weather route through an in-process server and checks that its report agrees with
 * itself: hours with days, windows with wet hours, local times with the city's zone. Moving the
 * server's clock then shows that a forecast holds and that the seasons differ.
 */
import { expect, test } from "vitest";
import type { WeatherReport } from "../../contracts/weather";
import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { daylight } from "../../lib/domain/weather/work-window";
import { citiesInUse } from "../ground/rights";
import { type InProcessServer, startInProcess, TEST_DATE } from "../in-process";

async function reportOf(server: InProcessServer, city: string, login = "owner") {
  return (await server.api(login).get<WeatherReport>(`/api/weather?city=${city}`)).body;
}

test("every city has a week whose hours agree with its days; one has a storm, one a stale report", async () => {
  const server = startInProcess();
  const reports = await Promise.all(citiesInUse(server.world).map(({ code }) => reportOf(server, code)));
  for (const { days, today, current, city } of reports) {
    expect(days.map(({ date }) => date)).toEqual([0, 1, 2, 3, 4, 5, 6].map((ahead) => addDaysIso(TEST_DATE, ahead)));
    expect(today).toEqual(days[0]);
    // The current time is cut to whole minutes, so it may lag behind the clock by almost one.
    expect(Math.abs(Date.parse(current.time) - server.world.now())).toBeLessThan(120_000);
    for (const day of days) {
      // Converting the moment back through the city's zone must give the clock time already
      // written in the text, which fails if the offset is wrong.
      expect(day.sunset).toContain(`T${cityWallClock(city.timezone, new Date(day.sunset)).time}`);
      expect(sumOf(day.timeline, (hour) => hour.precipitationMm ?? 0)).toBeCloseTo(day.precipitationAmountMm ?? -1);
      // Comparing these as text works because the times of one day share their date, format and
      // offset.
      const isInWindow = (time: string) =>
        day.precipitationWindows.some(({ start, end }) => time >= start && time < end);
      // Holds both ways: no dry hour within a window, and no wet one outside.
      expect(day.timeline.filter(({ time }) => isInWindow(time))).toEqual(
        day.timeline.filter((hour) => hour.precipitationMm),
      );
      // A shower lasting until midnight must not end on the next date.
      expect(day.precipitationWindows.filter(({ end }) => !end.startsWith(day.date))).toEqual([]);
    }
  }
  expect(reports.filter(({ today }) => today.symbolCode.includes("thunder"))).toHaveLength(1);
  expect(reports.filter(({ stale }) => stale)).toHaveLength(1);
});

test("tomorrow comes as it was forecast, and winter is cold and dark", async () => {
  const server = startInProcess();
  const summer = await reportOf(server, "severogorsk");
  // One day on, so `today` is made afresh for the date that was `days[1]` before.
  server.switches.setClock(server.world.now() + 86_400_000);
  expect((await reportOf(server, "severogorsk")).today).toEqual(summer.days[1]);
  server.switches.setClock(Date.parse("2027-01-10T10:00:00Z"));
  const winter = await reportOf(server, "severogorsk");
  expect(summer.today.temperatureMinC).toBeGreaterThan(8);
  expect(winter.today.temperatureMaxC).toBeLessThan(0);
  expect(daylight(summer.today).end).toBeGreaterThan(20 * 60);
  expect(daylight(winter.today).end).toBeLessThan(17 * 60);
});

test.each(["recruiter", "photographer", "manager"])("%s may read the weather of a foreign city", async (login) => {
  expect(await reportOf(startInProcess(), "aksai", login)).toMatchObject({ available: true, city: { code: "aksai" } });
});
