/*
 * Builds the sheet of one seeded month in process and checks that its money columns agree in every
 * row and in the totals.
 */
import { expect, test } from "vitest";
import { payrollRange } from "../../lib/domain/calendar";
import { cityByCode } from "../ground/rights";
import { startInProcess } from "../in-process";
import { payrollSheet } from "./sheet";

test("the file of a month that was paid by its decades tells what was paid, and each row adds up", () => {
  const city = cityByCode(startInProcess().world, "severogorsk");
  const { head, rows, totals } = payrollSheet(city, payrollRange("2026-06", "month"));
  for (const row of [...rows, ...totals]) {
    // Columns are found by heading. A missing one yields NaN, which the defaults do not replace,
    // so the comparison fails.
    const [due = 0, paid = 0, overpaid = 0, surplus = 0, left = 0] = [
      "Начислено",
      "Выплачено",
      "Переплата",
      "Вычесть переплату",
      "К выплате",
    ].map((heading) => Number(row[head.indexOf(heading)]));
    // With 1000 due and 700 paid, 300 is left; the first cell is compared only to name the failing
    // row.
    expect([row[0], paid - overpaid + surplus + left]).toEqual([row[0], due]);
  }
  // Without any payouts the sum above could hold trivially.
  expect(totals[0]?.[head.indexOf("Выплачено")]).toBeGreaterThan(0);
  // Its decades are no other period.
  expect(head).not.toContain("Из них за др. период");
});
