/*
 * Asks for one piece of text and answers it trimmed, or null when the question is cancelled; an
 * empty text is a valid answer. openForm shows the form and settles the question, while askPrompt
 * adds the submit handler, the backdrop click and the starting value. These come after openForm
 * because the button and the field exist only once the form is in the dialog.
 */
import type { PromptOptions } from "../../../contracts/dialogs";
import type { Html } from "../../../contracts/html";
import { onBackdropClick } from "../../../lib/dom/dom";
import { html } from "../../../lib/dom/html";
import { ownDialog } from "./modal";
import { fieldOf, openForm, typedText } from "./question";

function withUnit(input: Html, unit: string): Html {
  return html`<span class="input-wrap">${input}<span class="input-unit" aria-hidden="true">${unit}</span></span>`;
}

/**
 * A multiline field shows no unit, even when one is given.
 */
function promptForm({ title, label, placeholder, unit, okText, cancelText, multiline }: PromptOptions): Html {
  const heading = title || "Введи значение";
  // One set of attributes serves both kinds of field; without a label the heading names the field
  // for screen readers.
  const attributes = html`class="app-prompt-input input" placeholder="${placeholder}" aria-label="${label || heading}"`;
  const input = html`<input ${attributes} autocomplete="off">`;
  return html`<form class="app-prompt-form dialog-body">
    <h2 class="app-prompt-title title">${heading}</h2>
    <label class="field">
      ${label && html`<span class="app-prompt-label field-label">${label}</span>`}
      ${multiline ? html`<textarea ${attributes} rows="3"></textarea>` : unit ? withUnit(input, unit) : input}
    </label>
    <div class="app-prompt-acts actions">
      <button class="app-prompt-cancel btn" type="button" data-dialog-cancel>${cancelText || "Отмена"}</button>
      <button class="app-prompt-ok btn btn-main" type="submit">${okText || "Готово"}</button>
    </div>
  </form>`;
}

export function askPrompt(options: PromptOptions = {}): Promise<string | null> {
  const dialog = ownDialog("appPromptDialog");
  dialog.className = "app-prompt-dialog dialog";
  const { answer, settle, deliver, signal } = openForm<string>(dialog, promptForm(options));
  const button = dialog.querySelector("[type=submit]");

  async function submit(): Promise<void> {
    if (button?.ariaBusy === "true") return;
    button?.setAttribute("aria-busy", "true");
    await deliver(typedText(dialog), options.send);
    // deliver shows a failed send as a toast instead of throwing, so this line is reached and the
    // form can be sent again.
    button?.removeAttribute("aria-busy");
  }

  dialog.addEventListener("submit", submit, { signal });
  onBackdropClick(dialog, () => settle(null), signal);

  const field = fieldOf(dialog);
  // The offered value is put in before the selection, so that typing replaces it.
  if (field) field.value = options.value ?? "";
  field?.select();
  return answer;
}
