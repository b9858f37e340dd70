import type { Html } from "../../../contracts/html";
import { closest, ignoreOpeningPress } from "../../../lib/dom/dom";
import { showQuestion } from "../../../lib/screen/kept-dialogs";
import { hydrateIcons } from "../icons";
import { onClosed } from "./modal";

export interface FormQuestion<Answer> {
  answer: Promise<Answer | null>;
  /** Only the first answer counts. */
  settle(value: Answer | null): void;
  /** Answers null and leaves the dialog open for the next question. */
  yieldDialog(): void;
  /** Aborted by the answer. */
  signal: AbortSignal;
}

/** Shows a fresh form, so that nothing typed for one question reaches the next. A cancel or a close answers null. */
export function openForm<Answer>(dialog: HTMLDialogElement, form: Html): FormQuestion<Answer> {
  const scope = new AbortController();
  const { signal } = scope;
  let resolve: (value: Answer | null) => void;
  const answer = new Promise<Answer | null>((give) => {
    resolve = give;
  });

  function finish(value: Answer | null): void {
    scope.abort();
    resolve(value);
  }

  function settle(value: Answer | null): void {
    if (signal.aborted) return;
    dialog.close();
    finish(value);
  }

  dialog.innerHTML = form.markup;
  dialog.setAttribute("aria-labelledby", `${dialog.id}Title`);
  dialog.querySelector(".app-prompt-title")?.setAttribute("id", `${dialog.id}Title`);
  hydrateIcons(dialog);
  ignoreOpeningPress(dialog, signal);
  dialog.addEventListener("submit", (event) => event.preventDefault(), { signal });
  dialog.addEventListener("click", (event) => closest(event, "[data-dialog-cancel]") && settle(null), { signal });
  onClosed(dialog, () => settle(null), signal);
  showQuestion(dialog);
  fieldOf(dialog)?.focus();
  return { answer, settle, yieldDialog: () => finish(null), signal };
}

export function fieldOf(dialog: HTMLDialogElement): HTMLInputElement | HTMLTextAreaElement | null {
  return dialog.querySelector<HTMLInputElement | HTMLTextAreaElement>(".app-prompt-input");
}

export function typedText(dialog: HTMLDialogElement): string {
  return fieldOf(dialog)?.value.trim() ?? "";
}
