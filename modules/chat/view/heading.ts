/*
 * Paints the bar above the conversation: the way back, the room's picture and title, a line about
 * its members and the connection, and the room's tools. The whole bar is drawn again from the
 * current state on news of rooms or the connection, on entering a room and when the details panel
 * opens or closes. Only `hasDetails` is kept here between paints.
 */
import type { ChatRoom } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { patch } from "../../../lib/dom/patch";
import { bindActions } from "../../../lib/screen/actions";
import { pluralize } from "../../../lib/text";
import { roomToolsHtml } from "../rooms/room-menu";
import type { Connection } from "../service/poll";
import { roomAvatarHtml } from "./avatar";
import type { ChatView, ViewPart } from "./context";
import { NOBODY_READS } from "./words";

/** Under a person's name "online" would be read as theirs, so nothing is said of a line that is there. */
const CONNECTION_TEXTS: Readonly<Record<Connection, string>> = {
  online: "",
  connecting: "Подключение…",
  delayed: "Обновление задерживается",
  offline: "Нет сети",
};

/** Title, number of members and the state of the line to the server. */
export function createHeading(view: ChatView): ViewPart {
  const { chat, signal } = view;
  const heading = view.place("heading");
  let hasDetails = false;

  function connectionHtml(): Html {
    const state = chat.poll.connection();
    const at = chat.poll.syncedAt();
    // Worked out even before the first update, but used only when `at` is set.
    const time = new Date(at).toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
    const title = at ? `Последнее обновление: ${time}` : "Ожидаю подключение чата";
    return html`<span class="tq-connection" role="status" data-chat-connection="${state}" title="${title}">${
      state === "offline" && icon("cloud-off")
    }${CONNECTION_TEXTS[state]}</span>`;
  }

  // In a direct room a count would say nothing, so there is text only when the other person has
  // left. Elsewhere a count of zero is left out, and the noun follows the number: 1 участник, 2
  // участника, 5 участников.
  function aboutHtml({ kind, memberCount, peer }: ChatRoom): Html | false {
    if (kind === "dm") return peer?.hasLeft === true && html`<span>${NOBODY_READS}</span>`;
    return (
      memberCount > 0 &&
      html`<span>${memberCount} ${pluralize(memberCount, "участник", "участника", "участников")}</span>`
    );
  }

  function paint(): void {
    const room = view.room();
    const back = html`<button class="btn btn-quiet btn-icon tq-back" type="button" aria-label="К списку переписок" data-chat-back>${icon("arrow-left")}</button>`;
    if (!room) {
      // Without a room the title of a lost one stays, with the way back. If there is none either,
      // the empty title leaves the whole bar empty, without the button.
      const { title = "" } = view.lostRoom() ?? {};
      return void patch(
        heading,
        html`${title && html`${back}<div class="tq-title"><h2 class="title" data-i18n-skip>${title}</h2></div>`}`,
      );
    }
    patch(
      heading,
      html`${back}
        ${roomAvatarHtml(room)}
        <div class="tq-title"><h2 class="title" data-i18n-skip>${room.title}</h2><p class="note">${aboutHtml(room)}${connectionHtml()}</p></div>
        <div class="tq-heading-tools">${roomToolsHtml(hasDetails)}</div>`,
    );
  }

  for (const kind of ["rooms", "connection"] as const) chat.news.on(kind, paint, signal);
  bindActions(chat.host, heading, { click: { "chat-back": view.leaveRoom } }, signal);
  return {
    paint,
    enter: paint,
    showDetails(tab) {
      // Has to be remembered, because later paints come from news that says nothing of the panel.
      hasDetails = tab !== undefined;
      paint();
    },
  };
}
