/*
 * Builds the notices that follow an expense: one while it waits, for those who watch approvals,
 * and one with the decision, for its author. Both carry the key from expenseKey, by which tellOf
 * settles the earlier notice before it sends the next.
 */
import { formatAmount } from "../../lib/domain/money";
import type { Notice } from "../ground/notifications";
import { isApprover, isManagement, isNetworkObserver, keepByName, type Right } from "../ground/rights";
import type { FoundExpense } from "./records";

export const expenseKey = ({ record }: FoundExpense) => `expense ${record.id}`;

function valuesOf({ city, record }: FoundExpense) {
  const { amount, category, comment, createdBy, decided } = record;
  const sum = formatAmount(amount, city.currencyCode, city.locale);
  // Without a category the comment names the expense, and a fixed text if both are empty. The
  // decision is empty while it waits, as changeExpense then clears `decided`.
  return { sum, category: category || comment || "без категории", author: createdBy, decision: decided?.by ?? "" };
}

const watchesApprovals: Right = (account) => isApprover(account) || isNetworkObserver(account);
keepByName(watchesApprovals);

export function expenseWaits(found: FoundExpense): Notice {
  return {
    kind: "expense_pending",
    values: valuesOf(found),
    city: found.city,
    route: "approvals",
    entityId: found.record.id,
    audience: watchesApprovals,
    key: expenseKey(found),
  };
}

/** Told to whoever entered it. */
export function expenseDecided(found: FoundExpense, approval: "approved" | "rejected"): Notice {
  const { createdBy, kind, id } = found.record;
  return {
    kind: "expense_decided",
    template: `expense_${approval}`,
    values: valuesOf(found),
    city: found.city,
    route: kind === "ad" ? "finance-ad" : "finance",
    entityId: id,
    audience: isManagement,
    to: { fullName: createdBy },
    key: expenseKey(found),
  };
}
