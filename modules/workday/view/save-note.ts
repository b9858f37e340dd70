import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { TAKE_OUT_REFUSED } from "../../../lib/screen/refused-writes";
import type { SaveNote } from "../drafts/plan-autosave";

/** Under a card or the plan: why the server does not have it yet. */
export function saveNoteHtml({ message, waitsFor }: SaveNote): Html {
  const isWaiting = waitsFor === "server";
  const advice = waitsFor === "queue" && html` <small>${TAKE_OUT_REFUSED}</small>`;
  return html`<div class="workday-note ${isWaiting ? "is-local" : "is-error"}" role="status">
    ${icon(isWaiting ? "cloud-off" : "octagon-alert")}<span><span>${message}</span>${advice}</span></div>`;
}
