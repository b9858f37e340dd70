// Stays Russian: a file has one form, whoever saves it.
import type { MoneyFigures } from "../../contracts/summary";
import { monthLabelRu } from "../../lib/domain/calendar";
import { formatNumber } from "../../lib/domain/money";
import type { Sheet } from "../ground/sheets";
import type { City } from "../ground/world";
import { monthSummary } from "./month";
import { notesOf } from "./notes";
import { workOn } from "./periods";

/** Unlike the table's, these columns hold every part of the net and of the transfer, so that a row adds up. */
const COLUMNS: readonly (readonly [heading: string, figure: keyof MoneyFigures])[] = [
  ["Оборот", "sum"],
  ["в т. ч. допродажи", "addonSales"],
  ["Компания доп", "addonCompany"],
  ["Вых.", "exits"],
  ["ЗП фото", "photoSalary"],
  ["в т. ч. ЗП доп", "addonSalary"],
  ["ЗП стаж", "traineeSalary"],
  ["Агронабор", "referralBonus"],
  ["Бонус", "bonus"],
  ["Расход", "expense"],
  ["Расход Ад", "adExpense"],
  ["Чистая", "net"],
  ["Админ Состав", "adminShare"],
  ["Регионал", "regionalShare"],
  ["Рег дир", "regionalDirectorShare"],
  ["Штраф", "penalty"],
  ["Отправка", "transfer"],
];

/** A tick may be older than the sum beside it: then the file says what was really sent, as the screen does. */
function sentText(markedAmount: number | undefined, transfer: number): string {
  if (markedAmount === undefined) return "";
  return markedAmount === transfer ? "да" : `сверить: отправлено ${formatNumber(markedAmount)}`;
}

export function summarySheet(city: City, month: string): Sheet {
  const { days, totals } = monthSummary(city, month);
  const hasDirector = days.some((day) => day.regionalDirectorEnabled);
  const columns = COLUMNS.filter(([, figure]) => hasDirector || figure !== "regionalDirectorShare");
  const row = (label: string, figures: Partial<MoneyFigures>, sent = "", note = "") => [
    label,
    ...columns.map(([, figure]) => figures[figure]),
    sent,
    note,
  ];
  const dayRows = days.map((day) => {
    const sent = sentText(workOn(city, day.date).payments.shipment.markedAmount, day.transfer);
    return row(day.date, day, sent, notesOf(city).get(day.date) ?? day.comment);
  });
  const sums = [
    row("Итого", totals.total),
    row("Декада 01", totals.decade1),
    row("Декада 02", totals.decade2),
    row("Декада 03", totals.decade3),
    row("Среднее", { ...totals.average, exits: undefined }),
  ];
  return {
    title: `Сводные · ${city.title} · ${monthLabelRu(month)} · ${city.currencyCode}`,
    head: ["Дата", ...columns.map(([heading]) => heading), "Отпр.", "Коммент"],
    rows: dayRows,
    totals: sums,
  };
}
