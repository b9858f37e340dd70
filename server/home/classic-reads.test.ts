/*
 * Tests the live board, the insights and the reminders through a server started in process. The
 * live board is held against the dashboard and the workday's own dates, so the reads cannot drift
 * apart unnoticed. Several tests change the server's records directly and then read again, which
 * works because the replies are made from those same records. Each test starts its own server, so
 * such changes do not reach the next one.
 */
import { expect, test } from "vitest";
import type { HomeDashboardReply } from "../../contracts/home";
import type { InsightsReply } from "../../contracts/home-notes";
import type { LiveBoardReply } from "../../contracts/live-board";
import { dottedDate } from "../../lib/domain/dates";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import { businessDate, dayOf } from "../workday/days";
import { deliveriesOf } from "../workday/delivery-inbox";
import { remindersReply } from "./reminders";

test("the live board agrees with the dashboard, and follows the checks and their delivery", async () => {
  const server = startInProcess();
  const api = server.api("observer");
  // Gives the board a last check of a known amount, zero minutes old, and must come before both
  // reads for their totals to agree.
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 7700 });
  const { totals, cities } = (await api.get<HomeDashboardReply>("/api/dashboard")).body;
  const live = async () => (await api.get<LiveBoardReply>("/api/live-board")).body;
  const board = await live();
  expect(board).toMatchObject({ total: totals.revenue, total_plan: totals.plan, economy_total_cash: totals.net });
  expect(board.cities.map(({ fact, currencyCode }) => [fact, currencyCode])).toEqual(
    cities.map(({ revenue, currencyCode }) => [revenue, currencyCode]),
  );
  // One of the seeded shifts has 600 less written on it than its checks make.
  expect(board.cities[0]).toMatchObject({ last_check: { amount: 7700, minutes_ago: 0 }, analysis: { data_lag: 600 } });
  expect(board.health?.components?.telegram?.ok).toBe(false);
  // Changes nothing but the state of the deliveries, so the health turning good can have no other
  // cause.
  for (const delivery of server.world.cities.flatMap(deliveriesOf)) delivery.status = "resolved";
  expect((await live()).health?.components?.telegram?.ok).toBe(true);
});

// Five minutes into the day too little of the usual takings is in to judge by. The gap and the
// risk rest on the forecast, so they are null with it.
test("early in the day the live board forecasts nothing", async () => {
  const server = startInProcess({ now: Date.parse("2026-07-16T08:05:00+03:00") });
  const { cities } = (await server.api("admin").get<LiveBoardReply>("/api/live-board")).body;
  expect(cities[0]).toMatchObject({ forecast_total: null, forecast_gap: null, risk_level: null });
});

test("before 08:00 in one city, the live board has already gone on to the day that runs in another", async () => {
  const server = startInProcess({ now: Date.parse("2026-07-16T07:30:00+03:00") });
  const { cities } = (await server.api("observer").get<LiveBoardReply>("/api/live-board")).body;
  const dates = Object.fromEntries(cities.map(({ key, local_date }) => [key, local_date]));
  const running = server.world.cities.map((city) => [city.code, dottedDate(businessDate(city))]);
  // Exactly two dates prove that the chosen moment really falls between the starts of the cities'
  // days; otherwise the comparison below would pass without testing that.
  expect(new Set(Object.values(dates)).size).toBe(2);
  // Each city on the board must show its own running day. The board may list fewer cities than the
  // world has, hence `arrayContaining`.
  expect(running).toEqual(expect.arrayContaining(Object.entries(dates)));
});

// The same request is made under both logins, so the 403 is due to the role and not to a bad path.
test.each(["/api/live-board", "/api/insights?city=severogorsk", "/api/hr/reminders?city=severogorsk&days=30"])(
  "%s is for the observer, and not for a city's manager",
  async (path) => {
    const { api } = startInProcess();
    expect([(await api("observer").get(path)).status, (await api("manager").get(path)).status]).toEqual([200, 403]);
  },
);

test("a week that took next to nothing is the first insight", async () => {
  const server = startInProcess();
  const city = cityByCode(server.world, "severogorsk");
  // The days 10 to 15 have two digits, so the number can go into an ISO date without padding.
  for (let day = 10; day <= 15; day++)
    for (const { fields } of dayOf(city, `2026-07-${day}`).shifts) fields.revenue = 100;
  const { insights } = (await server.api("owner").get<InsightsReply>("/api/insights?city=severogorsk")).body;
  expect(insights.filter(({ severity }) => severity === "critical").map(({ title }) => title)).toContain("Сбор падает");
  expect(insights[0]?.severity).toBe("critical");
});

// The window is 30 days and includes its last: from 20 December, 19 January is 30 days away and
// listed, 20 January is 31 and not. Ages are those reached on the coming date, so a birth in
// January 2000 gives 27. Someone hired today has no full year to mark. An expired document stays
// listed with a negative count: 1 October is 80 days back. A fired employee's is left out.
test.each([
  [{ birthDate: "2000-12-20" }, [{ kind: "birthday", daysUntil: 0, age: 26 }]],
  [{ birthDate: "2000-01-19" }, [{ kind: "birthday", daysUntil: 30, age: 27 }]],
  [{ birthDate: "2000-01-20" }, []],
  [{ hiredAt: "2024-12-25" }, [{ kind: "anniversary", daysUntil: 5, years: 2 }]],
  [{ hiredAt: "2026-12-20" }, []],
  [{ docExpiry: "2026-10-01" }, [{ kind: "doc_expiry", daysUntil: -80 }]],
  [{ docExpiry: "2026-10-01", status: "fired" }, []],
])("on 20 December a card with %j reminds of %j", (card, items) => {
  // Half past midnight is before the business day turns at 08:00, yet a birthday on the 20th
  // counts as today: reminders go by the calendar date.
  const city = cityByCode(startInProcess({ now: Date.parse("2026-12-20T00:30:00+03:00") }).world, "severogorsk");
  city.employees = city.employees.slice(0, 1);
  // The three dates are blanked before the card is laid over them, so a seeded date cannot add an
  // item. The expected list must match in length too.
  Object.assign(city.employees[0] ?? {}, { birthDate: "", hiredAt: "", docExpiry: "" }, card);
  expect(remindersReply(city, 30).items).toMatchObject(items);
});
