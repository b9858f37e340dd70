// The dialog before it has a plan to show.
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { buttonHtml } from "../../../lib/screen/look/controls";
import type { DayPlanEditorState } from "../state";
import { crossHtml } from "./parts";

/**
 * Loading and failure share this header, so the close button is there in both. The mobile flag is
 * put back to "false" because no row is open here; render sets it anew once a plan is on screen.
 */
function show({ dialog, surface }: DayPlanEditorState, title: string, content: Html): void {
  dialog.dataset.mobileEditor = "false";
  patch(
    surface,
    html`<header class="dp-header">
      <div class="dp-heading"><h2 class="title" id="dayPlanDialogTitle">${title}</h2></div>
      ${crossHtml("Закрыть", { "data-dp-close": true })}
    </header>${content}`,
  );
}

export function showLoading(state: DayPlanEditorState): void {
  const text = html`<p role="status">Собираю выходы, собеседования и средние сборы…</p>`;
  show(state, "Открываю план", html`<div class="dp-waiting empty" aria-busy="true">${icon("clock")}${text}</div>`);
}

export function showLoadError(state: DayPlanEditorState, text: string): void {
  // blockedHtml in notices.ts puts the same mark on its second button, so a change to how the mark
  // is handled reaches both places.
  const retry = buttonHtml({ label: "Повторить", marks: { "data-dp-retry-open": true } });
  show(
    state,
    "План не загрузился",
    html`<div class="dp-waiting empty">${icon("cloud-off")}<p role="alert">${text}</p>${retry}</div>`,
  );
}
