import type { Host } from "../../../contracts/host";
import type { TaskRecord } from "../../../contracts/tasks";
import { accepted, exchange } from "../../../lib/net/api";
import { asRecords, errorMessage } from "../../../lib/parse";
import { taskRead } from "./lists";
import { parseEvent, type ShownEvent } from "./parse";

/** What happened to a task. Every event changes the task's record, and so tells when to read again. */

interface Timeline {
  /** Those read before stay while newer ones are on their way, and after a failure. */
  events?: readonly ShownEvent[];
  failure?: string;
}

interface Held extends Timeline {
  /** The task's `updated_at` that the last read was for. */
  of: string;
}

export function createTimelines(host: Host, changed: () => void) {
  const held = new Map<number, Held>();
  const transport = { ...host.transport, request: taskRead };

  async function read({ id, updated_at }: TaskRecord): Promise<void> {
    const turn: Held = { events: held.get(id)?.events, of: updated_at };
    held.set(id, turn);
    try {
      const answer = await exchange(transport, `/api/tasks/${id}/events`, { cache: "no-store" });
      turn.events = asRecords(accepted(answer, "Не удалось загрузить ленту").events).map(parseEvent);
    } catch (error) {
      turn.failure = errorMessage(error, "Не удалось загрузить ленту");
    }
    if (held.get(id) === turn) changed();
  }

  return {
    /** For every paint of an open task: starts the read when there is none for this state of the task. */
    of(task: TaskRecord): Timeline {
      if (held.get(task.id)?.of !== task.updated_at) void read(task);
      return held.get(task.id) ?? {};
    },
    retry: read,
  };
}

export type Timelines = ReturnType<typeof createTimelines>;
