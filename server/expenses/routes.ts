import type { ExpenseListReply } from "../../contracts/expenses";
import { sumOf } from "../../lib/domain/money";
import { readChoice } from "../ground/fields";
import { isManagement, namedCity } from "../ground/rights";
import { read } from "../ground/route";
import { type Expense, expenseRecord, expensesOf } from "./records";

export const routes = [
  read("GET /api/expenses", {
    who: isManagement,
    find: namedCity,
    reply({ input }, { city }): ExpenseListReply {
      const kind = readChoice(input.kind ?? "expense", "Вид расхода", ["expense", "ad"]);
      const book = expensesOf(city).filter((expense) => expense.kind === kind && !expense.deleted);
      const sumWhere = (wanted: Expense["approval"]) =>
        sumOf(book, ({ approval, amount }) => (approval === wanted ? amount : 0));
      const pendingCount = book.filter(({ approval }) => approval === "pending").length;
      const newestFirst = book.reverse().sort((first, second) => second.date.localeCompare(first.date));
      return {
        ok: true,
        city: city.code,
        kind,
        items: newestFirst.map((expense) => expenseRecord(city, expense)),
        total: sumWhere("approved"),
        pendingTotal: sumWhere("pending"),
        pendingCount,
        pending: pendingCount,
        rejectedTotal: sumWhere("rejected"),
      };
    },
  }),
];
