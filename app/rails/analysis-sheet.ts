/*
 * Turns the analysis sheet, a table of headers and day rows, into the figures of the rail. Most
 * columns are found by their Russian titles, the two averages by fixed positions, and the cells
 * are parsed by global readers called by name.
 */
import { asNumber, asRecord, asRecords, asText } from "../../lib/parse";
import { callGlobal } from "../blocks/bridge";
import { mean, sum } from "./figures";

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
  // Total rows must go, or the sums would count the same days twice.
  const dayRows = asRecords(rows).filter((row) => row.date && !row.isTotal);
  const titled = (pattern: RegExp) => titles.findIndex((title) => pattern.test(title));
  // Gives one number per day row in the order of the rows, so the same index in two columns means
  // the same day. A title that was not found (-1) gives zeros.
  const column = (index: number, reader = "analysisNum") =>
    dayRows.map(({ cells }) => (index >= 0 && Array.isArray(cells) ? asNumber(callGlobal(reader, cells[index])) : 0));
  // Days without a figure do not pull the mean down: 0, 100 and 300 give 200, not 133.
  const positiveMean = (index: number) => mean(column(index).filter((value) => value > 0));

  const takings = column(titled(/сбор\s*всего/i));
  const exits = column(titled(/выход/i));
  const days = dayRows.map(
    (row, index): AnalysisDay => ({ date: asText(row.date), takings: takings[index] ?? 0, exits: exits[index] ?? 0 }),
  );
  return {
    days,
    active: days.filter((day) => day.takings > 0),
    takings: sum(takings),
    exits: sum(exits),
    hours: sum(column(titled(/врем|час/i), "analysisHours")),
    perDay: positiveMean(ANALYSIS_RAIL_COL.perDay),
    perHour: positiveMean(ANALYSIS_RAIL_COL.perHour),
  };
}
