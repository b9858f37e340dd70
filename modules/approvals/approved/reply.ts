import type { ApprovedExpenseItem } from "../../../contracts/approvals";
import type { CityRecord } from "../../../contracts/city";
import type { Reply } from "../../../contracts/reply";
import { asNumber, asRecords, asText } from "../../../lib/parse";
import { parseItem } from "../queue/items";

export interface Journal {
  items: ApprovedExpenseItem[];
  /** Empty after the last page. */
  nextCursor: string;
}

/** Older records name their fields otherwise, and some have their amount in minor units only. */
function parseRecord(record: Record<string, unknown>, cities: readonly CityRecord[]): ApprovedExpenseItem {
  const item = parseItem(record, cities);
  const text = (...names: string[]) => names.map((name) => asText(record[name]).trim()).find(Boolean) ?? "";
  const minor = asNumber(record.amountMinor ?? record.amount_minor);
  return {
    ...item,
    amount: asNumber(record.amount ?? record.amountRub ?? record.amount_rub ?? minor / 100),
    date: text("date", "incurredOn", "incurred_on"),
    comment: text("purpose", "comment"),
    timezone: cities.find(({ code }) => code === item.city)?.timezone || text("timezone"),
    createdBy: text("createdBy"),
    createdAt: text("createdAt"),
    approvedBy: text("approvedBy", "approved_by"),
    approvedAt: text("approvedAt", "approved_at"),
  };
}

export function parseJournal(reply: Reply, cities: readonly CityRecord[]): Journal {
  return {
    items: asRecords(reply.items).map((record) => parseRecord(record, cities)),
    nextCursor: asText(reply.nextCursor ?? reply.next_cursor),
  };
}

/** A record whose date was moved between two pages is counted once. */
export function joinPages(held: Journal, page: Journal): Journal {
  const known = new Set(held.items.map(({ id }) => id));
  return { ...page, items: [...held.items, ...page.items.filter(({ id }) => !known.has(id))] };
}
