import type { Analysis } from "../context";
import type { MonthSheet } from "../month/sheet";
import type { CalendarDay, MonthStats } from "../month/stats";
import type { DaysFilter, Selection } from "./filter";

/** What one painting of the tab is made from. */
export interface DaysView extends Selection {
  analysis: Analysis;
  sheet: MonthSheet;
  filter: DaysFilter;
  /** The city's, in which all sums are written. */
  currency: string;
  stats: MonthStats;
  calendar: CalendarDay[];
  /** The day whose card is open under the chart. */
  openDay: string | undefined;
  /** The days that are unfolded in the journal. */
  unfolded: ReadonlySet<string>;
}
