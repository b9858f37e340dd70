/*
 * Builds the question laid over the editor before it closes, purely from the editor's state: it
 * changes nothing and binds no handler. Its buttons carry data-dp marks, which the click tables
 * turn into going on editing, saving and closing, or closing at once.
 */
import type { Html } from "../../contracts/html";
import { html } from "../../lib/dom/html";
import type { DayPlanEditorState } from "./state";

/** Asked before the dialog closes over anything that the server has not confirmed. */
export function closePromptHtml({ closePrompt, pending }: DayPlanEditorState): Html | false {
  if (!closePrompt) return false;
  // The change is already queued here, so there is nothing left to save and no save button is
  // offered; closing leaves the queue as it is. A pending command without a durable attempt falls
  // through to the ordinary question below.
  if (pending?.durableAttempt) {
    return html`<div class="dp-prompt" role="group" aria-label="Отправка ожидает подтверждения">
      <div class="dp-prompt-text">
        <strong>Изменение сохранено в очереди</strong>
        <p>После подключения сервер проверит и применит его. Закрытие формы не отменяет отправку. Статус и отмена доступны в очереди синхронизации.</p>
      </div>
      <div class="dp-prompt-actions">
        <button type="button" class="btn" data-dp-keep-editing>Продолжить</button>
        <button type="button" class="btn" data-dp-close-anyway>Закрыть · сохранить очередь</button>
      </div>
    </div>`;
  }
  return html`<div class="dp-prompt" role="group" aria-label="Несохранённые изменения">
    <div class="dp-prompt-text">
      <strong>Сохранить изменения?</strong>
      <p>План ещё не отправлен на сервер.</p>
    </div>
    <div class="dp-prompt-actions">
      <button type="button" class="btn btn-main" data-dp-save-close>Сохранить и закрыть</button>
      <button type="button" class="btn" data-dp-keep-editing>Продолжить</button>
      <button type="button" class="btn" data-dp-close-anyway>Выйти без сохранения</button>
    </div>
  </div>`;
}
