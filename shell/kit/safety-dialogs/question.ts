import type { SendAnswer } from "../../../contracts/dialogs";
import type { Html } from "../../../contracts/html";
import { closest } from "../../../lib/dom/dom";
import { ignoreOpeningPress } from "../../../lib/dom/opening-press";
import { errorMessage } from "../../../lib/parse";
import { showQuestion, whileAnswered } from "../../../lib/screen/kept-dialogs";
import { showToast } from "../../toast/toast";
import { hydrateIcons } from "../icons";
import { onClosed } from "./modal";

interface FormQuestion<Answer> {
  /** Who closes the question while its answer is being sent takes nothing back: it settles with the write. */
  answer: Promise<Answer | null>;
  /** Only the first answer counts. */
  settle(value: Answer | null): void;
  /** Settles once `send` has got it through, or at once where there is none. */
  deliver(value: Answer, send?: SendAnswer<Answer>): Promise<void>;
  /** Aborted by the answer. */
  signal: AbortSignal;
}

/** By dialog. The browser may not have told yet that the question before was closed. */
const cancelEarlier = new WeakMap<HTMLDialogElement, () => void>();

/** Shows a fresh form, so that nothing typed for one question reaches the next. A cancel or a close answers null. */
export function openForm<Answer>(dialog: HTMLDialogElement, form: Html): FormQuestion<Answer> {
  const scope = new AbortController();
  const { signal } = scope;
  let resolve: (value: Answer | null | Promise<Answer | null>) => void;
  /** Null, too, where the last try has failed. */
  let taken: Promise<Answer | null> | null = null;
  const answer = new Promise<Answer | null>((give) => {
    resolve = give;
  });

  function settle(value: Answer | null): void {
    if (signal.aborted) return;
    dialog.close();
    scope.abort();
    resolve(value ?? taken);
  }

  async function deliver(value: Answer, send?: SendAnswer<Answer>): Promise<void> {
    if (!send) return settle(value);
    try {
      const sent = whileAnswered(dialog, () => send(value));
      taken = sent.then(
        (isDone) => (isDone === true ? value : null),
        () => null,
      );
      const isDone = await sent;
      if (isDone === true) return settle(value);
      if (!isDone || signal.aborted) return;
      dialog.querySelector(".app-prompt-title")?.replaceChildren(isDone.title);
      dialog.querySelector(".dialog-text")?.replaceChildren(isDone.detail ?? "");
    } catch (error) {
      showToast(errorMessage(error), "error");
    }
  }

  cancelEarlier.get(dialog)?.();
  cancelEarlier.set(dialog, () => settle(null));
  dialog.innerHTML = form.markup;
  for (const [tie, part] of Object.entries({ labelledby: ".app-prompt-title", describedby: ".dialog-text" })) {
    const id = `${dialog.id}-${tie}`;
    dialog.querySelector(part)?.setAttribute("id", id);
    dialog.setAttribute(`aria-${tie}`, id);
  }
  hydrateIcons(dialog);
  ignoreOpeningPress(dialog, signal);
  dialog.addEventListener("submit", (event) => event.preventDefault(), { signal });
  dialog.addEventListener("click", (event) => closest(event, "[data-dialog-cancel]") && settle(null), { signal });
  onClosed(dialog, () => settle(null), signal);
  showQuestion(dialog);
  fieldOf(dialog)?.focus();
  return { answer, settle, deliver, signal };
}

export function fieldOf(dialog: HTMLDialogElement): HTMLInputElement | HTMLTextAreaElement | null {
  return dialog.querySelector<HTMLInputElement | HTMLTextAreaElement>(".app-prompt-input");
}

export function typedText(dialog: HTMLDialogElement): string {
  return fieldOf(dialog)?.value.trim() ?? "";
}
