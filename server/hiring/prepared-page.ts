// A list's active part, page by page, for a device that is about to lose its network.
import { readDate, readWhole } from "../ground/fields";
import type { Body } from "../ground/http";
import { digestOf } from "../ground/offline/receipts";
import type { City } from "../ground/world";

interface Listing<Item> {
  entity: "lead" | "interview";
  records: Item[];
  isActive(record: Item): boolean;
  dateOf(record: Item): string;
}

/** The whole list, unless the query asks for a preparation. */
export function pageAskedFor<Item>(input: Body, city: City, { entity, records, isActive, dateOf }: Listing<Item>) {
  if (input.offlinePrepare !== "1") return { records, about: {} };
  const [from, to] = [readDate(input.from), readDate(input.to)];
  const limit = readWhole(input.limit ?? 100, "Размер страницы", 1, 100);
  const start = readWhole(input.cursor ?? 0, "Курсор");
  const active = records.filter((record) => isActive(record) && dateOf(record) >= from && dateOf(record) <= to);
  const hasMore = start + limit < active.length;
  const offlinePreparation = {
    protocol: 1,
    entity,
    city: city.code,
    active: true,
    from,
    to,
    limit,
    hasMore,
    total: active.length,
    complete: !hasMore && start === 0,
    snapshot: digestOf(active),
    nextCursor: hasMore ? String(start + limit) : null,
  };
  return { records: active.slice(start, start + limit), about: { offlinePreparation } };
}
