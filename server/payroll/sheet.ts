// Stays Russian: a file has one form, whoever saves it.
import type { PayParts } from "../../contracts/pay";
import type { PayrollRow } from "../../contracts/payroll";
import { decadeOf, type Period } from "../../lib/domain/calendar";
import { dottedDate } from "../../lib/domain/dates";
import { leftOutText, leftToPay, overpaidOf, takenOff } from "../../lib/domain/payouts";
import type { Sheet } from "../ground/sheets";
import type { City } from "../ground/world";
import { PAY_PARTS } from "../pay/payout";
import { totalPaid } from "./records";
import { payrollOf } from "./report";

const PAY_HEADINGS: Record<keyof PayParts, string> = {
  salary: "ЗП",
  addonSalary: "ЗП доп.",
  bonus: "Бонус",
  trainee: "ЗП стаж",
  referralBonus: "Агронабор",
  duelAdjustment: "Зарубы",
};

function lineOf(row: PayrollRow) {
  return {
    ...row,
    /** Also with what parts of the period, or a longer one, were paid. */
    paid: totalPaid([{ amount: row.paid }, { amount: row.paidOverlapping }]),
    overpaid: overpaidOf(row),
    surplus: takenOff(row),
    left: leftToPay(row),
  };
}

type Figure = Exclude<keyof ReturnType<typeof lineOf>, "employee" | "surplusPeriods">;

/** Unlike the screen's, these columns hold every part of the pay, so that a row adds up. */
const COLUMNS: readonly (readonly [heading: string, figure: Figure])[] = [
  ["Выходы", "exits"],
  ["Выручка", "revenue"],
  ["Допродажи", "addonRevenue"],
  ...PAY_PARTS.map((part) => [PAY_HEADINGS[part], part] as const),
  ["Начислено", "payout"],
  ["Выплачено", "paid"],
  ["Из них за др. период", "paidOverlapping"],
  ["Из них за незакрытые дни", "openPaid"],
  ["Переплата", "overpaid"],
  ["Вычесть переплату", "surplus"],
  ["К выплате", "left"],
];

export function payrollSheet(city: City, period: Period): Sheet {
  const { rows, openDates } = payrollOf(city, period);
  const lines = rows.map(lineOf);
  const leftOut: Partial<Record<Figure, boolean>> = {
    // Only while a day that had been paid is open again.
    openPaid: !lines.some(({ openPaid }) => openPaid),
    // A month's decades are no other period.
    paidOverlapping: decadeOf(period.from) !== decadeOf(period.to),
  };
  const columns = COLUMNS.filter(([, figure]) => !leftOut[figure]);
  const sums = columns.map(([, figure]) => totalPaid(lines.map((line) => ({ amount: line[figure] }))));
  return {
    title: `Зарплата · ${city.title} · ${dottedDate(period.from)} — ${dottedDate(period.to)} · ${city.currencyCode}`,
    note: openDates.length ? leftOutText(openDates) : "",
    head: ["Сотрудник", ...columns.map(([heading]) => heading)],
    rows: lines.map((line) => [line.employee || "—", ...columns.map(([, figure]) => line[figure])]),
    totals: [["ИТОГО", ...sums]],
  };
}
