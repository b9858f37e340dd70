// Stays Russian: a file has one form, whoever saves it.
import type { PayrollRow } from "../../contracts/payroll";
import type { Period } from "../../lib/domain/calendar";
import { dottedDate } from "../../lib/domain/dates";
import type { Sheet } from "../ground/sheets";
import type { City } from "../ground/world";
import { totalPaid } from "./records";
import { payrollOf } from "./report";

/** Unlike the screen's, these columns hold every part of the pay, so that a row adds up. */
const COLUMNS: readonly (readonly [heading: string, figure: keyof PayrollRow])[] = [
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
  ["Выпл. за др. период", "paidOverlapping"],
];

export function payrollSheet(city: City, period: Period): Sheet {
  const { rows, totals } = payrollOf(city, period);
  const line = (row: PayrollRow) => [row.employee || "—", ...COLUMNS.map(([, figure]) => row[figure])];
  const paidOverlapping = totalPaid(rows.map((row) => ({ amount: row.paidOverlapping })));
  return {
    title: `Зарплата · ${city.title} · ${dottedDate(period.from)} — ${dottedDate(period.to)} · ${city.currencyCode}`,
    head: ["Сотрудник", ...COLUMNS.map(([heading]) => heading)],
    rows: rows.map(line),
    totals: [line({ ...totals, employee: "ИТОГО", paidOverlapping })],
  };
}
