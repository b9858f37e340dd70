// Which leads are shown, and in what order.
import type { LeadRecord } from "../../../contracts/hiring";
import { inCallOrder } from "../../../lib/domain/call-order";

/**
 * A value of the filter, not a status of any lead: it stands for the two statuses below taken
 * together.
 */
export const CALLBACK_QUEUE = "callback_queue";
export const CALLBACK_QUEUE_STATUSES: readonly string[] = ["callback", "no_answer"];
export const LEADS_PAGE_SIZE = 40;

/**
 * Falls back to the creation time when no lead date is set. The keys are compared as text, so they
 * sort by time only while the year comes first.
 */
const dateKey = ({ leadDate, created_at }: LeadRecord) => leadDate || created_at;
const byText = (one: string, other: string) => Number(one > other) - Number(one < other);

/** `filter` is "all", a status, or the queue, which keeps its own order. */
export function chosenLeads(leads: readonly LeadRecord[], filter: string, sort: string): LeadRecord[] {
  if (filter === CALLBACK_QUEUE) {
    const queue = leads.filter(({ status }) => CALLBACK_QUEUE_STATUSES.includes(status));
    return inCallOrder(queue, ({ callbackAt }) => callbackAt);
  }
  const chosen = leads.filter(({ status }) => filter === "all" || status === filter);
  // Sorting in place is fine here, because filter has already made a new array and the caller's
  // list keeps its order.
  if (sort === "name") return chosen.sort((a, b) => a.name.localeCompare(b.name, "ru"));
  // Any sort other than "name" and "date_asc" means newest first.
  return chosen.sort((a, b) => byText(dateKey(a), dateKey(b)) * (sort === "date_asc" ? 1 : -1));
}

/**
 * A status that no lead has gets no key, so a reader must expect undefined rather than 0.
 */
export function countByStatus(leads: readonly LeadRecord[]): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const { status } of leads) counts[status] = (counts[status] ?? 0) + 1;
  return counts;
}
