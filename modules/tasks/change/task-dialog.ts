import type { TaskRecord } from "../../../contracts/tasks";
import { createFormDialog } from "../../../lib/screen/form-dialog";
import type { Fields } from "../../../lib/screen/form-fields";
import type { Outcome } from "../../../lib/screen/outcome";
import type { Parts } from "../../../lib/screen/shared-fields";
import type { Tasks } from "../core";
import { createCaption } from "../core/caption";
import { type PinnedTask, pinTask, renewPin } from "../core/writes";

interface TaskDialogOptions<Values> {
  fill(task: PinnedTask): void;
  read(fields: Fields, task: PinnedTask): Values;
  send(values: Values, task: PinnedTask): Promise<Outcome>;
  /** The task with what was saved, from which the next change starts. Without it, a confirmed write is the last one. */
  saved?(values: Values, task: PinnedTask): PinnedTask;
  /** What the form holds besides its fields. */
  parts?: Parts;
  /** Said when the server has applied it at once. */
  success: string;
  /** Said when it waits on the device, in place of the usual words. */
  queued?: string;
}

/** The opened copy on what the server holds now, after a change that the device itself has refused as overtaken. */
export async function renewed({ find, list }: Tasks, opened: PinnedTask): Promise<PinnedTask> {
  if (find(opened.id)?.offlineBaseline === opened.offlineBaseline) await list.refresh();
  const present = find(opened.id);
  return present ? renewPin(opened, present) : opened;
}

/**
 * A dialog over one open task. It writes against the task as it was opened, and stays open while the write waits: after a
 * refusal what was typed is still there and can be sent again. Once the server has it, only what was typed since keeps it.
 */
export function createTaskDialog<Values>(
  tasks: Tasks,
  element: HTMLDialogElement,
  options: TaskDialogOptions<Values>,
): (task: TaskRecord) => boolean {
  const { host, writes } = tasks;
  const caption = createCaption(tasks, element);
  const submit = element.querySelector<HTMLButtonElement>("[type=submit]");
  let isRefused = false;
  let isConfirmed = false;

  function begin(): void {
    caption.clear();
    isRefused = isConfirmed = false;
    if (submit) submit.disabled = false;
  }

  /** After a confirmation only what was typed since can be saved. */
  function offerSaving(): void {
    if (submit && isConfirmed) submit.disabled = !options.saved || !dialog.isDirty();
  }

  function confirm(values: Values, task: PinnedTask): void {
    if (dialog.finish()) return;
    const present = tasks.find(task.id);
    if (present && options.saved) dialog.adopt(renewPin(options.saved(values, task), present));
    isConfirmed = true;
    offerSaving();
  }

  /** What a colleague has changed since stands beside what is typed, and the next save is compared with that. */
  async function showPresent(): Promise<void> {
    const { subject } = dialog;
    if (!subject) return;
    const { id, offlineBaseline, _offlineActorRef } = subject;
    if (tasks.find(id)?.offlineBaseline === offlineBaseline) await tasks.list.refresh();
    const present = tasks.find(id);
    if (present && present.offlineBaseline !== offlineBaseline && dialog.subject === subject)
      dialog.meet({ subject: { ...present, _offlineActorRef } });
  }

  const dialog = createFormDialog<PinnedTask, Values>(host, element, {
    fill: options.fill,
    parts: options.parts,
    read: options.read,
    async send(values, task) {
      if (!tasks.find(task.id)) throw new Error("Задача больше недоступна");
      if (isRefused || isConfirmed) caption.clear();
      isConfirmed = false;
      return options.send(values, task);
    },
    failed: (_, { isLate }) => void (isLate || showPresent()),
    success: false,
    keptAs: ({ id }) => String(id),
    staysOpen: ({ kind }) => kind === "queued",
    done(outcome, { isLate, values }) {
      writes.tell(outcome, options.success, options.queued);
      const { subject } = dialog;
      if (outcome.kind !== "queued" || isLate || !subject) return;
      isRefused = false;
      caption.follow([{ key: outcome.key, task: subject }], {
        confirmed: () => confirm(values, subject),
        refused() {
          isRefused = true;
          const present = tasks.find(subject.id);
          if (present) dialog.meet({ subject: { ...present, _offlineActorRef: subject._offlineActorRef } });
          else dialog.refuse("", "gone");
        },
      });
    },
    closed: begin,
  });

  for (const type of ["input", "click"]) {
    // Once the form's own listeners are through.
    element.addEventListener(type, () => queueMicrotask(offerSaving), { signal: host.signal });
  }

  return (task) => {
    const isOpened = dialog.open(pinTask(task));
    if (isOpened) begin();
    return isOpened;
  };
}
