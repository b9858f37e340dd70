/*
 * Turns the analysis sheet, a table of headers and rows, into figures per day and totals for the
 * month. Most columns are found by their title, while the two averages use fixed positions. The
 * lists made from one set of dated rows share their order, so the same index means the same day in
 * each.
 */
import { globals } from "../../lib/globals";
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { mean, sum } from "../../lib/screen/rail-figures";

/** The sheet's own figures per day. Averaging those keeps the rail in step with the table beside it. */
export const ANALYSIS_RAIL_COL = Object.freeze({ perHour: 13, perDay: 14 });

export interface AnalysisDay {
  date: string;
  takings: number;
  exits: number;
}

export function _anStats(sheet: unknown) {
  const { headers, rows } = asRecord(sheet);
  const titles = Array.isArray(headers) ? headers.map(asText) : [];
  // Rows without a date and the total row are dropped, or the sums would count the month twice.
  const dated = asRecords(rows).filter((row) => row.date && !row.isTotal);
  const titled = (pattern: RegExp) => titles.findIndex((title) => pattern.test(title));
  // A column that is not found gives a 0 for each day rather than a shorter list, which keeps the
  // indexes in line.
  const column = (index: number, reader: "analysisNum" | "analysisHours" = "analysisNum") =>
    dated.map(({ cells }) => (index >= 0 && Array.isArray(cells) ? asNumber(globals[reader]?.(cells[index])) : 0));
  // Days at zero do not pull the average down: 0, 100 and 300 give 200.
  const positiveMean = (index: number) => mean(column(index).filter((value) => value > 0));

  const takings = column(titled(/сбор\s*всего/i));
  const exits = column(titled(/выход/i));
  const dayRows = dated.map(
    (row, index): AnalysisDay => ({ date: asText(row.date), takings: takings[index] ?? 0, exits: exits[index] ?? 0 }),
  );
  const active = dayRows.filter((day) => day.takings > 0);
  return {
    dayRows,
    active,
    days: dayRows.length,
    activeDays: active.length,
    takings: sum(takings),
    exits: sum(exits),
    hours: sum(column(titled(/врем|час/i), "analysisHours")),
    perDay: positiveMean(ANALYSIS_RAIL_COL.perDay),
    perHour: positiveMean(ANALYSIS_RAIL_COL.perHour),
  };
}
