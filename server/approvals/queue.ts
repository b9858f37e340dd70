/*
 * Collects the expenses in one approval state, each paired with its city, and shapes them for a
 * reply. The cities are taken as given, so a caller must pass only those the account may see.
 * Records come city by city, not by date: whoever needs another order sorts them.
 */
import type { ApprovalQueueItem } from "../../contracts/approvals";
import { type Expense, type FoundExpense, listedExpenses } from "../expenses/records";
import { isApprover, isNetworkObserver, type Right } from "../ground/rights";
import type { City } from "../ground/world";

export const maySeeApprovals: Right = (account) => isApprover(account) || isNetworkObserver(account);

export function expensesThatAre(approval: Expense["approval"], cities: readonly City[]): FoundExpense[] {
  return cities.flatMap((city) =>
    listedExpenses(city)
      .filter((record) => record.approval === approval)
      .map((record) => ({ city, record })),
  );
}

export function queueItem({ city, record }: FoundExpense): ApprovalQueueItem {
  const { id, kind, amount, date, comment, category } = record;
  const files = record.files.map((file) => ({ id: file.id, name: file.name, isImage: file.type.startsWith("image/") }));
  return { id, city: city.code, kind, amount, currencyCode: city.currencyCode, date, comment, category, files };
}
