// Stays Russian: a file has one form, whoever saves it.
import type { PayrollFigures } from "../../contracts/payroll";
import type { Period } from "../../lib/domain/calendar";
import { dottedDate } from "../../lib/domain/dates";
import type { Sheet } from "../ground/sheets";
import type { City } from "../ground/world";
import { payrollOf } from "./report";

/** Unlike the screen's, these columns hold every part of the pay, so that a row adds up. */
const COLUMNS: readonly (readonly [heading: string, figure: keyof PayrollFigures])[] = [
  ["Выходы", "exits"],
  ["Выручка", "revenue"],
  ["Допродажи", "addonRevenue"],
  ["ЗП", "salary"],
  ["ЗП доп.", "addonSalary"],
  ["Бонус", "bonus"],
  ["ЗП стаж", "trainee"],
  ["Агронабор", "referralBonus"],
  ["Дуэли и премии", "postings"],
  ["К выплате", "payout"],
  ["Выплачено", "paid"],
];

export function payrollSheet(city: City, period: Period): Sheet {
  const { rows, totals } = payrollOf(city, period);
  const line = (label: string, figures: PayrollFigures) => [label, ...COLUMNS.map(([, figure]) => figures[figure])];
  return {
    title: `Зарплата · ${city.title} · ${dottedDate(period.from)} — ${dottedDate(period.to)} · ${city.currencyCode}`,
    head: ["Сотрудник", ...COLUMNS.map(([heading]) => heading)],
    rows: rows.map((row) => line(row.employee || "—", row)),
    totals: [line("ИТОГО", totals)],
  };
}
