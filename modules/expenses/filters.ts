// What the person has chosen to see on the board.
import { addMonthsIso, monthLabelRu } from "../../lib/domain/calendar";

export const PAGE_SIZE = 100;

export interface Filters {
  /** "cur", "prev", "m:" and a month; anything else is all time. */
  period: string;
  /** Empty for all, "—" for records without one. */
  category: string;
  isPendingOnly: boolean;
  sort: "date" | "sum";
  offset: number;
}

export const UNFILTERED = { category: "", isPendingOnly: false, offset: 0 };

export interface PeriodScope {
  /** Empty for all time. */
  month: string;
  label: string;
}

export function periodScope(period: string, currentMonth: string): PeriodScope {
  if (period === "cur") return { month: currentMonth, label: "этот месяц" };
  if (period === "prev") return { month: addMonthsIso(currentMonth, -1), label: "прошлый месяц" };
  const month = period.startsWith("m:") ? period.slice(2) : "";
  return { month, label: month ? monthLabelRu(month) : "всё время" };
}
