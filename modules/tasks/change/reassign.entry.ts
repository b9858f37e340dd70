// The dialog that hands one task, or all ticked ones, to another person.
import type { TaskAssigneeTarget, TaskRecord } from "../../../contracts/tasks";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html, typed } from "../../../lib/dom/html";
import { paint } from "../../../lib/dom/paint";
import { globals } from "../../../lib/globals";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { tasksOf } from "../core";
import { createAssigneePicker } from "../core/assignee-picker";
import { type CaptionedWrite, createCaption, ENDED } from "../core/caption";
import { assigneeAvatarHtml } from "../core/look";
import { isClosed, isSameId } from "../core/rules";
import { type PinnedTask, pinTask } from "../core/writes";
import { renewed } from "./task-dialog";
import "./change.css";

/**
 * Thrown by reassign when no write was attempted at all, because each task was closed or already
 * with the chosen person.
 */
const NOTHING_TO_DO = "Выбранные задачи закрыты или уже у этого исполнителя";

export default defineEntry({
  offers: ["openTaskReassignDialog"],
  mount(host) {
    const tasks = tasksOf(host);
    const elements = findElements({
      taskReassignDialog: "dialog",
      taskReasgHint: "element",
      taskReasgPicker: "element",
      taskReasgPicked: "element",
      taskReasgSubmit: "button",
    });
    const caption = createCaption(tasks, elements.taskReassignDialog);
    // Set only through choose(). The picker marks it, the form reads it, and finish() compares it
    // with what was sent.
    let target: TaskAssigneeTarget | undefined;

    // The store's copy may be newer than the one the dialog was opened with. A task the store has
    // dropped falls back to the opened copy.
    const present = (task: TaskRecord) => tasks.find(task.id) ?? task;

    /** Nobody is one of them while the tasks have different people. */
    function onlyAssignee(): string {
      // A task without an assignee counts as an empty id. Holders 7 and 7 give "7", whereas 7 and
      // nobody make a set of two and give "". A dialog without a subject gives an empty set and
      // also "".
      const holders = new Set(dialog.subject?.map((task) => String(present(task).assignee?.id ?? "")));
      return holders.size === 1 ? ([...holders][0] ?? "") : "";
    }

    // Without a target the button is disabled and the line with the person is hidden. Its old
    // content may stay there, since it is painted anew before it is shown again.
    function choose(next: TaskAssigneeTarget | undefined): void {
      target = next;
      elements.taskReasgSubmit.disabled = !target;
      elements.taskReasgPicked.hidden = !target;
      if (target) {
        const { id, name } = target;
        const who = html`${assigneeAvatarHtml({ id, name }, "sm")}<b>${typed(name)}</b>`;
        paint(elements.taskReasgPicked, html`<span>Получит</span> ${who}`);
      }
    }

    const picker = createAssigneePicker(tasks, elements.taskReasgPicker, {
      isAlwaysOpen: true,
      // dialog is a const declared further down, so these callbacks may run only after mount has
      // reached it.
      isLocked: () => dialog.isSending(),
      isPicked: ({ id }) => target !== undefined && isSameId(target.id, id),
      refusal: ({ id }) => (isSameId(id, onlyAssignee()) ? "уже исполнитель" : ""),
      pick: choose,
    });

    // Writes one task after another and sums them up in one outcome. A task that cannot be handed
    // over does not stop the rest.
    async function reassign(chosen: TaskAssigneeTarget, opened: readonly PinnedTask[]): Promise<Outcome> {
      const outcomes: Outcome[] = [];
      const waiting: CaptionedWrite[] = [];
      const refused: string[] = [];
      caption.clear();
      for (const task of opened) {
        // What to skip is judged by the present state, yet the write below goes out with the
        // pinned task, the one the manager had opened.
        const { assignee, ...shown } = present(task);
        if (isClosed(shown)) refused.push(`«${task.title}»: ${ENDED[shown.status]}`);
        // A closed task has been noted as refused just above. One that already belongs to the
        // chosen person is passed over without a word.
        if (isClosed(shown) || isSameId(assignee?.id, chosen.id)) continue;
        const outcome = await tasks.writes.act(task, "reassign", { assignee_employee_id: chosen.id });
        outcomes.push(outcome);
        if (outcome.kind === "queued") waiting.push({ key: outcome.key, task });
        if (!isFailed(outcome)) continue;
        refused.push(`«${task.title}»: ${outcome.message}`);
        // Not awaited, so the loop goes on at once. When the fresh pin arrives it replaces the old
        // one in the dialog, and a repeated attempt starts from the newer state.
        void renewed(tasks, task).then(renew);
      }
      const [first, ...others] = outcomes.filter(({ kind }) => kind === "accepted" || kind === "queued");
      // Nothing went through: the first failure stands for all of them, and if there was not even
      // a failure, no write had been made.
      if (!first) {
        const failure = outcomes.find(isFailed);
        if (failure) return failure;
        throw new Error(NOTHING_TO_DO);
      }
      // In one message: a second one would cover the first.
      const undone = refused.length > 0 ? `Не передано: ${refused.join(" · ")}` : "";
      // Of three tasks with one closed and two accepted, first takes one and others holds one, so
      // the count is 2, and the closed task is named in the same message.
      const count = others.length + 1;
      const done = count > 1 ? `Передано задач: ${count} · ${chosen.name}` : `Задача передана: ${chosen.name}`;
      const [queued] = waiting;
      // A single queued write makes the whole batch count as queued, even if others were accepted
      // at once: the dialog must stay to hear how it ends.
      if (queued) {
        if (undone) host.toast(undone, "error");
        caption.follow(waiting, {
          confirmed: () => finish(chosen),
          // The pin is renewed before the dialog shows the refusal, so that sending again uses the
          // new pin.
          refused(task) {
            renew(task);
            dialog.refuse("");
          },
        });
        // key names the first waiting write, keys all of them.
        const outcome: Outcome = { kind: "queued", key: queued.key, keys: waiting.map(({ key }) => key) };
        tasks.writes.tell(outcome, undone ? undefined : done);
        return outcome;
      }
      host.toast([done, undone].filter(Boolean).join(". "), undone ? "error" : "success");
      return first;
    }

    function renew(task: PinnedTask): void {
      const { subject } = dialog;
      // Only the pin with the same id is swapped; the others keep the state they were opened in.
      // Once the dialog has no subject, a late renewal changes nothing.
      if (subject) dialog.adopt(subject.map((each) => (each.id === task.id ? task : each)));
    }

    /** Whoever has picked somebody else since goes on with that. */
    function finish(chosen: TaskAssigneeTarget): void {
      // Compared by reference with the very target that was sent. The ticks in the list are
      // cleared in either case.
      if (target === chosen) dialog.finish();
      globals.clearTaskBulk();
    }

    const dialog = createFormDialog(host, elements.taskReassignDialog, {
      fill(opened: readonly PinnedTask[]) {
        caption.clear();
        // Drops the choice of the previous opening, so the button stays disabled until somebody is
        // picked.
        choose(undefined);
        const [first] = opened;
        const hint =
          opened.length === 1 && first
            ? html`«${typed(first.title)}» — <span>выбери нового исполнителя.</span>`
            : html`Выбрано задач: ${opened.length}. Все они будут переданы одному исполнителю.`;
        paint(elements.taskReasgHint, hint);
      },
      read: () => target,
      send: async (chosen, opened) => (chosen ? reassign(chosen, opened) : undefined),
      guard: false,
      success: false,
      staysOpen: ({ kind }) => kind === "queued",
      done(outcome) {
        // For a queued outcome the ticks stay until finish() clears them on confirmation.
        if (outcome.kind !== "queued") globals.clearTaskBulk();
      },
      closed: caption.clear,
    });

    function openTaskReassignDialog(given: TaskRecord | readonly string[]): void {
      // A single task has an id property, an array of ids has none. Ids the store does not know
      // are dropped, and if none is left the dialog does not open.
      const chosen = "id" in given ? [given] : given.flatMap((id) => tasks.find(id) ?? []);
      if (!chosen.length || !dialog.open(chosen.map(pinTask))) return;
      void picker.begin();
      picker.focus();
    }

    return { openTaskReassignDialog };
  },
});
