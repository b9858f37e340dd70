// What a decision on an expense stands on while it waits on a device: one context for a city, or for all of the person's.
import { dottedDate } from "../../lib/domain/dates";
import { formatAmount } from "../../lib/domain/money";
import type { Expense, FoundExpense } from "../expenses/records";
import type { Call } from "../ground/call";
import type { Entity } from "../ground/offline/operation";
import { visibleCities } from "../ground/rights";
import type { City } from "../ground/world";
import { expensesThatAre } from "./queue";

/** Of the approved ones, as many as the journal's first page has. */
const MOST_APPROVED = 50;

export const expenseFact = ({ id }: Expense) => `expense ${id}`;
const factOf = ({ date, amount, category, comment, approval }: Expense) => ({
  date,
  amount,
  category,
  comment,
  approval,
});

/** Without a network nobody can look an expense up: its form must say what is decided. */
function labelOf({ city, record: { comment, category, amount, date } }: FoundExpense): string {
  const sum = formatAmount(amount, city.currencyCode, "ru-RU");
  return [comment || category, sum, city.title, dottedDate(date)].join(" · ");
}

/** Without a city, those of all the person's cities. */
function listedExpenses({ world, account }: Call, city: City | null) {
  const cities = city ? [city] : visibleCities(world, account);
  const approved = expensesThatAre("approved", cities).sort((one, other) =>
    one.record.date < other.record.date ? 1 : -1,
  );
  return {
    expenses: [...expensesThatAre("pending", cities), ...approved.slice(0, MOST_APPROVED)],
    isCut: approved.length > MOST_APPROVED,
  };
}

export function expensesContext(call: Call, city: City | null) {
  const { expenses, isCut } = listedExpenses(call, city);
  const facts = Object.fromEntries(expenses.map(({ record }) => [expenseFact(record), factOf(record)]));
  const rows = expenses.map((found) => ({
    id: found.record.id,
    city: found.city.code,
    comment: labelOf(found),
    approval: found.record.approval,
    voided: false,
    deleted: false,
  }));
  return {
    current: { kind: "expenses", city: city?.code ?? "personal", facts },
    display: { expenses: rows, truncated: { expenses: isCut } },
  };
}

const isForAllCities = ({ input }: Call) => input.expectedCity === "personal";

export const expensesEntity: Entity<FoundExpense> = {
  city: ({ city }, call) => (isForAllCities(call) ? "personal" : city.code),
  entityKey: ({ city }, call) => `finance:expenses:${isForAllCities(call) ? "personal" : city.code}`,
  baseline: ({ city }, call) => expensesContext(call, isForAllCities(call) ? null : city).current,
  conflictCode: "FINANCE_CONFLICT",
  marks: ({ record }) => ({ [expenseFact(record)]: factOf(record) }),
};
