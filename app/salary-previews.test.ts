/*
 * Checks the previews in three steps: which rates a reply leaves in use, which of several
 * overlapping reads wins, and how the day's rows add up. The city comes from `state.summaryCity`,
 * so a test changes city by assignment.
 */
import { afterEach, expect, test, vi } from "vitest";
import { blankRow } from "../lib/domain/workday-row";
import { expose, globals } from "../lib/globals";
import { state } from "./state";
import "./salary-previews";

expose({ repaintWorkday() {}, currentCity: () => state.summaryCity, readJsonSafe: (response) => response.json() });

afterEach(() => {
  vi.unstubAllGlobals();
  // An unusable reply keeps the rates in use, so without this a row could be paid by the rates of
  // the row before.
  state.salaryRates = undefined;
});

// Amounts are for П, Ш and the trainee. In the second row 10 000 lies above both bounds, so the
// third tier pays 3%, which is 300, and a null trainee rate pays 0. The last reply has no tiers,
// and its trainee rate of 50 is not used either.
test.each([
  [{ tiers: { П: [10], Ш: "none" }, trainee: 15 }, [1000, 4000, 1500]],
  [{ tiers: { Ш: [1, 2, 3] }, bounds: { Ш: [10, 20] }, trainee: null }, [3000, 300, 0]],
  [{ tiers: {} }, [3000, 4000, 1000]],
  [{ trainee: 50 }, [3000, 4000, 1000]],
])("the rates %j pay from 10 000", (reply, amounts) => {
  globals.applySalaryRates(reply);
  const salaries = ["П", "Ш"].map((level) => globals.calculateSalary(level, 10_000));
  expect([...salaries, globals.calculateTraineeSalary({ status: "П" }, 10_000)]).toEqual(amounts);
});

test("rates that come late for a city that was left are dropped, and a failure changes nothing", async () => {
  const answers: ((response: Response | Promise<Response>) => void)[] = [];
  vi.stubGlobal("fetch", () => new Promise((resolve) => answers.push(resolve)));
  const read = (city: string) => {
    state.summaryCity = city;
    return globals.hydrateSalaryRates();
  };
  const reads = [read("left"), read("current")];
  answers[1]?.(Response.json({ ok: true, tiers: { Ш: [20] } }));
  await reads[1];
  // The answer for the city that was left comes last; its 90% would pay 900 where 200 is expected.
  answers[0]?.(Response.json({ ok: true, tiers: { Ш: [90] } }));
  reads.push(read("current"));
  answers[2]?.(Promise.reject(new TypeError("Failed to fetch")));
  await Promise.all(reads);
  expect([state.salaryRatesCity, globals.calculateSalary("Ш", 1000)]).toEqual(["current", 200]);
});

test("the day's sums count every row", () => {
  const referred = { referral_enabled: true, referrer_employee_id: "7" };
  state.rows = [
    { ...blankRow("a", ""), ...referred, revenue: "4 000", bonus: "100", startedAt: "22:00", endedAt: "02:00" },
    blankRow("b", ""),
  ];
  // The shift crosses midnight and counts 4 hours. Net is 4000 − 1600 − 100 = 2300, with the
  // referral already inside payroll, and the blank row still counts as an exit.
  expect(globals.calculateDayMetrics()).toEqual({
    revenue: 4000,
    hours: 4,
    exits: 2,
    payroll: 1600,
    referral: 200,
    net: 2300,
    hourRate: 1000,
  });
});
