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

const CONNECTION_TEXTS: Readonly<Record<Connection, string>> = {
  online: "На связи",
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
    const time = new Date(at).toLocaleTimeString("ru-RU", { hour: "2-digit", minute: "2-digit" });
    const title = at ? `Последнее обновление: ${time}` : "Ожидаю подключение чата";
    return html`<span class="tq-connection" role="status" data-chat-connection="${state}" title="${title}">${
      state === "offline" && icon("cloud-off")
    }${CONNECTION_TEXTS[state]}</span>`;
  }

  function paint(): void {
    const room = view.room();
    if (!room) return void patch(heading, html``);
    const { title, kind, memberCount } = room;
    const members =
      kind !== "dm" &&
      memberCount > 0 &&
      `${memberCount} ${pluralize(memberCount, "участник", "участника", "участников")}`;
    patch(
      heading,
      html`<button class="btn btn-quiet btn-icon tq-back" type="button" aria-label="К списку переписок" data-chat-back>${icon("arrow-left")}</button>
        ${roomAvatarHtml(room)}
        <div class="tq-title"><h2 class="title" data-i18n-skip>${title}</h2><p class="note">${members && html`<span>${members}</span> · `}${connectionHtml()}</p></div>
        <div class="tq-heading-tools">${roomToolsHtml(hasDetails)}</div>`,
    );
  }

  for (const kind of ["rooms", "connection"] as const) chat.news.on(kind, paint, signal);
  bindActions(chat.host, heading, { click: { "chat-back": view.leaveRoom } }, signal);
  return {
    paint,
    enter: paint,
    showDetails(tab) {
      hasDetails = tab !== undefined;
      paint();
    },
  };
}
