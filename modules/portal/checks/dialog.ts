// The check dialog's fields. It serves a new check and the correction of a fresh one; whoever opens it gets its submit.
import type { Host } from "../../../contracts/host";
import { findElements } from "../../../lib/dom/elements";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { createModal } from "../../../lib/screen/modal";
import { moneyText, readMoney } from "../../../lib/screen/money-field";
import { currencySign, refusesInPreview } from "../cabinet";
import { restartMark } from "../motion";
import { quickAmountsHtml } from "../quick-sums";
import { createEntryTime } from "../writes/entry-time";

const WORDS = {
  new: { eyebrow: "Чек за смену", title: "Сколько пробил?", submit: "Пробить" },
  edit: { eyebrow: "Правка чека", title: "Изменить сумму", submit: "Сохранить" },
};

export interface DialogUse {
  mode: keyof typeof WORDS;
  amount: number;
  submit(amount: number): Promise<void>;
}

export function createCheckDialog(host: Host) {
  const page = findElements({
    checkDialog: "dialog",
    checkForm: "form",
    checkDialogEyebrow: "element",
    checkDialogTitle: "element",
    checkAmountInput: "input",
    checkQuickRow: "element",
    checkAmountSign: "element",
    checkRestored: "element",
    checkRestoredText: "element",
    betaCheckError: "element",
    checkSubmit: "button",
    checkSubmitLabel: "element",
  });
  const field = page.checkAmountInput;
  const modal = createModal(host, page.checkDialog, { backdrop: false });
  const entryTime = createEntryTime(host);
  let use: DialogUse | undefined;

  function typedAmount(): number {
    const typed = readMoney(field.value);
    return "amount" in typed ? typed.amount : 0;
  }

  function setAmount(amount: number): void {
    field.value = moneyText(amount);
    entryTime.touch();
    field.focus();
  }

  function showError(message: string): void {
    paintText(page.betaCheckError, message);
    page.betaCheckError.hidden = !message;
  }

  /** Offers «Другой новый чек», under the warning if there is one. */
  function showIntent(isStored: boolean, warning = ""): void {
    page.checkRestored.hidden = !isStored;
    page.checkRestoredText.hidden = !warning;
    paintText(page.checkRestoredText, warning);
  }

  /** Alone it holds nobody up: the dialog can be closed and opened for the next customer. */
  function showWaiting(isWaiting: boolean): void {
    page.checkSubmit.ariaBusy = isWaiting ? "true" : null;
  }

  function open(next: DialogUse): void {
    use = next;
    paintText(page.checkDialogEyebrow, WORDS[next.mode].eyebrow);
    paintText(page.checkDialogTitle, WORDS[next.mode].title);
    paintText(page.checkSubmitLabel, WORDS[next.mode].submit);
    paintText(page.checkAmountSign, currencySign());
    patch(page.checkQuickRow, quickAmountsHtml());
    globals.syncGamifSoundToggle();
    showError("");
    showIntent(false);
    // Also while an earlier check is still under way.
    field.readOnly = false;
    showWaiting(page.checkSubmit.disabled);
    modal.open();
    setAmount(next.amount);
    if (next.mode === "edit") field.select();
  }

  async function submit(event: Event): Promise<void> {
    event.preventDefault();
    if (refusesInPreview(host) || page.checkSubmit.disabled) return;
    showError("");
    const typed = readMoney(field.value, { zero: "Введи сумму больше нуля" });
    if ("amount" in typed) return use?.submit(typed.amount);
    host.toast(typed.problem, "warn");
    field.focus();
  }

  /** Only while typing at the end, so that the caret never jumps. */
  function groupDigits(): void {
    entryTime.touch();
    const [isAtEnd, amount] = [field.selectionStart === field.value.length, typedAmount()];
    if (isAtEnd && amount && /^[1-9][\d\s]{0,11}$/.test(field.value)) field.value = moneyText(amount);
  }

  function addQuickAmount(amount: string): void {
    if (field.readOnly) return;
    setAmount(typedAmount() + Number(amount));
    restartMark(field, "bump");
  }

  page.checkForm.addEventListener("submit", submit, { signal: host.signal });
  field.addEventListener("input", groupDigits, { signal: host.signal });
  bindActions(host, page.checkForm, {
    click: {
      quick: addQuickAmount,
      "check-sound": (_value, _button, event) => globals.setGamifSound(!globals.gamifSoundEnabled(), event),
    },
  });

  return {
    form: page.checkForm,
    open,
    close: modal.close,
    /** Whether the dialog is open, and still for this opening. */
    shows: (asked: DialogUse | undefined) => modal.isOpen() && use === asked,
    typedAmount,
    entryTime,
    setAmount,
    showError,
    showIntent,
    showWaiting,
    isBusy: () => page.checkSubmit.disabled,
    setBusy(isBusy: boolean): void {
      page.checkSubmit.disabled = isBusy;
      showWaiting(isBusy);
      // The next customer's sum, typed over this one, would close with the dialog and pass for saved.
      field.readOnly = isBusy;
    },
  };
}

export type CheckDialog = ReturnType<typeof createCheckDialog>;
