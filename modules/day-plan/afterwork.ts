// What was typed into a plan goes on to the server once its editor is closed, and after a start, too: one command at a time,
// until no draft is left.
import type { DayPlanOptions } from "../../contracts/day-plan";
import type { Host } from "../../contracts/host";
import { keepDrafts } from "../../lib/net/kept-drafts";
import { endEditor, flush } from "./autosave";
import { describeDrafts } from "./describe-drafts";
import { explainRestored, loadPlan } from "./dialog/load";
import { scopeOf } from "./options";
import { PlanRefusal } from "./reads";
import { type DayPlanEditorState, isCurrent, newEditor } from "./state";
import { keptPlans, restoreStored } from "./stored";

interface Afterwork {
  /** Takes up every plan of which the device still holds something. */
  resume(): Promise<void>;
  /** An editor takes the plan over, also from another window, until its signal says that it has ended. */
  giveUp(options: DayPlanOptions, signal: AbortSignal): Promise<void>;
}

const TRY_AGAIN_MS = 30_000;

const ended = (signal: AbortSignal) =>
  new Promise<void>((resolve) => {
    if (signal.aborted) resolve();
    signal.addEventListener("abort", () => resolve(), { once: true });
  });

/** Until the network is back, or it is time to try again; no longer than the editor lives. */
function pause(signal: AbortSignal): Promise<unknown> {
  const over = AbortSignal.any([signal, AbortSignal.timeout(TRY_AGAIN_MS)]);
  const connected = new Promise((resolve) => addEventListener("online", resolve, { once: true, signal: over }));
  return Promise.race([connected, ended(over)]);
}

/** Two windows would send one draft twice, and the older text might arrive last. Rejects once another takes the plan over. */
async function alone(scope: string, work: () => Promise<void>, options: LockOptions = {}): Promise<void> {
  if (navigator.locks) await navigator.locks.request(`tarkel:day-plan:${scope}`, options, work);
  else await work();
}

/** The engine asks whether its dialog is open. Nobody ever sees this one. */
function unseenDialog(): HTMLDialogElement {
  const dialog = document.createElement("dialog");
  dialog.open = true;
  return dialog;
}

export function createAfterwork(host: Host, open: (options: DayPlanOptions) => unknown): Afterwork {
  const engines = new Map<string, DayPlanEditorState>();
  const edited = new Set<string>();

  function show(state: DayPlanEditorState): void {
    if (engines.get(scopeOf(state.options)) !== state || !isCurrent(state)) return;
    keepDrafts(
      scopeOf(state.options),
      describeDrafts(state, () => open(state.options)),
    );
    if (!state.opening && !state.pending && !state.refused && !state.drafts.size) endEditor(state);
  }

  const view = { render: show, syncStatus: show, syncViewport() {}, enterRow() {} };

  /** False while the plan can't be read, or the workday has to send its own changes of that day first. */
  async function load(state: DayPlanEditorState): Promise<boolean> {
    state.workdayBlocked = false;
    const isFreed = await loadPlan(state, () => isCurrent(state));
    if (state.workdayBlocked) return false;
    state.opening = false;
    if (isFreed) void flush(state);
    else explainRestored(state);
    show(state);
    return true;
  }

  /** The city was taken away, say. To ask again would change nothing, and every denial costs the device its copies. */
  function isRefused(state: DayPlanEditorState, error: unknown): boolean {
    if (!(error instanceof PlanRefusal) || error.status >= 500) return false;
    for (const id of state.drafts.keys()) state.errors.set(id, { id, message: error.message });
    show(state);
    return true;
  }

  async function work(state: DayPlanEditorState): Promise<void> {
    const { signal } = state.life;
    // Without a network the plan may be long in coming.
    restoreStored(state);
    show(state);
    while (isCurrent(state) && !(await load(state).catch((error) => isRefused(state, error)))) await pause(signal);
    await ended(signal);
  }

  async function sendOn(options: DayPlanOptions): Promise<void> {
    const scope = scopeOf(options);
    if (engines.has(scope) || edited.has(scope)) return;
    const dialog = unseenDialog();
    const state = newEditor({ host, dialog, surface: dialog, view }, options);
    engines.set(scope, state);
    let isTaken = false;
    await alone(scope, () => work(state)).catch(() => {
      isTaken = true;
    });
    if (engines.get(scope) !== state) return;
    await release(scope);
    // Its turn comes again once that window has closed the plan.
    if (isTaken && !host.signal.aborted) await sendOn(options);
  }

  async function release(scope: string): Promise<void> {
    const state = engines.get(scope);
    engines.delete(scope);
    while (state?.running) await state.running;
    if (state && isCurrent(state)) endEditor(state);
    keepDrafts(scope, []);
  }

  return {
    async resume() {
      for (const options of await keptPlans(host.state.cities)) void sendOn(options);
    },
    async giveUp(options, signal) {
      const scope = scopeOf(options);
      edited.add(scope);
      signal.addEventListener("abort", () => edited.delete(scope));
      await release(scope);
      void alone(scope, () => ended(signal), { steal: true }).catch(() => undefined);
    },
  };
}
