import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Host } from "../../../contracts/host";
import type { TaskRecord } from "../../../contracts/tasks";
import { actorRefOf } from "../../../lib/domain/identity";
import { profileKey } from "../../../lib/domain/profile-key";
import { globals } from "../../../lib/globals";
import { asNumber, asRecord, asRecords } from "../../../lib/parse";
import { createRead, type Read } from "../../../lib/screen/read";
import { parseTask } from "./parse";
import { isClosed, isSameId } from "./rules";

/** The managers' list over all their cities, and a photographer's own. */

export interface TaskList extends Pick<Read<unknown>, "status" | "refresh"> {
  /** With its loading look. No visit ends it, and the list stays. */
  load(): Promise<boolean>;
  /** As the server sent them; nothing before the first read and for another person. */
  readonly sent: readonly TaskRecord[] | undefined;
  /** Open tasks that the server knows of and did not list. */
  readonly missing: number;
  /** Puts a returned record in the place of the one with its id. One that is not listed is not added. */
  replace(task: TaskRecord): void;
  remove(id: string | number): void;
}

interface ListOptions {
  url(): string | undefined;
  capture(): StillCurrent;
  failure: string;
  /** The records have changed, or only what is known of the read. */
  changed(): void;
  /** Fresh records of the server arrived by a request that left at that moment. */
  fresh(startedAt: number): void;
}

/** Keeps the lease that the commands on a task stand on, and answers from it when the network fails. */
export const taskRead: Host["transport"]["request"] = (input, init) =>
  globalThis.TarkelPWA?.readTasks(String(input), init) ?? fetch(input, init);

function createList(host: Host, options: ListOptions): TaskList {
  let owner = "";
  let startedAt = 0;
  let shownText = "";

  const { readJsonSafe } = host.transport;
  const request: Host["transport"]["request"] = (input, init) => {
    startedAt = Date.now();
    return taskRead(input, init);
  };
  const read = createRead<{ tasks: TaskRecord[]; missing: number }>(
    { transport: { request, readJsonSafe }, capture: options.capture },
    {
      url: options.url,
      parse(reply) {
        const tasks = asRecords(reply.tasks).map(parseTask);
        const open = tasks.filter((task) => !isClosed(task)).length;
        return { tasks, missing: Math.max(0, asNumber(asRecord(reply.counts).active) - open) };
      },
      paint(data) {
        // Leases are renewed in every reply, and say nothing about the tasks.
        const text = JSON.stringify(data?.tasks) ?? "";
        if (text !== shownText) options.changed();
        shownText = text;
      },
      onNews: options.changed,
      paintsOnOpening: true,
      failure: options.failure,
    },
  );

  /** Nothing of the person before stays on screen while the new one's list is on its way. */
  function forgetOthers(): void {
    const present = host.state.profile ? actorRefOf(host.state.profile) : "";
    if (owner !== present && read.data) read.clear();
    owner = present;
  }

  async function settled(reading: Promise<boolean>): Promise<boolean> {
    const isFresh = await reading;
    if (isFresh) options.fresh(startedAt);
    return isFresh;
  }

  function change(next: (tasks: TaskRecord[]) => TaskRecord[]): void {
    if (read.data) read.amend(({ tasks, ...data }) => ({ ...data, tasks: next(tasks) }));
  }

  return {
    get sent() {
      return read.data?.tasks;
    },
    get missing() {
      return read.data?.missing ?? 0;
    },
    get status() {
      return read.status;
    },
    load() {
      forgetOthers();
      return settled(read.load());
    },
    refresh(context) {
      forgetOthers();
      return settled(read.refresh(context));
    },
    replace: (task) => change((tasks) => tasks.map((each) => (isSameId(each.id, task.id) ? task : each))),
    remove: (id) => change((tasks) => tasks.filter((each) => !isSameId(each.id, id))),
  };
}

type Told = Pick<ListOptions, "changed" | "fresh">;

/** A 403 would erase the device's saved copies, so only those ask who may see tasks. */
function mayReadList({ state: { profile, portalMode, bootHalted } }: Host): boolean {
  return Boolean(profile?.role) && profile?.role !== "employee" && !profile?.hiring_only && !portalMode && !bootHalted;
}

export function createManagerList(host: Host, told: Told): TaskList {
  return createList(host, {
    ...told,
    url: () => (mayReadList(host) ? "/api/tasks" : undefined),
    // The menu counts them on every screen, and reads them seldom: whoever goes on to another one keeps the answer.
    capture() {
      const person = profileKey(host.state.profile);
      return () => profileKey(host.state.profile) === person;
    },
    failure: "Ошибка загрузки задач",
  });
}

export function createOwnList(host: Host, told: Told): TaskList {
  const { state } = host;
  const isCabinet = () => state.profile?.role === "employee" || Boolean(state.portalAs);
  return createList(host, {
    ...told,
    url: () => (isCabinet() ? globals.withPortalAs("/api/my/tasks") : undefined),
    capture: () => globalThis.TarkelPortalShell?.captureReadScope() ?? host.capture(),
    failure: "Не удалось загрузить мои задачи",
  });
}
