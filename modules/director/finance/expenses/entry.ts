// The form for a new director expense, or with a minus for money returned to the cash desk.
import type { Reply } from "../../../../contracts/reply";
import { findElements } from "../../../../lib/dom/elements";
import { paintText } from "../../../../lib/dom/paint";
import { monthLabelRu, offeredDate } from "../../../../lib/domain/calendar";
import { filesText } from "../../../../lib/domain/counts";
import { brWhen } from "../../../../lib/domain/moments";
import { withQuery } from "../../../../lib/net/api";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import { bindActions } from "../../../../lib/screen/actions";
import { isFailed } from "../../../../lib/screen/outcome";
import { foundText, says } from "../../../../lib/screen/unheard";
import { askBeforeUnload } from "../../../../lib/screen/unload";
import { READ_ONLY } from "../access";
import { NON_ZERO_AMOUNT, parseDirExpenseAmount } from "../amounts";
import { createBookWrite, KNOWN } from "../book-write";
import type { Finance } from "../context";
import { offerRunningDay } from "../day-offer";
import { dirReceiptChoose, MAX_RECEIPTS } from "../receipt-files";
import type { ExpenseReceipts } from "./receipts";

/**
 * A negative `amount` is a return to the cash desk; zero is refused before an entry is made.
 */
export interface ExpenseEntry {
  date: string;
  amount: number;
  comment: string;
}

const idOf = ({ item }: Reply) => asText(asRecord(item).id);

function savedText(isRefund: boolean, hasReceipts: boolean): string {
  if (!isRefund) return hasReceipts ? "Дир-расход и чек сохранены" : "Дир-расход добавлен";
  return hasReceipts
    ? "Возврат в кассу и чек сохранён · делёж владельцев увеличится, отправка города не изменится"
    : "Возврат в кассу сохранён · делёж владельцев увеличится, отправка города не изменится";
}

/**
 * `count` is the number of files that failed, not of those chosen. The money is saved by then, so
 * the text sends the person to the receipts and not back to the form.
 */
function receiptsFailedText(isRefund: boolean, count: number): string {
  return isRefund
    ? `Возврат в кассу сохранён, но чек не загрузился: ${filesText(count)}. Откройте квитанции расхода и нажмите «Повторить»`
    : `Дир-расход сохранён, но чек не загрузился: ${filesText(count)}. Откройте квитанции расхода и нажмите «Повторить»`;
}

/**
 * A submit runs through `submitDirExpense`, which checks the fields, `send`, which handles the
 * outcome and the receipts, and `record`, which settles the question of equal expenses. The chosen
 * files stay in this closure until the expense has an id to upload them to.
 */
export function createExpenseEntry(finance: Finance, receipts: ExpenseReceipts) {
  const { host } = finance;
  const elements = findElements({
    dirExpenseForm: "form",
    dirExpenseDate: "input",
    dirExpenseAmount: "input",
    dirExpenseComment: "input",
    dirExpenseReceipts: "button",
    dirExpenseSubmit: "button",
  });
  const { dirExpenseForm: form, dirExpenseAmount: amountField, dirExpenseComment: commentField } = elements;
  const book = createBookWrite<ExpenseEntry>(host, {
    path: "/api/dir-expenses",
    name: "dir-expense",
    fields: ["date", "amount", "comment"],
    // Looks among the expenses loaded for the month on screen. One that is not found there counts
    // as not voided.
    isVoided: (reply) => finance.expense(idOf(reply))?.reversed === true,
    listed: ({ date, amount, comment }) => ({
      path: withQuery("/api/dir-expenses", { month: date.slice(0, 7) }),
      // Another month's is not on screen.
      shown: date.startsWith(finance.director.month()) ? finance.reads.data.dirExpenses : undefined,
      // A reversed expense with the same words is no proof that this one was saved, so it is
      // passed over.
      isSame: (item) => says(item, { date, amount, comment }) && !item.reversed,
    }),
  });
  // Takes the place of the plain business day that `offerRunningDay` would offer, because the
  // month on screen need not be the current one.
  const dayOnScreen = () => offeredDate(finance.director.month(), host.city.businessDate());
  const offerDay = offerRunningDay(host, form, elements.dirExpenseDate, [amountField, commentField], dayOnScreen);
  let chosen: File[] = [];

  // Every change of `chosen` goes through here, which keeps the button's count, mark and list of
  // names in step with it.
  function chooseReceipts(files: File[]): void {
    chosen = files;
    const button = elements.dirExpenseReceipts;
    paintText(button.querySelector("span"), files.length ? `Квитанции · ${files.length}` : "Квитанции");
    button.classList.toggle("has-file", files.length > 0);
    button.title = files.map(({ name }) => name).join("\n") || "Прикрепить чек (необязательно)";
  }

  async function dirbPickNewExpenseReceipt(): Promise<void> {
    const files = await dirReceiptChoose(finance, { multiple: true });
    if (chosen.length + files.length > MAX_RECEIPTS) host.toast("За один раз — до 10 квитанций", "warn");
    // New files are added to those already chosen, and the surplus is cut from the end: with a
    // limit of 10, 8 chosen and 4 picked keep the first 2 of the new ones.
    chooseReceipts([...chosen, ...files].slice(0, MAX_RECEIPTS));
  }

  /** Two partners with one receipt: the second is asked, once, whether theirs is another expense. */
  async function meansAnother({ by, at, about }: Record<string, unknown>): Promise<boolean> {
    const isSameActor = finance.captureActor();
    const words = about ? ` («${asText(about)}»)` : "";
    const question = `Такая запись уже есть: ${asText(by)}, ${brWhen(asText(at))}${words}. Записать ещё одну?`;
    const isAnother = await host.confirm(question, { okLabel: "Записать ещё одну", cancelLabel: "Не записывать" });
    // If another person has signed in while the question was open, the answer is not used, and
    // nothing is written in their name.
    if (!isSameActor()) return false;
    // The colleague's record may not be on screen yet, so a refusal brings the list up to date.
    if (!isAnother) void finance.reread();
    return isAnother;
  }

  /** `beside` are the colleagues' equal expenses that the person has been asked about. */
  async function record(entry: ExpenseEntry, beside: readonly string[] = []): ReturnType<typeof book.record> {
    const recorded = await book.record(entry, beside.length > 0 ? { beside } : {});
    const { outcome } = recorded;
    const twins = outcome.kind === "conflict" ? asRecords(outcome.reply.twins) : [];
    const [latest] = twins;
    // Success, failure and a conflict without twins go back to the caller as they are.
    if (!latest) return recorded;
    const isAnother = await meansAnother(latest);
    // Asks about the first twin but passes on the ids of all of them. If 41 is confirmed, the
    // expense is sent again with 41 beside it; should 42 have appeared meanwhile, the person is
    // asked again, and the third attempt carries both. A refusal becomes an ignored outcome, on
    // which `send` stops without a message and leaves the form filled.
    return isAnother
      ? record(entry, [...beside, ...twins.map(({ id }) => asText(id))])
      : { outcome: { kind: "ignored" }, isKnown: false };
  }

  async function send(entry: ExpenseEntry): Promise<void> {
    // The files as they stand at the submit. Others may be picked while the write is running, and
    // those belong to the next expense.
    const [files, isSameActor] = [chosen, finance.captureActor()];
    const typed = [amountField, commentField].map((field) => ({ field, text: field.value }));
    const { outcome, isKnown } = await record(entry);
    if (isFailed(outcome)) {
      host.toast(outcome.message, "error");
      // It may have landed, and must show before it is entered anew in other words, which make it another expense.
      if (outcome.kind === "unanswered" && isSameActor()) void finance.reread();
      return;
    }
    if (outcome.kind !== "accepted") return;
    // `found` is set when the expense was recognised in the list after a lost answer; otherwise
    // the id comes from the reply.
    const id = outcome.found ?? idOf(outcome.reply);
    // The id is needed for the upload alone, so without files its absence does no harm. The return
    // comes before `settle`, so the write is still remembered when the person saves again.
    if (files.length && !id)
      return host.toast("Сервер не подтвердил ID расхода. Квитанции остались в форме — повторите сохранение", "error");

    // Nothing new would appear in the list, and the expense be entered again.
    const elsewhere = entry.date.startsWith(finance.director.month())
      ? ""
      : ` · ${monthLabelRu(entry.date.slice(0, 7))}`;
    const failed = await receipts.dirbUploadExpenseFiles(id, files, isSameActor);
    // From here on the same date, sum and comment count as a new expense.
    book.settle(entry);
    // Drops the files of this submit, failed ones included, as they are repeated from the
    // expense's receipts. Files picked during the wait stay.
    chooseReceipts(chosen.filter((file) => !files.includes(file)));
    // The date stays, for the next entry is mostly of the same day; so does what was typed meanwhile.
    for (const { field, text } of typed) if (field.value === text) field.value = "";
    // The focus returns to the amount for the next entry, unless the person has moved on to
    // something outside the form.
    if (document.activeElement === document.body || form.contains(document.activeElement)) amountField.focus();
    // One message is shown, the most pressing first: failed receipts, then an expense already
    // known, then plain success.
    if (failed.length) host.toast(receiptsFailedText(entry.amount < 0, failed.length), "error");
    // The former one's answer was lost, and this may be a second payment of the same day and sum.
    else if (isKnown) host.toast(KNOWN, "warn");
    else host.toast(foundText(outcome, savedText(entry.amount < 0, files.length > 0) + elsewhere), "success");
    // Awaited, so the submit button stays busy until the list has been read again.
    await finance.reread();
  }

  async function submitDirExpense(event: Event): Promise<void> {
    event.preventDefault();
    const button = elements.dirExpenseSubmit;
    // Enter in a field submits as well, so the mark on the button is what stops a second write.
    if (button.ariaBusy) return;
    if (finance.isReadOnly()) return host.toast(READ_ONLY, "error");
    const [date, amount] = [elements.dirExpenseDate.value, parseDirExpenseAmount(amountField.value)];
    if (!date) return host.toast("Укажи дату");
    // Zero and a sum that cannot be read are refused alike; the field is selected so that typing
    // replaces it.
    if (!amount) {
      host.toast(NON_ZERO_AMOUNT, "error");
      amountField.focus();
      return amountField.select();
    }
    button.ariaBusy = "true";
    // The mark is taken off even if the send throws; otherwise the form would refuse every later
    // submit.
    try {
      await send({ date, amount, comment: commentField.value.trim() });
    } finally {
      button.ariaBusy = null;
    }
  }

  // Chosen files exist nowhere but in this page, so leaving is questioned while there are some.
  // Typed text alone does not trigger it.
  askBeforeUnload(host, () => chosen.length > 0);
  form.addEventListener("submit", submitDirExpense, { signal: host.signal });
  bindActions(host, form, { click: { "dir-expense-receipt-new": dirbPickNewExpenseReceipt } });

  return {
    // The form's `hidden` attribute is the state itself, so there is no flag that could drift from
    // the page.
    isOpen: () => !form.hidden,
    setOpen(isOpen: boolean): void {
      form.hidden = !isOpen;
      if (!isOpen) return;
      offerDay();
      amountField.focus();
    },
    /** The expense is voided: entered anew, it must not be answered as a repeat of the one whose reply was lost. */
    forget: book.settle,
  };
}
