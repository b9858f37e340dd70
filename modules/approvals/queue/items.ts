// The waiting expenses: reading them, and the rules of order, age and filter.
import type { ApprovalQueueItem } from "../../../contracts/approvals";
import type { CityRecord } from "../../../contracts/city";
import { cityFacts } from "../../../lib/domain/city";
import { isIsoDate } from "../../../lib/domain/dates";
import { DAY_MS } from "../../../lib/durations";
import { asNumber, asRecords, asText } from "../../../lib/parse";

/**
 * Counted in whole days. An expense may reach this age and is overdue only beyond it.
 */
export const APVB_SLA_DAYS = 3;

export interface QueueItem extends ApprovalQueueItem {
  cityTitle: string;
}

export interface QueueFilter {
  /** Empty for all, "expense", "ad" or "overdue". */
  kind: string;
  city: string;
}

/**
 * Both fields are empty, and `matching` lets an empty field pass everything.
 */
export const NO_FILTER: QueueFilter = { kind: "", city: "" };

/**
 * A missing title or currency is filled in from the city's own facts. A kind other than "ad" is
 * read as "expense", so no third kind gets into the queue.
 */
export function parseItem(item: Record<string, unknown>, cities: readonly CityRecord[]): QueueItem {
  // Joined with `||`, so an empty value also gives way to the next spelling.
  const city = asText(item.city || item.cityCode || item.city_code);
  const facts = cityFacts(cities, city);
  return {
    id: asText(item.id),
    city,
    cityTitle: asText(item.cityTitle || item.city_title) || facts.title,
    kind: item.kind === "ad" ? "ad" : "expense",
    amount: asNumber(item.amount),
    currencyCode: asText(item.currencyCode || item.currency).toUpperCase() || facts.currency,
    date: asText(item.date),
    comment: asText(item.comment).trim(),
    category: asText(item.category).trim(),
    files: asRecords(item.files).map(({ id, name, isImage }) => ({
      id: asText(id),
      name: asText(name),
      isImage: isImage === true,
    })),
  };
}

/** Since the date began on the device's clock, with the fraction. */
export function daysSince(date: string, now = Date.now()): number {
  // Without a zone the time is read as local midnight. A date still to come gives 0, and so does
  // one that is not an ISO date or cannot be parsed.
  return isIsoDate(date) ? Math.max(0, (now - Date.parse(`${date}T00:00:00`)) / DAY_MS) || 0 : 0;
}

/**
 * Only full days count: 3.9 days is cut to 3 and is not overdue, 4.0 is.
 */
export function isOverdue({ date }: Pick<QueueItem, "date">, now = Date.now()): boolean {
  return Math.floor(daysSince(date, now)) > APVB_SLA_DAYS;
}

/**
 * "overdue" is no kind of its own: it cuts across expenses and ads and goes by age alone.
 */
export function apvbMatchKind(item: QueueItem, kind: string): boolean {
  return kind === "overdue" ? isOverdue(item) : !kind || item.kind === kind;
}

export function matching(items: readonly QueueItem[], { kind, city }: QueueFilter): QueueItem[] {
  return items.filter((item) => apvbMatchKind(item, kind) && (!city || item.city === city));
}

/**
 * Returns a sorted copy. ISO dates sort correctly as text, items of one day keep the order they
 * came in, and an empty date goes first.
 */
export function oldestFirst(items: readonly QueueItem[]): QueueItem[] {
  return items.toSorted((first, second) => first.date.localeCompare(second.date));
}

export interface CityGroup {
  city: string;
  title: string;
  items: QueueItem[];
}

/** In the order in which the cities are first met. */
export function byCity(items: readonly QueueItem[]): CityGroup[] {
  // A map keeps the place of a key's first insertion, and setting it again does not move it. Items
  // of cities X, Y, X give X with two items, then Y with one.
  const groups = new Map<string, CityGroup>();
  for (const item of items) {
    const group = groups.get(item.city) ?? { city: item.city, title: item.cityTitle, items: [] };
    group.items.push(item);
    groups.set(item.city, group);
  }
  return [...groups.values()];
}
