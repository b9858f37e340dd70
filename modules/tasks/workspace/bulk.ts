/** What is done to several ticked tasks at once. City, search and queue hide ticked tasks but keep their ticks. */
import type { Html } from "../../../contracts/html";
import type { TaskRecord } from "../../../contracts/tasks";
import { findElements } from "../../../lib/dom/elements";
import { holdPlace } from "../../../lib/dom/hold-place";
import { paintText } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import { followWrite } from "../../../lib/screen/follow";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { fieldOf } from "../../../lib/screen/form-fields";
import { bulkBarHtml } from "../../../lib/screen/look/board";
import { buttonHtml } from "../../../lib/screen/look/controls";
import { createSelection } from "../../../lib/screen/look/selection";
import { type Failed, type Outcome, refusal } from "../../../lib/screen/outcome";
import { pluralize } from "../../../lib/text";
import { isClosed, isSameId, todayIso } from "../core/rules";
import type { Workspace } from "./context";
import { dueLabel, type Row } from "./queue";

/** To another date, and by a reminder. What is handed in waits for the manager. */
const mayMove = ({ status }: TaskRecord) => status === "new" || status === "in_progress";

/**
 * Ticks live in the selection and are turned into task records afresh for each use. On a paint of
 * the queue the frame first calls offer with the rows it is about to draw, then asks for the bar
 * and the button that ticks what is visible. The bar's actions work on whatever is ticked at the
 * click, also on rows that a filter hides, and end with a repaint or a cleared selection.
 */
export function createBulk(workspace: Workspace) {
  const { host, tasks, page, view, repaint } = workspace;
  const elements = findElements({ taskBulkDueDialog: "dialog", taskBulkDueForm: "form", taskBulkDueHint: "element" });
  const selection = createSelection();
  const failure = "Не удалось изменить срок";
  const command = createCommand(host, { failure });
  // Stops a second press from sending the same reminders while the loop over the tasks is still
  // running.
  let isReminding = false;
  /** Of the last run over dates: the tasks that a colleague had given another one since the dialog was opened. */
  let overtaken: readonly TaskRecord[] = [];
  /** By their ids. What has come since is in the queue, too, but not in sight until the list may move. */
  let drawn = new Set<string>();

  // A ticked id whose task is no longer shown yields nothing, so counts and actions pass over it.
  // The result follows the order of the selection's keys, not that of the list.
  const ticked = () => selection.keys().flatMap((id) => tasks.shown()?.find((task) => isSameId(task.id, id)) ?? []);

  function visibleIds(): string[] {
    const active = view.mode === "queue" ? workspace.queued().filter((task) => !isClosed(task)) : [];
    // A task that has just come into the queue but is not drawn yet is left out, so the button
    // never ticks a row the manager has not seen.
    return active.map(({ id }) => String(id)).filter((id) => drawn.has(id));
  }

  /** Before each paint. Those on screen come first and in their order, so that Shift reaches no unseen row. */
  function offer(rows: readonly Row[]): void {
    // Open tasks are offered whether or not they have a row now, which keeps ticks on hidden ones
    // possible. Closed ones are left out.
    const active = (tasks.shown() ?? []).flatMap((task) => (isClosed(task) ? [] : String(task.id)));
    const known = new Set(active);
    drawn = new Set(rows.flatMap(({ tasks }) => tasks.map(({ id }) => String(id))));
    // A row whose key is not an open task's id, such as a group's, drops out here, and its tasks
    // follow through the active list. With rows 7 and 3 and open tasks 3, 5 and 7 the order
    // offered is 7, 3, 5, as the Set keeps the first of each.
    const shown = rows.flatMap(({ key }) => (known.has(key) ? key : []));
    selection.offer([...new Set([...shown, ...active])]);
  }

  function clear(): void {
    // Taken before the repaint, because the bar with the pressed button disappears once nothing is
    // ticked, and the focus would go with it.
    const returnFocus = holdPlace();
    selection.clear();
    repaint();
    returnFocus();
  }

  /** A date goes out at once and directly, one task after another; a failure does not stop the others. */
  async function moveDue(
    { due_date, due_time }: Pick<TaskRecord, "due_date" | "due_time">,
    chosen: readonly TaskRecord[],
  ): Promise<Outcome> {
    let [done, failed] = [0, 0];
    const conflicts = new Map<string, Failed>();
    // Two states of a task meet here: the fields as they were when it was chosen, and the present
    // record from find. The present one decides whether the task may still be moved.
    for (const { id, ...shown } of chosen) {
      const task = tasks.find(id);
      if (!task || !mayMove(task)) continue;
      // Carries the date the manager saw, not the present one, so that a colleague's change in
      // between can come back as a conflict. Sending the current record's date instead would
      // overwrite that change unnoticed. Without a chosen time, neither this nor the body mentions
      // the time.
      const before = { due_date: shown.due_date, ...(due_time && { due_time: shown.due_time }) };
      const body = { due_date, ...(due_time && { due_time }), before };
      const outcome = await command.send({ path: `/api/tasks/${id}`, method: "PATCH", body, about: id });
      if (outcome.kind === "accepted") done += 1;
      else failed += 1;
      // A conflict is counted as failed above and also remembered here, because its task stays
      // ticked for another try.
      if (outcome.kind === "conflict") conflicts.set(String(id), outcome);
    }
    // Nothing changed and nobody was ahead: the ticks stay as they were. This is also the way out
    // when every chosen task was skipped.
    if (!done && !conflicts.size) return refusal(failure);
    selection.clear();
    // What succeeded or failed otherwise loses its tick; the conflicts alone remain. With tasks 1,
    // 2 and 3 sent and 2 in conflict, only 2 is ticked afterwards.
    selection.set([...conflicts.keys()], true);
    // Awaited before the message is built, since the message names the date that the colleague has
    // set.
    await tasks.list.refresh();
    const said = `Срок изменён у ${done} ${pluralize(done, "задачи", "задач", "задач")}`;
    const [conflict] = conflicts.values();
    if (conflict) {
      repaint();
      // Read after the refresh, so these records hold the colleague's dates. Given out as the
      // dialog's subject, they are what a repeated save has to compare with.
      overtaken = [...conflicts.keys()].flatMap((id) => tasks.find(id) ?? []);
      const theirs = overtaken.map((task) => `«${task.title}» — ${dueLabel(task, todayIso()).text}`).join(", ");
      const message = `Коллега за это время поставил свой срок: ${theirs}. Сохрани ещё раз, чтобы заменить`;
      // The first conflict lends its kind and other fields to the whole run, and only its message
      // is replaced. If some dates did go through, the message says so first.
      return { ...conflict, message: done ? `${said}. ${message}` : message };
    }
    // Reached without conflicts and with at least one success. Five accepted and two failed give
    // one warning that names both numbers.
    host.toast(failed ? `${said} · ошибок: ${failed}` : said, failed ? "warn" : "success");
    return { kind: "accepted", key: "", reply: {} };
  }

  const dueDialog = createFormDialog(host, elements.taskBulkDueDialog, {
    fill(chosen: readonly TaskRecord[]) {
      // The dialog opens even if some chosen tasks cannot be moved, so the hint says how many will
      // be: with two movable tasks out of three it tells 2 of 3.
      const movable = chosen.filter(mayMove).length;
      paintText(elements.taskBulkDueHint, `Новый срок получат ${movable} из ${chosen.length} выбранных задач.`);
      fieldOf(elements.taskBulkDueForm, "due_date").value = todayIso();
    },
    read: (fields) => ({ due_date: fields.text("due_date", "Выбери дату"), due_time: fields.text("due_time") }),
    send: moveDue,
    present: () => ({ subject: overtaken }),
    success: false,
    guard: false,
    done: repaint,
  });

  function openDue(): void {
    const chosen = ticked();
    // One movable task is enough here, although the bar offers the button only when all of them
    // are. moveDue passes over the others.
    if (chosen.some(mayMove)) dueDialog.open(chosen);
    else host.toast("Срок можно менять только у новых задач и задач в работе", "warn");
  }

  function confirmation(key: string): Promise<boolean> {
    // Stays pending as long as the write waits, and becomes true only for a confirmed one. Later
    // calls of the callback change nothing, since a promise settles once.
    return new Promise((resolve) =>
      followWrite(host, key, ({ state }) => state !== "waiting" && resolve(state === "confirmed")),
    );
  }

  /** They wait on the device also online: said once now, and once when the server has them. */
  async function remind(): Promise<void> {
    if (isReminding) return;
    isReminding = true;
    const outcomes: Outcome[] = [];
    // The list is fixed when the loop begins, so ticks set or removed during the awaits do not
    // affect this round.
    for (const task of ticked().filter(mayMove)) {
      const outcome = await tasks.writes.remind(task, false);
      // Anything but a queued outcome is told at once, one by one. The queued ones are told
      // together below, through the first of them, so ten reminders do not bring ten messages.
      if (outcome.kind !== "queued") tasks.writes.tell(outcome);
      outcomes.push(outcome);
    }
    // Released before the wait for the server, which can be long without a network. The next round
    // of reminders may start meanwhile.
    isReminding = false;
    clear();
    const queued = outcomes.filter((outcome) => outcome.kind === "queued");
    const [first] = queued;
    if (!first) return;
    tasks.writes.tell(first);
    // Counts the confirmed ones once all have left the waiting state. Of three queued reminders
    // with one refused, the toast says 2; with none confirmed there is no toast.
    const done = (await Promise.all(queued.map(({ key }) => confirmation(key)))).filter(Boolean).length;
    if (done) host.toast(`Напоминания обработаны: ${done}`, "success");
  }

  function toggleVisible(): void {
    const ids = visibleIds();
    // Unticks only when every visible task is ticked already. With two of three ticked, a press
    // ticks the third, and the next press clears all three. Ticks on hidden tasks are not touched.
    selection.set(ids, !ids.every(selection.has));
    repaint();
  }

  selection.bind(page, repaint, host.signal);
  bindActions(host, page, {
    click: {
      "tbx-bulk-clear": clear,
      "tbx-select-visible": toggleVisible,
      "tbx-bulk-action"(action) {
        // Anything but "due" and "nudge" opens the dialog for giving tasks to somebody else; in
        // this bar that is "reassign".
        if (action === "due") return openDue();
        return action === "nudge" ? remind() : globals.openTaskReassignDialog(selection.keys());
      },
    },
  });

  function barHtml(): Html | undefined {
    const chosen = ticked();
    // In the other modes the bar is hidden, but the ticks remain and the bar is back with the
    // queue.
    if (!chosen.length || view.mode !== "queue") return undefined;
    const count = (status: string) => chosen.filter((task) => task.status === status).length;
    const [fresh, running, review] = [count("new"), count("in_progress"), count("review")];
    // A count of zero is falsy and falls out when the parts are joined: two new tasks, none
    // running and one in review read as two parts, without a zero between them.
    const parts = [fresh && `${fresh} новых`, running && `${running} в работе`, review && `${review} на проверке`];
    const button = (action: string, label: string, icon: string, kind?: "main") =>
      buttonHtml({ label, icon, kind, marks: { "data-key": action, "data-tbx-bulk-action": action } });
    // A new date is offered only if all ticked tasks can take it, a reminder as soon as one can,
    // because remind leaves the rest out by itself.
    return bulkBarHtml({
      title: `Выбрано: ${chosen.length}`,
      note: parts.filter(Boolean).join(" · "),
      actions: [
        button("reassign", "Передать", "user-round-cog", "main"),
        chosen.every(mayMove) && button("due", "Изменить срок", "calendar-clock"),
        chosen.some(mayMove) && button("nudge", "Напомнить", "bell-ring"),
        buttonHtml({ label: "Снять", kind: "quiet", marks: { "data-key": "clear", "data-tbx-bulk-clear": true } }),
      ],
    });
  }

  function selectVisibleHtml(): Html | undefined {
    const ids = visibleIds();
    if (!ids.length || !workspace.mayManage()) return undefined;
    // The same test as in toggleVisible, so the label tells what the press will do. It needs the
    // check for an empty list above, since every is true for no ids.
    const isOn = ids.every(selection.has);
    const marks = {
      "data-key": "visible",
      "data-tbx-select-visible": true,
      "aria-pressed": String(isOn),
      title: `${ids.length} ${pluralize(ids.length, "задача", "задачи", "задач")} в текущей очереди`,
    };
    return buttonHtml({ label: isOn ? "Снять видимые" : "Выбрать видимые", kind: "quiet", isSmall: true, marks });
  }

  return { selection, offer, clear, barHtml, selectVisibleHtml };
}
