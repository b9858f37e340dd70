// What the expense book, the approvals and the server agree on.
import type { ExpenseFields, ExpenseKind, ExpenseRecord } from "../../contracts/expenses";
import { everyFieldOf } from "../every-field";
import { dottedDate } from "./dates";

export const EXPENSE_KINDS: readonly ExpenseKind[] = ["expense", "ad"];
export const EXPENSE_KIND_LABELS: Readonly<Record<ExpenseKind, string>> = { expense: "Расход", ad: "Расход Ад" };

export const EXPENSE_FIELDS = everyFieldOf<ExpenseFields>()([
  "amount",
  "date",
  "comment",
  "category",
  "hiringSourceCode",
  "hiringCampaign",
]);

/** What a person has entered of a record that knows more. */
export function enteredOf(record: ExpenseFields): ExpenseFields {
  const { amount, date, comment, category, hiringSourceCode, hiringCampaign } = record;
  return { amount, date, comment, category, hiringSourceCode, hiringCampaign };
}

export const FINB_BASE_CATS: readonly string[] = [
  "Реклама",
  "Аренда",
  "Техника",
  "Реф. система",
  "ЗП",
  "коррекция",
  "Прочее",
  "Канцелярия",
];

export const MAX_CATEGORY_LENGTH = 40;
export const MAX_COMMENT_LENGTH = 300;

/** The filter, and the key in the totals, of records without a category. */
export const NO_CATEGORY = "—";
export const NO_COMMENT = "Без комментария";

export const ZERO_AMOUNT = "Сумма не может быть 0 (минус — это возврат)";

export function expenseKindOf(value: unknown): ExpenseKind {
  return value === "ad" ? "ad" : "expense";
}

type Decided = Pick<ExpenseRecord, "amount" | "date" | "category" | "comment">;

/** What a decision is about. One that was made over other values than these is refused. */
export function decidedFacts({ amount, date, category, comment }: Decided): Decided {
  return { amount, date, category: category.trim(), comment: comment.trim() };
}

/** What became of approving many at once. What is left has been corrected or decided since they were listed. */
export function approvedText(approved: number, asked: number): string {
  const done = `Одобрено: ${approved}`;
  return approved < asked ? `${done}. Остальные тем временем изменились — проверь их` : done;
}

type Spent = Pick<ExpenseRecord, "kind" | "amount" | "date" | "comment" | "category" | "approval">;

/**
 * Of one's own expenses the comment tells two apart, and where neither has one, the category. Two people with one receipt
 * each say it in their own words. What is rejected counts nowhere.
 */
export function isSameSpending(one: Spent, other: Spent, isOwn = true): boolean {
  const isSameSum = one.kind === other.kind && one.amount === other.amount && one.date === other.date;
  if (!isSameSum || one.approval === "rejected" || other.approval === "rejected") return false;
  return !isOwn || isSamePurpose(one, other);
}

export function isSamePurpose(one: Spent, other: Spent): boolean {
  const wordsOf = ({ comment, category }: Spent) => comment.trim().toLowerCase() || categoryKey(category);
  return wordsOf(one) === wordsOf(other);
}

/** «Листовки, 12.06.2026». */
export function expenseName({ comment, category, date }: Pick<Spent, "comment" | "category" | "date">): string {
  return `${comment.trim() || category.trim() || "Расход"}, ${dottedDate(date)}`;
}

export function isPending({ approval }: { approval?: unknown }): boolean {
  return approval === "pending" || approval === "none";
}

/** Categories are compared without case and surrounding blanks. */
export function categoryKey(category: string): string {
  return category.trim().toLowerCase() || NO_CATEGORY;
}

/** A category as the base list writes it, else as the first of `known` does, else as typed. */
export function canonCategory(typed: string, known: readonly string[] = []): string {
  const key = categoryKey(typed);
  if (key === NO_CATEGORY) return "";
  const written = [...FINB_BASE_CATS, ...known].find((name) => categoryKey(name) === key) ?? typed;
  return written.trim().slice(0, MAX_CATEGORY_LENGTH);
}
