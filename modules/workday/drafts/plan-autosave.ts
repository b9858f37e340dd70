import type { StillCurrent } from "../../../contracts/globals/shell";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { asText, errorMessage } from "../../../lib/parse";
import type { JsonAnswer, Timer, WorkdayContext } from "../context";
import { isSameAmount } from "../row-codec/compare";
import { amountText } from "../row-codec/read-row";
import {
  asTransient,
  isTransientReply,
  postTimed,
  QUEUED_ON_DEVICE,
  queueOffline,
  retryPauseMs,
  SAVE_PAUSE_MS,
  TransientError,
  WAIT_FOR_QUEUE,
} from "../writes";

const PATH = "/api/work-day/plan";

/** The plan's part of a draft. */
export interface StoredPlan {
  plan: string;
  planUnsynced: boolean;
  /**
   * The amounts that would be no news to this operator: the one that the edit began from and those sent since.
   * Any other amount on the server is a colleague's.
   */
  planKnownAmounts: number[];
}

export function readStoredPlan(draft: Record<string, unknown>): StoredPlan {
  const known = Array.isArray(draft.planKnownAmounts) ? draft.planKnownAmounts : [];
  return {
    plan: asText(draft.plan),
    planUnsynced: draft.planUnsynced === true,
    planKnownAmounts: known.filter((amount) => typeof amount === "number"),
  };
}

/** Why an unconfirmed plan is not on its way. After "refused" and "conflict" it is not sent again by itself. */
interface Trouble {
  kind: "waiting" | "transient" | "refused" | "conflict";
  message: string;
}

export type PlanAutosave = ReturnType<typeof createPlanAutosave>;

/** The city's plan of the day. An edit is done only when the server has acknowledged that very amount. */
export function createPlanAutosave(context: WorkdayContext) {
  const { bridge, state, owners } = context;
  let timer: Timer | undefined;
  let inFlight: Promise<boolean> | undefined;
  /** Raised by every edit and every reset: a write speaks only for the edit that started it. */
  let generation = 0;
  let unsynced = false;
  let fromLegacyDraft = false;
  let trouble: Trouble | undefined;
  let failures = 0;
  let knownAmounts = new Set<number>();
  let colleaguesAmount: number | undefined;

  const isWritable = () => !state.dayClosedPersisted && !state.planManaged;
  const hasUnconfirmedPlan = () => unsynced && !state.planManaged;
  const blocksSync = () => unsynced || timer !== undefined || inFlight !== undefined;

  function show(text: string): void {
    state.plan = text;
    const field = context.elements.planInput;
    if (!field || field.value === text) return;
    field.value = text;
    field.ariaInvalid = isMoneyText(text) ? null : "true";
  }

  function cancelPlanDebounce(): void {
    context.clearTimer(timer);
    timer = undefined;
  }

  function sendIn(ms: number): void {
    const isCurrent = context.captureWriteOwner();
    cancelPlanDebounce();
    timer = context.setTimer(() => {
      timer = undefined;
      if (state.route === "today") void beginPlanSave(isCurrent);
    }, ms);
  }

  function markConfirmed(amount: number): void {
    cancelPlanDebounce();
    unsynced = false;
    trouble = colleaguesAmount = undefined;
    failures = 0;
    knownAmounts = new Set([amount]);
    delete state._offlinePlanClientKey;
  }

  function resetPlanSave(): void {
    generation += 1;
    inFlight = undefined;
    markConfirmed(parseMoney(state.plan));
  }

  function restore(stored: StoredPlan, isLegacy: boolean): void {
    show(stored.plan);
    resetPlanSave();
    unsynced = stored.planUnsynced;
    if (unsynced) knownAmounts = new Set(stored.planKnownAmounts);
    fromLegacyDraft = isLegacy && stored.plan.trim() !== "";
  }

  function schedulePlanSave(): boolean {
    if (state.route !== "today" || !isWritable()) return false;
    context.writeRuntime("schedulePlanSave");
    // The operator was told the colleague's amount: typing now is a decision.
    if (colleaguesAmount !== undefined) knownAmounts.add(colleaguesAmount);
    trouble = colleaguesAmount = undefined;
    fromLegacyDraft = false;
    failures = 0;
    unsynced = true;
    generation += 1;
    owners.drafts.persistDraft();
    sendIn(SAVE_PAUSE_MS);
    return true;
  }

  function report(kind: Trouble["kind"], message: string): void {
    trouble = { kind, message };
    if (kind === "conflict") cancelPlanDebounce();
    if (kind === "transient") sendIn(retryPauseMs(++failures));
    context.showRowSaveError(message);
  }

  /** Every read that moves the day's revision tells the server's amount, so that a write never passes over it unseen. */
  function takeServerPlan(amount: number): void {
    if (!unsynced) {
      knownAmounts = new Set([amount]);
      if (!fromLegacyDraft && !blocksSync() && !isSameAmount(state.plan, amount)) show(amountText(amount));
    } else if (!isWritable()) {
      show(amountText(amount));
      resetPlanSave();
    } else if (!inFlight && isSameAmount(state.plan, amount)) {
      markConfirmed(amount);
    } else if (amount !== 0 && !knownAmounts.has(amount) && !isSameAmount(state.plan, amount)) {
      if (colleaguesAmount === amount) return;
      colleaguesAmount = amount;
      const theirs = bridge.formatMoney(amount);
      report(
        "conflict",
        `План дня изменили параллельно: на сервере ${theirs}. Твоя сумма не отправлена — впиши план ещё раз.`,
      );
    }
  }

  /** Sends a plan that was restored from the draft or left waiting, unless it needs the operator. */
  function retryPlan(): void {
    const needsOperator = trouble?.kind === "refused" || trouble?.kind === "conflict";
    if (hasUnconfirmedPlan() && !needsOperator && !inFlight && timer === undefined && !state._offlinePlanClientKey) {
      sendIn(SAVE_PAUSE_MS);
    }
  }

  async function send(amount: number, isIntent: StillCurrent): Promise<JsonAnswer | undefined> {
    await owners.settlement.ensureBusinessDayId(context.getActiveWorkdayScope(), isIntent);
    const hasQueue = await context.workdayHasQueuedOperations().catch(asTransient);
    if (!isIntent() || !isWritable() || trouble?.kind === "conflict") return undefined;
    context.writeRuntime("savePlan");
    // A direct write never overtakes the queued ones of its day.
    if (hasQueue && !context.offlineDayReady()) throw new TransientError(WAIT_FOR_QUEUE);
    knownAmounts.add(amount);
    owners.drafts.persistDraft();
    const body = { day_id: state.dayId, plan: amount, expectedRevision: state.dayRevision };
    const answer = context.offlineDayReady()
      ? queueOffline(context, { path: PATH, body, operation: "workday.plan", title: "План рабочего дня" })
      : postTimed(context, PATH, body);
    return answer.catch(asTransient);
  }

  /** Only a read can tell a colleague's plan from our own write whose answer was lost. */
  async function handleRefusal({ response, data }: JsonAnswer, isIntent: StillCurrent): Promise<false> {
    const message = data.error || "План дня изменился параллельно. Проверьте данные и повторите сохранение.";
    const refusedRevision = state.dayRevision;
    if (response.status !== 409)
      throw isTransientReply(response.status, data) ? new TransientError(message) : new Error(message);
    await owners.merge.compareWithServer();
    if (state.dayRevision === refusedRevision) throw new TransientError(message);
    if (isIntent() && trouble?.kind !== "conflict") sendIn(SAVE_PAUSE_MS);
    return false;
  }

  async function savePlan(isCurrent: StillCurrent): Promise<boolean> {
    const started = generation;
    const isIntent = () => isCurrent() && generation === started;
    try {
      context.writeRuntime("savePlan");
      if (!isMoneyText(state.plan)) throw new Error("План дня указан не числом. Исправь сумму, чтобы сохранить его");
      if (!bridge.isOnline() && !context.offlineDayReady() && !owners.merge.wasServerJustReached()) {
        trouble = { kind: "waiting", message: "Нет связи с сервером. План сохранён в черновике на устройстве." };
        bridge.setWorkdaySaveState("error");
        return false;
      }
      const amount = parseMoney(state.plan);
      const answer = await send(amount, isIntent);
      if (!answer || !isCurrent()) return false;
      const { response, data } = answer;
      if (data.queued === true) {
        state._offlinePlanClientKey = asText(data.clientKey);
        trouble = { kind: "waiting", message: QUEUED_ON_DEVICE };
        bridge.setWorkdaySaveState("pending");
        return true;
      }
      if (!response.ok || data.ok !== true) return await handleRefusal(answer, isIntent);
      if (typeof data.revision === "number") state.dayRevision = data.revision;
      if (isIntent()) markConfirmed(amount);
      owners.drafts.persistDraft();
      owners.merge.noteAcknowledgedWrite();
      context.showSaveState("saved");
      return true;
    } catch (error) {
      const message = errorMessage(error, "Не удалось сохранить план дня");
      const isExplained = trouble?.kind === "conflict";
      if (isIntent() && !isExplained) report(error instanceof TransientError ? "transient" : "refused", message);
      return false;
    }
  }

  /** One write at a time; an edit made meanwhile gets its own right after it. */
  function beginPlanSave(isCurrent = context.captureWriteOwner()): Promise<boolean> {
    if (!isCurrent()) return Promise.resolve(false);
    if (inFlight) return inFlight;
    cancelPlanDebounce();
    if (!unsynced || !isWritable() || trouble?.kind === "conflict") return Promise.resolve(!hasUnconfirmedPlan());
    const started = generation;
    const write = savePlan(isCurrent).then((isSaved) => {
      if (inFlight !== write) return isSaved;
      inFlight = undefined;
      return unsynced && generation !== started ? beginPlanSave(isCurrent) : isSaved;
    });
    inFlight = write;
    return write;
  }

  return {
    schedulePlanSave,
    beginPlanSave,
    retryPlan,
    takeServerPlan,
    resetPlanSave,
    cancelPlanDebounce,
    restore,
    stored: (): StoredPlan => ({ plan: state.plan, planUnsynced: unsynced, planKnownAmounts: [...knownAmounts] }),
    isLegacyRecovery: () => fromLegacyDraft,
    hasUnconfirmedPlan,
    hasPendingPlanWrites: () => timer !== undefined || inFlight !== undefined || hasUnconfirmedPlan(),
    hasPlanFailed: () => hasUnconfirmedPlan() && trouble !== undefined && trouble.message !== QUEUED_ON_DEVICE,
    pendingPlanError: () =>
      unsynced ? (trouble?.message ?? "План Рабочего дня ещё не подтверждён. Черновик сохранён на устройстве.") : "",
  };
}
