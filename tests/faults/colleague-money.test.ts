// Records of money that several managers correct: expenses, products, shares.
import { globals } from "../../lib/globals";
import { expenseRecord, expensesOf } from "../../server/expenses/records";
import { cityByCode } from "../../server/ground/rights";
import type { InProcessServer } from "../../server/in-process";
import { expense } from "../../server/summary/summary.fixture";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press } from "./hands";

const CITY = "severogorsk";
const cityOf = ({ world }: InProcessServer) => cityByCode(world, CITY);
const colleague = (server: InProcessServer) => server.api("owner");

const EXPENSE = { city: CITY, kind: "expense" };
const expenseOf = (server: InProcessServer) => expensesOf(cityOf(server)).find(({ id }) => id === "returned");
const correctExpense = (change: object) => (server: InProcessServer) =>
  colleague(server).send("PATCH", "/api/expenses/returned", { ...EXPENSE, ...expenseOf(server), ...change });

const FORMS: SharedForms = {
  "a returned expense": {
    async open(server) {
      const record = expense("2026-07-16", 700, { id: "returned", approval: "rejected", comment: "Бумага" });
      expensesOf(cityOf(server)).push(record);
      const mounted = await mountScreen("expenses.dialogs", "manager", { server });
      await globals.openRejectedExpenseEditor(expenseRecord(cityOf(server), record));
      return mounted;
    },
    field: "#expenseForm [name=amount]",
    mine: { text: "1 000", held: 1000 },
    save: () => press("#expenseForm [type=submit]"),
    held: (server) => [expenseOf(server)?.amount, expenseOf(server)?.comment],
    same: { change: correctExpense({ amount: 900 }), held: 900, shown: "Коллега: 900" },
    other: { change: correctExpense({ comment: "Плёнка" }), held: "Плёнка" },
    gone: {
      change: (server) =>
        colleague(server).send("DELETE", "/api/expenses/returned", { ...EXPENSE, reason: "Двойная запись" }),
      said: /Этой записи больше нет/,
    },
  },
};

testSharedForms(FORMS);
