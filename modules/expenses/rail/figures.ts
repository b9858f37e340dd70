// The figures that the tiles and the rail's blocks share.
import { datesOfMonth, monthLabelRu } from "../../../lib/domain/calendar";
import { ratio, sum } from "../../../lib/screen/rail-figures";
import type { BookData, KindRows } from "../read/model";
import type { Report } from "../report";

/** What a tile or a block is drawn from. */
export interface RailView {
  data: BookData;
  /** The kind on the board. */
  shown: KindRows;
  report: Report | undefined;
  /** The city's running day, and its month. */
  today: string;
  month: string;
  chosenCategory: string;
  mayApprove: boolean;
}

/**
 * Approved in the current month. What is pending is left out here, while every day's money already counts it. The reply's
 * `rail` holds the whole book.
 */
export function monthTotal({ data, month }: RailView) {
  const sumsOf = ({ aggregates }: KindRows) => aggregates.months[month] ?? { approved: 0, pendingTotal: 0 };
  const [expense, ad] = [sumsOf(data.expense), sumsOf(data.ad)];
  return {
    expense: expense.approved,
    ad: ad.approved,
    total: expense.approved + ad.approved,
    pending: expense.pendingTotal + ad.pendingTotal,
  };
}

/** The report follows the list to another month, the total and the forecast do not. Then each says whose it is. */
export function monthSaid({ report, month }: RailView, shown = month): [] | [label: string] {
  return !report || report.month === month ? [] : [monthLabelRu(shown)];
}

export function pendingOf({ data }: RailView) {
  const { expense, ad } = data.rail;
  return { count: expense.pendingCount + ad.pendingCount, sum: expense.pendingTotal + ad.pendingTotal };
}

/** The month goes on as its finished days went, also those without spending. Nothing while all of them were. */
export function forecastOf({ data, month, today }: RailView) {
  const days = Object.entries(data.rail.days).filter(([date]) => date.startsWith(month));
  const finished = sum(days.map(([date, amount]) => (date < today ? amount : 0)));
  if (!finished) return undefined;
  const [spent, passed] = [sum(days.map(([, amount]) => amount)), Number(today.slice(8)) - 1];
  const perDay = ratio(finished, passed);
  const onRunningDay = Math.max(perDay, data.rail.days[today] ?? 0);
  const total = finished + onRunningDay + perDay * (datesOfMonth(month).length - passed - 1);
  return { spent, perDay, dayCount: days.length, total: Math.max(spent, total) };
}
