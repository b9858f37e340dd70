// The approved expenses of all the caller's cities, newest first.
import type { ApprovedExpenseItem, ApprovedExpensesReply } from "../../contracts/approvals";
import { dottedDate } from "../../lib/domain/dates";
import { EXPENSE_KINDS } from "../../lib/domain/expenses";
import type { FoundExpense } from "../expenses/records";
import type { Call } from "../ground/call";
import { readChoice, readDate, readText } from "../ground/fields";
import type { Body } from "../ground/http";
import { pageOf } from "../ground/paging";
import { ownCity, visibleCities } from "../ground/rights";
import { timestamp, utcTime } from "../ground/world";
import { expensesThatAre, queueItem } from "./queue";

/**
 * Lowercasing comes first, so that Ё is caught as well. Both sides of a comparison must pass
 * through here, or «ВЕДРО» would miss «Вёдро».
 */
function folded(text: string): string {
  return text.trim().toLowerCase().replaceAll("ё", "е");
}

/**
 * The filters are read once, before any expense is looked at. An empty text lets everything
 * through, since every string includes it.
 */
function filterOf(input: Body): (found: FoundExpense) => boolean {
  const [from, to] = [input.from, input.to].map((date) => (date ? readDate(date) : ""));
  const kind = input.kind && readChoice(input.kind, "Вид расхода", EXPENSE_KINDS);
  const [search = "", category, author = ""] = [input.q, input.category, input.author].map((text) =>
    folded(readText(text, "Поиск")),
  );
  const words = search.split(/\s+/);

  return ({ city, record }) => {
    const { date, createdBy } = record;
    // Dates are compared as text, which holds for year-month-day order; both ends belong to the
    // range.
    if ((from && date < from) || (to && date > to) || (kind && record.kind !== kind)) return false;
    if ((category && folded(record.category) !== category) || !folded(createdBy).includes(author)) return false;
    const purpose = folded(`${record.category} ${record.comment}`);
    if (input.office === "1" && !purpose.includes("офис")) return false;
    const searched = folded(`${purpose} ${createdBy} ${city.title} ${date} ${dottedDate(date)}`);
    // Each word may be found in a different field: «северогорск 02.01» takes one from the city's
    // title and one from the dotted date.
    return words.every((word) => searched.includes(word));
  };
}

/** Orders the journal as a text, and is its cursor: what is approved between two pages moves no other record. */
function placeOf({ record }: FoundExpense): string {
  return `${record.date}_${timestamp(record.createdAt)}_${record.id}`;
}

function journalItem(found: FoundExpense): ApprovedExpenseItem {
  const { createdBy, createdAt, decided } = found.record;
  return {
    ...queueItem(found),
    cityTitle: found.city.title,
    timezone: found.city.timezone,
    createdBy,
    createdAt: utcTime(createdAt),
    approvedBy: decided?.by ?? "",
    approvedAt: decided ? utcTime(decided.at) : "",
  };
}

/**
 * Cursor and order use the same text. The comparison with the cursor is strict, so the record that
 * closed the last page does not open the next one.
 */
export function approvedJournal(call: Call): ApprovedExpensesReply {
  const { world, account, input } = call;
  // A named city goes through the check of the caller's rights; without one, the cities visible to
  // the account are taken.
  const cities = input.city ? [ownCity(call, input.city)] : visibleCities(world, account);
  const cursor = readText(input.cursor, "Начало страницы");
  const older = expensesThatAre("approved", cities)
    .filter(filterOf(input))
    .map((found) => ({ found, place: placeOf(found) }))
    .filter(({ place }) => !cursor || place < cursor)
    .sort((first, second) => (first.place < second.place ? 1 : -1));
  const { items, hasMore } = pageOf(older, { limit: input.limit });
  // Null tells the reader that no page follows.
  const nextCursor = (hasMore && items.at(-1)?.place) || null;
  return { ok: true, items: items.map(({ found }) => journalItem(found)), hasMore, nextCursor };
}
