import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";

/** Above everything that is drawn from a saved copy. Nothing for what the server has just answered. */
export function offlineNoticeHtml(savedAt: number | undefined): Html {
  if (savedAt === undefined || !Number.isFinite(savedAt)) return html``;
  const when = new Date(savedAt).toLocaleString("ru-RU", { dateStyle: "short", timeStyle: "short" });
  return html`<p class="acad-saved" role="status">${icon("cloud-off")}<span>${`Без связи · сохранено ${when}. Прогресс, проверка и XP обновятся только после ответа сервера.`}</span></p>`;
}
