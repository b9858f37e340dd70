// The sheets of points and of people have no fixed places: an older month lacks some columns, so each is found by its
// caption.
import type { AnalysisCell } from "../../../contracts/analysis";
import { formatNumber } from "../../../lib/domain/money";
import { asNumber } from "../../../lib/parse";

/** The first needle that any caption contains decides, and of its columns the leftmost; -1 without one. */
export function columnOf(headers: readonly string[], ...needles: readonly string[]): number {
  const captions = headers.map((header) => header.toLowerCase());
  const needle = needles.find((wanted) => captions.some((caption) => caption.includes(wanted)));
  return needle === undefined ? -1 : captions.findIndex((caption) => caption.includes(needle));
}

/** 0 for what is no number, and for a column that the sheet lacks. */
export function numberIn(cell: AnalysisCell | undefined): number {
  return asNumber(typeof cell === "string" ? cell.replace(/[\s₽₸]/g, "").replace(",", ".") : cell);
}

/** Decimal hours, also of «7:45». */
export function hoursIn(cell: AnalysisCell | undefined): number {
  const [, hours, minutes] = /^\s*(\d+):(\d{2})/.exec(String(cell ?? "")) ?? [];
  return hours ? Number(hours) + Number(minutes) / 60 : numberIn(cell);
}

/** Totals and repeated captions, which sheets kept by hand have among their rows. */
const NO_NAMES = ["", "итого", "всего", "фио", "сотрудник", "точка"];

export function isNamed(name: AnalysisCell | undefined): boolean {
  return !NO_NAMES.includes(
    String(name ?? "")
      .trim()
      .toLowerCase(),
  );
}

/** Spreadsheets write their errors into cells, some with an explanation. */
const CELL_ERROR = /^#(?:VALUE|DIV\/0|REF|N\/A|NAME|NUM|NULL|ERROR|GETTING_DATA)\b|cannot be coerced|expects number/i;

export function cellText(cell: AnalysisCell | undefined): string {
  if (typeof cell === "number") return formatNumber(Math.round(cell * 100) / 100);
  return CELL_ERROR.test(cell ?? "") ? "—" : (cell ?? "");
}
