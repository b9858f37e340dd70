// From the loading surface to the first paint: the workday's saves, the plan, what the device holds, the sources.
import type { DayPlan, DayPlanOptions } from "../../../contracts/day-plan";
import { waitAtMost } from "../../../lib/async";
import { action, flush } from "../autosave";
import { adopt } from "../drafts";
import { followQueued, RESTORED_DRAFT } from "../queued";
import { failureText, readPlan } from "../reads";
import { followRemarks, takeOverRemarks } from "../remarks";
import { isSavedPlan } from "../saved-copy";
import { commandBody, sendDirectly } from "../send";
import {
  type DayPlanEditorState,
  editable,
  hasUnconfirmed,
  isCurrent,
  isDayOpen,
  isSameActor,
  runningDay,
} from "../state";
import { prepareStored, restoreStored } from "../stored";
import { isIdle, refreshEditor } from "./refresh";

const WORKDAY_LIMIT_MS = 20_000;
const WORKDAY_ERROR_LIMIT_MS = 1000;
const OUTBOX_LIMIT_MS = 20_000;
const SOURCES_EVERY_MS = 60_000;

/** The workday writes the same day. While it holds changes that the server has not confirmed, the plan is only shown. */
async function awaitWorkday(state: DayPlanEditorState): Promise<void> {
  const bridge = globalThis.TarkelDayPlanBridge;
  if (!bridge) return;
  const isSettled = await waitAtMost(bridge.beforeOpen(state.options), WORKDAY_LIMIT_MS).catch((error: unknown) => {
    state.workdayError = failureText(error);
  });
  if (isSettled) return;
  state.workdayBlocked = true;
  state.workdayError ||=
    (await waitAtMost(bridge.getPendingSaveError(), WORKDAY_ERROR_LIMIT_MS).catch(() => "")) ||
    "Сервер не подтвердил изменения Рабочего дня. Черновик сохранён на устройстве.";
}

function mayPrepare({ plan, pending, workdayBlocked }: DayPlanEditorState): boolean {
  if (!plan || !navigator.onLine || isSavedPlan(plan) || workdayBlocked || pending) return false;
  return plan.capabilities.canPrepareWorkflow && isDayOpen(plan);
}

function keepSourcesFresh(state: DayPlanEditorState): void {
  let today = runningDay(state);
  const timer = setInterval(() => {
    // From 08:00 on «Сегодня» is another plan, also where something unsaved keeps this one from being read again.
    if (today !== runningDay(state)) {
      today = runningDay(state);
      state.view.render(state);
    }
    const isQuiet = isIdle(state) && !hasUnconfirmed(state) && !state.calculationConfirm && !document.hidden;
    if (!isQuiet || !isSameActor(state)) return;
    if (editable(state) && mayPrepare(state)) void action(state, "prepare_workflow", () => ({}), "sources");
    // Whoever may only look would otherwise go on seeing an approval that has long been withdrawn.
    else if (navigator.onLine) void refreshEditor(state, {});
  }, SOURCES_EVERY_MS);
  state.life.signal.addEventListener("abort", () => clearInterval(timer));
}

/** Without a network the device may hold this plan only as the widget read it: as "today" or "tomorrow". */
async function readForOpening({ host, options }: DayPlanEditorState): Promise<DayPlan> {
  try {
    return await readPlan(host, options);
  } catch (error) {
    for (const date of error instanceof TypeError ? ["today", "tomorrow"] : []) {
      const plan = await readPlan(host, { ...options, date }).catch(() => undefined);
      if (plan?.businessDate === options.date) return plan;
    }
    throw error;
  }
}

/** Restored drafts wait for the person, unless all that held them back was a command that has arrived since. */
export function explainRestored(state: DayPlanEditorState): void {
  const [firstDraft] = state.drafts.keys();
  if (state.pending) {
    const message = "Предыдущая отправка не получила подтверждение. Повтор проверит её без дубля.";
    state.failure = { id: state.pending.id, message };
  } else if (firstDraft !== undefined && !state.refused) {
    state.failure = { id: firstDraft, message: RESTORED_DRAFT };
    state.cardError = RESTORED_DRAFT;
  }
}

/**
 * The plan, what the device holds of it, and what became of its last command. Answers whether that command has come to its end
 * by now, so that the drafts behind it may go. `claim` is called before the device's record is read.
 */
export async function loadPlan(
  state: DayPlanEditorState,
  isWanted: () => boolean,
  claim: (options: DayPlanOptions) => unknown = () => undefined,
): Promise<boolean> {
  await Promise.all([awaitWorkday(state), prepareStored()]);
  if (!isWanted()) return false;
  const plan = await readForOpening(state);
  if (!isWanted()) return false;
  // Drafts are kept under the real date: tomorrow "today" is another plan.
  state.options = { ...state.options, date: plan.businessDate };
  await claim(state.options);
  if (!isWanted()) return false;
  restoreStored(state);
  adopt(state, plan);

  let isLaneFreed = await takeOverRemarks(state);
  const sendNext = () => {
    isLaneFreed = true;
    if (!state.opening && !state.timer) void flush(state);
  };
  await waitAtMost(followQueued(state, sendNext), OUTBOX_LIMIT_MS);
  followRemarks(state, sendNext);
  return isLaneFreed;
}

/** Ends early, with the editor still opening, once it is no longer wanted. */
export async function loadEditor(
  state: DayPlanEditorState,
  isWanted: () => boolean,
  claim: (options: DayPlanOptions) => unknown,
): Promise<void> {
  const isLaneFreed = await loadPlan(state, isWanted, claim);
  if (!isWanted()) return;
  if (mayPrepare(state)) await sendDirectly(state, commandBody(state, "prepare_workflow", {}));
  if (!isWanted() || !isCurrent(state)) return;

  state.opening = false;
  if (!isLaneFreed) explainRestored(state);
  state.view.render(state);
  keepSourcesFresh(state);
  if (isLaneFreed) void flush(state);
  else if (state.pending?.queued && navigator.onLine) void globalThis.TarkelPWA?.flushQueue();
}
