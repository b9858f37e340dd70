/*
 * Serves the queue and the journal, and takes the decision on an expense. Observers of the network
 * may read, but only approvers decide. A decision first has to match what its sender saw, both in
 * the expense's facts and in its approval state, and only then is the record changed and the reply
 * built.
 */
import type { ApprovalQueueReply } from "../../contracts/approvals";
import type { ExpenseWriteReply } from "../../contracts/expenses";
import { decidedFacts } from "../../lib/domain/expenses";
import { type FoundExpense, namedExpense } from "../expenses/records";
import { decideExpense, expenseReply } from "../expenses/trail";
import type { Call } from "../ground/call";
import { readChoice } from "../ground/fields";
import { Refusal } from "../ground/http";
import { demandSameFact } from "../ground/offline/facts";
import { isApprover, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { approvedJournal } from "./journal";
import { expenseFact, expensesEntity } from "./offline";
import { expensesThatAre, maySeeApprovals, queueItem } from "./queue";

/** The author may have corrected it since the approver's list was read. */
function demandSeenFacts({ input }: Call, { record }: FoundExpense): void {
  // Only facts that were sent are compared, and strictly: an amount sent as the text "500" differs
  // from the number 500.
  const hasMoved = Object.entries(decidedFacts(record)).some(
    ([name, value]) => input[name] !== undefined && input[name] !== value,
  );
  if (hasMoved) throw new Refusal(409, "Расход уже исправили — проверь его и реши заново");
}

/** `before` is the state on screen: nobody turns a colleague's decision round without having seen it. */
function demandSeenDecision({ input: { before, approval } }: Call, { record }: FoundExpense): void {
  // A repeat passes too: with `before` pending and `approval` rejected, a record that is already
  // rejected goes through, while an approved one gives 409.
  if (before === undefined || [before, approval].includes(record.approval)) return;
  throw new Refusal(409, "По этому расходу уже решил другой руководитель — проверь список");
}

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
      demandSeenFacts(call, found);
      demandSeenDecision(call, found);
      // Taken ahead of the decision, so that the reply has the earlier state even if the record is
      // changed in place. The copy is shallow: the list of files is shared.
      const before = { ...found.record };
      decideExpense(call, found, readChoice(call.input.approval, "Решение", ["approved", "rejected", "pending"]));
      return expenseReply(found, before);
    },
  }),
];
