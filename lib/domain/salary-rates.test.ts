/*
 * Checks that parsed rates, once handed to the salary functions, replace the fallbacks only where
 * the reply holds usable values.
 */
import { expect, test } from "vitest";
import { shiftSalary, trainerShare } from "./salary";
import { parseSalaryRates } from "./salary-rates";

test.each([
  [{ tiers: { П: [10], Ш: "none" }, trainee: 15 }, [1000, 4000, 1500]],
  [{ tiers: { Ш: [1, 2, 3] }, bounds: { Ш: [10, 20] }, trainee: null }, [3000, 300, 0]],
  [{ tiers: {} }, [3000, 4000, 1000]],
  [{ trainee: 50 }, [3000, 4000, 1000]],
])("the rates %j pay from 10 000", (reply, amounts) => {
  // The last reply has no tiers, so this is undefined and its trainee 50 is ignored too.
  const rates = parseSalaryRates(reply);
  const salaries = ["П", "Ш"].map((level) => shiftSalary(level, 10_000, rates));
  expect([...salaries, trainerShare({ status: "П", trainer: "Анна" }, 10_000, rates)]).toEqual(amounts);
});
