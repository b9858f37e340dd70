import type { ExpenseApproval, ExpenseFields, ExpenseKind, ExpenseRecord } from "../../contracts/expenses";
import { sumOf } from "../../lib/domain/money";
import type { Call } from "../ground/call";
import type { StoredFile } from "../ground/files";
import { cityRecords, recordById } from "../ground/records";
import type { City } from "../ground/world";
import { type PenaltyPosting, penaltyPostingsOf } from "../penalties/records";
import { seedExpenses } from "./seed";

export interface Expense extends ExpenseFields {
  id: string;
  kind: ExpenseKind;
  approval: Exclude<ExpenseApproval, "none">;
  files: StoredFile[];
  createdAt: number;
  /** The author's name. */
  createdBy: string;
  /** Who approved or rejected it; nothing while it waits. */
  decided?: { by: string; at: number };
  /** The record stays, and is listed nowhere. */
  deleted?: { by: string; reason: string; at: number };
}

/** What the books hold against one date. */
export interface Booked {
  expense: number;
  adExpense: number;
  penalty: number;
}

/** Oldest first. Whatever changes one passes `demandMoneyUnlocked` for its date, and for the new one when it moves. */
export const expensesOf = cityRecords("expenses.expenses", seedExpenses);

export interface FoundExpense {
  city: City;
  record: Expense;
}

/** All but the deleted ones, oldest first. */
export function listedExpenses(city: City): Expense[] {
  return expensesOf(city).filter(({ deleted }) => !deleted);
}

/** A route's `find` where the call names its expense by `id`. */
export function namedExpense(call: Call): FoundExpense {
  return recordById(call, listedExpenses, "Расход не найден");
}

/** Money that waits for approval has been spent all the same. */
export function isCounted({ approval, deleted }: Pick<Expense, "approval" | "deleted">): boolean {
  return approval !== "rejected" && !deleted;
}

export function bookedOf(expenses: readonly Expense[], penalties: readonly PenaltyPosting[]): Booked {
  const counted = expenses.filter(isCounted);
  const spentOn = (wanted: ExpenseKind) => sumOf(counted, ({ kind, amount }) => (kind === wanted ? amount : 0));
  return { expense: spentOn("expense"), adExpense: spentOn("ad"), penalty: sumOf(penalties, ({ amount }) => amount) };
}

export function bookedOn(city: City, date: string): Booked {
  const isOfDate = (record: { date: string }) => record.date === date;
  return bookedOf(expensesOf(city).filter(isOfDate), penaltyPostingsOf(city).filter(isOfDate));
}

export function expenseRecord(city: City, expense: Expense): ExpenseRecord {
  const { files, createdAt, createdBy, decided, deleted, ...fields } = expense;
  const receipts = { hasReceipt: files.length > 0, receiptName: files[0]?.name ?? "", fileCount: files.length };
  return { ...fields, city: city.code, ...receipts };
}
