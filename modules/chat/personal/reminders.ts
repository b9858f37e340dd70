/*
 * Lets a person set a reminder on a message, see those still pending and finish them. Reminders
 * live in the shared workspace data: both dialogs change them through `workspace.change` with a
 * function made by `editReminders`, and the list is painted from `workspace.data`. The menu entry
 * from `reminderAddition` opens the dialog that asks for a time. Whether a time lies ahead or has
 * come is judged by `serverNow()`, not by the device's clock.
 */
import type { ChatMessage, ChatReminder, ChatWorkspace } from "../../../contracts/chat";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { HOUR_MS } from "../../../lib/durations";
import { newClientKey } from "../../../lib/net/client-key";
import { serverNow } from "../../../lib/net/server-clock";
import { errorMessage } from "../../../lib/parse";
import { iconButtonHtml } from "../../../lib/screen/look/controls";
import { emptyHtml } from "../../../lib/screen/look/panels";
import { securityWhen } from "../../../lib/screen/security-when";
import type { MessageAddition } from "../reading/additions";
import type { OwnReminder } from "../rooms/workspace";
import { foundHtml, type OpenThread, showFound } from "../search/explorer";
import type { ChatView } from "../view/context";
import { previewHtml } from "../view/words";

/** Nine in the morning of the next day, in the device's zone. */
function tomorrowMorning(): Date {
  // The moment comes from the server's clock, the calendar from the device's zone. `Date` carries
  // the day over: on 31 January it gives 1 February, 09:00.
  const now = new Date(serverNow());
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1, 9);
}

/**
 * Turns a change of the reminders alone into a change of the whole workspace data, the form that
 * `workspace.change` takes. The other fields are carried over as they are.
 */
const editReminders = (edit: (reminders: ChatReminder[]) => ChatReminder[]) => (data: ChatWorkspace) => ({
  ...data,
  reminders: edit(data.reminders),
});

/** Asks when to remind of a message. A message has one reminder: another time takes the place of the earlier one. */
function remind(view: ChatView, message: ChatMessage): void {
  const { workspace } = view.chat;
  const { id: messageId, roomId } = message;
  // Made once for the dialog, so another try after a failure saves under the same id.
  const id = newClientKey();
  let failure = "";

  async function save(due: Date): Promise<void> {
    // Written as a negation to catch an invalid date as well. Empty fields give `new Date("T")`,
    // whose time is NaN; no comparison with NaN is true, so it is refused here, before
    // `toISOString` could throw.
    if (!(due.getTime() > serverNow())) {
      failure = "Выбери время в будущем";
      return view.dialog.repaint();
    }
    const reminder: ChatReminder = { id, roomId, messageId, dueAt: due.toISOString(), status: "pending" };
    // Taken before the wait. Saving may outlast the dialog, and then neither closing nor
    // repainting is wanted: a failure goes into a notice instead.
    const isShown = view.dialog.capture();
    try {
      // Drops what is kept for this message, whatever its id, and puts the new one at the end.
      // This keeps it at one reminder per message.
      await workspace.change(
        editReminders((reminders) => [...reminders.filter((known) => known.messageId !== messageId), reminder]),
      );
      if (isShown()) view.dialog.close();
      view.notice(`Напомню ${securityWhen(reminder.dueAt)}`);
    } catch (error) {
      failure = errorMessage(error);
      if (isShown()) view.dialog.repaint();
      else view.notice(failure, true);
    }
  }

  function saveOwn(): Promise<void> {
    // Both inputs bear the same mark and are told apart by their order in the page: the date
    // first, then the time. "2030-05-01" and "09:30" join into "2030-05-01T09:30", which without a
    // zone is read as the device's local time.
    const [day, time] = [...dialog.querySelectorAll<HTMLInputElement>("[data-remind-at]")].map(({ value }) => value);
    return save(new Date(`${day}T${time}`));
  }

  const dialog = view.dialog.show({
    title: "Напомнить ответить",
    content:
      () => html`<blockquote class="tq-quote"><b data-i18n-skip>${message.author.name}</b>${previewHtml(message)}</blockquote>
      <div class="toolbar"><button class="btn" type="button" data-remind-in="1">Через час</button><button class="btn" type="button" data-remind-in="3">Через три часа</button><button class="btn" type="button" data-remind-in="morning">Завтра в 09:00</button></div>
      <div class="form-row"><label class="field"><span class="field-label">Дата</span><input class="input" type="date" data-remind-at></label>
      <label class="field"><span class="field-label">Время</span><input class="input" type="time" data-remind-at></label></div>
      <p class="field-error" role="alert">${failure}</p>
      <div class="actions"><button class="btn" type="button" data-dialog-dismiss>Отмена</button><button class="btn btn-main" type="button" data-remind-save data-requires-write>Напомнить</button></div>`,
    actions: {
      click: {
        "remind-in": (pause) =>
          save(pause === "morning" ? tomorrowMorning() : new Date(serverNow() + Number(pause) * HOUR_MS)),
        "remind-save": saveOwn,
      },
    },
  });
}

export function reminderAddition(view: ChatView): MessageAddition {
  return {
    // Asked anew for each menu, so the entry is left out as soon as the chat is read-only.
    menu: (message) => ({
      remind: !view.chat.isReadOnly() && {
        label: "Напомнить ответить",
        icon: "alarm-clock",
        run: () => remind(view, message),
      },
    }),
  };
}

/** All that still wait, the nearest first. */
export function showReminders(view: ChatView, openThread: OpenThread): void {
  const { chat } = view;
  const { workspace } = chat;
  let failure = "";

  async function finish(id: string): Promise<void> {
    try {
      // A finished reminder is removed from the data, not marked with another status.
      await workspace.change(editReminders((reminders) => reminders.filter((known) => known.id !== id)));
      failure = "";
    } catch (error) {
      failure = errorMessage(error);
    }
    view.dialog.repaint();
  }

  function reminderHtml({ id, roomId, message, dueAt }: OwnReminder): Html {
    const isDue = Date.parse(dueAt) <= serverNow();
    const when = html`<span class="${isDue ? "tone-warn" : ""}">${securityWhen(dueAt)}</span> · `;
    // A reminder outlives its message: if that is missing or deleted, a note stands in its place.
    // The button beside it stays, so such a reminder can still be cleared away.
    return html`<div class="tq-template" data-record data-key="${id}">${
      message && !message.deletedAt
        ? foundHtml(message, chat.rooms.of(roomId)?.title ?? "", when)
        : html`<p class="note">${when}<span>Сообщение больше недоступно</span></p>`
    }${iconButtonHtml({ label: "Готово", icon: "check", kind: "quiet", marks: { "data-reminder-finish": id } })}</div>`;
  }

  view.dialog.show({
    title: "Напоминания",
    content() {
      // `filter` makes a new array, so `sort` does not reorder the workspace's own. Stamps as
      // `toISOString` writes them have one length and one zone, so their order as text is their
      // order in time.
      const waiting = workspace.data.reminders
        .filter(({ status }) => status === "pending")
        .sort((one, other) => one.dueAt.localeCompare(other.dueAt));
      return html`<div class="tq-found-list">${
        waiting.length
          ? waiting.map(reminderHtml)
          : emptyHtml({
              icon: "alarm-clock",
              title: "Напоминаний нет",
              text: "Их ставят в меню сообщения.",
            })
      }</div><p class="field-error" role="alert">${failure}</p>`;
    },
    actions: {
      click: { found: (_, control) => showFound(view, control, openThread), "reminder-finish": finish },
    },
  });
  // The list is already on screen from the data at hand, and fresh data only repaints it. If the
  // load fails, the list stays as it was and nothing is reported.
  workspace.load(true).then(view.dialog.repaint, () => undefined);
}
