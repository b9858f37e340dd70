// «Распознать чек»: reads a photo and, when the person agrees, fills in the form. Saving stays theirs.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { cityFacts } from "../../../lib/domain/city";
import { dottedDate } from "../../../lib/domain/dates";
import { errorMessage } from "../../../lib/parse";
import { clearProblem, fieldOf } from "../../../lib/screen/form-fields";
import { areHandsFree, handsAreFree } from "../../../lib/screen/free-hands";
import { currencySign } from "../../../lib/screen/money-field";
import { offeredCategory } from "../categories/catalogue";
import { prepareExpenseFile, receiptImageCandidate } from "../files/prepare";
import type { Draft } from "../form/draft";
import { createTextReader } from "./engine";
import { type ReceiptOcrProposal, receiptOcrProposalFromText } from "./proposal";

/**
 * Two decimals and a comma: 1234.5 becomes "1234,50". The question and the form field both use it,
 * so the person agrees to the very text that is filled in.
 */
const withKopecks = (amount: number) => amount.toFixed(2).replace(".", ",");

/**
 * An amount of 0 reads as not found, like a missing one. The category has no such line and is
 * printed as proposed, before `offeredCategory` has had its say in `fillIn`.
 */
function questionOf({ amount, date, category }: ReceiptOcrProposal, sign: string): string {
  return [
    "Подставить эти значения?",
    amount ? `Сумма: ${withKopecks(amount)} ${sign}` : "Сумма: не найдена",
    date ? `Дата: ${dottedDate(date)}` : "Дата: не найдена",
    `Категория: ${category}`,
    "",
    "Сохранение расхода останется ручным.",
  ].join("\n");
}

/** `shown` is what the dialog holds now: nothing once it is closed. */
export function createRecognition(host: Host, form: HTMLFormElement, shown: () => Draft | undefined) {
  const { expenseOcrBtn: button, expenseOcrLabel: label } = findElements({
    expenseOcrBtn: "button",
    expenseOcrLabel: "element",
  });
  // `isReading` is declared two lines below, so this callback may run only after setup. Its check
  // drops progress that arrives once reading is over, which would otherwise overwrite the idle
  // label.
  const readText = createTextReader(host.signal, (percent) => isReading && paintText(label, `Распознаю ${percent}%`));
  const firstPhoto = () => shown()?.files.find(receiptImageCandidate);
  let isReading = false;

  // While a photo is being read the label is left alone, because it carries the progress then.
  function syncButton(): void {
    button.disabled = isReading || !firstPhoto();
    if (!isReading) paintText(label, "Распознать чек");
  }

  function fillIn({ amount, date, category }: ReceiptOcrProposal): void {
    // The keys double as the names of the form's fields. A value that was not found stays falsy
    // and the loop skips it, so what the person typed there survives.
    const values = { amount: amount && withKopecks(amount), date, category: offeredCategory(category) };
    for (const [name, value] of Object.entries(values)) if (value) fieldOf(form, name).value = value;
    clearProblem(form);
    // Setting `value` from a script fires no event, so listeners to the category have to be told
    // by hand.
    fieldOf(form, "category").dispatchEvent(new Event("change", { bubbles: true }));
    host.toast("Данные OCR подставлены — проверь и нажми «Сохранить»", "success");
    fieldOf(form, "amount").focus();
  }

  /** Reading takes seconds: by then the form may be another expense's. */
  async function propose(photo: File): Promise<void> {
    // Compares the File object itself: the same photo must still be in the draft that the dialog
    // holds now.
    const isStaged = () => shown()?.files.includes(photo) === true;
    const proposal = receiptOcrProposalFromText(await readText(await prepareExpenseFile(photo)));
    if (!areHandsFree()) await handsAreFree();
    // The draft is taken only after both waits, since the dialog may have been closed or refilled
    // during either. In that case the result is dropped without a word.
    const draft = shown();
    if (!draft || !isStaged()) return;
    if (!proposal.amount && !proposal.date) return host.toast("OCR не нашёл сумму и дату — заполни вручную", "warn");
    const question = questionOf(proposal, currencySign(cityFacts(host.state.cities, draft.city).currency));
    // The question is one more wait, so the photo is looked for again before anything is written.
    if ((await host.confirm(question, { okLabel: "Подставить" })) && isStaged()) fillIn(proposal);
  }

  async function recognizeStagedReceipt(): Promise<void> {
    const photo = firstPhoto();
    if (!photo || isReading) return;
    // Set before the first wait, so a second press meets the guard above and returns.
    isReading = true;
    syncButton();
    paintText(label, "Готовлю OCR…");
    // The failure ends here as a toast, so the lines after it still run and the button is
    // released.
    await propose(photo).catch((error) => host.toast(`OCR не сработал: ${errorMessage(error)}`, "error"));
    isReading = false;
    syncButton();
  }

  return { syncButton, recognizeStagedReceipt };
}
