// The fields above the two journals.
import type { Html } from "../../contracts/html";
import { type HtmlValue, html } from "../../lib/dom/html";
import { classes, type Marks, marksHtml } from "../../lib/dom/marks";
import { patch } from "../../lib/dom/patch";
import "./journal.css";

/**
 * The value goes to the server and the label to the person. An empty value is used for the choice
 * that does not narrow.
 */
export type Option = readonly [value: string, label: string];

/** On a phone only the fields that narrow the list are in sight. */
export function fieldHtml(label: string, control: Html, isSet: boolean, hint?: HtmlValue): Html {
  // A field that is not set is marked to fold, and the stylesheet decides where that hides it. The
  // hint is left out when absent.
  return html`<label class="${classes("field", !isSet && "folds")}"><span class="field-label">${label}</span>${control}${hint && html`<span class="note">${hint}</span>`}</label>`;
}

export function inputHtml(type: "date" | "month" | "search", value: string, marks: Marks): Html {
  // The date mark comes after the caller's marks and so wins over one of the same name. It is true
  // for date fields and false for month and search.
  return html`<input class="input" type="${type}" value="${value}" autocomplete="off"${marksHtml({ ...marks, "data-date-filter": type === "date" })}>`;
}

export function selectHtml(options: readonly Option[], chosen: string, marks: Marks): Html {
  // An option is selected by exact equality. If the chosen value is not among the options, none is
  // marked.
  return html`<select class="input"${marksHtml(marks)}>${options.map(
    ([value, label]) =>
      html`<option data-key="${value}" value="${value}"${value === chosen && " selected"}>${label}</option>`,
  )}</select>`;
}

/** The card around them folds with the last field. */
export function paintFilters(card: HTMLElement, fields: Html): void {
  // The new fields must be in place before the search below, which reads their classes.
  patch(card, fields);
  // One unfolded field, or unfolded extras, keeps the card open. Fields inside the extras do not
  // count by themselves: category and author carry no folding class even when empty and would hold
  // the card open for good.
  const set = card.querySelector(".journal-fields .field:not(.folds), .journal-extras:not(.folds)");
  card.classList.toggle("folds", !set);
}
