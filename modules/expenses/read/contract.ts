// The board adds nothing up itself, so a reply whose totals contradict each other or its rows is not shown at all.
import type {
  ExpenseAggregateReply,
  ExpenseAggregates,
  ExpenseKind,
  ExpenseRail,
  ExpenseRecord,
  ExpenseTotals,
} from "../../../contracts/expenses";
import { EXPENSE_KINDS } from "../../../lib/domain/expenses";
import { sumOf } from "../../../lib/domain/money";
import { asRecord, asText, isCount, isRecord } from "../../../lib/parse";

/**
 * What the request asked for. A reply is held against it exactly, so limit and offset must be the
 * numbers that were really sent.
 */
export interface AskedPage {
  city: string;
  kind: ExpenseKind;
  limit: number;
  offset: number;
  /** Empty when any will do. */
  snapshot: string;
  /**
   * A reply may bring back fewer of these, but no row whose id is not among them.
   */
  selected: readonly string[];
}

/**
 * Fields that add up over a split by month or by category. uniqueDays is kept apart: a day with
 * records in two categories counts once in the whole, but once in each part.
 */
const SUMMED = ["count", "liveCount", "liveSum", "approved", "pendingTotal", "pendingCount", "rejectedTotal"] as const;
const TOTALS = [...SUMMED, "uniqueDays"] as const;
const TOP_IN_RAIL = 6;

const isText = (value: unknown) => typeof value === "string";
/**
 * Null and undefined pass, while a number such as 0 does not.
 */
const isTextOrNothing = (value: unknown) => isText(value ?? "");
/**
 * Converts nothing, unlike the global isFinite, so null and a number written as text fail along
 * with NaN.
 */
const isAmount = (value: unknown): value is number => Number.isFinite(value);
const isDistinct = (values: readonly unknown[]) => new Set(values).size === values.length;

function isTableOf<Value>(table: unknown, fits: (value: unknown) => value is Value): table is Record<string, Value> {
  return isRecord(table) && Object.values(table).every(fits);
}

/**
 * The limit is the number of records behind the dates, which distinct dates cannot outnumber.
 */
function isDateList(dates: unknown, most: number): dates is unknown[] {
  return Array.isArray(dates) && dates.every(isTextOrNothing) && isDistinct(dates) && dates.length <= most;
}

/**
 * Ids are compared only after every row has passed, because reading the id of something that is
 * not a record could throw.
 */
function isRowList(rows: unknown, city: string, kinds: readonly ExpenseKind[]): rows is ExpenseRecord[] {
  const isRow = (row: unknown) =>
    isRecord(row) &&
    isText(row.id) &&
    /^[\w-]{1,64}$/.test(row.id) &&
    row.city === city &&
    kinds.some((kind) => kind === row.kind) &&
    isAmount(row.amount) &&
    [row.date, row.comment, row.approval].every(isTextOrNothing) &&
    [row.category, row.hiringSourceCode, row.hiringCampaign].every(isText);
  return Array.isArray(rows) && rows.every(isRow) && isDistinct(rows.map(({ id }) => id));
}

/**
 * The records of a reply that has no totals: a whole list, or what a write has saved. They are of the kind that was asked for and
 * need not say so, and may lack every text. Nothing where one of them cannot be told.
 */
export function plainRows(rows: unknown, city: string, kind: ExpenseKind): ExpenseRecord[] | undefined {
  if (!Array.isArray(rows)) return undefined;
  // The spread comes first so that the filled-in fields win. A row that names another city or kind
  // keeps it, and isRowList then refuses the whole list, not just that row.
  const whole = rows.map(asRecord).map((row) => ({
    ...row,
    id: asText(row.id),
    city: row.city ?? row.city_code ?? city,
    kind: row.kind ?? kind,
    date: asText(row.date),
    comment: asText(row.comment),
    category: asText(row.category),
    hiringSourceCode: asText(row.hiringSourceCode),
    hiringCampaign: asText(row.hiringCampaign),
  }));
  return isRowList(whole, city, [kind]) ? whole : undefined;
}

/**
 * Amounts may be any finite number, but counts must pass isCount as well. With 10 records of which
 * 4 are live, there can be at most 4 pending ones and 4 different days.
 */
function isTotals(totals: unknown): totals is ExpenseTotals {
  if (!isRecord(totals) || !TOTALS.every((field) => isAmount(totals[field]))) return false;
  const { count, liveCount, pendingCount, uniqueDays } = totals;
  if (!isCount(count) || !isCount(liveCount) || !isCount(pendingCount) || !isCount(uniqueDays)) return false;
  return liveCount <= count && pendingCount <= liveCount && uniqueDays <= liveCount;
}

function addUpTo(parts: Record<string, ExpenseTotals>, whole: ExpenseTotals): boolean {
  return SUMMED.every((field) => sumOf(Object.values(parts), (part) => part[field]) === whole[field]);
}

/**
 * Months split all and categories split period, so each table is summed against its own whole:
 * months of 6 and 4 records need all.count to be 10. The isTotals checks must stand before the
 * comparisons that read those counts.
 */
function isAggregates(value: unknown): value is ExpenseAggregates {
  if (!isRecord(value)) return false;
  const { all, period, filtered, months, categories, categoryLabels, topCategories } = value;
  return (
    isTotals(all) &&
    isTotals(period) &&
    isTotals(filtered) &&
    isTotals(value.uncategorized) &&
    filtered.count <= period.count &&
    period.count <= all.count &&
    isTableOf(value.filteredGroups, isTotals) &&
    isTableOf(months, isTotals) &&
    addUpTo(months, all) &&
    isTableOf(categories, isTotals) &&
    addUpTo(categories, period) &&
    isTableOf(value.allCategoryLabels, isText) &&
    isTableOf(categoryLabels, isText) &&
    Object.keys(categories).every((key) => Object.hasOwn(categoryLabels, key)) &&
    isDateList(value.pendingDates, all.pendingCount) &&
    Array.isArray(topCategories) &&
    topCategories.length <= 3 &&
    topCategories.every((top) => isRecord(top) && isText(top.name) && isAmount(top.sum))
  );
}

/**
 * The top rows must fall in amount and stay between min and max. With max 900 and min 100, the
 * amounts 900, 500, 500 pass, while 900, 400, 500 fail because the last exceeds the one before it.
 * The first row has none before it and is measured against max.
 */
function spansTop({ count, sum, min, max }: Record<string, unknown>, top: readonly ExpenseRecord[]): boolean {
  // Without records there is no smallest or largest, so both must be absent and the sum must be 0.
  if (count === 0) return (min ?? max ?? null) === null && sum === 0;
  if (!isAmount(min) || !isAmount(max) || top[0]?.amount !== max) return false;
  return top.every(({ amount }, place) => min <= amount && amount <= (top[place - 1]?.amount ?? max));
}

/**
 * The approved sum must equal both kinds' approved totals and the sum over the days, and the days
 * must be exactly the listed dates. Both lists are sorted first, so their order does not matter.
 * For 4 approved records 4 largest ones must come, for 20 only 6.
 */
function isRail(value: unknown, city: string): value is ExpenseRail {
  if (!isRecord(value) || !isRecord(value.approved)) return false;
  const { expense, ad, days, topComments } = value;
  const { count, sum, dates, topExpenses } = value.approved;
  return (
    isTotals(expense) &&
    isTotals(ad) &&
    isCount(count) &&
    count <= expense.liveCount + ad.liveCount &&
    sum === expense.approved + ad.approved &&
    isDateList(dates, count) &&
    isTableOf(days, isAmount) &&
    sumOf(Object.values(days), (amount) => amount) === sum &&
    JSON.stringify(Object.keys(days).sort()) === JSON.stringify(dates.map(asText).sort()) &&
    isRowList(topExpenses, city, EXPENSE_KINDS) &&
    topExpenses.length === Math.min(TOP_IN_RAIL, count) &&
    topExpenses.every(({ approval }) => approval === "approved") &&
    spansTop(value.approved, topExpenses) &&
    Array.isArray(topComments) &&
    topComments.length <= TOP_IN_RAIL &&
    topComments.every((pair) => Array.isArray(pair) && pair.length === 2 && isText(pair[0]) && isAmount(pair[1])) &&
    isDistinct(topComments.map(([comment]) => comment))
  );
}

/**
 * The page must be as full as the count allows. With limit 100, offset 200 and count 250, hasMore
 * must be false and 50 rows must come; at offset 300, none. A snapshot that was asked for must
 * come back unchanged.
 */
function isAskedPage(page: unknown, asked: AskedPage, count: number, rowCount: number): boolean {
  const { limit, offset } = asked;
  return (
    isRecord(page) &&
    page.limit === limit &&
    page.offset === offset &&
    page.count === count &&
    page.hasMore === offset + limit < count &&
    rowCount === Math.min(limit, Math.max(0, count - offset)) &&
    isText(page.snapshot) &&
    /^[0-9a-f]{64}$/.test(page.snapshot) &&
    (!asked.snapshot || page.snapshot === asked.snapshot)
  );
}

/**
 * A row that is not on this page has no twin to contradict and passes. Only the row's own fields
 * are compared, so the page's copy may carry more.
 */
function agreesWithPage(row: ExpenseRecord, items: readonly ExpenseRecord[]): boolean {
  const twin = items.find(({ id }) => id === row.id);
  return !twin || Object.entries(row).every(([field, value]) => Reflect.get(twin, field) === value);
}

/**
 * The aggregates, the rail and both row lists are checked on their own first, because the closing
 * comparisons read fields deep inside them.
 */
export function validCompactExpense(reply: unknown, asked: AskedPage): reply is ExpenseAggregateReply {
  const { city, kind } = asked;
  if (!isRecord(reply) || reply.ok !== true || reply.contract !== "expense-aggregate-v1") return false;
  const { items, selected, aggregates, rail } = reply;
  if (reply.city !== city || reply.kind !== kind || !isAggregates(aggregates) || !isRail(rail, city)) return false;
  if (!isRowList(items, city, [kind]) || !isRowList(selected, city, [kind])) return false;
  const { all, months, filtered, filteredGroups } = aggregates;
  // A row dated 2026-07-14 needs the key 2026-07 in both tables, so its month has totals in each.
  const isPageRow = ({ date, hasReceipt, receiptName, fileCount }: ExpenseRecord) =>
    typeof hasReceipt === "boolean" &&
    isText(receiptName) &&
    isCount(fileCount) &&
    [months, filteredGroups].every((table) => Object.hasOwn(table, asText(date).slice(0, 7)));
  // The asked kind's totals come in the rail, in the aggregates and partly at the top of the
  // reply, and must agree everywhere. Rows sent again as selected or largest must match their copy
  // on the page.
  return (
    items.every(isPageRow) &&
    isAskedPage(reply.page, asked, filtered.count, items.length) &&
    selected.every(({ id }) => asked.selected.includes(id)) &&
    TOTALS.every((field) => rail[kind][field] === all[field]) &&
    reply.total === all.approved &&
    reply.pendingTotal === all.pendingTotal &&
    reply.pendingCount === all.pendingCount &&
    reply.pending === all.pendingCount &&
    reply.rejectedTotal === all.rejectedTotal &&
    [...selected, ...rail.approved.topExpenses].every((row) => agreesWithPage(row, items))
  );
}

/** Two replies that were made from one state of the book. */
export function isOfSameBook(one: ExpenseAggregateReply, other: ExpenseAggregateReply): boolean {
  // The rail covers both kinds, so a reply for either must carry the same one. It is compared as
  // text, so the order of keys counts too.
  return one.page.snapshot === other.page.snapshot && JSON.stringify(one.rail) === JSON.stringify(other.rail);
}
