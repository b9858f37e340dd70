/*
 * Shows a dialog in which a person picks one room and forwards the given messages to it. What was
 * typed, chosen or went wrong lives in variables of the call: handlers change them and repaint,
 * and the content is built from them anew. Sending hands the whole list to the queue in one call,
 * and the dialog closes only when the queue has accepted it.
 */
import type { ChatMessage, ChatRoom } from "../../../contracts/chat";
import { html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { pluralize } from "../../../lib/text";
import { arrangeRooms } from "../rooms/filter";
import { roomAvatarHtml } from "../view/avatar";
import type { ChatView } from "../view/context";
import { previewHtml } from "../view/words";
import { NO_SPACE } from "../writing/entries";

/** Asks for the room and puts the messages on their way there, all or none, in their order. */
export function forwardMessages(view: ChatView, messages: readonly ChatMessage[], sent?: () => void): void {
  const { queue, rooms, workspace, preferences } = view.chat;
  let query = "";
  let chosen: ChatRoom | undefined;
  let failure = "";

  // Worked out anew at each paint, so it follows the search and the current rooms. Rooms where the
  // person can't write are left out, as nothing could be sent there.
  function found(): readonly ChatRoom[] {
    const marks = { workspace: workspace.data, isPinned: preferences.isPinned };
    return arrangeRooms(rooms.all, { query, folder: "" }, marks).filter(({ canWrite }) => canWrite);
  }

  function send(): void {
    if (!chosen) return;
    const { id: roomId, title } = chosen;
    // One call for the whole list, in the order given. If the queue has no space, the dialog stays
    // open with the reason, and `sent` is not called.
    if (!queue.sendAll(messages.map(({ id }) => ({ roomId, forwardId: id })))) {
      failure = NO_SPACE;
      view.dialog.repaint();
      return;
    }
    view.dialog.close();
    sent?.();
    view.notice(`Пересылается: ${title}`);
  }

  const [first] = messages;
  const dialog = view.dialog.show({
    title: "Переслать",
    // A function and not finished markup: each repaint reads the search, the choice and the
    // failure again. A single message is quoted, several are only counted.
    content: () => html`<blockquote class="tq-quote">${
      messages.length === 1 && first
        ? html`<b>${typed(first.author.name)}</b>${previewHtml(first)}`
        : html`<b>${messages.length} ${pluralize(messages.length, "сообщение", "сообщения", "сообщений")}</b>`
    }</blockquote>
      <input class="input" type="search" placeholder="Поиск чатов и людей" aria-label="Поиск чатов и людей" data-forward-query>
      <div class="tq-picks">${found().map(
        (room) =>
          html`<button class="menu-item" type="button" data-record data-key="${room.id}" data-forward-to="${room.id}" aria-pressed="${String(room.id === chosen?.id)}">${roomAvatarHtml(room)}<span>${typed(room.title)}</span>${
            room.id === chosen?.id && html`<span class="menu-check">${icon("check")}</span>`
          }</button>`,
      )}</div><p class="field-error" role="alert">${failure}</p>
      <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Отмена</button>
      <button class="btn btn-main" type="button" data-forward-send data-requires-write${!chosen && html` disabled`}>Переслать</button></div>`,
    actions: {
      click: {
        "forward-to"(id) {
          // Pressing another room replaces the choice, so there is one target at most.
          chosen = rooms.of(id);
          view.dialog.repaint();
        },
        "forward-send": send,
      },
      input: {
        "forward-query"(_, field) {
          query = field.value;
          // Whoever looks for somebody else no longer means the one whom the search has hidden.
          chosen = found().find(({ id }) => id === chosen?.id);
          view.dialog.repaint();
        },
      },
    },
  });
  // The person can type a name at once.
  dialog.querySelector("input")?.focus();
}
