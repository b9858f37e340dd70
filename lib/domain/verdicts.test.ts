/*
 * Checks the figures a month is judged by on small hand-made numbers. One list of days feeds the
 * averages and one base course, varied case by case, feeds the daily need. Pace is checked both on
 * given sums and on the periods it asks for.
 */
import { expect, test } from "vitest";
import { averageDay, neededPerDay, paceOf, planReached, sameDaysOf } from "./verdicts";

const days = [
  { date: "2026-07-01", turnover: 100, spent: 10 },
  { date: "2026-07-02", turnover: 0, spent: 30 },
  { date: "2026-07-03", turnover: 300, spent: 0 },
  // The running day.
  { date: "2026-07-04", turnover: 5, spent: 90 },
];

// Finished turnover is 100 + 0 + 300, shared by the two days that had any: 200. The idle day's 30
// still counts in the spending, so (10 + 30 + 0) / 2 is 20.
test("an average day is of the finished ones that worked, and there is none before the first has ended", () => {
  const turnoverOf = (day: (typeof days)[number]) => day.turnover;
  expect(averageDay(days, "2026-07-04", turnoverOf)).toBe(200);
  expect(averageDay(days, "2026-07-04", turnoverOf, ({ spent }) => spent)).toBe(20);
  expect(averageDay(days, "2026-07-01", turnoverOf)).toBeNull();
});

/**
 * As it stands, (1000 - 400) / 4 gives 150.
 */
const course = { plan: 1000, byYesterday: 400, forecast: 900, daysLeft: 4 };
test.each([
  ["the running day is one of those that are left", {}, 150],
  ["the forecast reaches the plan", { forecast: 1000 }, null],
  ["nothing is known to go by yet", { forecast: null, byYesterday: 0 }, 250],
  ["the month is over", { daysLeft: 0 }, null],
  ["no plan is set", { plan: 0 }, null],
])("what is needed a day: %s", (_case, more, expected) => {
  expect(neededPerDay({ ...course, ...more })).toBe(expected);
});

test("the pace of two cities is that of their sums, and the first day of a month has none", () => {
  const [small, large] = [
    { currentSame: 20, prevSame: 10 },
    { currentSame: 90, prevSame: 100 },
  ];
  // The sums are 110 and 110, hence 0; averaging the two paces would give 45.
  expect([paceOf([small]), paceOf([large]), paceOf([small, large])]).toEqual([100, -10, 0]);
  const asked: string[] = [];
  const sameDays = (today: string) => sameDaysOf("2026-07", today, ({ from, to }) => asked.push(`${from} ${to}`));
  expect(paceOf([sameDays("2026-07-01")])).toBeNull();
  sameDays("2026-07-04");
  expect(asked).toEqual(["2026-07-01 2026-07-03", "2026-06-01 2026-06-03"]);
});

test("a plan is reached by nothing less, and where none is set nothing is said", () => {
  // 99.6% must not round up to 100.
  expect([planReached(99_600, 100_000), planReached(100_000, 100_000), planReached(5, 0)]).toEqual([99, 100, null]);
});
