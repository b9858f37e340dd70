/*
 * Checks through the API of an in-process server that the different views of a city's month agree
 * with each other and with the summary. A test opens its own server, reads replies through the
 * small readers that `open` returns, and in some cases edits a live shift record directly before
 * reading again. Such an edit has to come before the request whose reply is expected to show it.
 * The later tests cover the comparison of months, the ranking of cities, the binding of points to
 * the map and the access of each role.
 */
import { expect, test } from "vitest";
import type {
  AnalysisInsights,
  AnalysisSheet,
  CityLeague,
  PointCoordsReply,
  RankedSheet,
} from "../../contracts/analysis";
import type { AuditFeedReply } from "../../contracts/history";
import type { SummaryMonthPayload } from "../../contracts/summary";
import { sumCoverage } from "../../lib/domain/analysis";
import { sumOf } from "../../lib/domain/money";
import { cityByCode } from "../ground/rights";
import { startInProcess, TEST_DATE } from "../in-process";
import { dayOf } from "../workday/days";
import { liveShifts } from "../workday/records";

/**
 * Places of these columns in the `cells` of a row of the month sheet. The ranked sheets are laid
 * out differently, so their columns are looked up by header instead.
 */
const [EXITS, TAKINGS, PAY, NET] = [1, 9, 10, 12];
const MONTH = "2026-07";

/**
 * Every call starts a server of its own, so what one test changes does not reach another.
 */
function open(login = "owner") {
  const server = startInProcess();
  const api = server.api(login);
  // Hands back the body alone: a refused request shows up as a failed expectation on its contents,
  // not as a status.
  const at = async <Reply>(path: string) => (await api.get<Reply>(path)).body;
  return {
    server,
    api,
    month: (city = "severogorsk", month = MONTH) => at<AnalysisSheet>(`/api/analysis?city=${city}&month=${month}`),
    ranked: (kind: "points" | "staff", city = "severogorsk", month = MONTH) =>
      at<RankedSheet>(`/api/${kind}-analysis?city=${city}&month=${month}`),
    insights: (city = "severogorsk", month = MONTH) =>
      at<AnalysisInsights>(`/api/analysis/insights?city=${city}&month=${month}`),
    league: (month = MONTH) => at<CityLeague>(`/api/analysis/cities?month=${month}`),
    summary: (city: string, month: string) => at<SummaryMonthPayload>(`/api/summary?city=${city}&month=${month}`),
    // Gives the server's own record, not a reply, so assigning to its fields changes what the next
    // request computes.
    shift: (place = 0, date = TEST_DATE) => {
      const shift = liveShifts(dayOf(cityByCode(server.world, "severogorsk"), date))[place];
      if (!shift) throw new Error("no such shift");
      return shift;
    },
  };
}

/**
 * Adds up one column over the rows and rounds to hundredths, so that fractional parts summed as
 * floating point still compare equal to a whole total.
 */
function column(rows: readonly { cells: unknown[] }[], place: number): number {
  return Math.round(sumOf(rows, ({ cells }) => Number(cells[place])) * 100) / 100;
}

test.each([
  ["severogorsk", MONTH],
  ["aksai", "2026-06"],
  ["primorsk", "2026-03"],
])("every cut of %s in %s adds up to the summary's month", async (city, month) => {
  const { month: sheetOf, ranked, insights, league, summary } = open();
  const { total } = (await summary(city, month)).totals;
  const { rows, scopeShifts, scopePointShifts, addonCompany } = await sheetOf(city, month);
  const days = rows.filter(({ isTotal }) => !isTotal);
  // The day rows are summed and the last row, the sheet's own total, is read by itself. Both have
  // to equal the summary, which also proves that the total row comes last.
  expect([days, rows.slice(-1)].map((own) => [EXITS, TAKINGS, NET].map((place) => column(own, place)))).toEqual([
    [total.exits, total.baseSum, total.net],
    [total.exits, total.baseSum, total.net],
  ]);
  // What is neither pay nor left in the cash desk was spent on something else.
  const spent = total.traineeSalary + total.referralBonus + total.bonus + total.expense;
  // Takings plus the company's share of add-ons, less pay and net, must leave exactly the other
  // spending.
  expect(total.baseSum + addonCompany - column(days, PAY) - total.net).toBe(spent);
  const [points, staff] = [await ranked("points", city, month), await ranked("staff", city, month)];
  const totals = [
    ...[points, staff].map((sheet) => column(sheet.rows, sheet.headers.indexOf("Общий сбор"))),
    ...[scopeShifts, scopePointShifts].map((shifts) => sumOf(shifts, ({ revenue }) => revenue)),
    (await league(month)).cities.find((row) => row.city === city)?.revenue,
  ];
  // Five figures reached in different ways collapse into a set of one. A city absent from the
  // league would add `undefined` and fail the test.
  expect(new Set(totals)).toEqual(new Set([total.baseSum]));
  // The goal is measured against `sum`, whereas the sheets above are compared with `baseSum`.
  expect((await insights(city, month)).monthGoal.done).toBe(total.sum);
  expect(column(points.rows, points.headers.indexOf("Выходы"))).toBe(total.exits);
});

test("an expense gives a day without exits a row, and any other empty day has none", async () => {
  const { api, month } = open();
  const datesOf = async () => (await month("primorsk", MONTH)).rows.map(({ date }) => date);
  // The day must be absent first, or the row found after the expense would prove nothing.
  expect(await datesOf()).not.toContain("2026-07-30");
  const expense = { city: "primorsk", date: "2026-07-30", amount: 700, category: "Прочее", comment: "Аренда" };
  await api.post("/api/expenses", { ...expense, kind: "expense" });
  // With no takings that day, the expense of 700 alone makes the net -700.
  expect((await month("primorsk", MONTH)).rows.find(({ date }) => date === "2026-07-30")?.cells[NET]).toBe(-700);
});

// An end earlier than the start is read as the next day when the length is plausible: 20:00 to
// 02:00 is 6 hours. From 10:00 to 09:00 would be 23 hours and counts as invalid, as do equal
// times. A missing time leaves the exit open, and with nothing eligible the rate is null, not
// zero.
test.each([
  ["10:00", "18:30", { eligible: 1, eligibleHours: 8.5 }],
  ["20:00", "02:00", { eligible: 1, eligibleHours: 6 }],
  ["10:00", "", { open: 1, excluded: 1, eligibleHours: 0, rate: null }],
  ["", "18:00", { open: 1, excluded: 1, rate: null }],
  ["10:00", "09:00", { invalid: 1, excluded: 1, eligibleHours: 0, rate: null }],
  ["10:00", "10:00", { invalid: 1, excluded: 1, rate: null }],
])("an exit from «%s» to «%s» counts as %o", async (start_time, end_time, expected) => {
  const { shift, month } = open();
  const { fields } = shift();
  Object.assign(fields, { start_time, end_time });
  const { scopeShifts } = await month();
  const own = scopeShifts.find(({ date, employeeName }) => date === TEST_DATE && employeeName === fields.employee_name);
  // If the exit is not found, `own` is undefined and the match fails, so a lost row cannot pass
  // unnoticed.
  expect(own && sumCoverage([own])).toMatchObject(expected);
});

const at = (location_name: string, starts_at: string) => ({ location_name, starts_at });

// The first route starts at Набережная at 10:00, moves to Причал at 13:00 and is back at 16:00
// until 20:00. That is 3 + 4 hours against 3, hence 0.7 and 0.3. Without an end, the stop at 21:00
// has not been reached and gets nothing. A stop at 08:00 precedes the start, so the hours are
// ignored and the shares are equal.
test.each([
  ["by its hours", "20:00", [at("Причал", "13:00"), at("Набережная", "16:00")], { Набережная: 0.7, Причал: 0.3 }],
  [
    "among the points reached",
    "",
    [at("Причал", "14:15"), at("Вокзальная", "21:00")],
    { Набережная: 0.5, Причал: 0.5 },
  ],
  ["evenly when its times make no sense", "20:00", [at("Причал", "08:00")], { Набережная: 0.5, Причал: 0.5 }],
])("a route is divided %s, and nothing is lost", async (_how, end_time, route_points, expected) => {
  const { shift, month } = open();
  const { fields } = shift();
  const times = { start_time: "10:00", end_time };
  // The odd revenue does not halve into whole units, so an even split has to put the remainder
  // somewhere for the sum to hold.
  Object.assign(fields, { ...times, location_name: "Набережная", route_points, revenue: 10_001 });
  const own = (await month()).scopePointShifts.filter(
    ({ date, employeeName }) => date === TEST_DATE && employeeName === fields.employee_name,
  );
  // A point visited twice must already be merged into one row here, because a repeated name would
  // keep just its last share.
  expect(Object.fromEntries(own.map(({ pointName, exits }) => [pointName, exits]))).toEqual(expected);
  expect(sumOf(own, ({ revenue }) => revenue)).toBe(10_001);
  // The hours are divided along with the money: 10 in all for a shift that has an end, none for an
  // open one.
  expect(sumOf(own, ({ timeCoverage }) => timeCoverage.eligibleHours ?? 0)).toBeCloseTo(end_time ? 10 : 0);
});

test("a check raises takings and goal at once; one whose exit is gone is named with its day", async () => {
  const { server, insights, shift } = open();
  const before = (await insights()).monthGoal.done;
  server.switches.deliverCheck({ employee: "Анна Ветрова", amount: 900 });
  expect((await insights()).monthGoal.done).toBe(before + 900);

  // The record is picked while it is still live. The test keeps the reference, since the cancelled
  // shift's revenue is needed at the end.
  const lost = shift(7);
  const { checks } = await insights();
  expect(checks.consistency.orphanCount).toBe(0);
  // Set straight on the record, so that the exit goes while its checks stay behind.
  lost.cancelled = { by: "Ольга Громова", reason: "Выход другого города", at: server.world.now() };
  const { consistency } = (await insights()).checks;
  expect(consistency.checksQueries).toEqual([{ endpoint: "/api/checks", city: "severogorsk", dates: [TEST_DATE] }]);
  expect(consistency.orphanTotal).toBe(lost.fields.revenue);
});

test("months are compared by the same finished days", async () => {
  const { server, insights } = open();
  // Moves the clock, then returns the last day of each compared period and whether the month is
  // partial. A null comparison is passed through as it is.
  const periods = async (now: string, month: string) => {
    server.switches.setClock(now);
    const { comparison } = await insights("severogorsk", month);
    return comparison && [comparison.current.to, comparison.previous.to, comparison.isPartial];
  };
  // On 16 July the last finished day is the 15th, so June is cut at the 15th too.
  expect(await periods("2026-07-16T18:00+03:00", MONTH)).toEqual(["2026-07-15", "2026-06-15", true]);
  expect(await periods("2026-07-31T18:00+03:00", MONTH)).toEqual(["2026-07-30", "2026-06-30", true]);
  // A past month is compared whole, even though March has 31 days and February 28.
  expect(await periods("2026-07-16T18:00+03:00", "2026-03")).toEqual(["2026-03-31", "2026-02-28", false]);
  // The first day of a month has not ended, and nothing is known before the history.
  expect(await periods("2026-08-01T18:00+03:00", "2026-08")).toBeNull();
  expect(await periods("2026-07-16T18:00+03:00", "2026-01")).toBeNull();
});

test("the league ranks each currency by itself", async () => {
  const { league } = open();
  const { cities } = await league();
  // Tenge amounts are larger for the same worth, so one ranking by number would mix the
  // currencies. The rouble cities come first as a block.
  expect(cities.map(({ currencyCode }) => currencyCode)).toEqual(["RUB", "RUB", "RUB", "RUB", "KZT"]);
  const roubles = cities.slice(0, 4).map(({ revenue }) => revenue);
  // `toSorted` returns a copy, so the received order is compared with a sorted one and not with
  // itself.
  expect(roubles).toEqual(roubles.toSorted((a, b) => b - a));
});

test("a point is bound where it was clicked, if both exist; a slip is taken back in the history, and put right", async () => {
  const { api, server } = open("manager");
  const bind = (body: object) =>
    api.post("/api/point-coords", { city: "severogorsk", name: "Вокзальная", lat: 58.1, lon: 56.2, ...body });
  const bound = async () => (await api.get<PointCoordsReply>("/api/point-coords?city=severogorsk")).body.coords;
  expect(await bound()).not.toHaveProperty("Вокзальная");
  // Each entry spoils one field of an otherwise valid request. The first three fail on the
  // coordinates, the last on a name the city does not know.
  const refused = [{ lat: 200 }, { lon: "x" }, { lat: null }, { name: "Луна" }];
  expect((await Promise.all(refused.map(bind))).map(({ status }) => status)).toEqual([422, 422, 422, 404]);
  // A refusal must leave nothing behind.
  expect(await bound()).not.toHaveProperty("Вокзальная");
  expect((await bind({})).status).toBe(200);
  expect(await bound()).toMatchObject({ Вокзальная: { lat: 58.1, lon: 56.2 } });

  const owner = server.api("owner");
  // Takes the newest event of the feed, so it has to run right after the change it is meant to
  // take back.
  const undoLast = async () => {
    const [event] = (await owner.get<AuditFeedReply>("/api/audit?limit=1")).body.events;
    return (await owner.post("/api/audit/undo", { auditId: event?.id, reason: "" })).status;
  };
  expect([await undoLast(), Object.hasOwn(await bound(), "Вокзальная")]).toEqual([200, false]);
  await bind({ lat: 58.2 });
  await bind({ lat: 58.3 });
  // After two bindings the undo returns to the earlier place, 58.2, and does not clear the point.
  expect([await undoLast(), await bound()]).toMatchObject([200, { Вокзальная: { lat: 58.2, lon: 56.2 } }]);
});

/**
 * One access rule covers all of these, so the test below expects a single status from the whole
 * list.
 */
const READS = ["analysis", "points-analysis", "staff-analysis", "analysis/insights", "point-coords"];

test.each([
  ["manager", "severogorsk", 200],
  ["manager", "primorsk", 403],
  ["observer", "primorsk", 200],
  ["recruiter", "severogorsk", 403],
])("%s asking for %s gets %i", async (login, city, expected) => {
  const { api } = open(login);
  const answers = await Promise.all(READS.map((path) => api.get(`/api/${path}?city=${city}`)));
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([expected]));
});
