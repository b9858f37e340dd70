/*
 * Turns the server's reply into a journal page and appends later pages to the held ones. Each
 * record goes through the queue's parser first, and the fields that the history names differently
 * are then laid over the result. The view's reader calls the parsing for each reply and the
 * joining when a further page arrives, so the cursor of the newest page leads on.
 */
import type { ApprovedExpenseItem } from "../../../contracts/approvals";
import type { CityRecord } from "../../../contracts/city";
import type { Reply } from "../../../contracts/reply";
import { asNumber, asRecords, asText, firstText } from "../../../lib/parse";
import { parseItem } from "../queue/items";

export interface Journal {
  items: ApprovedExpenseItem[];
  /** Empty after the last page. */
  nextCursor: string;
}

/** Older records name their fields otherwise, and some have their amount in minor units only. */
function parseRecord(record: Record<string, unknown>, cities: readonly CityRecord[]): ApprovedExpenseItem {
  const item = parseItem(record, cities);
  // Used when no amount in whole units is present: 125050 minor units become 1250.5. An amount of
  // 0 counts as present, because ?? passes over null and undefined only.
  const minor = asNumber(record.amountMinor ?? record.amount_minor);
  // The spread must stay first, so that the fields below replace those of the queue's parser. The
  // city's own timezone has precedence over the one in the record.
  return {
    ...item,
    amount: asNumber(record.amount ?? record.amountRub ?? record.amount_rub ?? minor / 100),
    date: firstText(record.date, record.incurredOn, record.incurred_on),
    comment: firstText(record.purpose, record.comment),
    timezone: cities.find(({ code }) => code === item.city)?.timezone || asText(record.timezone),
    createdBy: asText(record.createdBy),
    createdAt: asText(record.createdAt),
    approvedBy: firstText(record.approvedBy, record.approved_by),
    approvedAt: firstText(record.approvedAt, record.approved_at),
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
  // The ids of the held records decide what counts as a repeat.
  const known = new Set(held.items.map(({ id }) => id));
  // The cursor comes from the new page, while a repeated record keeps its held version and place.
  // With 1, 2, 3 held and 3, 4 arriving, the list becomes 1, 2, 3, 4.
  return { ...page, items: [...held.items, ...page.items.filter(({ id }) => !known.has(id))] };
}
