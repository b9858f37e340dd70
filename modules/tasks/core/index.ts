/**
 * The tasks as every screen, dialog and the cabinet share them. Hand it the host that `mount` was given:
 *
 *   const tasks = tasksOf(host);
 *   tasks.onChange(() => patch(root, tasks.list ? rowsHtml(tasks.shown()) : html``), host.signal);
 *   await tasks.list.load();
 *   const outcome = await tasks.writes.act(pinned, "return", { comment });
 */
import type { Host } from "../../../contracts/host";
import type { TaskRecord } from "../../../contracts/tasks";
import { closest } from "../../../lib/dom/dom";
import { showNotTaken } from "../../../lib/dom/not-taken";
import { createJustChanged } from "../../../lib/screen/just-changed";
import { type Assignees, createAssignees } from "../../../lib/screen/task-assignees";
import { type Comments, createComments } from "./comments";
import { createTaskFiles, type TaskFiles } from "./files";
import { createManagerList, createOwnList, type TaskList } from "./lists";
import { pressAction } from "./press";
import { isSameId } from "./rules";
import { createTimelines, type Timelines } from "./timelines";
import { type Created, createWaiting, type WaitingChange } from "./waiting";
import { createWrites, type Writes } from "./writes";

export interface Tasks {
  readonly host: Host;
  /** The managers' list, over all their cities. */
  readonly list: TaskList;
  /** A photographer's own, also in a manager's preview of the cabinet. */
  readonly own: TaskList;
  readonly timelines: Timelines;
  readonly writes: Writes;
  readonly files: TaskFiles;
  /** `createAssigneePicker` shows them in a form. */
  readonly assignees: Assignees;
  readonly comments: Comments;

  /** The records of a list with the ticks that still wait; nothing before its first read. */
  shown(list?: TaskList): readonly TaskRecord[] | undefined;
  find(id: string | number): TaskRecord | undefined;
  /** What this device holds of the task's changes, oldest first. */
  waitingOf(id: string | number): readonly WaitingChange[];

  /** After any change of a list, of its read, of a timeline, of the assignees or of what waits. Paint with `patch`. */
  onChange(listener: () => unknown, signal?: AbortSignal): void;
  /** The server has confirmed new tasks, and the list was read again. */
  onCreated(listener: (created: Created) => unknown, signal?: AbortSignal): void;

  /**
   * A button of a card or of the inspector: acts at once, or opens the dialog that the action needs. With a new status another
   * one comes to its place, «Сдать» to that of «Взял в работу», and the next press was meant for the former.
   */
  press(id: string | number, action: string, event?: MouseEvent): Promise<unknown> | undefined;
  toggleCheck(id: string | number, index: number): Promise<boolean>;
}

class CreatedEvent extends Event {
  constructor(readonly created: Created) {
    super("created");
  }
}

function createTasks(host: Host): Tasks {
  const events = new EventTarget();
  let isAnnounced = false;

  /** Several changes of one moment are painted once. */
  function changed(): void {
    if (isAnnounced) return;
    isAnnounced = true;
    queueMicrotask(() => {
      isAnnounced = false;
      if (!host.signal.aborted) events.dispatchEvent(new Event("change"));
    });
  }

  async function settled(created: Created | undefined): Promise<void> {
    // Somebody else's later change may have overtaken the receipt, so the lists are read and never patched from it.
    const isCabinet = host.state.portalMode;
    const isRead = await (isCabinet ? own : list).refresh();
    if (created && isRead && !host.signal.aborted) events.dispatchEvent(new CreatedEvent(created));
  }

  function applied(task: TaskRecord): void {
    list.replace(task);
    own.replace(task);
  }

  const waiting = createWaiting(host, { settled, changed });
  const justChanged = createJustChanged<{ id: string; status: string }>(({ status }) => ({ status }));
  const told = {
    changed() {
      // The lists are read at different times. Where they differ about a task, it has not changed: what `find` answers counts.
      const statuses = new Map(
        [...(own.sent ?? []), ...(list.sent ?? [])].map(({ id, status }) => [String(id), status]),
      );
      justChanged.note([...statuses].map(([id, status]) => ({ id, status })));
      changed();
    },
    fresh: waiting.shownSince,
  };
  const list = createManagerList(host, told);
  const own = createOwnList(host, told);
  const writes = createWrites({ host, waitingOf: waiting.of, applied });

  function find(id: string | number): TaskRecord | undefined {
    const task = [...(list.sent ?? []), ...(own.sent ?? [])].find((each) => isSameId(each.id, id));
    return task && waiting.withTicks(task);
  }

  async function toggleCheck(id: string | number, index: number): Promise<boolean> {
    const task = find(id);
    const item = task?.checklist[index];
    if (!task || !item || task.status === "done" || task.status === "cancelled") return false;
    const tick = waiting.tick(task.id, index, !item.done);
    const outcome = await writes.act(task, "check", { index, done: !item.done });
    if (outcome.kind === "queued") tick.waitsAs(outcome.key);
    else tick.end();
    // Ticks come in rows, and each shows by itself that it waits.
    return outcome.kind === "queued" || writes.tell(outcome);
  }

  const tasks: Tasks = {
    host,
    list,
    own,
    timelines: createTimelines(host, changed),
    writes,
    files: createTaskFiles({ host, find, writes }),
    assignees: createAssignees(host, changed),
    comments: createComments(),
    shown: (from = list) => from.sent?.map(waiting.withTicks),
    find,
    waitingOf: waiting.of,
    onChange: (listener, signal = host.signal) => events.addEventListener("change", () => listener(), { signal }),
    onCreated(listener, signal = host.signal) {
      events.addEventListener("created", (event) => event instanceof CreatedEvent && listener(event.created), {
        signal,
      });
    },
    press(id, action, event) {
      if (!event?.isTrusted || !justChanged.has(String(id))) return pressAction(tasks, id, action);
      return void showNotTaken(closest(event, "button"));
    },
    toggleCheck,
  };
  return tasks;
}

const byHost = new WeakMap<Host, Tasks>();

export function tasksOf(host: Host): Tasks {
  const tasks = byHost.get(host) ?? createTasks(host);
  byHost.set(host, tasks);
  return tasks;
}
