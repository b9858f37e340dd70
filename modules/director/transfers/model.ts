// Which days a city's card lists, and how many of them are settled.
import type { DirectorCityRow } from "../../../contracts/director";
import type { ByDate, ReceiptCollection } from "../../../contracts/receipts";
import type { ShipmentReview } from "../../../contracts/summary";
import { datesOfMonth } from "../../../lib/domain/calendar";

/** What a confirmed read has told of a city's transfers. */
export interface Proofs {
  isSent(date: string): boolean | undefined;
  receipts: ByDate<ReceiptCollection>;
  reviews: ByDate<ShipmentReview>;
}

/**
 * One date of one city. A transfer left undefined means that the summary has no entry for the
 * date, which is shown differently from zero.
 */
export interface TransferDay {
  date: string;
  transfer: number | undefined;
  hasMoney: boolean;
  isSent: boolean | undefined;
  receipts?: ReceiptCollection;
  review?: ShipmentReview;
}

export interface CityTransfers {
  row: DirectorCityRow;
  isConfirmed: boolean;
  days: TransferDay[];
}

/**
 * Cuts only the month that today belongs to; another month is listed whole. For 2026-07 with today
 * 2026-07-16 it gives 16 dates, for 2026-06 all 30. ISO dates compare correctly as text.
 */
export function datesUntil(month: string, today: string): string[] {
  return datesOfMonth(month).filter((date) => !today.startsWith(month) || date <= today);
}

export function cityTransfers(row: DirectorCityRow, dates: readonly string[], proofs?: Proofs): CityTransfers {
  const days = dates.map((date) => ({
    date,
    transfer: row.dailyTransfer[date],
    hasMoney: (row.daily[date] ?? 0) > 0 || Boolean(row.dailyTransfer[date]),
    isSent: proofs?.isSent(date),
    receipts: proofs?.receipts[date],
    review: proofs?.reviews[date],
  }));
  // A day without money stays if it has a sent mark, a receipt or a review, so that such a record
  // is not hidden. A mark of false alone does not keep it.
  const listed = days.filter(({ hasMoney, isSent, receipts, review }) => hasMoney || isSent || receipts || review);
  return { row, isConfirmed: proofs !== undefined, days: listed };
}

/**
 * Unknown counts as not sent: for an unconfirmed city the sent count is 0, and callers must check
 * the confirmation before showing it.
 */
export function countersOf(days: readonly TransferDay[]) {
  const count = (fits: (day: TransferDay) => unknown) => days.filter(fits).length;
  return {
    listed: days.length,
    sent: count(({ isSent }) => isSent),
    withReceipt: count(({ receipts }) => receipts),
    withReview: count(({ review }) => review),
  };
}
