import type { Html } from "../../../contracts/html";
import { type HtmlValue, html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { type Tone, toneClass } from "../../../lib/screen/look/tone";

export interface Summary {
  title: string;
  detail: string;
  tone: Tone;
  icon: string;
  /** What there is to do about it. Here it may come late: it moves no button. */
  action?: HtmlValue;
}

/** How the whole thing stands, over its rows. */
export function summaryHtml({ title, detail, tone, icon: name, action }: Summary): Html {
  return html`<div class="panel notice-row city-summary">${icon(name, toneClass(tone))}<div role="status"><h3 class="title">${title}</h3><p class="note">${detail}</p></div>${action}</div>`;
}
