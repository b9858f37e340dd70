/*
 * Reads the server's reply about a period into typed days and shifts, then draws them as one
 * table. parseWorkRange comes first: it gives each field a definite type and drops days without
 * shifts, and its days are what rangeTableHtml takes. One list of columns drives the header and
 * the rows alike, so a column is added or moved in a single place. Formatting and the preview
 * salary come from globals while drawing, so these must be filled by then.
 */
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { CODE_TO_LEVEL, statusOptionLabel } from "../../../lib/domain/levels";
import { formatPhone } from "../../../lib/domain/phone";
import { shiftHours } from "../../../lib/domain/salary";
import { shiftsInWords } from "../../../lib/domain/shift-figures";
import { globals } from "../../../lib/globals";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { formatDuration } from "../../../lib/text";

/**
 * Derived from the parser, so a field added there is at once known to the columns.
 */
type WorkRangeShift = ReturnType<typeof parseShift>;

interface WorkRangeDay {
  date: string;
  /**
   * The server's own figure, not a count of the shifts below; the day's heading shows it as it
   * came.
   */
  exits: number;
  revenue: number;
  shifts: WorkRangeShift[];
}

export interface WorkRange {
  from: string;
  to: string;
  totalExits: number;
  totalRevenue: number;
  /** Only the days on which somebody worked. */
  days: WorkRangeDay[];
}

interface Column {
  /** Names the cell on phones, where a shift is a card and there is no header. */
  label: string;
  /**
   * Replaces the label in the header only; the cell keeps the full label.
   */
  header?: string;
  /**
   * A "name" is marked to be skipped by translation, and a "figure" is the one kind without the
   * is-text class.
   */
  kind: "text" | "name" | "figure";
  cell(shift: WorkRangeShift, index: number): HtmlValue;
}

function parseShift(shift: Record<string, unknown>) {
  // A code that CODE_TO_LEVEL lacks is kept as it came, so the badge still has something to show.
  const level = asText(shift.level_code);
  return {
    employee: asText(shift.employee_name),
    camera: asText(shift.camera),
    category: asText(shift.category),
    location: asText(shift.location_name),
    trainee: asText(shift.trainee_name),
    startedAt: asText(shift.start_time),
    endedAt: asText(shift.end_time),
    level: CODE_TO_LEVEL[level] ?? level,
    phone: asText(shift.phone),
    telegram: asText(shift.telegram).replace(/^(?=[^@])/, "@"),
    revenue: asNumber(shift.revenue),
    bonus: asNumber(shift.bonus),
    // A closed day keeps the rates of its time, which only the server knows.
    salary: asNumber(shift.salary, Number.NaN),
  };
}

export function parseWorkRange(reply: Reply): WorkRange {
  const days = asRecords(reply.days).map((day) => ({
    date: asText(day.date),
    exits: asNumber(day.exits),
    revenue: asNumber(day.revenue),
    shifts: asRecords(day.shifts).map(parseShift),
  }));
  return {
    from: asText(reply.from),
    to: asText(reply.to),
    totalExits: asNumber(reply.totalExits),
    totalRevenue: asNumber(reply.totalRevenue),
    days: days.filter(({ shifts }) => shifts.length > 0),
  };
}

/**
 * Rounds only for the test: 0.4 counts as zero and gives an empty text, which the cell turns into
 * a dash, while 0.6 is passed on unrounded. NaN also gives an empty text.
 */
function moneyUnlessZero(amount: number): string {
  return Math.round(amount) ? globals.formatMoney(amount) : "";
}

function levelBadge({ level }: WorkRangeShift): HtmlValue {
  return level && html`<span class="level" data-level="${level}" title="${statusOptionLabel(level)}">${level}</span>`;
}

/**
 * Without both times there is nothing to subtract, and the empty text becomes a dash.
 */
function duration({ startedAt, endedAt }: WorkRangeShift): string {
  return startedAt && endedAt && formatDuration(shiftHours(startedAt, endedAt));
}

const COLUMNS: readonly Column[] = [
  { label: "#", kind: "text", cell: (_shift, index) => index + 1 },
  { label: "Сотрудник", kind: "name", cell: (shift) => shift.employee },
  { label: "Камера", kind: "name", cell: (shift) => shift.camera },
  { label: "Оборудование", header: "Оборуд.", kind: "text", cell: (shift) => shift.category },
  { label: "Точка", kind: "name", cell: (shift) => shift.location },
  { label: "Стажировщик", kind: "name", cell: (shift) => shift.trainee },
  { label: "Начало", kind: "figure", cell: (shift) => shift.startedAt },
  { label: "Статус", kind: "text", cell: levelBadge },
  { label: "Телефон", kind: "figure", cell: (shift) => formatPhone(shift.phone) },
  { label: "Telegram", kind: "name", cell: (shift) => shift.telegram },
  { label: "Конец", kind: "figure", cell: (shift) => shift.endedAt },
  { label: "Часы", kind: "figure", cell: duration },
  { label: "Сбор", kind: "figure", cell: (shift) => globals.formatMoney(shift.revenue) },
  { label: "Бонус", kind: "figure", cell: (shift) => moneyUnlessZero(shift.bonus) },
  {
    label: "ЗП",
    kind: "figure",
    // NaN stands for "no salary sent". A salary of 0 is an answer, so it shows a dash and not the
    // preview.
    cell: ({ level, revenue, salary }) =>
      moneyUnlessZero(Number.isNaN(salary) ? globals.calculateSalary(level, revenue) : salary),
  },
];

/**
 * Any falsy value becomes a dash with is-zero, so a column that wants to show 0 has to return it
 * as text. The row number escapes this by starting at 1.
 */
function cellHtml({ label, kind }: Column, value: HtmlValue): Html {
  const content = kind === "name" && value ? html`<span data-i18n-skip>${value}</span>` : value || "—";
  return html`<td class="${kind !== "figure" && "is-text"}${!value && " is-zero"}" data-label="${label}">${content}</td>`;
}

function renderRangeDay({ date, exits, revenue, shifts }: WorkRangeDay): Html {
  const { formatDayShort, formatMoney } = globals;
  const rows = shifts.map(
    (shift, index) => html`<tr>${COLUMNS.map((column) => cellHtml(column, column.cell(shift, index)))}</tr>`,
  );
  // Each day is a tbody of its own, which lets its heading be a rowgroup header. The colspan
  // follows the number of columns.
  return html`<tbody data-range-date="${date}">
    <tr class="range-day"><th colspan="${COLUMNS.length}" scope="rowgroup"><span>${formatDayShort(date)} <small>${shiftsInWords(exits)} · ${formatMoney(revenue)}</small></span></th></tr>
    ${rows}
  </tbody>`;
}

export function rangeTableHtml(days: readonly WorkRangeDay[]): Html {
  const headers = COLUMNS.map(
    ({ label, header, kind }) =>
      html`<th class="${kind !== "figure" && "is-text"}" scope="col">${header ?? label}</th>`,
  );
  return html`<div class="table-wrap" role="region" tabindex="0" aria-label="Выходы сотрудников за выбранный период">
    <table class="table range-table"><thead><tr>${headers}</tr></thead>${days.map(renderRangeDay)}</table>
  </div>`;
}
