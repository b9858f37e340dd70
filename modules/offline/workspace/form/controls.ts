/*
 * Draws form fields as HTML from their descriptions and a draft, and later reads the values back
 * from the live form. The field name ties the two halves together: it is written as a mark on each
 * control and looked up again in valuesOf.
 */
import type { Html } from "../../../../contracts/html";
import { html } from "../../../../lib/dom/html";
import { marksHtml } from "../../../../lib/dom/marks";
import { isField } from "../../../../lib/screen/form-fields";
import type { FileRule, FormField, Values } from "./design";
import type { FormDraft } from "./draft";

/**
 * Matched by field name alone, so a field with one of these names is required in any form drawn
 * here.
 */
const REQUIRED = ["full_name", "title", "name"];
const MULTI_ROWS = 8;

function controlHtml({ name, type, choices = [] }: FormField, value: readonly string[]): Html {
  const marks = marksHtml({ name, required: REQUIRED.includes(name) });
  const [text = ""] = value;
  if (type === "textarea") return html`<textarea class="input" rows="4"${marks}>${text}</textarea>`;
  if (type !== "select" && type !== "multi") {
    return html`<input class="input" type="${type ?? "text"}" autocomplete="off" value="${text}"${marks}>`;
  }
  const options = choices.map(
    ([key, label]) => html`<option value="${key}"${value.includes(key) && html` selected`}>${label}</option>`,
  );
  // The list is as tall as its choices up to the cap: 3 choices give 3 rows, 20 give 8.
  const size = type === "multi" && html` multiple size="${Math.min(MULTI_ROWS, choices.length)}"`;
  return html`<select class="input"${size}${marks}>${options}</select>`;
}

/** What a colleague has put there meanwhile, in words. */
function theirHtml({ choices }: FormField, value: Values[string] | undefined): Html | false {
  // A single value and a list are both brought to a list; a key without a matching choice is shown
  // as it is.
  const named = [value ?? []].flat().map((each) => choices?.find(([key]) => key === each)?.[1] ?? each);
  // Undefined means there is nothing to report, while an empty string or list is a real value and
  // appears as a dash.
  return (
    value !== undefined && html`<span class="note"><span>Сейчас в разделе</span>: ${named.join(", ") || "—"}</span>`
  );
}

export function fieldsHtml(fields: readonly FormField[], { fields: values, theirs = {} }: FormDraft): Html {
  return html`${fields.map(
    (field) => html`<label class="field">
      <span class="field-label">${field.label}</span>${controlHtml(field, [values[field.name] ?? []].flat())}
      ${theirHtml(field, theirs[field.name])}
    </label>`,
  )}`;
}

export function fileFieldHtml({ label, accept = "", isMany }: FileRule): Html {
  return html`<label class="field">
    <span class="field-label">${label}</span>
    <input class="input" type="file" accept="${accept}"${isMany && html` multiple`}>
  </label>`;
}

export function valuesOf(form: HTMLFormElement, fields: readonly FormField[]): Values {
  // Keyed by name, so of several controls sharing one the last wins. The file input above has no
  // name and therefore never answers for a named field.
  const byName = new Map([...form.elements].filter(isField).map((control) => [control.name, control]));
  return Object.fromEntries(
    fields.map(({ name, type }) => {
      const control = byName.get(name);
      const isList = type === "multi" && control instanceof HTMLSelectElement;
      // The value of a multiple select is only its first chosen option, hence selectedOptions. A
      // field without a control reads as an empty string, even a "multi" one.
      return [name, isList ? [...control.selectedOptions].map(({ value }) => value) : (control?.value ?? "")];
    }),
  );
}
