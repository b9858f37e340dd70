// What the settings' forms share: fields by name, one message line, and a button that is busy while it sends.

import { paintText } from "../../lib/dom/paint";
import type { Answer } from "../../lib/net/api";

export function fieldOf(form: HTMLFormElement, name: string): HTMLInputElement {
  const field = form.elements.namedItem(name);
  if (!(field instanceof HTMLInputElement)) throw new Error(`settings: the form ${form.id} has no field ${name}`);
  return field;
}

/** Says what is wrong, under the field it is about or else over the buttons. Without a message it clears the marks. */
export function showProblem(form: HTMLFormElement, message = "", fieldName = ""): void {
  const line = form.querySelector("[data-form-problem]");
  const field = fieldName ? fieldOf(form, fieldName) : undefined;
  if (line && field) field.closest(".field")?.append(line);
  else if (line && message) form.querySelector(".actions")?.before(line);
  paintText(line, message);
  for (const marked of form.querySelectorAll("[aria-invalid]")) marked.removeAttribute("aria-invalid");
  field?.setAttribute("aria-invalid", "true");
  field?.focus();
}

function submitButton(form: HTMLFormElement): Element | null {
  return form.querySelector("[type=submit]");
}

export function isSending(form: HTMLFormElement): boolean {
  return submitButton(form)?.getAttribute("aria-busy") === "true";
}

/** Gives nothing when no readable answer came: the write may then have been applied or not. */
export async function sendForm(form: HTMLFormElement, send: () => Promise<Answer>): Promise<Answer | undefined> {
  showProblem(form);
  submitButton(form)?.setAttribute("aria-busy", "true");
  const answer = await send().catch(() => undefined);
  submitButton(form)?.removeAttribute("aria-busy");
  return answer?.reply.receiptUnknown ? undefined : answer;
}

export function isAccepted({ response, reply }: Answer): boolean {
  return response.ok && reply.ok === true;
}
