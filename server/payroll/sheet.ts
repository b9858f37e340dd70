// Stays Russian: a file has one form, whoever saves it.
import type { PayrollRow, SurplusBeside } from "../../contracts/payroll";
import type { Period } from "../../lib/domain/calendar";
import { dottedDate, formatDaysOfMonth } from "../../lib/domain/dates";
import { sumOf } from "../../lib/domain/money";
import { leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import type { Sheet } from "../ground/sheets";
import type { City } from "../ground/world";
import { totalPaid } from "./records";
import { payrollOf } from "./report";

/** Unlike the screen's, these columns hold every part of the pay, so that a row adds up. */
const COLUMNS: readonly (readonly [heading: string, figure: Exclude<keyof PayrollRow, keyof SurplusBeside>])[] = [
  ["Выходы", "exits"],
  ["Выручка", "revenue"],
  ["Допродажи", "addonRevenue"],
  ["ЗП", "salary"],
  ["ЗП доп.", "addonSalary"],
  ["Бонус", "bonus"],
  ["ЗП стаж", "trainee"],
  ["Агронабор", "referralBonus"],
  ["Дуэли и премии", "postings"],
  ["Начислено", "payout"],
  ["Выплачено", "paid"],
  ["Из них за др. период", "paidOverlapping"],
];

/** Also with what parts of the period, or a longer one, were paid. */
function paidFor({ paid, paidOverlapping }: Pick<PayrollRow, "paid" | "paidOverlapping">): number {
  return totalPaid([{ amount: paid }, { amount: paidOverlapping }]);
}

export function payrollSheet(city: City, period: Period): Sheet {
  const { rows, totals, openDates } = payrollOf(city, period);
  const line = (row: Omit<PayrollRow, keyof SurplusBeside>, overpaid: number, surplus: number, left: number) => [
    row.employee || "—",
    ...COLUMNS.map(([, figure]) => (figure === "paid" ? paidFor(row) : row[figure])),
    overpaid,
    surplus,
    left,
  ];
  const paidOverlapping = totalPaid(rows.map((row) => ({ amount: row.paidOverlapping })));
  const overpaid = rows.map((row) => overpaidOf(row));
  const surpluses = rows.map((row) => takenOff(row));
  const left = rows.map((row) => leftToPay(row));
  const leftOut = openDates.length ? ` · без незакрытых дней: ${formatDaysOfMonth(openDates)}` : "";
  return {
    title: `Зарплата · ${city.title} · ${dottedDate(period.from)} — ${dottedDate(period.to)} · ${city.currencyCode}${leftOut}`,
    head: ["Сотрудник", ...COLUMNS.map(([heading]) => heading), "Переплата", "Вычесть переплату", "К выплате"],
    rows: rows.map((row, place) => line(row, overpaid[place] ?? 0, surpluses[place] ?? 0, left[place] ?? 0)),
    totals: [
      line(
        { ...totals, employee: "ИТОГО", paidOverlapping },
        sumOf(overpaid, Number),
        sumOf(surpluses, Number),
        sumOf(left, Number),
      ),
    ],
  };
}
