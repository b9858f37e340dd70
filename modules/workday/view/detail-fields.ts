/*
 * Builds captioned form fields for a narrow layout. Both kinds pass their control to one wrapper,
 * whose label encloses it, so a tap on the caption reaches the control without an id.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";

function fieldBlock(label: string, control: Html, isWide = false): Html {
  return html`<label class="field mobile-field${isWide && " wide"}"><span class="field-label">${label}</span>${control}</label>`;
}

/** `attributes` are what this input has of its own. */
export function mobileTextField(label: string, field: string, value: string, attributes: Html, isWide = true): Html {
  return fieldBlock(label, html`<input class="input" data-field="${field}" value="${value}" ${attributes}>`, isWide);
}

export function mobileSelectField(
  label: string,
  field: string,
  value: string,
  options: readonly string[],
  labelOf: (option: string) => string,
): Html {
  // A value outside `options` marks none as selected, and the browser then shows the first one.
  const choices = options.map(
    (option) => html`<option value="${option}"${option === value && html` selected`}>${labelOf(option)}</option>`,
  );
  return fieldBlock(label, html`<select class="input" data-field="${field}">${choices}</select>`);
}
