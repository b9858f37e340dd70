import type {
  ExpenseAggregateReply,
  ExpenseAggregates,
  ExpenseKind,
  ExpenseRail,
  ExpenseRecord,
} from "../../../contracts/expenses";
import { aggregatesOf, railOf } from "../../../lib/domain/expense-totals";
import { asText } from "../../../lib/parse";

export interface KindRows {
  items: ExpenseRecord[];
  aggregates: ExpenseAggregates;
  /** The classic list is whole, and has none. */
  page?: ExpenseAggregateReply["page"];
}

/** One read of a city's book: both kinds, always together. */
export interface BookData extends Record<ExpenseKind, KindRows> {
  city: string;
  rail: ExpenseRail;
  /** The selected ids that were asked for, and those of their records that still exist. */
  selected: { ids: readonly string[]; rows: ExpenseRecord[] };
}

/** Older records may lack a date or a comment. */
function withTexts(rows: readonly ExpenseRecord[]): ExpenseRecord[] {
  return rows.map((row) => ({ ...row, date: asText(row.date), comment: asText(row.comment) }));
}

export function wholeBook(city: string, rows: readonly ExpenseRecord[]): BookData {
  function ofKind(wanted: ExpenseKind): KindRows {
    const items = rows.filter(({ kind }) => kind === wanted);
    return { items, aggregates: aggregatesOf(items, items, items) };
  }
  return { city, expense: ofKind("expense"), ad: ofKind("ad"), rail: railOf(rows), selected: { ids: [], rows: [] } };
}

export function pagedBook(
  shown: ExpenseAggregateReply,
  other: ExpenseAggregateReply,
  ids: readonly string[],
): BookData {
  function ofKind(kind: ExpenseKind): KindRows {
    const { items, aggregates, page } = shown.kind === kind ? shown : other;
    return { items: withTexts(items), aggregates, page };
  }
  const selected = { ids, rows: withTexts(shown.selected) };
  return { city: shown.city, expense: ofKind("expense"), ad: ofKind("ad"), rail: shown.rail, selected };
}

/** The totals stay as they were until the next read. */
export function withRecord(data: BookData, saved: ExpenseRecord): BookData {
  const replaced = (rows: ExpenseRecord[]) => rows.map((row) => (row.id === saved.id ? saved : row));
  const own = data[saved.kind];
  return {
    ...data,
    [saved.kind]: { ...own, items: replaced(own.items) },
    selected: { ...data.selected, rows: replaced(data.selected.rows) },
  };
}
