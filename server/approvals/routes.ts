import type { ApprovalQueueReply } from "../../contracts/approvals";
import type { ExpenseWriteReply } from "../../contracts/expenses";
import { namedExpense } from "../expenses/records";
import { decideExpense, expenseReply } from "../expenses/trail";
import { readChoice } from "../ground/fields";
import { demandSameFact } from "../ground/offline/facts";
import { isApprover, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { approvedJournal } from "./journal";
import { expenseFact, expensesEntity } from "./offline";
import { expensesThatAre, maySeeApprovals, queueItem } from "./queue";

export const routes = [
  read("GET /api/expenses/pending-all", {
    who: maySeeApprovals,
    find: noCity,
    reply({ world, account }): ApprovalQueueReply {
      return { ok: true, items: expensesThatAre("pending", visibleCities(world, account)).map(queueItem) };
    },
  }),
  read("GET /api/expenses/approved-all", { who: maySeeApprovals, find: noCity, reply: approvedJournal }),
  write("POST /api/expenses/:id/approval", {
    who: isApprover,
    find: namedExpense,
    guard: (call, found) => demandSameFact(call, expensesEntity.marks?.(found) ?? {}, expenseFact(found.record)),
    offline: { ...expensesEntity, name: "expense.approval" },
    apply(call, found): ExpenseWriteReply {
      const before = { ...found.record };
      decideExpense(call, found, readChoice(call.input.approval, "Решение", ["approved", "rejected", "pending"]));
      return expenseReply(found, before);
    },
  }),
];
