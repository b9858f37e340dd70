import type { Host } from "../../../contracts/host";
import type { WriteBody } from "../../../contracts/outbox";
import type { TaskRecord } from "../../../contracts/tasks";
import { asText, asTexts } from "../../../lib/parse";
import { type FollowedWrite, followWrites } from "../../../lib/screen/follow";

/** What this device still holds of each task's changes, also after a reload and from another tab. */

export interface WaitingChange {
  key: string;
  action: string;
  body: WriteBody;
  /** "confirmed" until a list that was read afterwards shows it. */
  state: "waiting" | "confirmed" | "refused";
  /** Why it was refused, or why it has not got through yet. */
  message: string;
}

export interface Created {
  ids: readonly string[];
  /** Empty for a single task. */
  groupKey: string;
}

interface Heard {
  /** The lists are out of date: a change was confirmed or refused. */
  settled(created: Created | undefined): unknown;
  changed(): void;
}

interface Tick {
  index: number;
  done: boolean;
  /** Once it is on the device. */
  key?: string;
}

const ROOT = "/api/tasks";

export function taskIdOf({ path, body }: Pick<FollowedWrite, "path" | "body">): string {
  return /^\/api\/tasks\/(\d+)(\/action)?$/.exec(path)?.[1] ?? asText(body.taskId);
}

function actionOf({ path, body }: FollowedWrite): string {
  if (path === `${ROOT}/photo`) return "upload";
  return asText(body.action) || (body.offlineOperation === "task.delete" ? "delete" : "");
}

function createdBy(write: FollowedWrite): Created | undefined {
  if (write.state !== "confirmed" || write.path !== ROOT) return undefined;
  const { ids, group_key } = write.reply;
  return { ids: asTexts(ids), groupKey: asText(group_key) };
}

export function createWaiting(host: Host, heard: Heard) {
  const changes = new Map<string, WaitingChange[]>();
  const confirmedAt = new Map<string, number>();
  const ticks = new Map<string, Tick[]>();

  function changeOf(write: FollowedWrite): WaitingChange | undefined {
    const { key, body, state } = write;
    const common = { key, body, action: actionOf(write) };
    if (state === "waiting") return { ...common, state, message: write.delay };
    if (state === "refused") return { ...common, state, message: write.message };
    return state === "confirmed" && confirmedAt.has(key) ? { ...common, state, message: "" } : undefined;
  }

  function hear(writes: FollowedWrite[]): void {
    const news = writes.filter(({ isNews }) => isNews);
    for (const { key, state } of news) if (state === "confirmed") confirmedAt.set(key, Date.now());
    changes.clear();
    for (const write of writes) {
      const [id, change] = [taskIdOf(write), changeOf(write)];
      if (id && change) changes.set(id, [...(changes.get(id) ?? []), change]);
    }
    const known = new Set(writes.map(({ key }) => key));
    for (const [id, own] of ticks)
      ticks.set(
        id,
        own.filter(({ key }) => !key || !known.has(key)),
      );
    heard.changed();
    const ended = news.filter(({ state }) => state !== "waiting");
    if (ended.length) heard.settled(ended.map(createdBy).findLast(Boolean));
  }

  // Rules and templates follow their own commands.
  const where = (body: WriteBody) => !/^task\.(recurring|template)\./.test(asText(body.offlineOperation));
  followWrites(host, { path: ROOT, where }, hear);

  const of = (id: string | number): readonly WaitingChange[] => changes.get(String(id)) ?? [];

  function ticksOf(id: string | number): Tick[] {
    const queued = of(id).filter(({ action, state }) => action === "check" && state !== "refused");
    const sent = queued.map(({ body }) => ({ index: Number(body.index), done: body.done === true }));
    return [...sent, ...(ticks.get(String(id)) ?? [])];
  }

  return {
    /** Oldest first. */
    of,

    /** The task with the ticks that no list shows yet. */
    withTicks(task: TaskRecord): TaskRecord {
      const own = ticksOf(task.id);
      if (!own.length) return task;
      const checklist = task.checklist.map((item, index) => {
        const tick = own.findLast((each) => each.index === index);
        return tick ? { ...item, done: tick.done ? (1 as const) : (0 as const) } : item;
      });
      return { ...task, checklist, checklist_done: checklist.filter(({ done }) => done).length };
    },

    /** Shows a tick at once. The answer takes it back, or says under which key it waits. */
    tick(id: string | number, index: number, done: boolean) {
      const tick: Tick = { index, done };
      ticks.set(String(id), [...(ticks.get(String(id)) ?? []), tick]);
      heard.changed();
      return {
        waitsAs(key: string): void {
          tick.key = key;
          if (of(id).some((change) => change.key === key)) this.end();
        },
        end(): void {
          ticks.set(
            String(id),
            (ticks.get(String(id)) ?? []).filter((each) => each !== tick),
          );
          heard.changed();
        },
      };
    },

    /** A list that was asked for at that moment shows whatever had been confirmed before. */
    shownSince(startedAt: number): void {
      for (const [key, at] of confirmedAt) if (at <= startedAt) confirmedAt.delete(key);
      const isSettled = ({ key, state }: WaitingChange) => state === "confirmed" && !confirmedAt.has(key);
      const settled = [...changes.values()].flat().filter(isSettled);
      for (const [id, own] of changes)
        changes.set(
          id,
          own.filter((change) => !isSettled(change)),
        );
      // A comment stays on screen until the timeline that has it paints anew.
      if (settled.some(({ action }) => action !== "comment")) heard.changed();
    },
  };
}
