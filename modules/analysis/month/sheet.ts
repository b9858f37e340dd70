import type { AnalysisCell, AnalysisShift, TimeCoverage } from "../../../contracts/analysis";
import type { Reply } from "../../../contracts/reply";
import { isIsoDate } from "../../../lib/domain/dates";
import { withQuery } from "../../../lib/net/api";
import { asFigure, asNumber, asNumbers, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";

export const SHEET_FAILED = "Не удалось загрузить анализ выбранного города.";

export const sheetUrl = (city: string, month: string) => withQuery("/api/analysis", { city, month });

/** The columns of a month's sheet by their places. Only the full sheet shows the headers. */
export const COLUMN = {
  exits: 1,
  hours: 8,
  takings: 9,
  pay: 10,
  trainerPay: 11,
  net: 12,
  perHour: 13,
  perExit: 14,
  payPerHour: 15,
  mostTakings: 16,
  mostPay: 17,
} as const;
export const COLUMNS = 19;

/** From the highest level. */
export const LEVEL_COLUMNS = [
  ["ПРО", 7],
  ["СШ", 6],
  ["Ш", 5],
  ["Н", 4],
  ["СП", 18],
  ["П", 3],
  ["0", 2],
] as const;
type Level = (typeof LEVEL_COLUMNS)[number][0];

export interface Day {
  date: string;
  exits: number;
  hours: number;
  takings: number;
  pay: number;
  trainerPay: number;
  /** Null where the day's cash belongs to no single person or point. */
  net: number | null;
  /** Takings per counted hour; null without one. */
  perHour: number | null;
  perExit: number;
  payPerHour: number | null;
  mostTakings: number;
  mostPay: number;
  levels: Record<Level, number>;
  isClosed: boolean;
  timeCoverage?: Partial<TimeCoverage>;
  cells: readonly AnalysisCell[];
}

export interface MonthSheet {
  month: string;
  cityTitle: string;
  /** The business date, which may lie outside the month. */
  todayDate: string;
  headers: string[];
  days: Day[];
  total: readonly AnalysisCell[] | undefined;
  /** Nothing on a copy from the device, which keeps the table alone. */
  shifts: AnalysisShift[] | undefined;
  pointShifts: AnalysisShift[] | undefined;
  /** In the net, and in no takings. */
  addonCompany: number;
  /** What the running month is likely to end with; null for any other, and on a copy from the device. */
  forecast: number | null;
}

type DayMarks = Pick<Day, "date" | "isClosed" | "timeCoverage">;

export function dayOfCells(cells: readonly AnalysisCell[], marks: DayMarks): Day {
  const figure = (column: keyof typeof COLUMN) => asNumber(cells[COLUMN[column]]);
  const orNothing = (column: keyof typeof COLUMN) => (cells[COLUMN[column]] == null ? null : figure(column));
  const levels = LEVEL_COLUMNS.map(([level, column]) => [level, asNumber(cells[column])]);
  return {
    ...marks,
    exits: figure("exits"),
    hours: figure("hours"),
    takings: figure("takings"),
    pay: figure("pay"),
    trainerPay: figure("trainerPay"),
    net: orNothing("net"),
    perHour: marks.timeCoverage ? (marks.timeCoverage.rate ?? null) : orNothing("perHour"),
    perExit: figure("perExit"),
    payPerHour: orNothing("payPerHour"),
    mostTakings: figure("mostTakings"),
    mostPay: figure("mostPay"),
    levels: Object.fromEntries(levels),
    cells,
  };
}

/** A copy from the device has only the first cell to tell a day from the total. */
function dateOf(row: Record<string, unknown>, cells: readonly AnalysisCell[]): string {
  if (isIsoDate(asText(row.date))) return asText(row.date);
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(asText(cells[0]).trim()) ?? [];
  return row.isTotal || !day ? "" : `${year}-${month}-${day}`;
}

function parseCells(value: unknown): AnalysisCell[] {
  if (!Array.isArray(value)) return [];
  return value.map((cell) => (typeof cell === "number" || typeof cell === "string" ? cell : null));
}

const SHIFT_FIGURES = ["revenue", "exits", "photoSalary", "internSalary", "plan"] as const;

/** Three thousand come with a busy month, so only what lacks a figure or has it as text is written anew. */
function parseShift(value: unknown): AnalysisShift[] {
  const shift = asRecord(value);
  if (typeof shift.date !== "string") return [];
  const isWhole = SHIFT_FIGURES.every((name) => typeof shift[name] === "number");
  // Without a count it is one whole exit.
  const figures = !isWhole && { ...asNumbers(shift, SHIFT_FIGURES), exits: asNumber(shift.exits, 1) };
  return [(figures ? { ...shift, ...figures } : shift) as unknown as AnalysisShift];
}

function parseShifts(value: unknown): AnalysisShift[] | undefined {
  return Array.isArray(value) ? value.flatMap(parseShift) : undefined;
}

/** Throws unless the reply is about the city and month that were asked for. */
export function parseSheet(
  reply: Reply,
  asked: { city: string; cityTitle: string; month: string; businessDate: string },
): MonthSheet {
  const city = asRecord(reply.city);
  const isAsked = (city.code ?? asked.city) === asked.city && (reply.month ?? asked.month) === asked.month;
  if (!isAsked || !Array.isArray(reply.rows)) throw new Error(SHEET_FAILED);
  const todayDate = asText(reply.todayDate) || asked.businessDate;
  const rows = asRecords(reply.rows).map((row) => {
    const cells = parseCells(row.cells);
    const date = dateOf(row, cells);
    return dayOfCells(cells, {
      date,
      // The running day is never closed, whatever its row says.
      isClosed: row.dayStatus === "closed" && !row.isCurrent && date !== todayDate,
      timeCoverage: isRecord(row.timeCoverage) ? row.timeCoverage : undefined,
    });
  });
  return {
    month: asked.month,
    cityTitle: asText(city.title) || asked.cityTitle,
    todayDate,
    headers: Array.isArray(reply.headers) ? reply.headers.map(asText) : [],
    days: rows.filter(({ date }) => date),
    total: rows.find(({ date }) => !date)?.cells,
    shifts: parseShifts(reply.scopeShifts),
    pointShifts: parseShifts(reply.scopePointShifts),
    addonCompany: asNumber(reply.addonCompany),
    forecast: asFigure(reply.forecast),
  };
}
