/*
 * Checks the rating from the scoring function up to the routes, on a city opened afresh by each
 * test that needs one. openRating adds helpers that read the board or one employee's rating and
 * that activate a changed formula. Some tests write straight into the city's days and then read
 * through the routes, so they rely on the server and the test sharing the same records.
 */
import { expect, test } from "vitest";
import type { CityRatings, PersonRating, QualityItem, RatingFormula } from "../../contracts/rating";
import { TEST_NOW } from "../in-process";
import { openCity } from "../summary/summary.fixture";
import { dayOf } from "../workday/days";
import { judge } from "./score";

const JUNE = { from: "2026-06-01", to: "2026-06-30" };
/**
 * With the whole weight on one component, the total score must equal that component's score, which
 * makes the expected value easy to read from an earlier reply.
 */
const ALL_ON_PLANS = { plan: 100, reliability: 0, efficiency: 0, quality: 0, battle: 0, growth: 0 };

function openRating() {
  const opened = openCity();
  const { owner, query, city, post } = opened;
  const id = city.employees[0]?.id ?? "";
  return {
    ...opened,
    id,
    board: async (month?: string) => (await owner.get<CityRatings>(`/api/ratings/employees?${query(month)}`)).body,
    person: async (month?: string) =>
      (await owner.get<PersonRating>(`/api/ratings/employees/${id}?${query(month)}`)).body,
    // The rules in force are fetched and sent back with the change on top, because a formula is
    // accepted only when complete.
    activate: async (change: Partial<RatingFormula>) =>
      post("/api/ratings/rules", { ...(await owner.get<RatingFormula>("/api/ratings/rules")).body, ...change }),
  };
}

test("a component without data counts 50, and a measure is held within 0 to 100", () => {
  // The plan is cut to 100, growth is raised to 0 and battle counts as 50. Weighted by 60, 10 and
  // 30 that gives 60 + 0 + 15 = 75.
  const measures = { plan: { score: 140 }, growth: { score: -30 }, battle: { score: null } };
  const verdict = judge({
    measures,
    weights: { plan: 60, growth: 10, battle: 30 },
    exits: 5,
    reliableShifts: 10,
    eligible: true,
  });
  expect(verdict).toMatchObject({
    score: 75,
    grade: "strong",
    confidence: 50,
    recommendations: [{ component: "growth" }],
  });
});

test("a new version changes board, dialog and cabinet alike, and no snapshot", async () => {
  const { server, id, board, person, activate } = openRating();
  const before = await person();
  // These weights add up to 99, so the formula is refused and the next line still starts from the
  // first version.
  expect((await activate({ photographer: { ...ALL_ON_PLANS, plan: 99 } })).status).toBe(400);
  expect((await activate({ photographer: ALL_ON_PLANS })).status).toBe(200);

  const [{ rows }, dialog] = [await board(), await person()];
  const cabinet = (await server.api("photographer").get<PersonRating>("/api/my/rating")).body;
  const score = before.photographer?.components.plan?.score;
  // If the two scores were equal beforehand, the comparison below would pass even without a new
  // formula. The check for a non-empty history serves the same purpose.
  expect(score).not.toBe(before.photographer?.score);
  const shown = [rows.find(({ employeeId }) => employeeId === id), dialog.photographer, cabinet.photographer];
  expect(shown.map((rating) => rating?.score)).toEqual([score, score, score]);
  expect([before.history.length > 0, dialog.history]).toEqual([true, before.history]);
});

test("places follow the scores, and only among those who reach the minimums", async () => {
  const { board, activate } = openRating();
  const exits = (await board()).rows.map((row) => row.exits);
  // One less than the highest count, so that somebody reaches the minimum; the check on `place`
  // further down makes sure that somebody also misses it.
  const publicShifts = Math.max(...exits) - 1;
  await activate({ minimums: { publicShifts, reliableShifts: 10, planCoveragePct: 20 } });
  const { rows } = await board();
  let place = 0;
  // The counter moves only on rows that reach the minimum, so the expected places run 1, 2, 3 down
  // the board and skip the others.
  expect(rows.map(({ rank }) => rank)).toEqual(rows.map((row) => (row.exits >= publicShifts ? ++place : undefined)));
  expect(place).toBeLessThan(rows.length);
  expect(rows).toEqual(rows.toSorted((one, other) => (other.score ?? 0) - (one.score ?? 0)));
});

test("an observer simulates: unchanged sliders change nothing, a moved one counts by its weight", async () => {
  const { server, id, person } = openRating();
  const { components = {} } = (await person("2026-06")).photographer ?? {};
  // Components without data are left out, as they have no score to send back as a target.
  const targets = Object.fromEntries(
    Object.entries(components).flatMap(([key, { score }]) => (score === null ? [] : [[key, score]])),
  );
  const simulate = async (moved: object) =>
    (
      await server
        .api("observer")
        .post(`/api/ratings/simulate/${id}`, { city: "severogorsk", ...JUNE, targets: { ...targets, ...moved } })
    ).body;
  expect(await simulate({})).toMatchObject({ delta: 0 });
  // The plan weighs 30 in the first formula, so 20 points less take 20 × 0.3 = 6 off the score.
  expect(await simulate({ plan: Number(targets.plan) - 20 })).toMatchObject({ delta: -6 });
});

test("a snapshot takes the last closed day of the running month, once; a day closed later is frozen unasked", async () => {
  const { server, city, post, person } = openRating();
  const snapshot = async (range = { from: "2026-07-01", to: "2026-07-31" }) =>
    (await post("/api/ratings/snapshot", range)).body;
  expect(await snapshot()).toMatchObject({ snapshotDate: "2026-07-15", canonicalized: true });
  // Repeating the request adds nothing, and a month that is already over is refused.
  expect([await snapshot(), await snapshot(JUNE)]).toMatchObject([{ inserted: 0 }, { ok: false }]);

  // The day is closed directly in the records and the clock moved on by an hour. No snapshot is
  // requested after that: reading the person's rating has to be enough for the new date to appear.
  dayOf(city, "2026-07-16").closedWith = city.seed.terms;
  server.switches.setClock(TEST_NOW + 3_600_000);
  const dates = (await person()).history.map(({ snapshot_date }) => snapshot_date);
  expect(dates.slice(0, 3)).toEqual(["2026-07-16", "2026-07-15", "2026-07-09"]);
});

test("the data check names a shift without its end", async () => {
  const { city, owner } = openRating();
  const shift = dayOf(city, "2026-06-10").shifts.find(({ cancelled }) => !cancelled);
  Object.assign(shift?.fields ?? {}, { end_time: "" });
  const { items } = (await owner.get<{ items: QualityItem[] }>(`/api/ratings/quality?city=${city.code}&month=2026-06`))
    .body;
  expect(items.find(({ name }) => name === shift?.fields.employee_name)?.issues).toContain(
    "Смен без начала или конца: 1",
  );
});

test("a manager gets the list and nothing else", async () => {
  const { server, id, query } = openRating();
  const paths = [
    "ratings/employees",
    `ratings/employees/${id}`,
    "ratings/rules",
    "ratings/quality",
    `analytics/employee/${id}`,
    "employee-bonuses",
  ];
  const replies = await Promise.all(paths.map((path) => server.api("manager").get(`/api/${path}?${query()}`)));
  // Promise.all keeps the order of `paths`, so the single 200 belongs to the list of employees.
  expect(replies.map(({ status }) => status)).toEqual([200, 403, 403, 403, 403, 403]);
});
