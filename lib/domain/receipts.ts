/*
 * Shapes what the client asks and hears about receipts: whose they are, where they are fetched,
 * and what the answers hold. The parsers take unknown values and build typed records from them,
 * with a fallback where a member is absent or of another type.
 */
import type { ByDate, ReceiptCollection, ReceiptReadStatus, ReceiptTarget } from "../../contracts/receipts";
import type { AppState } from "../../contracts/state";
import type { ShipmentReview } from "../../contracts/summary";
import { asNumber, asRecord, asRecords, asText, mapValues } from "../parse";

/** Reads and uploads are kept under this key, so that one person never sees what was read for another. */
export function receiptActor({ profile }: Pick<AppState, "profile">): string {
  return asText(profile?.id ?? profile?.uid);
}

export function receiptEndpoint(kind: ReceiptTarget["kind"]): string {
  return kind === "shipment" ? "/api/shipment-receipt" : "/api/regional-salary-receipt";
}

/**
 * A JSON array keeps the parts distinct whatever characters they contain, which a plain join would
 * not.
 */
export function uploadKey({ actor, city, date, kind }: ReceiptTarget): string {
  return JSON.stringify([actor, city, date, kind]);
}

/**
 * A refusal for lack of sign-in or rights is kept apart from other failures, such as a 500, which
 * read as "error".
 */
export function failedReadStatus(response: Response): ReceiptReadStatus {
  return response.status === 401 || response.status === 403 ? "unavailable" : "error";
}

/** An old record is a single file and names neither a count nor items. */
export function parseCollection(value: unknown): ReceiptCollection {
  const collection = asRecord(value);
  const items = asRecords(collection.items).map((file) => ({
    id: asText(file.id),
    name: asText(file.name),
    isImage: file.isImage === true,
    missing: file.missing === true,
  }));
  // Without an `items` array the count falls back to 1, for the single old file; an empty array
  // gives 0.
  const listed = Array.isArray(collection.items) ? items.length : 1;
  return { items, count: asNumber(collection.count, listed), missing: asNumber(collection.missing) };
}

/**
 * Only a literal true is a mark; 1 or "true" becomes false.
 */
export function parseMarks(value: unknown): ByDate<boolean> {
  return mapValues(value, (mark) => mark === true);
}

export function parseReview(value: unknown): ShipmentReview {
  const { reason, previousTransfer, currentTransfer } = asRecord(value);
  // NaN keeps an absent amount distinct from a real zero. It equals nothing, itself included, so
  // test for it with `Number.isNaN`.
  const amount = (given: unknown) => (typeof given === "number" ? given : Number.NaN);
  return {
    reason: asText(reason),
    previousTransfer: amount(previousTransfer),
    currentTransfer: amount(currentTransfer),
  };
}
