// The fields above the two journals.
import type { Html } from "../../contracts/html";
import { type HtmlValue, html } from "../../lib/dom/html";
import { type Marks, marksHtml } from "../../lib/dom/marks";
import "./journal.css";

export type Option = readonly [value: string, label: string];

export function fieldHtml(label: string, control: Html, hint?: HtmlValue): Html {
  return html`<label class="field"><span class="field-label">${label}</span>${control}${hint && html`<span class="note">${hint}</span>`}</label>`;
}

export function inputHtml(type: "date" | "month" | "search", value: string, marks: Marks): Html {
  return html`<input class="input" type="${type}" value="${value}" autocomplete="off"${marksHtml({ ...marks, "data-date-filter": type === "date" })}>`;
}

export function selectHtml(options: readonly Option[], chosen: string, marks: Marks): Html {
  return html`<select class="input"${marksHtml(marks)}>${options.map(
    ([value, label]) =>
      html`<option data-key="${value}" value="${value}"${value === chosen && " selected"}>${label}</option>`,
  )}</select>`;
}
