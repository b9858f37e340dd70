import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import type { Marks as CellMarks } from "../../../lib/dom/marks";
import { formatDayShort } from "../../../lib/domain/dates";
import { formatNumber } from "../../../lib/domain/money";
import type { LedgerColumn } from "../../../lib/screen/look/ledger";
import { footnoteHtml } from "../../../lib/screen/payments/cells";
import type { Marks } from "../marks";
import { type Day, type Figures, type Month, penaltyNote } from "../month/model";
import type { Notes } from "../notes";
import type { Targets } from "../targets";

/** The parts that draw the cells a person can act in. */
export interface Cells {
  notes: Notes;
  marks: Marks;
  targets: Targets;
}

export interface Column extends Omit<LedgerColumn<Day>, "cell"> {
  /** What the column shows of a day and of a total. */
  figure?: keyof Figures;
  /** In place of a day's bare figure. */
  cell?(day: Day, cells: Cells): HtmlValue;
}

/** Always shown, and always first. */
export const LOCKED_COLUMN = "date";

function dateHtml({ date }: Day): Html {
  const [day, weekday] = formatDayShort(date).split(" ");
  return html`${day} <span class="muted">${weekday}</span>`;
}

/** What has no column stands under the amount, so that this one stays as narrow as its amounts. */
export function transferHtml(figures: Figures): HtmlValue {
  const note = penaltyNote(figures);
  if (!note) return figures.transfer;
  return html`<span class="summary-noted">${formatNumber(figures.transfer)}${footnoteHtml(note)}</span>`;
}

/** Shifts' bonuses have no column here. They are too frequent to stand in every second row; the rail has the month's. */
function netMarks({ net, bonus }: Day): CellMarks {
  return { ...(net < 0 && { class: "tone-bad" }), title: bonus !== 0 && `бонус ${formatNumber(bonus)}` };
}

export const SUMMARY_COLUMNS: readonly Column[] = [
  { key: LOCKED_COLUMN, label: "Дата", isText: true, cell: dateHtml },
  { key: "sum", label: "Оборот", figure: "sum", isStrong: true, hint: "Сбор смен вместе с допродажами" },
  { key: "addons", label: "Допродажи", figure: "addonSales" },
  { key: "addonSalary", label: "ЗП доп", figure: "addonSalary", hint: "Фотографам с допродаж; уже входит в «ЗП фото»" },
  { key: "addonCompany", label: "Компания доп", figure: "addonCompany" },
  { key: "exits", label: "Вых.", figure: "exits" },
  { key: "salary", label: "ЗП фото", figure: "photoSalary" },
  { key: "trainee", label: "ЗП стаж", figure: "traineeSalary" },
  { key: "referral", label: "Агронабор", figure: "referralBonus" },
  { key: "expense", label: "Расход", figure: "expense" },
  { key: "adExpense", label: "Расход Ад", figure: "adExpense", hint: "Реклама: уменьшает отправку, но не чистую" },
  {
    key: "net",
    label: "Чистая",
    figure: "net",
    tone: "good",
    marks: netMarks,
    hint: "Оборот без зарплат, бонусов и расхода",
  },
  { key: "admin", label: "Админ Состав", figure: "adminShare" },
  {
    key: "regional",
    label: "Регионал",
    figure: "regional",
    cell: (day, { marks }) => marks.regionalHtml(day),
    tone: "violet",
    marks: (day) => (day.regional === 0 ? { class: "is-zero" } : {}),
  },
  { key: "regionalDirector", label: "Рег дир", figure: "regionalDirectorShare" },
  {
    key: "transfer",
    label: "Отправка",
    figure: "transfer",
    cell: transferHtml,
    tone: "teal",
    hint: "Чистая без долей и рекламы, вместе со штрафом за незакрытый день: её отправляют компании",
  },
  { key: "sent", label: "Отпр.", isText: true, cell: (day, { marks }) => marks.shipmentHtml(day) },
  { key: "comment", label: "Коммент", isText: true, cell: (day, { notes }) => notes.fieldHtml(day, "Комментарий") },
];

export function isEmptyColumn({ days }: Month, key: string): boolean {
  const figure = SUMMARY_COLUMNS.find((column) => column.key === key)?.figure;
  return figure !== undefined && days.every((day) => day[figure] === 0);
}
