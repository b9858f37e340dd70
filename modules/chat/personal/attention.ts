/*
 * Opens a dialog with the messages that wait for this person's reply, asked from `/attention` at
 * each opening. The dialog is shown first and the request starts after it, so a loading note
 * stands until `load` has filled `items` or `failure` and repaints. The content is built anew from
 * those two variables at each paint. A click on a found message goes on through `openThread`.
 */
import type { ChatAttentionReply } from "../../../contracts/chat";
import { html } from "../../../lib/dom/html";
import { errorMessage } from "../../../lib/parse";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { foundHtml, type OpenThread, showFound } from "../search/explorer";
import type { ChatView } from "../view/context";
import { showReminders } from "./reminders";

type Item = ChatAttentionReply["items"][number];

const REASONS: Readonly<Record<Item["kind"], string>> = {
  mention: "Упоминание",
  answer: "Ответ в обсуждении",
  acknowledgement: "Важное сообщение",
  reminder: "Пора ответить",
};

/** Unread mentions and answers in discussions, important messages that are not confirmed, and reminders whose time has come. */
export function showAttention(view: ChatView, openThread: OpenThread): void {
  // Undefined until the first answer has come. An empty array is an answer too: nobody waits.
  let items: readonly Item[] | undefined;
  let failure = "";

  async function load(): Promise<void> {
    try {
      items = (await view.chat.request<ChatAttentionReply>("/attention")).items;
      // `listHtml` looks at the failure first, so one left over from an earlier try would hide the
      // list that a retry has brought.
      failure = "";
    } catch (error) {
      failure = errorMessage(error);
    }
    view.dialog.repaint();
  }

  function listHtml() {
    if (failure)
      return html`<p class="tone-bad" role="alert">${failure}</p><button class="btn btn-sm" type="button" data-attention-retry>Повторить</button>`;
    if (!items) return html`<p class="note">Загружаю…</p>`;
    if (!items.length) return emptyHtml({ icon: "check-check", title: "Всем ответили" });
    return html`${items.map(({ kind, message, roomTitle }) => foundHtml(message, roomTitle, html`<b class="tone-info">${REASONS[kind]}</b> · `))}`;
  }

  view.dialog.show({
    title: "Требует ответа",
    content: () => html`<div class="tq-found-list">${listHtml()}</div>
      <div class="actions"><button class="btn" type="button" data-all-reminders>Все напоминания</button><button class="btn btn-main" type="button" data-dialog-dismiss>Закрыть</button></div>`,
    actions: {
      click: {
        found: (_, control) => showFound(view, control, openThread),
        "attention-retry": load,
        "all-reminders": () => showReminders(view, openThread),
      },
    },
  });
  void load();
}
