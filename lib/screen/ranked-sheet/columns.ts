// The sheets of points and of people have no fixed places: an older month lacks some columns, so each is found by its
// caption.
import type { AnalysisCell } from "../../../contracts/analysis";
import { formatNumber } from "../../domain/money";
import { asNumber, asText } from "../../parse";

/** The first pattern that any caption has decides, and of its columns the leftmost; -1 without one. */
export function columnOf(headers: readonly string[], ...patterns: readonly RegExp[]): number {
  const pattern = patterns.find((wanted) => headers.some((caption) => wanted.test(caption)));
  return pattern === undefined ? -1 : headers.findIndex((caption) => pattern.test(caption));
}

export function nameColumn(headers: readonly string[]): number {
  const column = columnOf(headers, /точка/i, /локация/i, /фио/i, /сотрудник/i, /фотограф/i, /имя/i);
  return column < 0 ? 1 : column;
}

/** 0 for what is no number, and for a column that the sheet lacks. */
export function numberIn(cell: AnalysisCell | undefined): number {
  return asNumber(typeof cell === "string" ? cell.replace(/[\s₽₸]/g, "").replace(",", ".") : cell);
}

/** A rate that could not be computed is no zero. */
export function rateIn(cell: AnalysisCell | undefined): number | null {
  return cell === undefined || cell === null || cell === "" ? null : numberIn(cell);
}

/** Decimal hours, also of «7:45». */
export function hoursIn(cell: AnalysisCell | undefined): number {
  const [, hours, minutes] = /^\s*(\d+):(\d{2})/.exec(String(cell ?? "")) ?? [];
  return hours ? Number(hours) + Number(minutes) / 60 : numberIn(cell);
}

const TOTAL = /^\s*(?:итого|всего)?\s*$/i;
const CAPTION = /^\s*(?:фио|сотрудник|точка)\s*$/i;

/** False for totals and repeated captions, which sheets kept by hand have among their rows. */
export function isEntry(cells: readonly AnalysisCell[], nameAt: number): boolean {
  const name = asText(cells[nameAt]);
  // Somebody may well call a point «Точка», and its takings count: captions stand beside no number.
  return !TOTAL.test(name) && (!CAPTION.test(name) || cells.some((cell) => typeof cell === "number"));
}

/** Spreadsheets write their errors into cells, some with an explanation. */
const CELL_ERROR = /^#(?:VALUE|DIV\/0|REF|N\/A|NAME|NUM|NULL|ERROR|GETTING_DATA)\b|cannot be coerced|expects number/i;

export function cellText(cell: AnalysisCell | undefined): string {
  if (typeof cell === "number") return formatNumber(Math.round(cell * 100) / 100);
  return CELL_ERROR.test(cell ?? "") ? "—" : (cell ?? "");
}
