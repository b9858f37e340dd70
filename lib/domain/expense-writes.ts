import { globals } from "../globals";

const CARD_IN_FLIGHT = '.expense-card[data-id][data-saving="1"]';

/** An expense that the server has not confirmed yet. */
export function hasExpenseInFlight(): boolean {
  return Boolean(
    globals.expenseWritesInFlight?.() || globals.expenseFormIsSaving?.() || document.querySelector(CARD_IN_FLIGHT),
  );
}
