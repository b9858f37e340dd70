import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";

export interface Summary {
  title: string;
  detail: string;
  tone: Tone;
  icon: string;
}

/** How the whole thing stands, over its rows. */
export function summaryHtml({ title, detail, tone, icon: name }: Summary): Html {
  return html`<div class="panel notice-row city-summary" role="status">${icon(name, toneClass(tone))}<div><h3 class="title">${title}</h3><p class="note">${detail}</p></div></div>`;
}
