/*
 * Runs parseWorkRange and rangeTableHtml together and reads the salary cells back out of the
 * resulting markup.
 */
import { expect, test } from "vitest";
import { globals } from "../../../lib/globals";
import { parseWorkRange, rangeTableHtml } from "./range-table";

test("a salary is the server's, which knows the rates of a closed day; without one it is a preview", () => {
  Object.assign(globals, {
    formatMoney: String,
    formatDayShort: String,
    // Takings of 1000 give a preview of 400, so it cannot be mistaken for the server's 350.
    calculateSalary: (_level: string, takings: number) => takings * 0.4,
  });
  // A salary may come as a number or as text; null calls for the preview.
  const shifts = [
    { revenue: 1000, level_code: "SH", salary: 350 },
    { revenue: "1000.00", level_code: "SH", salary: "350.00" },
    { revenue: 1000, level_code: "SH", salary: null },
  ];
  const { days } = parseWorkRange({ ok: true, days: [{ date: "2026-07-01", shifts }] });
  const table = Object.assign(document.createElement("div"), { innerHTML: rangeTableHtml(days).markup });
  const salaries = [...table.querySelectorAll('[data-label="ЗП"]')].map((cell) => cell.textContent);
  expect(salaries).toEqual(["350", "350", "400"]);
});
