/*
 * Answers the reading calls for a city's expenses: a plain list, a compact page with aggregates,
 * and a monthly finance report. All three start from newestFirst, which leaves deleted records
 * out, and narrow it by kind or month. Pages are tied together by a hash of the whole book, which
 * the client sends back so that it never joins pages of two different states.
 */
import type {
  ExpenseAggregateReply,
  ExpenseKind,
  ExpenseListReply,
  ExpenseRecord,
  FinanceReportReply,
} from "../../contracts/expenses";
import { payrollRange } from "../../lib/domain/calendar";
import { aggregatesOf, railOf, totalsOf } from "../../lib/domain/expense-totals";
import { categoryKey, EXPENSE_KINDS } from "../../lib/domain/expenses";
import { asText, parseJson } from "../../lib/parse";
import { sha256Of } from "../ground/bytes";
import { readChoice, readMonth, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import type { City } from "../ground/world";
import { askedMonth } from "../summary/month";
import { sumsBetween } from "../summary/periods";
import { expenseRecord, listedExpenses } from "./records";

const PAGE_SIZE = 100;

/** Of one date, the one entered last comes first. */
function newestFirst(city: City): ExpenseRecord[] {
  // The sort is stable, so reversing first settles ties: A and then B entered for one date come
  // out as B, A.
  return listedExpenses(city)
    .map((expense) => expenseRecord(city, expense))
    .reverse()
    .sort((one, other) => other.date.localeCompare(one.date));
}

function listOf<Item>(city: City, kind: ExpenseKind, all: ExpenseRecord[], items: Item[]): ExpenseListReply<Item> {
  // The totals cover all that is passed as `all`, whatever part of it `items` holds, so they stay
  // the same from page to page.
  const { approved, pendingTotal, pendingCount, rejectedTotal } = totalsOf(all);
  return {
    ok: true,
    city: city.code,
    kind,
    items,
    total: approved,
    pendingTotal,
    pendingCount,
    pending: pendingCount,
    rejectedTotal,
  };
}

function readSelected(value: unknown): Set<string> {
  // A missing value reads as an empty list. Anything but an array, or more than 100 ids, is
  // refused with 400.
  const ids = parseJson(asText(value) || "[]");
  if (!Array.isArray(ids) || ids.length > PAGE_SIZE) throw new Refusal(400, "Некорректный список выделенных расходов");
  return new Set(ids.map(asText));
}

function compactPage(city: City, kind: ExpenseKind, input: Body): ExpenseAggregateReply {
  const book = newestFirst(city);
  // Hashed before any filter, so a change to either kind outdates each page already given out.
  const snapshot = sha256Of(JSON.stringify(book));
  if (input.snapshot && input.snapshot !== snapshot) {
    throw new Refusal(409, "Расходы изменились — список обновлён", { code: "EXPENSE_SNAPSHOT_STALE" });
  }
  const limit = readWhole(input.limit ?? PAGE_SIZE, "Размер страницы", 1, PAGE_SIZE);
  const offset = readWhole(input.offset ?? 0, "Начало страницы");
  // An empty month lets all dates through below, since each string starts with "".
  const month = input.period ? readMonth(input.period) : "";
  const category = input.category ? categoryKey(asText(input.category)) : undefined;
  const selected = readSelected(input.selected);

  const all = book.filter((expense) => expense.kind === kind);
  const period = all.filter(({ date }) => date.startsWith(month));
  const filtered = period
    .filter((expense) => category === undefined || categoryKey(expense.category) === category)
    .filter(({ approval }) => input.pending !== "1" || approval === "pending");
  // Sorted in a copy, as sort works in place. Equal sums keep the newest first.
  const ordered = input.sort === "sum" ? [...filtered].sort((one, other) => other.amount - one.amount) : filtered;
  return {
    ...listOf(city, kind, all, ordered.slice(offset, offset + limit)),
    contract: "expense-aggregate-v1",
    selected: all.filter(({ id }) => selected.has(id)),
    page: { limit, offset, count: filtered.length, snapshot, hasMore: offset + limit < filtered.length },
    aggregates: aggregatesOf(all, period, filtered),
    rail: railOf(book),
  };
}

function financeReport(city: City, month: string): FinanceReportReply {
  const ofMonth = newestFirst(city).filter(({ date }) => date.startsWith(month));
  const approvedOf = (wanted: ExpenseKind) => totalsOf(ofMonth.filter(({ kind }) => kind === wanted)).approved;
  const [expenseApproved, adApproved] = [approvedOf("expense"), approvedOf("ad")];
  const revenue = sumsBetween(city, payrollRange(month, "month")).total.sum;
  // Without positive revenue there is no share to give, so null and not zero. With 3000 and 1000
  // spent against 50 000 it is 8.
  const spendPct = revenue > 0 ? Math.round(((expenseApproved + adApproved) * 100) / revenue) : null;
  return { ok: true, revenue, expenseApproved, adApproved, spendPct };
}

export const readRoutes = [
  read("GET /api/expenses", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }): ExpenseListReply {
      const kind = readChoice(input.kind ?? "expense", "Вид расхода", EXPENSE_KINDS);
      if (input.compact === "1") return compactPage(city, kind, input);
      const all = newestFirst(city).filter((expense) => expense.kind === kind);
      // The kind is dropped from each item because the reply names it once, and an empty comment
      // becomes null.
      const plain = all.map(({ kind: _, comment, ...expense }) => ({ ...expense, comment: comment || null }));
      return listOf(city, kind, all, plain);
    },
  }),
  read("GET /api/finance/report", {
    who: isManagement,
    find: namedCity,
    reply: ({ input }, { city }) => financeReport(city, askedMonth(city, input.month)),
  }),
];
