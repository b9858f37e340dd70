// What can still be done to a recorded pay-in short of voiding it: correct it, or attach its receipt.
import type { SettlementPaymentRecord } from "../../../../contracts/director";
import { findElements } from "../../../../lib/dom/elements";
import { paintText } from "../../../../lib/dom/paint";
import { asNumber, asRecord, asText, errorMessage, isRecord } from "../../../../lib/parse";
import { createCommand } from "../../../../lib/screen/command";
import { createFormDialog } from "../../../../lib/screen/form-dialog";
import { roubles } from "../../format";
import { parseDirExpenseAmount } from "../amounts";
import type { Finance } from "../context";
import { beyondBalanceText } from "../figures";
import { lanesOf, paymentAmount } from "../owners/history";
import { dirReceiptChoose, dirReceiptUpload } from "../receipt-files";
import { NOT_EDITABLE, RECORD_STALE, UNCHANGED } from "./words";

interface Subject {
  record: SettlementPaymentRecord;
  isSameMonth(): boolean;
}

/**
 * Both ways in follow one pattern: the state is captured at the click, tested again after each
 * wait for the person, and the finance data is read anew at the end.
 */
export function createPaymentCorrection(finance: Finance) {
  const { host, reads, director } = finance;
  const elements = findElements({
    dirbSettleEditDialog: "dialog",
    dirbSettleEditTitle: "element",
    dirbSettleEditLabel: "element",
    dirbSettleEditNote: "element",
    dirbSettleEditAmount: "input",
    dirbSettleEditComment: "input",
    dirbSettleEditSubmit: "button",
  });
  const correct = createCommand(host, { failure: "Ошибка", keyField: false });
  // Only this one record is sorted into lanes, so the lane that has any records is its owner's.
  const ownerOf = (record: SettlementPaymentRecord) =>
    lanesOf(reads.dirPartners(), [record]).find(({ records }) => records.length)?.label;
  const isLocked = (id: string) => finance.isReadOnly(finance.history()) || finance.payment(id)?.voided;

  const dialog = createFormDialog<Subject, { amount: number; comment: string }>(host, elements.dirbSettleEditDialog, {
    fill({ record }) {
      // Each mode but "add" is worded as a total. The mode changes only the texts: the check and
      // the request are the same for both.
      const isTotal = record.mode !== "add";
      paintText(elements.dirbSettleEditTitle, `Исправить выплату «${ownerOf(record)}»`);
      paintText(
        elements.dirbSettleEditLabel,
        isTotal ? "Новый итог «Отдал» этой записи, ₽" : "Новая сумма этой доплаты, ₽",
      );
      paintText(
        elements.dirbSettleEditNote,
        isTotal ? "Будет установлен итог этой записи." : "0 ₽ обнулит эту доплату.",
      );
      // The sum is taken through `paymentAmount` here, in the test for changes and in `before`, so
      // all three speak of the same figure.
      elements.dirbSettleEditAmount.value = String(paymentAmount(record));
      elements.dirbSettleEditComment.value = record.comment;
    },
    read(fields, { record }) {
      // An emptied field is more likely a slip than the wish to wipe a payment out: that takes a typed 0.
      const amount = parseDirExpenseAmount(fields.text("amount"));
      // This must be asked apart from the sign: NaN < 0 is false, so an unreadable amount would
      // slip through the next check. A typed 0 passes both.
      if (Number.isNaN(amount)) fields.refuse("Введите сумму в целых рублях", "amount");
      if (amount < 0) fields.refuse("Сумма не может быть отрицательной", "amount");
      const comment = fields.text("comment");
      if (amount === paymentAmount(record) && comment === record.comment) fields.refuse(UNCHANGED);
      return { amount, comment };
    },
    async send(values, { record, isSameMonth }) {
      const { id, comment } = record;
      // `values` holds the new amount and comment, `before` the ones the form was opened with or
      // was last shown from the server.
      const body = { id, ...values, before: { amount: paymentAmount(record), comment } };
      if (finance.payment(String(id))?.voided) throw new Error(NOT_EDITABLE);
      // Without a summary, or without this partner in it, the balance counts as 0.
      const { balance = 0, paidLater } = director.summary()?.settlement[record.partner] ?? {};
      // Only the difference is weighed: 5000 corrected to 7000 is judged as 2000 more, not as
      // 7000. In another month the summary belongs to other figures, so nothing is asked and the
      // test below ends the matter.
      const beyond = isSameMonth() && beyondBalanceText(values.amount - paymentAmount(record), balance, paidLater);
      const question = `Исправить выплату «${ownerOf(record)}» на ${roubles(values.amount)}? ${beyond}`;
      // Declining sends nothing and does not close the dialog here.
      if (beyond && !(await host.confirm(question))) return undefined;
      // Tested after the question, because the month or the access may have changed while it stood
      // open.
      if (isSameMonth() && !finance.isReadOnly(finance.history()))
        return correct.send({ path: "/api/dir-settlement/edit", body });
      dialog.close();
      host.toast(RECORD_STALE, "error");
      return undefined;
    },
    onSending: (isSending) => paintText(elements.dirbSettleEditSubmit, isSending ? "Сохраняю..." : "Сохранить"),
    success: false,
    done(outcome) {
      const { oldAmount, newAmount } = outcome.kind === "accepted" ? outcome.reply : asRecord(undefined);
      host.toast(
        `Выплата изменена: было ${roubles(asNumber(oldAmount))} → стало ${roubles(asNumber(newAmount))}`,
        "success",
      );
      return finance.reread();
    },
    failed: finance.rereadAfter,
    present({ reply: { current } }, subject) {
      if (!isRecord(current)) return undefined;
      const amount = asNumber(current.amount);
      // `amount` and `total` both take the server's sum, so that neither keeps the older one.
      return {
        subject: { ...subject, record: { ...subject.record, amount, total: amount, comment: asText(current.comment) } },
      };
    },
  });

  function dirbEditSettle(id: string): void {
    const record = finance.payment(id);
    if (!record || isLocked(id)) host.toast(NOT_EDITABLE, "error");
    else dialog.open({ record, isSameMonth: finance.captureMonth() });
  }

  // Attaches a receipt straight from the history, without the dialog. The button is marked busy
  // only once a fit file is chosen.
  async function dirbPickHistoryReceipt(id: string, button: HTMLElement): Promise<void> {
    if (isLocked(id)) return host.toast("Чеки отменённой записи доступны только для просмотра", "error");
    // Captured before the first wait. Taken after the file choice, they would describe the new
    // account or month and find no change.
    const [isSameActor, isSameMonth] = [finance.captureActor(), finance.captureMonth()];
    // Also read before the choice: this is the receipt the person saw, and it goes along as the
    // expected one even if the record is reread meanwhile.
    const { receipt, receiptId } = finance.payment(id) ?? {};
    const [file] = await dirReceiptChoose(finance);
    // Either nothing was chosen or the file was unfit, and the choosing has already named an unfit
    // one in a toast.
    if (!file) return;
    if (!isSameMonth() || isLocked(id)) return host.toast(RECORD_STALE, "error");
    button.ariaBusy = "true";
    try {
      const expectedReceipt = receipt ? receiptId : "";
      const path = "/api/dir-settlement-receipt";
      await dirReceiptUpload(finance, { path, id: Number(id), file, expectedReceipt, isSameActor });
      // After a change of account neither the success nor the failure is told, and nothing is
      // reread for the new one.
      if (!isSameActor()) return;
      host.toast("Чек к выплате прикреплён", "success");
    } catch (error) {
      if (isSameActor()) host.toast(errorMessage(error, "Чек не загрузился"), "error");
    } finally {
      // The whole month: a history that is newer than the summary would not be admitted beside it.
      if (isSameActor()) await finance.reread();
      // Cleared for a changed account as well, and only after the reread, so the button stays busy
      // until the new data is in.
      button.ariaBusy = null;
    }
  }

  return { dirbEditSettle, dirbPickHistoryReceipt, close: dialog.close };
}
