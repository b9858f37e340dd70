/*
 * Creates, corrects, deletes and bulk-approves expenses. A route finds its target, then its apply
 * step reads the request into checked fields and hands the result to the functions of the trail
 * module, which are given the call along with the record. A correction or deletion is first
 * compared with what the person had on screen, and a correction may send the expense back to wait
 * for approval. The readers and comparisons throw before the record is handed on, so they have to
 * stay ahead of the change.
 */
import type { ApproveAllReply, ExpenseFields } from "../../contracts/expenses";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import {
  canonCategory,
  decidedFacts,
  EXPENSE_FIELDS,
  EXPENSE_KINDS,
  MAX_CATEGORY_LENGTH,
  MAX_COMMENT_LENGTH,
  ZERO_AMOUNT,
} from "../../lib/domain/expenses";
import { MAX_AMOUNT } from "../../lib/domain/money";
import { isRecord } from "../../lib/parse";
import type { Call, RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { correctionIn, readChoice, readDate, readReason, readText, readWhole } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { isApprover, isManagement, namedCity, noCity, visibleCities } from "../ground/rights";
import { write } from "../ground/route";
import type { City } from "../ground/world";
import { type Expense, type FoundExpense, listedExpenses, namedExpense } from "./records";
import { addExpense, changeExpense, decideExpense, deleteExpense, expenseReply, expenseTrail } from "./trail";

/**
 * Negative sums are admitted down to -MAX_AMOUNT. Zero lies inside that range, so it needs its own
 * refusal: -500 and 500 pass, 0 ends in a 400.
 */
function readAmount(value: unknown): number {
  const amount = readWhole(value, "Сумма", -MAX_AMOUNT);
  if (amount === 0) throw new Refusal(400, ZERO_AMOUNT);
  return amount;
}

/** Only advertising can be tied to a hiring source. */
function readFields(sent: Body, kind: Expense["kind"]): ExpenseFields {
  // For another kind the hiring fields are read from an empty object, so values sent in them are
  // dropped without a refusal.
  const forHiring = kind === "ad" ? sent : {};
  return {
    date: readDate(sent.date),
    amount: readAmount(sent.amount),
    comment: readText(sent.comment, "Комментарий", MAX_COMMENT_LENGTH).trim(),
    category: canonCategory(readText(sent.category, "Категория", MAX_CATEGORY_LENGTH)),
    hiringSourceCode: readText(forHiring.hiringSourceCode, "Источник", 64).trim(),
    hiringCampaign: readText(forHiring.hiringCampaign, "Кампания", 120).trim(),
  };
}

/**
 * `before` holds what the person had on screen of the fields that they change. A value that is already as wanted is the repeat
 * of a correction whose answer was lost.
 */
function demandAsShown(call: Call, found: FoundExpense, wanted: Partial<ExpenseFields> = {}): void {
  const { input } = call;
  const { record } = found;
  const present: Body = { ...record };
  const next: Body = { ...wanted };
  // Only the fields named in `before` are compared, and without a usable `before` nothing is. Say
  // 500 was shown and 700 is wanted: a record at 500 is untouched, one at 700 already has the
  // correction, and one at 600 is a conflict. The comparison is strict, so the text "500" does not
  // match the number 500.
  const hasMoved = Object.entries(isRecord(input.before) ? input.before : {}).some(
    ([field, shown]) => ![shown, next[field]].includes(present[field]),
  );
  if (!hasMoved) return;
  throw conflict("Этот расход уже исправил другой руководитель — проверь его и повтори", {
    code: "EXPENSE_CHANGED",
    item: expenseReply(found).item,
    ...expenseTrail.lastChange(call, record.id),
  });
}

/** An approval was given for a sum on a date. A rejection is answered by any correction. */
function approvalAfter(record: Expense, next: ExpenseFields): Expense["approval"] {
  const differs = (field: keyof ExpenseFields) => next[field] !== record[field];
  // An approved 500 corrected to 600 waits again, while a new comment alone leaves it approved. A
  // rejected expense sent back with no field changed stays rejected.
  const waitsAgain =
    differs("amount") || differs("date") || (record.approval === "rejected" && EXPENSE_FIELDS.some(differs));
  return waitsAgain ? "pending" : record.approval;
}

/** With `seen`, by the expenses' ids, only those are approved that still are as the approver saw them. */
function approveAll(call: RequestCall, cities: readonly City[]): ApproveAllReply {
  const { seen } = call.input;
  // An expense whose decided facts changed since the approver's list was loaded stays pending and
  // is not counted in the reply.
  const isMeant = (record: Expense) => !isRecord(seen) || isCanonicallyEqual(seen[record.id], decidedFacts(record));
  // The list is complete before the first decision is made, so deciding one expense cannot alter
  // which others are picked.
  const waiting = cities.flatMap((city) =>
    listedExpenses(city)
      .filter((record) => record.approval === "pending" && isMeant(record))
      .map((record) => ({ city, record })),
  );
  for (const found of waiting) decideExpense(call, found, "approved");
  return { ok: true, approved: waiting.length };
}

export const writeRoutes = [
  write("POST /api/expenses", {
    who: isManagement,
    find: namedCity,
    apply(call, { city }) {
      const { input, world, account } = call;
      // The kind is read first because readFields needs it to decide on the hiring fields. A
      // request without one makes an "expense".
      const kind = readChoice(input.kind ?? "expense", "Вид расхода", EXPENSE_KINDS);
      const origin = { createdAt: world.now(), createdBy: account.fullName };
      // The time and the author come from the server's clock and the signed-in account, not from
      // the request.
      const record: Expense = {
        ...readFields(input, kind),
        ...origin,
        id: newId(world),
        kind,
        approval: "pending",
        files: [],
      };
      addExpense(call, { city, record });
      return expenseReply({ city, record });
    },
  }),
  write("PATCH /api/expenses/:id", {
    who: isManagement,
    find: namedExpense,
    ignoresKey: true,
    apply(call, found) {
      // A copy, so that the comparisons and the reply below keep the old values even if the record
      // is changed in place.
      const before = { ...found.record };
      // The correction is laid over the stored values and the whole is read again, so a field that
      // was not sent keeps its value yet still passes its reader. The kind comes from the record,
      // and a correction cannot change it.
      const next = readFields({ ...before, ...correctionIn(call.input, call.input.before) }, before.kind);
      demandAsShown(call, found, next);
      // Only a lowered sum needs a reason: 500 to 400 does, 400 to 500 does not. The comparison is
      // signed, so -100 to -200 needs one too.
      const reason = next.amount < before.amount ? readReason(call.input.reason) : undefined;
      const after = { ...next, approval: approvalAfter(before, next) };
      changeExpense(call, found, { action: "expense.update", reason }, after);
      return expenseReply(found, before);
    },
  }),
  write("DELETE /api/expenses/:id", {
    who: isManagement,
    find: namedExpense,
    apply(call, found) {
      // With no wanted values passed, a field that the record holds must still equal what was
      // shown.
      demandAsShown(call, found);
      deleteExpense(call, found, readReason(call.input.reason));
      return expenseReply(found, found.record);
    },
  }),
  write("POST /api/expenses/approve-all", {
    who: isApprover,
    find: namedCity,
    apply: (call, { city }) => approveAll(call, [city]),
  }),
  write("POST /api/expenses/approve-all-cities", {
    who: isApprover,
    find: noCity,
    apply: (call) => approveAll(call, visibleCities(call.world, call.account)),
  }),
];
