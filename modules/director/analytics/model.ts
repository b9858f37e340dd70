import type {
  DirectorAdRoiReport,
  DirectorMoneyGrid,
  DirectorSummary,
  InventoryAuditsOverview,
} from "../../../contracts/director";
import { addMonthsIso, datesOfMonth } from "../../../lib/domain/calendar";
import { isInNetworkCurrency } from "../../../lib/domain/director";
import { dayOfMonth } from "../overview/figures";
import type { AuditsRead } from "../reads/data";

/** What the panels read of a month. */
export type MonthFigures = Pick<DirectorSummary, "days" | "byCity" | "kpis">;

/** All that the thirteen panels are drawn from. */
export interface Analytics {
  month: string;
  /** The running day. */
  today: string;
  summary: MonthFigures | null;
  /** Null where the read failed, no entry while it is not loaded. */
  earlier: ReadonlyMap<string, MonthFigures | null>;
  money: Pick<DirectorMoneyGrid, "grid"> | null;
  adRoi: DirectorAdRoiReport | null;
  audits: InventoryAuditsOverview | null;
  auditsRead: AuditsRead | null;
}

const TREND_MONTHS = 6;

export function isRunning({ month, today }: Analytics): boolean {
  return today.startsWith(month);
}

/** The last day that has figures: today, or the end of any other month. */
export function lastFactDay(model: Analytics): number {
  return isRunning(model) ? dayOfMonth(model.today) : datesOfMonth(model.month).length;
}

export function previousOf({ month, earlier }: Analytics): MonthFigures | undefined {
  return earlier.get(addMonthsIso(month, -1)) ?? undefined;
}

/** Oldest first, ending with the month on display. */
export function recentMonths({ month, summary, earlier }: Analytics) {
  return Array.from({ length: TREND_MONTHS }, (_, place) => {
    const one = addMonthsIso(month, place + 1 - TREND_MONTHS);
    return { month: one, figures: one === month ? (summary ?? undefined) : earlier.get(one) };
  });
}

/** The cities that make the network's turnover, largest first. */
export function earningCities(figures: MonthFigures | null | undefined) {
  const cities = figures?.byCity.filter((city) => isInNetworkCurrency(city) && city.oborot > 0) ?? [];
  return cities.sort((first, second) => second.oborot - first.oborot);
}
