// The one way in which an expense changes: its dates must be unlocked, the audit log gets an event, and so do its days.
import type { ExpenseWriteReply } from "../../contracts/expenses";
import { enteredOf, isSamePurpose, isSameSpending } from "../../lib/domain/expenses";
import { type AuditNote, auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { fileFacts } from "../ground/files";
import { notify, settleNotice } from "../ground/notifications";
import { isManagement } from "../ground/rights";
import { demandNoUnseenTwin, type Twin } from "../ground/twins";
import type { Author } from "../ground/world";
import { demandMoneyUnlocked } from "../summary/money-guard";
import { dayOf, peekDay } from "../workday/days";
import { noteOutsideChange } from "../workday/trails";
import { expenseDecided, expenseKey, expenseWaits } from "./notices";
import { type Expense, expenseRecord, expensesOf, type FoundExpense, isCounted, listedExpenses } from "./records";

export const expenseTrail = auditTrail<FoundExpense>({
  entity: "expense",
  right: isManagement,
  describe({ city, record }) {
    const { id, kind, approval, files } = record;
    const { amount, ...entered } = enteredOf(record);
    const { date, comment, category } = entered;
    const day = peekDay(city, date);
    return {
      id,
      city,
      fields: { kind, amountMinor: amount * 100, approval, ...entered, files: files.map(fileFacts) },
      target: {
        route: kind === "ad" ? "finance-ad" : "finance",
        businessDate: date,
        expenseId: id,
        recordLabel: comment.slice(0, 90) || category,
      },
      detail: {
        currency: city.currencyCode,
        dayWasClosed: day.wasClosed === true,
        shipmentWasMarked: day.payments.shipment.markedAmount !== undefined,
      },
    };
  },
});

function touchDays(author: Author, { city }: FoundExpense, dates: readonly string[], { action }: AuditNote): void {
  for (const date of new Set(dates))
    noteOutsideChange(author, dayOf(city, date), { action, summary: "изменены расходы дня" });
}

/** An earlier notice names a sum or a state that is gone. */
function tellOf(author: Author, found: FoundExpense): void {
  const { approval } = found.record;
  settleNotice(author.world, expenseKey(found));
  notify(author, approval === "pending" ? expenseWaits(found) : expenseDecided(found, approval));
}

/**
 * The expenses that this one will newly be equal to: after a correction, or once it counts again. What somebody else has
 * entered, or anybody anew while this one did not count, says the same in other words.
 */
export function newTwins({ account }: Author, { city, record }: FoundExpense, after = record): Twin[] {
  const book = listedExpenses(city);
  const [present] = book.filter(({ id }) => id === record.id);
  const leftOut = record.deleted ?? (record.approval === "rejected" ? record.decided : undefined);
  function isTwin(known: Expense, other: Expense): boolean {
    const isAnew = leftOut !== undefined && known.createdAt > leftOut.at;
    return isSameSpending(known, other, known.createdBy === account.fullName && !isAnew);
  }
  return book
    .filter((known) => known.id !== record.id && isTwin(known, after) && !(present && isTwin(known, present)))
    .map((known) => {
      const { id, createdBy: by, createdAt: at, comment, category } = known;
      return { id, by, at, about: comment || category, isOther: !isSamePurpose(known, after) };
    });
}

/** A client that names nothing beside it could ask nobody. */
function demandNoTwin(call: Call, found: FoundExpense, after?: Expense): void {
  const { beside } = call.input;
  if (Array.isArray(beside)) demandNoUnseenTwin(newTwins(call, found, after), beside, "Такая же сумма уже записана");
}

export function addExpense(author: Call, found: FoundExpense): void {
  const { city, record } = found;
  const note = { action: "expense.create" } as const;
  demandNoTwin(author, found);
  demandMoneyUnlocked(city, record.date);
  expensesOf(city).push(record);
  expenseTrail.created(author, found, note);
  touchDays(author, found, [record.date], note);
  tellOf(author, found);
}

/** Texts and files may still change on a locked date, and what waits there may be approved. */
export function demandSumUnlocked({ city, record }: FoundExpense, after: Expense): void {
  const isSameSum = after.amount === record.amount && isCounted(after) === isCounted(record);
  if (isSameSum && after.date === record.date) return;
  for (const { date } of [record, after]) demandMoneyUnlocked(city, date);
}

/** False when the record already was so. */
export function changeExpense(author: Call, found: FoundExpense, note: AuditNote, next: Partial<Expense>): boolean {
  const { record } = found;
  const before = { ...record };
  const after = { ...record, ...next };
  const dates = [record.date, after.date];
  demandSumUnlocked(found, after);
  demandNoTwin(author, found, after);
  const hasChanged = expenseTrail.changed(author, found, note, () => {
    Object.assign(record, next);
    if (record.approval === "pending") record.decided = undefined;
  });
  if (hasChanged) touchDays(author, found, dates, note);
  if (after.amount !== before.amount || after.approval !== before.approval) tellOf(author, found);
  return hasChanged;
}

/** "pending" takes a decision back. A repeat changes nothing, and keeps the first approver's name. */
export function decideExpense(author: Call, found: FoundExpense, approval: Expense["approval"]): boolean {
  if (found.record.approval === approval) return false;
  const decided = { by: author.account.fullName, at: author.world.now() };
  return changeExpense(author, found, { action: "expense.approval" }, { approval, decided });
}

export function deleteExpense(author: Author, found: FoundExpense, reason: string): void {
  const { city, record } = found;
  const note = { action: "expense.delete", reason } as const;
  demandMoneyUnlocked(city, record.date);
  record.deleted = { by: author.account.fullName, reason, at: author.world.now() };
  expenseTrail.removed(author, found, note);
  touchDays(author, found, [record.date], note);
  settleNotice(author.world, expenseKey(found));
}

/** Takes a deletion back. Files and the approval are as they were. */
export function restoreExpense(author: Call, found: FoundExpense, reason: string): void {
  const { record } = found;
  const note = { action: "expense.restore", reason } as const;
  demandSumUnlocked(found, { ...record, deleted: undefined });
  demandNoTwin(author, found);
  record.deleted = undefined;
  expenseTrail.created(author, found, note);
  touchDays(author, found, [record.date], note);
  tellOf(author, found);
}

/** `before` is a copy of the record from before the write. */
export function expenseReply({ city, record }: FoundExpense, before?: Expense): ExpenseWriteReply {
  const previous = before && {
    date: before.date,
    amount: before.amount,
    approval: before.approval,
    approval_reset: before.approval !== "pending" && record.approval === "pending",
  };
  return {
    ok: true,
    item: expenseRecord(city, record),
    affectedCity: city.code,
    affectedDate: record.date,
    _prev: previous,
  };
}
