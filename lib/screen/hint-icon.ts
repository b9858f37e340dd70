import type { Html } from "../../contracts/html";
import { html } from "../dom/html";
import { icon } from "../dom/icon";

/** The small «i» beside a title; a press shows the text. */
export function hintIcon(text: string): Html {
  return html`<button class="ui-hint" type="button" data-hint="${text}" aria-label="Что это значит?">${icon("info")}</button>`;
}
