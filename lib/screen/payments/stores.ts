/** What is known of a city's payments. Every screen fills these stores for its own month, so each answer checks it. */
import type { ReceiptCollection, ReceiptTarget, RegionalSalaryLoad } from "../../../contracts/receipts";
import type { Reply } from "../../../contracts/reply";
import type { AppState } from "../../../contracts/state";
import { parseCollection, parseMarks, receiptActor, uploadKey } from "../../domain/receipts";
import { globals } from "../../globals";
import { mapValues } from "../../parse";

export type Payment = Omit<ReceiptTarget, "actor">;

export function monthOf(date: string): string {
  return date.slice(0, 7);
}

/** Nothing until that month is read. */
export function shipmentsOf(state: AppState, city: string, month: string) {
  const marks = state.summaryMarksByCity[city];
  const receipts = state.summaryReceiptsByCity[city];
  return marks && receipts && state.summaryMarksMonthByCity[city] === month ? { marks, receipts } : undefined;
}

export function storeShipments(state: AppState, city: string, month: string, reply: Reply): void {
  state.summaryMarksMonthByCity[city] = month;
  state.summaryMarksByCity[city] = parseMarks(reply.marks);
  state.summaryReceiptsByCity[city] = mapValues(reply.receipts, parseCollection);
}

export function forgetShipments(state: AppState, city: string): void {
  delete state.summaryMarksByCity[city];
  delete state.summaryReceiptsByCity[city];
}

export function payoutsOf(state: AppState, city: string, month: string): RegionalSalaryLoad | undefined {
  const load = state.regionalSalaryLoadByCity[city];
  return load?.actor === receiptActor(state) && load.month === month ? load : undefined;
}

export function forgetPayments(state: AppState): void {
  state.summaryMarksMonthByCity = {};
  state.summaryMarksByCity = {};
  state.summaryReceiptsByCity = {};
  state.regionalSalaryLoadByCity = {};
}

/**
 * After a press on any screen, for the others: money that was sent must not look unsent there while their own read fails.
 * `null` is a mark in doubt. A director's payouts are in no store.
 */
export function storeMark(state: AppState, { city, date, kind }: Payment, mark: boolean | null): void {
  if (kind === "shipment") {
    const held = shipmentsOf(state, city, monthOf(date));
    globals.invalidateShipmentReads(city);
    if (held) held.marks[date] = mark;
    if (mark !== null) delete state.summaryShipmentReviewsByCity[city]?.[date];
  }
  const payouts = kind === "regional" ? payoutsOf(state, city, monthOf(date)) : undefined;
  if (!payouts) return;
  payouts.isOvertaken = true;
  if (payouts.marks) payouts.marks[date] = mark;
  if (mark !== null) delete payouts.invalidated[date];
}

/** Takes what the receipts dialog has just listed, so that every screen agrees with it without another read. */
export function storeReceipts(state: AppState, payment: Payment, collection: ReceiptCollection | null): void {
  const { city, date, kind } = payment;
  const payouts = kind === "regional" ? payoutsOf(state, city, monthOf(date)) : undefined;
  const isOnWorkday = state.workdayReceiptLoad?.key === JSON.stringify([receiptActor(state), city, date]);
  const holders =
    kind === "shipment"
      ? [shipmentsOf(state, city, monthOf(date)), isOnWorkday && state.workdayReceiptLoad]
      : [payouts];
  if (payouts) payouts.isOvertaken = true;
  for (const holder of holders) {
    if (holder && collection) holder.receipts[date] = collection;
    else if (holder) delete holder.receipts[date];
  }
}

/** A good read shows what the server really holds, so an unconfirmed upload is no longer in doubt. */
export function forgetUploadError(state: AppState, payment: Payment): void {
  const key = uploadKey({ ...payment, actor: receiptActor(state) });
  if (state.receiptUploadByKey[key] === "error") delete state.receiptUploadByKey[key];
}
