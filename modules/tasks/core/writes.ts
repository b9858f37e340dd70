import type { TaskAction } from "../../../contracts/offline-resources";
import type { WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import type { TaskActionFields, TaskEditBody, TaskRecord } from "../../../contracts/tasks";
import { isCanonicallyEqual } from "../../../lib/canonical-json";
import { SINGLE_TASK_ACTIONS } from "../../../lib/domain/task-words";
import { asRecord, asText, errorMessage } from "../../../lib/parse";
import { createCommand, type Write } from "../../../lib/screen/command";
import { tellDone } from "../../../lib/screen/ending";
import { followWrite } from "../../../lib/screen/follow";
import { type Outcome, refusal, report } from "../../../lib/screen/outcome";
import { replaceRefused } from "../../../lib/screen/refused-writes";
import { type Change, changeIn } from "../../../lib/screen/theirs";
import type { Tasks } from ".";
import { parseTask } from "./parse";
import { taskIdOf } from "./waiting";

/**
 * The one way in which a task is changed. A change waits in the outbox whenever the task offers it there, also online,
 * and shows with the list that is read after its receipt. With offline access off, or on a full phone with a network, it goes to
 * the server directly.
 */

const WAITS_FOR_SERVER = "Сохранено на устройстве · ожидает подтверждения сервера";
const FAILURE = "Не получилось — попробуй ещё раз";

/** A task as a dialog was opened with it: what is typed there is compared with this copy, and belongs to this person. */
export interface PinnedTask extends TaskRecord {
  _offlineActorRef: string;
}

const FIELDS = [
  "comment",
  "photo_ids",
  "assignee_employee_id",
  "title",
  "descr",
  "due_date",
  "due_time",
  "priority",
  "need_photo",
  "checklist",
];

/** What a proposal changes: the switch of a rule says less than its form. */
const RULE_FIELDS = ["title", "enabled"];

interface Proposal {
  /** A name of `lib/domain/offline-catalogue.ts`. */
  operation: string;
  method?: "POST" | "PATCH" | "DELETE";
  path: string;
  body?: object;
  /** The record's `_offlineCurrent`; null for a creation. */
  current: unknown;
  /** Of the lease: a city's code, or "personal". */
  city: string;
  entityKey: string;
  /** The read whose lease it stands on. */
  readPath: string;
  title?: string;
  /** Once the server has confirmed it, also after the screen was left. */
  confirmed?(reply: Reply, key: string): unknown;
  /** Instead of the toast with the server's words. */
  refused?(message: string, by: Change): unknown;
}

interface Parts extends Pick<Tasks, "host" | "waitingOf"> {
  applied(task: TaskRecord): void;
}

const currentActor = () => globalThis.TarkelPWA?.actingRef() ?? "";
const namedFields = (body: object) => Object.fromEntries(FIELDS.map((name) => [name, asRecord(body)[name]]));

export function pinTask(task: TaskRecord): PinnedTask {
  return { ...task, _offlineActorRef: currentActor() };
}

/** After a refusal: the same opened copy, standing on what the server holds now. */
export function renewPin(pinned: PinnedTask, { offlineBaseline, offlineActions, _offlineCurrent }: TaskRecord) {
  return { ...pinned, offlineBaseline, offlineActions, _offlineCurrent };
}

/** What the form changed of the task that it was opened with. */
function changedFields(opened: TaskRecord, body: TaskEditBody): TaskEditBody {
  const before = asRecord({ ...opened });
  return Object.fromEntries(Object.entries(body).filter(([name, value]) => !isCanonicallyEqual(value, before[name])));
}

/** A comment and a file are each their own, and replace none. So is a tick, but for that of the same item. */
function isSaidAnew({ action, index }: WriteBody, fields: object): boolean {
  return SINGLE_TASK_ACTIONS.includes(asText(action)) || (action === "check" && index === asRecord(fields).index);
}

export function createWrites({ host, waitingOf, applied }: Parts) {
  const command = createCommand(host, { failure: FAILURE });
  const comments = createCommand(host, { failure: FAILURE, keyField: "client_key" });

  const isAnothers = (task: TaskRecord | PinnedTask) =>
    "_offlineActorRef" in task && task._offlineActorRef !== currentActor();

  function mayQueue(task: TaskRecord, action: TaskAction | "upload"): boolean {
    const outbox = globalThis.TarkelPWA;
    const isOn = globalThis.TarkelOfflineAccess?.isEnabled() ?? true;
    // With a network, a full phone is no reason to keep a task waiting. A new status would refuse what still waits for it.
    const isFull = navigator.onLine && outbox?.storageStatus().writeError;
    const hasRoom = !isFull || waitingOf(task.id).some(({ state }) => state === "waiting");
    return isOn && hasRoom && outbox !== undefined && task.offlineActions.includes(action);
  }

  async function enqueue(task: TaskRecord, action: TaskAction, fields: object, clientKey: string): Promise<unknown> {
    const outbox = globalThis.TarkelPWA;
    const own = ((await outbox?.queuedEntries()) ?? []).filter(
      (entry) => taskIdOf(entry) === String(task.id) && entry.body.action === action,
    );
    const waiting = SINGLE_TASK_ACTIONS.includes(action) && own.find(({ status }) => status === "pending");
    if (waiting) {
      if (isCanonicallyEqual(namedFields(waiting.body), namedFields(fields))) return waiting;
      throw new Error("Ожидает подтверждения предыдущего действия по задаче");
    }
    const stored = await outbox?.commandTask(task, action, { ...fields, clientKey });
    await replaceRefused((entry) => own.some(({ id }) => entry.id === id) && isSaidAnew(entry.body, fields));
    return stored;
  }

  function take(outcome: Outcome): Outcome {
    const { task } = outcome.kind === "accepted" ? outcome.reply : {};
    if (task) applied(parseTask(asRecord(task)));
    return outcome;
  }

  async function act<Action extends Exclude<keyof TaskActionFields, "nudge">>(
    task: TaskRecord | PinnedTask,
    action: Action,
    fields: TaskActionFields[Action],
  ): Promise<Outcome> {
    if (isAnothers(task)) return refusal("Аккаунт изменился. Откройте задачу заново; ввод сохранён.");
    const write: Write = { path: `/api/tasks/${task.id}/action`, body: { action, ...fields }, about: task.id };
    // The server knows a file that was queued under its own id alone, which the outbox puts in.
    const hasQueuedFile = "photo_ids" in fields && fields.photo_ids?.some((id) => id.startsWith("local-"));
    if (hasQueuedFile || mayQueue(task, action))
      return command.send({ ...write, enqueue: (_, key) => enqueue(task, action, fields, key) });
    // Its place alone would tick whatever a colleague has put there meanwhile.
    const item = "index" in fields ? { text: task.checklist[fields.index]?.text } : {};
    if (action !== "comment") return take(await command.send({ ...write, body: { ...write.body, ...item } }));
    const store = (body: WriteBody) =>
      globalThis.TarkelPWA?.queueWrite(write.path, body, {
        kind: "task-comment",
        taskId: task.id,
        title: task.title,
      }) ?? Promise.reject(new Error(FAILURE));
    return take(await comments.send({ ...write, enqueueUnanswered: store }));
  }

  /** `opened` is the task that the form was filled from. Only what differs from it is sent. */
  async function edit(opened: PinnedTask, body: TaskEditBody): Promise<Outcome> {
    if (isAnothers(opened)) return refusal("Аккаунт изменился. Откройте задачу заново; ввод сохранён.");
    const changed = changedFields(opened, body);
    const hasChanged = Object.keys(changed).length > 0;
    const write: Write = { path: `/api/tasks/${opened.id}`, method: "PATCH", about: opened.id };
    if (hasChanged && mayQueue(opened, "edit"))
      return command.send({ ...write, body: changed, enqueue: (_, key) => enqueue(opened, "edit", changed, key) });
    if (!navigator.onLine) return refusal("Эта правка требует подключения. Ввод сохранён.");
    const { checklist: _, ...unchanged } = body;
    const sent = hasChanged ? changed : unchanged;
    const before = Object.fromEntries(Object.keys(sent).map((name) => [name, asRecord({ ...opened })[name]]));
    return take(await command.send({ ...write, body: { ...sent, before } }));
  }

  /** A refused proposal would hold back all that follows for its record, so it gives way to one that says as much. */
  function dropReplaced({ method, path, body = {}, entityKey }: Proposal): Promise<void> {
    const record = path.replace(/\/action$/, "");
    return replaceRefused(
      (entry) =>
        entry.body.entityKey === entityKey &&
        `${entry.path}/`.startsWith(`${record}/`) &&
        (method === "DELETE" || RULE_FIELDS.every((name) => !(name in entry.body) || name in body)),
    );
  }

  /** Deletions, reminders, rules and templates: always through the engine for commands, also online. */
  async function propose(proposal: Proposal): Promise<Outcome> {
    const { operation, method, path, body, current, city, entityKey, readPath, title, confirmed, refused } = proposal;
    if (!globalThis.TarkelOfflineOperations) return refusal("Офлайн-модуль недоступен. Исходное предложение сохранено");
    try {
      await dropReplaced(proposal);
    } catch (error) {
      return refusal(errorMessage(error, FAILURE));
    }
    const offline = { domain: "tasks", operation, current, city, entityKey, readPath, title };
    const outcome = await command.send({ path, method, body, about: entityKey, offline });
    if (outcome.kind !== "queued") return outcome;
    followWrite(host, outcome.key, (write) => {
      if (write.state === "confirmed") return confirmed?.(write.reply, write.key);
      if (write.state !== "refused" || !write.isNews) return undefined;
      return refused
        ? refused(write.message, changeIn(asRecord(write.entry.conflict)))
        : host.toast(write.message, "error");
    });
    return outcome;
  }

  const ofTask = ({ id, city, title, _offlineCurrent }: TaskRecord) => ({
    current: _offlineCurrent,
    city,
    title,
    entityKey: String(id),
    readPath: "/api/tasks",
  });

  /** A run over several tasks says its own words and passes `false`. */
  function remind(task: TaskRecord, isTold = true): Promise<Outcome> {
    return propose({
      ...ofTask(task),
      operation: "task.nudge",
      path: `/api/tasks/${task.id}/action`,
      body: { action: "nudge" },
      confirmed({ throttled }, key) {
        if (!isTold) return;
        if (throttled) host.toast("Уже напоминали — можно раз в час", "info");
        else tellDone(host, key, "Напоминание отправлено 🔔");
      },
    });
  }

  function remove(task: TaskRecord): Promise<Outcome> {
    return propose({
      ...ofTask(task),
      operation: "task.delete",
      method: "DELETE",
      path: `/api/tasks/${task.id}`,
      confirmed: (_, key) => tellDone(host, key, "Задача удалена 🗑"),
    });
  }

  /** Says the outcome once, and answers whether it went through. A form passes only what did: it shows failures itself. */
  const tell = (outcome: Outcome, success?: string, waits = WAITS_FOR_SERVER) => report(host, outcome, success, waits);

  return { act, edit, propose, remind, remove, tell, mayQueue };
}

export type Writes = ReturnType<typeof createWrites>;
