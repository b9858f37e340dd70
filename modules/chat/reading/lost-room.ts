/*
 * Builds the notice for a room the person can no longer read, with the unsent text when there is
 * any. The copy button only carries an action name; the feed handles it and takes the text from
 * the view.
 */
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { emptyHtml } from "../../../lib/screen/look/panels";
import type { LostRoom } from "../view/context";

/** In place of the messages; the heading names the room. */
export function lostRoomHtml({ text }: LostRoom): Html {
  const title = "У тебя больше нет доступа к этой переписке";
  const unsent = html`<textarea class="input tq-lost-text" rows="5" readonly aria-label="Неотправленный текст">${text}</textarea>
    <button class="btn" type="button" data-act="copy-lost">Скопировать текст</button>`;
  // With an empty text both the explanation and the field with its button are left out.
  return html`<div class="tq-invitation">${emptyHtml({ icon: "lock", title, text: text && "Этот текст не отправлен:" })}${text && unsent}</div>`;
}
