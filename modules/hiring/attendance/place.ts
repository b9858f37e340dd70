// The lists' side of the duty panel. The service is an entry of its own, since it runs on every screen.
import { html } from "../../../lib/dom/html";
import { findInSight } from "../../../lib/dom/in-sight";
import { globals } from "../../../lib/globals";
import type { Part } from "../context";

const NOT_LOADED = html`<div class="card toolbar" data-attendance-unloaded>
  <p role="status">Контроль результатов собеседований не загрузился. Отметки не отправлялись.</p>
  <button type="button" class="btn btn-sm push">Повторить</button>
</div>`;

async function show(): Promise<void> {
  const hasCome = await globals.showHiringAttendance();
  for (const notice of document.querySelectorAll("[data-attendance-unloaded]")) notice.remove();
  const [place] = findInSight(".hiring-page:not([hidden]) [data-hiring-attendance-host]");
  if (hasCome || !place) return;
  place.innerHTML = NOT_LOADED.markup;
  place.querySelector("button")?.addEventListener("click", show);
}

export const attendancePlace: Part = { routes: ["interviews", "leads"], open: () => void show() };
