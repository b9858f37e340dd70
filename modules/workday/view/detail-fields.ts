import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";

function fieldBlock(label: string, control: Html, ...classes: (string | false)[]): Html {
  const className = ["field", "mobile-field", ...classes].filter(Boolean).join(" ");
  return html`<label class="${className}"><span class="field-label">${label}</span>${control}</label>`;
}

export function mobileCameraField(value: string): Html {
  return fieldBlock(
    "Камера",
    html`<input class="input" type="text" data-field="camera" list="cameraOptionsList" value="${value}"
      placeholder="Выбрать или ввести" autocomplete="off" spellcheck="false">`,
    "wide",
  );
}

export function mobileTextField(
  label: string,
  field: string,
  value: string,
  placeholder = "",
  wide = false,
  type = "text",
  inputMode = "",
  list = "",
  extraClass = "",
): Html {
  // The browser's own time field follows the device's locale and may ask for AM or PM.
  const kind =
    type === "time24"
      ? html`type="text" data-time24 maxlength="5" inputmode="numeric"`
      : html`type="${type}"${inputMode && html` inputmode="${inputMode}"`}`;
  const suggestions = list && html` list="${list}" autocomplete="off"`;
  const input = html`<input class="input" ${kind}${suggestions} data-field="${field}" value="${value}" placeholder="${placeholder}">`;
  return fieldBlock(label, input, wide && "wide", extraClass);
}

export function mobileSelectField(
  label: string,
  field: string,
  value: string,
  options: readonly string[],
  labelOf = (option: string) => option || "—",
): Html {
  const choices = options.map(
    (option) => html`<option value="${option}"${option === value && html` selected`}>${labelOf(option)}</option>`,
  );
  return fieldBlock(label, html`<select class="input" data-field="${field}">${choices}</select>`);
}
