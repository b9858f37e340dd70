// The run that a person starts by hand: two sections at a time, and never ahead of their own waiting writes.
import type { WorksetBridge, WorksetLink, WorksetStatus, WorksetStep } from "../../../contracts/workset";
import { warnOnFailure } from "../../../lib/async";
import { withinLimit } from "../../../lib/net/request";
import { errorMessage } from "../../../lib/parse";
import { blocked, MOVED_ON, queued } from "./conditions";
import { contextOrNothing, deriveContext, type WorksetContext } from "./context";
import { downloadSection } from "./download";
import { plan } from "./plan";
import { saved } from "./proof";
import { sectionsOf } from "./sections";

/**
 * Applies to each section separately, not to the whole run.
 */
const SECTION_LIMIT_MS = 20_000;
const RECHECK_MS = 1000;

/**
 * The context and bridge are fixed at the start, so a run never slides over to another city or
 * person; it stops instead.
 */
interface Job {
  context: WorksetContext;
  bridge: WorksetBridge;
  stop: AbortController;
  running: Set<string>;
}

export type Preparation = ReturnType<typeof createPreparation>;

export function createPreparation(link: WorksetLink, draw: (status: WorksetStatus) => void) {
  // Keyed by step id alone, which is why enter has to clear it when the context key changes.
  const failures = new Map<string, string>();
  let job: Job | undefined;
  let completion: Promise<WorksetStatus> | undefined;
  let message = "";
  let lastKey = "";
  let newestRefresh = 0;

  function enter(): WorksetContext {
    const context = deriveContext(link.bridge);
    if (context.key !== lastKey) {
      failures.clear();
      lastKey = context.key;
      // During a run the message stays, because it may hold the reason for which the run is just
      // being stopped.
      if (!job) message = "";
    }
    return context;
  }

  async function status(): Promise<WorksetStatus> {
    try {
      const context = enter();
      const sections = await sectionsOf(context, {
        // Steps of different cities share their ids, so a running step counts only for the context
        // it runs in.
        isLoading: ({ id }) => job?.context.key === context.key && job.running.has(id),
        failureOf: ({ id }) => failures.get(id),
      });
      // Reading the sections takes time; if the context changed meanwhile, they describe the wrong
      // place and the status becomes unavailable.
      if (!context.isCurrent()) throw new Error("Контекст изменился");
      const { city, date, week, profileKind } = context;
      const atRest = sections.every(({ state }) => state === "ready") ? "ready" : "partial";
      return { state: job ? "preparing" : atRest, city, date, week, profileKind, sections, message };
    } catch (error) {
      return { state: "unavailable", sections: [], message: errorMessage(error) };
    }
  }

  async function refresh(): Promise<WorksetStatus> {
    // Refreshes overlap and may finish out of order. Only the newest one draws and tells the
    // listeners; an older one just returns its result to its caller.
    const ticket = ++newestRefresh;
    const now = await status();
    if (ticket !== newestRefresh) return now;
    for (const listener of link.listeners) warnOnFailure("[workset] a listener failed", () => listener(now));
    draw(now);
    return now;
  }

  function say(text: string): Promise<WorksetStatus> {
    message = text;
    return refresh();
  }

  // Aborting does not clear the job: runJob does that once both workers have ended. With no job
  // this merely shows the reason.
  function pause(reason = "Подготовка приостановлена"): void {
    job?.stop.abort();
    void say(reason);
  }

  /** Pauses when a condition has broken. The first reason stays on show. */
  function mayGoOn({ stop, context }: Job): boolean {
    // After an abort no new reason is looked for, so a later broken condition cannot replace the
    // message.
    const reason = stop.signal.aborted ? "" : blocked() || (context.isCurrent() ? "" : MOVED_ON);
    if (reason) pause(reason);
    return !stop.signal.aborted;
  }

  async function load(step: WorksetStep, run: Job): Promise<void> {
    const { context, bridge, stop, running } = run;
    // The second check follows the wait for the queue: a pause may have come in between, and its
    // reason must not be overwritten.
    if (mayGoOn(run) && (await queued(context)) && mayGoOn(run)) {
      pause(
        "Сначала синхронизируйте сохранённые изменения; ошибки и конфликты требуют внимания. Очередь имеет приоритет",
      );
    }
    if (!mayGoOn(run)) return;
    running.add(step.id);
    failures.delete(step.id);
    void refresh();
    try {
      await withinLimit(SECTION_LIMIT_MS, stop.signal, (signal) => downloadSection({ step, context, bridge, signal }));
    } catch (error) {
      const isLate = error instanceof DOMException && error.name === "TimeoutError";
      const failure = isLate
        ? "Истекло время загрузки; повторите раздел"
        : errorMessage(error, "Не удалось подготовить раздел");
      // An error caused by a pause is not a failure of the section, so it is recorded only while
      // the run may still go on.
      if (mayGoOn(run)) failures.set(step.id, failure);
    }
    running.delete(step.id);
    void refresh();
  }

  async function work(run: Job, steps: WorksetStep[]): Promise<void> {
    // Both workers take from one array. shift is synchronous, so no step goes to both, and a slow
    // section holds up just one of them.
    for (let step = steps.shift(); step && mayGoOn(run); step = steps.shift()) {
      const proof = await saved(step, run.context).catch(() => null);
      // A recorded failure forces a new download even if another screen has stored a good copy
      // since; otherwise the section would keep showing the old error.
      if (!proof || proof.partial || failures.has(step.id)) await load(step, run);
    }
  }

  async function runJob(run: Job, retry: boolean): Promise<WorksetStatus> {
    job = run;
    void say("Готовим выбранный город, рабочий день и текущую неделю");
    // Notices a broken condition during a long download too, when neither worker reaches a check
    // of its own.
    const watch = setInterval(() => mayGoOn(run), RECHECK_MS);
    const steps = plan(run.context).filter(({ kind }) => kind !== "unsupported");
    const giveUp = (error: unknown) =>
      mayGoOn(run) && pause(errorMessage(error, "Не удалось проверить локальное хранилище"));
    // Each worker has its own catch, so the run waits for both even when one gives up; giving up
    // pauses the other.
    await Promise.all([work(run, steps).catch(giveUp), work(run, steps).catch(giveUp)]);
    if (mayGoOn(run)) {
      message = retry
        ? "Повторная подготовка завершена. Проверьте готовность разделов"
        : "Подготовка завершена. Проверьте готовность разделов";
    }
    clearInterval(watch);
    // Cleared before the last refresh, so that the returned status is the resting one and not
    // "preparing".
    job = undefined;
    return refresh();
  }

  // A second call during a run gets the same promise. retry changes only the closing message,
  // since unfinished sections are picked the same way in both cases.
  function prepare({ retry = false } = {}): Promise<WorksetStatus> {
    const { bridge } = link;
    if (job && completion) return completion;
    if (!bridge || !contextOrNothing(bridge)) return refresh();
    const context = enter();
    if (blocked()) return say(blocked());
    completion = runJob({ context, bridge, stop: new AbortController(), running: new Set() }, retry);
    return completion;
  }

  async function yieldToQueue(): Promise<void> {
    const run = job;
    if (!run) return;
    const context = contextOrNothing(link.bridge);
    let reason = "Аккаунт изменился";
    if (context) {
      reason = await queued(context).then(
        (waits) =>
          waits && context.key === run.context.key
            ? "Сначала синхронизируйте сохранённые изменения. Очередь имеет приоритет"
            : "",
        () => "Не удалось проверить очередь изменений",
      );
    }
    // The queue was read asynchronously, so the pause applies only if the same run is still going.
    if (reason && job === run) pause(reason);
  }

  return { status, refresh, say, prepare, pause, yieldToQueue, isRunning: () => Boolean(job) };
}
