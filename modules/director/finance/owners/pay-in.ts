// Handing money to an owner.
import { withQuery } from "../../../../lib/net/api";
import { asNumber, asText, errorMessage } from "../../../../lib/parse";
import { type Accepted, isFailed } from "../../../../lib/screen/outcome";
import { foundText, says } from "../../../../lib/screen/unheard";
import { roubles } from "../../format";
import { parseDirExpenseAmount } from "../amounts";
import { createBookWrite, KNOWN } from "../book-write";
import type { Finance } from "../context";
import { beyondBalanceText } from "../figures";
import { dirReceiptChoose, dirReceiptUpload } from "../receipt-files";
import type { Drafts, PayInDraft } from "./drafts";

/**
 * Shown when a save cannot start, and again when the month, the summary or the access changed
 * while the question was open.
 */
const PAY_IN_STALE = "Месяц или доступ изменились. Откройте выплату заново.";

/**
 * Here paid is the sum of this one payment, not the month's total: 200 on top of 300 is sent as
 * 200, with the 300 travelling separately as expectedPaid.
 */
interface PayIn {
  partner: string;
  month: string;
  paid: number;
  mode: "add";
  comment: string;
}

/** What the director saw to have been paid already. */
interface PaidBefore {
  expectedPaid: number;
  expectedPaidEver?: number;
}

function problemOf(text: string): string {
  // A NaN would also fail this comparison, so it counts as refused.
  if (parseDirExpenseAmount(text) > 0) return "";
  // Reached only for text that did not parse to a positive sum. Digits followed by a point or
  // comma, such as "12,", get the hint about whole roubles; an empty field or letters get the
  // general one.
  return /^[\d\s]+[.,]\d*$/.test(text) ? "Введите сумму в целых рублях" : "Введите сумму выплаты больше 0";
}

export function createPayIns(finance: Finance, drafts: Drafts, repaint: () => void) {
  const { host, reads, director } = finance;
  const book = createBookWrite<PayIn>(host, {
    path: "/api/dir-settlement",
    name: "dir-pay-in",
    fields: ["partner", "month", "paid", "comment"],
    keyField: false,
    keyHeaders: ["Idempotency-Key"],
    isVoided: ({ auditId }) => finance.payment(asText(auditId))?.voided === true,
    // Describes where a payment can be recognised in the month's history. A history that is still
    // loading or has failed is passed as undefined, not as an empty list.
    listed: ({ partner, month, paid, comment }) => ({
      path: withQuery("/api/dir-settlement/history", { month }),
      shown: finance.history()?.ok ? finance.history() : undefined,
      // The payment's paid is matched with the item's amount. A voided item does not count as this
      // payment, even with the same partner, sum and comment.
      isSame: (item) => says(item, { partner, amount: paid, comment }) && !item.voided,
    }),
  });

  async function dirbPickSettleReceipt(partner: string): Promise<void> {
    if (finance.isReadOnly()) return;
    // Taken before the file chooser opens. The month can change while it is open, and drafts.of
    // called afterwards would then return another month's draft.
    const [draft, isSameMonth] = [drafts.of(partner), finance.captureMonth()];
    const [file] = await dirReceiptChoose(finance);
    if (!file) return;
    if (!isSameMonth() || finance.isReadOnly())
      return host.toast("Месяц или доступ изменились. Выберите чек заново.", "error");
    // The file only waits in the draft; the upload needs the id of a recorded payment, so it
    // happens in finish.
    draft.file = file;
    repaint();
  }

  /** The money is recorded, so this runs to its end whichever month or screen is open by now. */
  async function finish(
    outcome: Accepted,
    { draft, sent, total, isKnown }: { draft: PayInDraft; sent: PayInDraft; total: number; isKnown: boolean },
  ): Promise<void> {
    const isSameActor = finance.captureActor();
    // Clears only what was sent. If "500" was sent and the field now says "700", the new text
    // stays for the next payment.
    if (draft.amount === sent.amount) draft.amount = "";
    if (draft.comment === sent.comment) draft.comment = "";
    if (draft.file === sent.file) draft.file = undefined;
    repaint();
    const { reply, found } = outcome;
    // An id found in the history is preferred to the one in the reply. The total falls back to the
    // one computed before sending if the reply names none.
    const [{ file }, id, paid] = [sent, asNumber(found ?? reply.auditId), roubles(asNumber(reply.paid, total))];
    // A failed upload is kept as text instead of being thrown, because the payment itself stands
    // and the message has to say both.
    let failure = "";
    try {
      const path = "/api/dir-settlement-receipt";
      if (file) await dirReceiptUpload(finance, { path, id, file, expectedReceipt: "", isSameActor });
    } catch (error) {
      failure = errorMessage(error, "Чек не загрузился");
    }
    if (!isSameActor()) return;
    // The order is by importance: a lost receipt outweighs the notice that the payment was known,
    // and that outweighs plain success.
    if (failure) host.toast(`Выплата записана, но чек не загрузился: ${failure}`, "error");
    else if (isKnown) host.toast(KNOWN, "warn");
    else if (file) host.toast(foundText(outcome, `Доплата и чек записана · всего отдано ${paid}`), "success");
    else host.toast(foundText(outcome, `Доплата записана · всего отдано ${paid}`), "success");
  }

  async function record(payIn: PayIn, draft: PayInDraft, sent: PayInDraft, before: PaidBefore): Promise<void> {
    const isSameActor = finance.captureActor();
    const total = before.expectedPaid + payIn.paid;
    const { outcome, isKnown } = await book.record(payIn, before);
    // Settled before the check of the person, so an accepted payment is closed in the book even if
    // someone else is signed in by now.
    if (outcome.kind === "accepted") book.settle(payIn);
    if (!isSameActor()) return;
    if (isFailed(outcome)) host.toast(outcome.message, "error");
    if (outcome.kind === "accepted") await finish(outcome, { draft, sent, total, isKnown });
    // One that got no answer may have landed: the history must show it before anybody repeats it.
    if (outcome.kind !== "refused" && isSameActor()) await finance.reread();
  }

  /** Answers false when the amount is refused; the draft then says why. */
  async function dirbSaveSettle(partner: string): Promise<boolean> {
    const [draft, isSameMonth] = [drafts.of(partner), finance.captureMonth()];
    // True, not false: a second press during a save is ignored without moving the focus to the
    // amount.
    if (draft.isRunning) return true;
    if (!director.summary() || finance.isReadOnly()) {
      host.toast(PAY_IN_STALE, "error");
      return true;
    }
    draft.problem = problemOf(draft.amount);
    repaint();
    if (draft.problem) return false;

    // A copy, because the live draft can still be edited while the question or the request is
    // pending; finish compares the two.
    const sent = { ...draft };
    const paid = parseDirExpenseAmount(sent.amount);
    // Only the payment gets the trimmed comment. The copy keeps the raw text, otherwise finish
    // would not recognise an unchanged draft that ends in a space.
    const payIn: PayIn = { partner, month: director.month(), paid, mode: "add", comment: sent.comment.trim() };
    const label = reads.dirPartners().find(({ key }) => key === partner)?.label || partner;
    // Set before the first await, so that no second save of this draft can slip in between.
    draft.isRunning = true;
    try {
      // After a lost answer the month may hold this payment already, and its total must not count it twice.
      const earlier = await book.shownBefore(payIn);
      // The object itself is kept, since the check after the question compares by identity: a
      // summary read anew fails it even with equal figures.
      const summary = director.summary();
      const { available = 0, paid: paidBefore, paidLater, paidEver } = summary?.settlement[partner] ?? {};
      // An expectation from an earlier attempt wins over the summary. With 1000 available, 300
      // paid and 200 entered, the question names a total of 500 and weighs the 200 against the 700
      // left.
      const expectedPaid = asNumber(earlier?.expectedPaid ?? paidBefore);
      const total = expectedPaid + paid;
      const question = [
        `Доплатить ${roubles(paid)} для «${label}»?`,
        beyondBalanceText(paid, available - expectedPaid, paidLater),
        `Всего отдано за месяц станет ${roubles(total)}.`,
      ];
      // Declining ends the save but keeps the amount, comment and file in the draft.
      if (!(await host.confirm(question.filter(Boolean).join(" ")))) return true;
      repaint();
      // The total in the question was true of that summary only.
      if (isSameMonth() && director.summary() === summary && !finance.isReadOnly())
        await record(payIn, draft, sent, { expectedPaid, expectedPaidEver: paidEver });
      else host.toast(PAY_IN_STALE, "error");
      return true;
    } finally {
      // Runs after a refusal, a declined question or an error too, so the form cannot stay busy.
      draft.isRunning = false;
      repaint();
    }
  }

  return { dirbPickSettleReceipt, dirbSaveSettle };
}
