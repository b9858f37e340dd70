// «Финансы»: what the owners have earned and been paid, the directors' own expenses, and the debts.
import { bindActions } from "../../../lib/screen/actions";
import type { Director, Part } from "../context";
import { createFinance } from "./context";
import { createDebtsPanel } from "./debts/panel";
import { createExpensesPanel } from "./expenses/panel";
import { createOwnersPanel } from "./owners/panel";
import { createExpenseCorrection } from "./records/expense-correction";
import { createPaymentCorrection } from "./records/payment-correction";
import { createVoidDialog } from "./records/void";
import "./finance.css";

/**
 * Builds the panels and the correction dialogs over one finance context, then ties them to the
 * reads, the board's clicks and the painting of the view.
 */
export function createFinanceView(director: Director): Part {
  const finance = createFinance(director);
  const owners = createOwnersPanel(finance);
  const expenses = createExpensesPanel(finance);
  const debts = createDebtsPanel(finance);
  // Needs the expenses panel to exist already, because the dialog is handed that panel's
  // `forgetEntry`.
  const voiding = createVoidDialog(finance, expenses.forgetEntry);
  const expenseCorrection = createExpenseCorrection(finance);
  const paymentCorrection = createPaymentCorrection(finance);

  // Partners and debts have reads of their own, so each is tied straight to the renderer that
  // shows it, besides the full `paint`.
  director.reads.on("partners", owners.renderDirbPartners);
  director.reads.on("debts", debts.renderDirDebts);
  // One void dialog serves both kinds of record. The kind goes in with the id, as an id alone
  // would not tell an expense from a payment.
  bindActions(director.host, director.board, {
    click: {
      "dir-expense-receipt": expenses.receipts.dirbPickExpenseReceipt,
      "dir-expense-edit": expenseCorrection.editDirExpense,
      "dir-expense-delete": (id) => voiding.openDirFinanceVoid("expense", id),
      "dirb-settle-edit": paymentCorrection.dirbEditSettle,
      "dirb-settle-void": (id) => voiding.openDirFinanceVoid("payment", id),
      "dirb-settle-history-receipt": paymentCorrection.dirbPickHistoryReceipt,
    },
  });

  return {
    views: ["finance"],
    paint() {
      // An open dialog shows a sum too, and after a denial none may stay.
      if (!director.summary()) for (const dialog of [voiding, expenseCorrection, paymentCorrection]) dialog.close();
      // These run without a summary too, so each panel itself decides what to show then.
      owners.renderDirbPartners();
      expenses.renderDirbDirExpense();
      debts.renderDirDebts();
    },
    hasText: owners.hasText,
    quickAdd: (kind) => (kind === "settle" ? owners.reveal() : expenses.reveal()),
  };
}
