/*
 * Corrects the date, amount and comment of a recorded expense through a form dialog. The expense
 * found at opening becomes the dialog's subject: it fills the fields, tells whether anything was
 * changed, and goes to the server as `before` beside the new values. The lock on the record and
 * the month are looked at when the dialog opens and again just before sending, since either may
 * change while the form is open. An accepted correction is reported with both sums, and then the
 * finance data is read again.
 */
import type { DirectorExpenseItem } from "../../../../contracts/director";
import { isCanonicallyEqual } from "../../../../lib/canonical-json";
import { findElements } from "../../../../lib/dom/elements";
import { paintText } from "../../../../lib/dom/paint";
import { SHORTEST_REASON } from "../../../../lib/domain/reasons";
import { asNumber, asRecord, isRecord } from "../../../../lib/parse";
import { createCommand } from "../../../../lib/screen/command";
import { createFormDialog } from "../../../../lib/screen/form-dialog";
import { roubles } from "../../format";
import { NON_ZERO_AMOUNT, parseDirExpenseAmount } from "../amounts";
import type { Finance } from "../context";
import type { ExpenseEntry } from "../expenses/entry";
import { NOT_EDITABLE, RECORD_STALE, UNCHANGED } from "./words";

interface Subject {
  item: DirectorExpenseItem;
  isSameMonth(): boolean;
}

interface Correction {
  subject: Subject;
  body: ExpenseEntry & { reason: string };
}

/**
 * The same three fields that the form edits. Both the test for an unchanged form and `before` are
 * built from here, so a field added to the form has to be added here too.
 */
const entryOf = ({ item: { date, amount, comment } }: Subject): ExpenseEntry => ({ date, amount, comment });

/**
 * The sign of the new amount picks the wording: 500 corrected to -200 is told as a return to the
 * cash desk, 500 corrected to 300 as a plain correction.
 */
function correctedText(before: number, after: number): string {
  return after < 0
    ? `Возврат в кассу сохранён: ${roubles(before)} → ${roubles(after)} · отправка города не изменилась`
    : `Дир-расход исправлен: ${roubles(before)} → ${roubles(after)}`;
}

export function createExpenseCorrection(finance: Finance) {
  const { host, reads } = finance;
  const elements = findElements({
    dirExpenseEditDialog: "dialog",
    dirExpenseEditDate: "input",
    dirExpenseEditAmount: "input",
    dirExpenseEditComment: "input",
    dirExpenseEditSubmit: "button",
  });
  const correct = createCommand(host, { failure: "Не удалось исправить дир-расход", keyField: false });
  // An id that is not found counts as not reversed here, so the opening tests for the missing
  // record by itself.
  const isLocked = (id: string) => finance.isReadOnly(reads.data.dirExpenses) || finance.expense(id)?.reversed;

  const dialog = createFormDialog<Subject, Correction>(host, elements.dirExpenseEditDialog, {
    fill({ item }) {
      elements.dirExpenseEditDate.value = item.date;
      elements.dirExpenseEditAmount.value = String(item.amount);
      elements.dirExpenseEditComment.value = item.comment;
    },
    read(fields, subject) {
      const date = fields.text("date", "Укажи дату");
      // Zero and NaN are both falsy, so one `||` refuses them together. A negative amount passes,
      // being a return.
      const amount = parseDirExpenseAmount(fields.text("amount")) || fields.refuse(NON_ZERO_AMOUNT, "amount");
      const reason = fields.text("reason");
      const entry: ExpenseEntry = { date, amount, comment: fields.text("comment") };
      // The reason is no part of this comparison: typing only a reason leaves nothing to correct.
      if (isCanonicallyEqual(entry, entryOf(subject))) fields.refuse(UNCHANGED);
      if (reason.length < SHORTEST_REASON) fields.refuse("Укажи причину исправления", "reason");
      return { subject, body: { ...entry, reason } };
    },
    async send({ body }, subject) {
      const { item, isSameMonth } = subject;
      const path = `/api/dir-expenses/${encodeURIComponent(item.id)}`;
      // Looked up anew, because the subject still holds the copy from the opening. A record that
      // is not found passes.
      if (finance.expense(String(item.id))?.reversed) throw new Error(NOT_EDITABLE);
      if (isSameMonth() && !finance.isReadOnly(reads.data.dirExpenses))
        return correct.send({ path, method: "PUT", body: { ...body, before: entryOf(subject) } });
      dialog.close();
      host.toast(RECORD_STALE, "error");
      return undefined;
    },
    onSending: (isSending) => paintText(elements.dirExpenseEditSubmit, isSending ? "Сохраняю..." : "Сохранить"),
    success: false,
    done(outcome, { values: { subject, body } }) {
      // Other outcomes than an accepted one bring no reply to read here, so the old sum is then
      // taken from the subject and the new one from what was sent.
      const { before, item } = outcome.kind === "accepted" ? outcome.reply : asRecord(undefined);
      const old = asNumber(asRecord(before).amount, subject.item.amount);
      host.toast(correctedText(old, asNumber(asRecord(item).amount, body.amount)));
      return finance.reread();
    },
    failed: finance.rereadAfter,
    present({ reply: { current } }, subject) {
      // What the server holds now is laid over the item, and fields it leaves out keep their
      // values. In the new subject `entryOf` thus gives the current state for `before`.
      return isRecord(current) ? { subject: { ...subject, item: { ...subject.item, ...current } } } : undefined;
    },
  });

  function editDirExpense(id: string): void {
    const item = finance.expense(id);
    if (!item || isLocked(id)) host.toast(NOT_EDITABLE, "error");
    else dialog.open({ item, isSameMonth: finance.captureMonth() });
  }

  return { editDirExpense, close: dialog.close };
}
