// Voiding an expense or a pay-in. The record stays, struck through, with its receipts and the reason.
import type { DirectorExpenseItem } from "../../../../contracts/director";
import { findElements } from "../../../../lib/dom/elements";
import { html, typed } from "../../../../lib/dom/html";
import { paint, paintText } from "../../../../lib/dom/paint";
import { formatDayShort } from "../../../../lib/domain/dates";
import { SHORTEST_REASON } from "../../../../lib/domain/reasons";
import { asNumber, isRecord } from "../../../../lib/parse";
import { createCommand, type Write } from "../../../../lib/screen/command";
import { createFormDialog } from "../../../../lib/screen/form-dialog";
import { roubles } from "../../format";
import type { Finance } from "../context";
import { dirFinanceMoment } from "../figures";
import { paymentAmount } from "../owners/history";

type RecordKind = "expense" | "payment";

const WORDS = {
  expense: { eyebrow: "ДИР-РАСХОД", title: "Отменить расход?", done: "Дир-расход отменён" },
  payment: { eyebrow: "НАШИ ДЕНЬГИ", title: "Отменить выплату?", done: "Выплата отменена" },
};

/**
 * The common shape of both kinds, so that the dialog need not know which it shows.
 */
interface Voidable {
  amount: number;
  comment: string;
  when: string;
  isVoided: boolean;
  /** Why the server allows no void. */
  blocked: string;
}

interface Subject {
  kind: RecordKind;
  id: string;
  record: Voidable;
  /**
   * Set for an expense only, and handed to `expenseVoided` once the void is through.
   */
  expense?: DirectorExpenseItem;
  isSameMonth(): boolean;
}

/**
 * An expense is named in the path by its text id, a payment in the body by a number: "12" is sent
 * as 12. In both, `before` carries the sum that the decision was about.
 */
function voidWrite({ kind, id, record }: Subject, reason: string): Write {
  const body = { reason, before: { amount: record.amount } };
  return kind === "expense"
    ? { path: `/api/dir-expenses/${encodeURIComponent(id)}`, method: "DELETE", body }
    : { path: "/api/dir-settlement/void", body: { id: Number(id), ...body } };
}

export function createVoidDialog(finance: Finance, expenseVoided: (expense: DirectorExpenseItem) => void) {
  const { host, reads } = finance;
  const elements = findElements({
    dirFinanceVoidDialog: "dialog",
    dirFinanceVoidEyebrow: "element",
    dirFinanceVoidTitle: "element",
    dirFinanceVoidRecord: "element",
    dirFinanceVoidSubmit: "button",
  });
  const voidRecord = createCommand(host, { failure: "Не удалось отменить запись", keyField: false });
  const isReadOnly = (kind: RecordKind) =>
    finance.isReadOnly(kind === "expense" ? reads.data.dirExpenses : finance.history());

  // Used at the opening and again before sending, so both judge a record by the same rules.
  // Undefined means that the lists do not have it.
  function dirFinanceVoidItem(kind: RecordKind, id: string): Voidable | undefined {
    if (kind === "expense") {
      const item = finance.expense(id);
      return item && { ...item, when: formatDayShort(item.date), isVoided: item.reversed, blocked: "" };
    }
    const item = finance.payment(id);
    if (!item) return undefined;
    // Empty exactly when the payment may be cancelled. Without a reason from the server a general
    // text steps in, since an empty one would read as permission.
    const blocked = item.cancellable ? "" : item.cancellationBlockedReason || "Эту выплату нельзя отменить";
    return { ...item, amount: paymentAmount(item), when: dirFinanceMoment(item.at), isVoided: item.voided, blocked };
  }

  /** A list that is being read again knows nothing against the void, and the server judges it anyway. */
  function stalenessOf({ kind, id, record, isSameMonth }: Subject): string {
    // Asked first, because in another month the lists looked through below are not those the
    // record came from.
    if (!isSameMonth() || isReadOnly(kind)) return "Аккаунт или месяц изменился. Откройте запись заново.";
    // A record that is not found is judged by the subject's own copy. The dialog opens only for
    // one neither voided nor blocked, so that copy raises no objection.
    const now = dirFinanceVoidItem(kind, id) ?? record;
    const hasChanged = now.isVoided || now.blocked;
    return hasChanged ? "Запись изменилась. Обновите данные и откройте её заново." : "";
  }

  const dialog = createFormDialog<Subject, { subject: Subject; reason: string }>(host, elements.dirFinanceVoidDialog, {
    guard: false,
    fill({ kind, id, record: { amount, comment, when } }) {
      paintText(elements.dirFinanceVoidEyebrow, WORDS[kind].eyebrow);
      paintText(elements.dirFinanceVoidTitle, WORDS[kind].title);
      paint(
        elements.dirFinanceVoidRecord,
        html`<div><b class="figure">${roubles(amount)}</b><span>${comment ? typed(comment) : "Без комментария"}</span>
          <span class="note">${`Запись № ${id} · ${when}`}</span></div>`,
      );
    },
    read(fields, subject) {
      const reason = fields.text("reason");
      // Both ends are allowed: a reason of 1000 characters passes, one of 1001 is refused.
      if (reason.length < SHORTEST_REASON || reason.length > 1000)
        fields.refuse("Укажите причину отмены: от 3 до 1000 символов.", "reason");
      // The subject travels with the values, so sending and finishing work on the very record that
      // the reason was given for.
      return { subject, reason };
    },
    async send({ subject, reason }) {
      // An empty text means nothing stands in the way. Otherwise the dialog closes, as its record
      // can no longer be relied on, and the text says why.
      const staleness = stalenessOf(subject);
      if (!staleness) return voidRecord.send(voidWrite(subject, reason));
      dialog.close();
      host.toast(staleness, "error");
      return undefined;
    },
    onSending: (isSending) => paintText(elements.dirFinanceVoidSubmit, isSending ? "Отменяю…" : "Отменить запись"),
    success: false,
    async done(outcome, { values: { subject } }) {
      // Told before the reread and also for a repeated void, with the expense as it was when the
      // dialog opened.
      if (subject.expense) expenseVoided(subject.expense);
      // Either mark in the reply means that the void had been done before. It still counts as a
      // success, only worded differently.
      const isRepeat = outcome.kind === "accepted" && (outcome.reply.dedup || outcome.reply.duplicate);
      host.toast(isRepeat ? "Запись уже была отменена" : WORDS[subject.kind].done, "success");
      // The void itself has succeeded by now, so a failed reread gets its own message. It is left
      // out when the person has moved to another month.
      if (!(await finance.reread()) && subject.isSameMonth())
        host.toast("Отмена подтверждена, но данные не обновились. Обновите экран.", "error");
    },
    failed: finance.rereadAfter,
    /** The decision was about another sum. */
    present({ reply: { current } }, subject) {
      if (!isRecord(current)) return undefined;
      // Only the sum is renewed. `voidWrite` takes `before` from it, so a void sent with this
      // subject refers to the new sum.
      return { subject: { ...subject, record: { ...subject.record, amount: asNumber(current.amount) } } };
    },
  });

  function openDirFinanceVoid(kind: RecordKind, id: string): void {
    const record = dirFinanceVoidItem(kind, id);
    const expense = kind === "expense" ? finance.expense(id) : undefined;
    // The order decides which message is shown: missing access comes before the state of the
    // record, and a voided record before a blocked one.
    if (isReadOnly(kind)) host.toast("Доступ только для просмотра", "error");
    else if (!record || record.isVoided) host.toast("Запись недоступна или уже отменена. Обновите данные.", "error");
    else if (record.blocked) host.toast(record.blocked, "error");
    else dialog.open({ kind, id, record, expense, isSameMonth: finance.captureMonth() });
  }

  return { openDirFinanceVoid, close: dialog.close };
}
