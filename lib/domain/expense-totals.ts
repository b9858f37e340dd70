// Every total of the expense book. The server counts them for the board's pages, the classic list from its own rows.
import type { ExpenseAggregates, ExpenseRail, ExpenseRecord, ExpenseTotals } from "../../contracts/expenses";
import { canonCategory, categoryKey, isPending, NO_CATEGORY, NO_COMMENT } from "./expenses";
import { sumOf } from "./money";

const TOP_CATEGORIES = 3;
const TOP_IN_RAIL = 6;

function amountOf(expenses: readonly ExpenseRecord[]): number {
  return sumOf(expenses, ({ amount }) => amount);
}

/**
 * Groups keep the order in which their keys first turn up, and records keep theirs within a group,
 * so whatever reads the first record depends on the caller's order. No group is ever empty.
 * `keyOf` runs twice for each record and must give the same key both times.
 */
function groupsOf(
  expenses: readonly ExpenseRecord[],
  keyOf: (expense: ExpenseRecord) => string,
): [string, ExpenseRecord[]][] {
  const groups = new Map<string, ExpenseRecord[]>();
  for (const expense of expenses) {
    const group = groups.get(keyOf(expense)) ?? [];
    group.push(expense);
    groups.set(keyOf(expense), group);
  }
  return [...groups];
}

/**
 * Approved 500, `none` 200 and rejected 100 give a count of 3, but a liveCount of 2, a liveSum of
 * 700, a pendingTotal of 200 and a rejectedTotal of 100. A day that has only rejected records is
 * not among uniqueDays.
 */
export function totalsOf(expenses: readonly ExpenseRecord[]): ExpenseTotals {
  const where = (wanted: ExpenseRecord["approval"]) => expenses.filter(({ approval }) => approval === wanted);
  const pending = expenses.filter(isPending);
  const live = [...where("approved"), ...pending];
  return {
    count: expenses.length,
    liveCount: live.length,
    liveSum: amountOf(live),
    approved: amountOf(where("approved")),
    pendingTotal: amountOf(pending),
    pendingCount: pending.length,
    rejectedTotal: amountOf(where("rejected")),
    uniqueDays: new Set(live.map(({ date }) => date)).size,
  };
}

function totalsBy(
  expenses: readonly ExpenseRecord[],
  keyOf: (expense: ExpenseRecord) => string,
): Record<string, ExpenseTotals> {
  return Object.fromEntries(groupsOf(expenses, keyOf).map(([key, group]) => [key, totalsOf(group)]));
}

/**
 * The first seven characters: 2026-06-12 falls under 2026-06.
 */
const byMonth = ({ date }: ExpenseRecord) => date.slice(0, 7);
const byCategory = ({ category }: ExpenseRecord) => categoryKey(category);

export function aggregatesOf(
  all: ExpenseRecord[],
  period: ExpenseRecord[],
  filtered: ExpenseRecord[],
): ExpenseAggregates {
  // Labels come from the whole book, not the period, so a category keeps one spelling whichever
  // period is shown. The first record of a group supplies it, unless the base list has its own: «
  // реклама » becomes «Реклама».
  const labels = new Map(
    groupsOf(all, byCategory).map(([key, [first]]) => [key, canonCategory(first?.category ?? "")]),
  );
  // `||` and not `??`, because records without a category have an empty label in the map, which
  // has to become the dash too.
  const labelOf = (key: string) => labels.get(key) || NO_CATEGORY;
  // A category with nothing but rejected records in the period stays in here with a liveCount of
  // 0, and only topCategories leaves it out.
  const categories = totalsBy(period, byCategory);
  return {
    all: totalsOf(all),
    period: totalsOf(period),
    filtered: totalsOf(filtered),
    uncategorized: categories[NO_CATEGORY] ?? totalsOf([]),
    months: totalsBy(all, byMonth),
    categories,
    filteredGroups: totalsBy(filtered, byMonth),
    categoryLabels: Object.fromEntries(Object.keys(categories).map((key) => [key, labelOf(key)])),
    allCategoryLabels: Object.fromEntries([...labels].filter(([key]) => key !== NO_CATEGORY)),
    pendingDates: [...new Set(all.filter(isPending).map(({ date }) => date))],
    topCategories: Object.entries(categories)
      .filter(([key, { liveCount }]) => key !== NO_CATEGORY && liveCount > 0)
      .map(([key, { liveSum }]) => ({ name: labelOf(key), sum: liveSum }))
      .sort((one, other) => other.sum - one.sum)
      .slice(0, TOP_CATEGORIES),
  };
}

/**
 * The two totals by kind take in every approval, while the days, the extremes and both top lists
 * count approved records alone.
 */
export function railOf(book: readonly ExpenseRecord[]): ExpenseRail {
  const approved = book.filter(({ approval }) => approval === "approved");
  // Sorts a copy, so that `approved` stays in the book's order for the groups below. Refunds are
  // negative and sink to the end, so `min` may be below zero; with nothing approved, `min` and
  // `max` are null.
  const largestFirst = [...approved].sort((one, other) => other.amount - one.amount);
  const sumsBy = (keyOf: (expense: ExpenseRecord) => string) =>
    groupsOf(approved, keyOf).map(([key, group]): [string, number] => [key, amountOf(group)]);
  const days = Object.fromEntries(sumsBy(({ date }) => date));
  return {
    expense: totalsOf(book.filter(({ kind }) => kind === "expense")),
    ad: totalsOf(book.filter(({ kind }) => kind === "ad")),
    approved: {
      count: approved.length,
      sum: amountOf(approved),
      min: largestFirst.at(-1)?.amount ?? null,
      max: largestFirst[0]?.amount ?? null,
      dates: Object.keys(days),
      topExpenses: largestFirst.slice(0, TOP_IN_RAIL),
    },
    days,
    topComments: sumsBy(({ comment }) => comment || NO_COMMENT)
      .sort(([, one], [, other]) => other - one)
      .slice(0, TOP_IN_RAIL),
  };
}
