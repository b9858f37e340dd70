// Messages that the server did not take. They stay in the outbox until they are sent again or thrown away.
import type { Html } from "../../contracts/html";
import { html, typed } from "../../lib/dom/html";
import { asText } from "../../lib/parse";
import type { FollowedWrite } from "../../lib/screen/follow";
import { buttonHtml, iconButtonHtml } from "../../lib/screen/look/controls";

export type UnsentMessage = FollowedWrite & { state: "refused" };

export function unsentHtml(messages: readonly UnsentMessage[]): Html {
  return html`${messages.map(
    ({ key, body, message }) => html`<div class="panel broadcast-unsent" data-record data-key="${key}">
      <p class="broadcast-text">${typed(asText(body.text))}</p>
      <p class="note tone-bad">${message}</p>
      <div class="toolbar">
        ${buttonHtml({ label: "Вернуть в форму", isSmall: true, marks: { "data-br-take": key } })}
        ${iconButtonHtml({ label: "Убрать", icon: "x", kind: "quiet", isSmall: true, marks: { "data-br-forget": key } })}
      </div>
    </div>`,
  )}`;
}
