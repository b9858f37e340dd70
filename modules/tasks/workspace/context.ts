import type { Host } from "../../../contracts/host";
import type { TaskRecord } from "../../../contracts/tasks";
import type { Tasks } from "../core";
import type { Queue } from "./queue";

export type Mode = "queue" | "team" | "recurring";

/** What the manager has chosen. It outlives the visit: coming back shows the same. */
export interface View {
  mode: Mode;
  filter: Queue;
  city: string;
  q: string;
  /** A task's id, "g:" with a group's key or "p:" with a person's; empty for nothing. */
  selected: string;
  /** The saved view that the queue, city and search stand for. */
  savedView: string;
}

export interface Workspace {
  readonly host: Host;
  readonly tasks: Tasks;
  readonly page: HTMLElement;
  readonly view: View;
  /** Within the city and the search; nothing before the first read. */
  scoped(): readonly TaskRecord[] | undefined;
  /** Also within the queue. */
  queued(): readonly TaskRecord[];
  cityTitle(code: string): string;
  mayManage(): boolean;
  /** By hand: no saved view stands for it any more. */
  choose(change: Partial<View>): void;
  repaint(): void;
}
