/*
 * Pins the pay rules at their edges: bracket bounds, rounding, missing rates, first-day shares and
 * shifts past midnight.
 */
import { expect, test } from "vitest";
import { referralBonus, SALARY_RATES_FALLBACK, shiftHours, shiftSalary, trainerShare } from "./salary";

// ИФ has a single rate, so takings in the highest bracket still use it: 100 000 × 0.5.
test.each([
  ["Н", 5999, 1799.7],
  ["Н", 6000, 2100],
  ["Н", 11_999, 4199.65],
  ["Н", 12_000, 4800],
  ["СШ", 6500, 2600],
  ["ИФ", 100_000, 50_000],
  ["0", 10_000, 1000],
  ["Ш", -500, 0],
  ["X", 5000, 0],
])("level %s earns from %i: %f", (level, takings, salary) => {
  expect(shiftSalary(level, takings)).toBeCloseTo(salary, 6);
});

test("an exact half is not lost to binary fractions", () => {
  expect(Math.round(shiftSalary("Ш", 5350))).toBe(1873);
});

test("a city's rates fall back level by level, but an empty list is a choice", () => {
  // Н has two rates for three brackets: 1000 is above 200, and the index is held at the last rate,
  // 0.2. Ш is absent and takes the fallback 0.35.
  const rates = { tiers: { Н: [0.1, 0.2], ПРО: [] }, bounds: { Н: [100, 200] as const }, trainee: 0.15 };
  const salaries = ["Н", "Ш", "ПРО"].map((level) => shiftSalary(level, 1000, rates));
  expect(salaries).toEqual([200, 350, 0]);
  const trained = { status: "П", trainer: "Анна" };
  expect([trainerShare(trained, 8000, rates), trainerShare(trained, 8000, SALARY_RATES_FALLBACK)]).toEqual([1200, 800]);
  const unpaid = [trainerShare({ ...trained, status: "Н" }, 8000), trainerShare({ ...trained, trainer: " " }, 8000)];
  expect([...unpaid, trainerShare(trained, -8000)]).toEqual([0, 0, 0]);
});

// 5010 × 0.05 is 250.5, rounded to 251. Ids are compared as trimmed texts, so " 7" is the referrer
// 7 himself and earns nothing.
test.each([
  [{}, 251],
  [{ employee_id: "" }, 251],
  [{ employee_id: " 7" }, 0],
  [{ referrer_employee_id: "" }, 0],
  [{ referral_enabled: false }, 0],
  [{ status: "СП" }, 0],
])("the referral of a first day with %o is %i", (change, bonus) => {
  const shift = { status: "П", referral_enabled: true, referrer_employee_id: 7, employee_id: "9", ...change };
  expect(referralBonus(shift, 5010)).toBe(bonus);
});

// 02:30 is before 22:00, so a day is added: 150 − 1320 + 1440 = 270 minutes.
test.each([
  ["22:00", "02:30", 4.5],
  ["10:00", "10:00", 0],
  ["09:00", "", 0],
  ["09:00", "173", 0],
])("from %s to «%s» is %f hours", (start, end, hours) => {
  expect(shiftHours(start, end)).toBe(hours);
});
