// A task that was made from a chat message, shown beside the conversation. Nothing in it changes the task: whoever has to do it,
// or gives tasks, goes on from here to the place where it is worked on.
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { TaskRecord } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { closest } from "../../../lib/dom/dom";
import { html, typed } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { asRecord } from "../../../lib/parse";
import { buttonHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { createModal } from "../../../lib/screen/modal";
import { assigneeAvatarHtml, dueChipHtml, statusChipHtml } from "../core/look";
import { parseTask } from "../core/parse";
import { canManageTasks, isAssignedTo } from "../core/rules";
import { sourceLinkHtml } from "../core/source-link";
import "../core/card.css";

/**
 * How often the dialog asks whether its conversation still holds; it may therefore outlive the
 * conversation by about a quarter of a second.
 */
const WATCH_MS = 250;

/**
 * Gives the read-only view. Description, checklist and the button are left out when they have
 * nothing to show, and `isTheirs` alone decides about the button.
 */
function contentHtml(task: TaskRecord, isTheirs: boolean) {
  const { title, assignee, descr, checklist } = task;
  const close = { label: "Вернуться в чат", icon: "x", kind: "quiet", marks: { "data-dialog-dismiss": true } } as const;
  return html`<div class="dialog-body">
    <header class="dialog-head"><div><span class="caption">Задача из переписки</span>
      <h2 class="title" tabindex="-1" autofocus>${title ? typed(title) : "Задача"}</h2></div>${iconButtonHtml(close)}</header>
    <div class="toolbar">${assigneeAvatarHtml(assignee)}${assignee?.name ? typed(assignee.name) : html`<span>Исполнитель не указан</span>`}
      <span class="toolbar push">${statusChipHtml(task)}${dueChipHtml(task)}</span></div>
    ${descr && html`<p class="task-text">${typed(descr)}</p>`}
    ${
      checklist.length > 0 &&
      html`<ul class="stack">${checklist.map(({ text, done }) => html`<li>${done ? "✓" : "○"} ${typed(text)}</li>`)}</ul>`
    }${sourceLinkHtml(descr)}
    ${isTheirs && html`<div class="actions">${buttonHtml({ label: "Открыть задачу", kind: "main", marks: { "data-linked-work": true } })}</div>`}
  </div>`;
}

export default defineEntry({
  offers: ["openLinkedTask"],
  mount(host) {
    let present: HTMLDialogElement | undefined;

    // Answers true as soon as the dialog is open, without waiting for the person to close it. By
    // default `canContinue` always holds, so such a dialog is closed by hand.
    async function openLinkedTask(task: unknown, canContinue: StillCurrent = () => true): Promise<boolean> {
      const sent = asRecord(task);
      const id = Number(sent.id);
      // An id must be a positive whole number: "12" passes as 12, while 0, 1.5 and "abc" are
      // refused. This comes before the earlier dialog is closed, so a refused call leaves that one
      // standing.
      if (!Number.isSafeInteger(id) || id <= 0 || !canContinue()) return false;
      // One linked task is shown at a time. Closing a dialog that is closed already does nothing,
      // so `present` need not be reset.
      present?.close();
      const dialog = Object.assign(document.createElement("dialog"), {
        className: "dialog",
        ariaLabel: "Задача из переписки",
      });
      present = dialog;
      document.body.append(dialog);
      const record = parseTask(sent);
      const inCabinet = host.state.portalMode;
      // In the cabinet only the assignee gets the button; elsewhere a manager gets it too, even
      // for a task given to somebody else.
      paint(dialog, contentHtml(record, isAssignedTo(host, record) || (!inCabinet && canManageTasks(host))));

      // Has to be read before `modal.open()`, while the focus is still where the person came from.
      const launcher = document.activeElement;
      const modal = createModal(host, dialog, {
        closed() {
          // Without this the timer would go on asking after the dialog has gone. `watch` is
          // declared further down, which is fine as `closed` runs only after the modal has been
          // opened.
          clearInterval(watch);
          dialog.remove();
          // The focus goes back only if the conversation still holds and the element is still in
          // the page.
          if (canContinue() && launcher instanceof HTMLElement && launcher.isConnected)
            launcher.focus({ preventScroll: true });
        },
      });
      // The conversation that it belongs to can end without any event.
      const watch = setInterval(() => canContinue() || modal.close(), WATCH_MS);
      // The press is not stopped here, so the link inside still does its own work while the dialog
      // gets out of its way.
      dialog.addEventListener("click", (event) => closest(event, ".task-source") && modal.close());
      dialog.querySelector("[data-linked-work]")?.addEventListener("click", () => {
        modal.close();
        // The cabinet has its own sheet for the task, and elsewhere the tasks section is asked to
        // reveal it. The dialog is closed first so that it does not cover either.
        void (inCabinet ? globals.openMyTasksDialog(id) : host.reveal("tasks", { kind: "task", id }));
      });
      modal.open();
      return true;
    }

    return { openLinkedTask };
  },
});

declare global {
  interface Globals {
    /** False when there is nothing to open. The dialog closes by itself once `canContinue` no longer holds. */
    openLinkedTask(task: unknown, canContinue?: StillCurrent): Promise<boolean>;
  }
}
