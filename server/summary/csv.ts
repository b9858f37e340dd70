// Stays Russian: a file has one form, whoever saves it.
import { stringify } from "csv-stringify/browser/esm/sync";
import type { MoneyFigures } from "../../contracts/summary";
import type { City } from "../ground/world";
import { monthSummary } from "./month";
import { notesOf } from "./notes";
import { workOn } from "./periods";

const COLUMNS: readonly (readonly [heading: string, figure: keyof MoneyFigures])[] = [
  ["Оборот", "sum"],
  ["Допродажи", "addonSales"],
  ["ЗП доп", "addonSalary"],
  ["Компания доп", "addonCompany"],
  ["Вых.", "exits"],
  ["ЗП фото", "photoSalary"],
  ["ЗП стаж", "traineeSalary"],
  ["Агронабор", "referralBonus"],
  ["Расход", "expense"],
  ["Расход Ад", "adExpense"],
  ["Чистая", "net"],
  ["Админ Состав", "adminShare"],
  ["Регионал", "regionalShare"],
  ["Рег дир", "regionalDirectorShare"],
  ["Отправка", "transfer"],
];

/** A spreadsheet would run a text that begins like a formula. Negative amounts are numbers and stay as they are. */
export function defused(text: string): string {
  return /^\s*[=+\-@]/.test(text) ? `'${text}` : text;
}

/** The summary's table. Semicolons and the byte order mark are what a Russian spreadsheet opens without asking. */
export function summaryCsv(city: City, month: string): string {
  const { days, totals } = monthSummary(city, month);
  const hasDirector = days.some((day) => day.regionalDirectorEnabled);
  const columns = COLUMNS.filter(([, figure]) => hasDirector || figure !== "regionalDirectorShare");
  const row = (label: string, figures: Partial<MoneyFigures>, sent = "", note = "") => [
    label,
    ...columns.map(([, figure]) => figures[figure]),
    sent,
    defused(note),
  ];
  const dayRows = days.map((day) => {
    const isSent = workOn(city, day.date).payments.shipment.markedAmount !== undefined;
    return row(day.date, day, isSent ? "да" : "", notesOf(city).get(day.date) ?? day.comment);
  });
  const rows = [
    ["Дата", ...columns.map(([heading]) => heading), "Отпр.", "Коммент"],
    ...dayRows,
    row("Итого", totals.total),
    row("Декада 01", totals.decade1),
    row("Декада 02", totals.decade2),
    row("Декада 03", totals.decade3),
    row("Среднее", { ...totals.average, exits: undefined }),
  ];
  return stringify(rows, { bom: true, delimiter: ";", record_delimiter: "windows", quoted_match: /[\r\n,\t]/ });
}
