import type { StillCurrent } from "../../../contracts/globals/shell";
import type { OutboxEntry, WriteBody } from "../../../contracts/outbox";
import type { Reply } from "../../../contracts/reply";
import { retryPauseMs } from "../../../lib/async";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { asNumber, asText, errorMessage } from "../../../lib/parse";
import { hasBeenRefused, isPlan, offlineDayReady, refusalOf, stillGoing } from "../commands/outbox";
import type { JsonAnswer, Timer, WorkdayContext } from "../context";
import { showSaveState } from "../controller/painting";
import { isSameAmount } from "../row-codec/compare";
import { amountText } from "../row-codec/read-row";
import {
  asTransient,
  BEHIND_REFUSED,
  formatMoney,
  isTransientReply,
  postTimed,
  QUEUED_ON_DEVICE,
  queueOffline,
  SAVE_PAUSE_MS,
  showNotice,
  TransientError,
  typedMoney,
  WAIT_FOR_QUEUE,
} from "../writes";
import type { StoredPlan } from "./stored-plan";

const PATH = "/api/work-day/plan";

/**
 * Why an unconfirmed plan is not on its way. After "refused" and "conflict" it is not sent again by itself. "queued",
 * "delayed" and "failed" are said of its command in the outbox.
 */
interface Trouble {
  kind: "waiting" | "transient" | "refused" | "conflict" | "queued" | "delayed" | "failed";
  message: string;
}

export interface SaveNote {
  message: string;
  /** "queue": the server refused the command, and it has to be taken out of the device's queue. */
  waitsFor: "server" | "operator" | "queue";
}

export type PlanAutosave = ReturnType<typeof createPlanAutosave>;

/** The city's plan of the day. An edit is done only when the server has acknowledged that very amount. */
export function createPlanAutosave(context: WorkdayContext) {
  const { host, view, state, owners } = context;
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
  let typedAt: number | undefined;
  /** The amount of the command that `state._offlinePlanClientKey` names. */
  let queuedAmount = 0;
  /** What the server showed while that command waited. It may be the command's own doing, or about to be. */
  let unjudgedAmount: number | undefined;
  /** Nothing is sent after a refused command before a read has told what made the server refuse it. */
  let mustCompare = false;

  /** Direct writes that the page gave up on. Typing the old amount back moves no revision, so they can still land. */
  const unansweredAmounts = new Set<number>();

  const isWritable = () => !state.dayClosedPersisted && !state.planManaged;
  const hasUnconfirmedPlan = () => unsynced && !state.planManaged;
  const isQueued = () => state._offlinePlanClientKey !== undefined && isSameAmount(state.plan, queuedAmount);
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
    unsynced = mustCompare = false;
    trouble = colleaguesAmount = typedAt = unjudgedAmount = undefined;
    failures = 0;
    knownAmounts = new Set([amount]);
    delete state._offlinePlanClientKey;
  }

  function resetPlanSave(): void {
    generation += 1;
    inFlight = undefined;
    unansweredAmounts.clear();
    markConfirmed(parseMoney(state.plan));
  }

  function noteQueued(key: string, amount: number): void {
    state._offlinePlanClientKey = key;
    queuedAmount = amount;
    trouble = { kind: "queued", message: QUEUED_ON_DEVICE };
  }

  function stored(): StoredPlan {
    const key = state._offlinePlanClientKey;
    return {
      plan: state.plan,
      planUnsynced: unsynced,
      planKnownAmounts: [...knownAmounts],
      planTypedAt: typedAt,
      planServerAmount: unjudgedAmount ?? colleaguesAmount,
      planCommand: key ? { key, amount: queuedAmount } : undefined,
    };
  }

  /** What the same person typed in another tab is no colleague's plan. */
  function noteOtherTab({ plan, planKnownAmounts }: StoredPlan): void {
    for (const amount of [parseMoney(plan), ...planKnownAmounts]) knownAmounts.add(amount);
  }

  function restore(stored: StoredPlan, isLegacy: boolean): void {
    show(stored.plan);
    resetPlanSave();
    unsynced = stored.planUnsynced;
    if (unsynced) {
      knownAmounts = new Set(stored.planKnownAmounts);
      typedAt = stored.planTypedAt;
      unjudgedAmount = stored.planServerAmount;
      if (stored.planCommand) noteQueued(stored.planCommand.key, stored.planCommand.amount);
    }
    fromLegacyDraft = isLegacy && stored.plan.trim() !== "";
  }

  function schedulePlanSave(): boolean {
    if (state.route !== "today" || !isWritable()) return false;
    context.demandWriteRight();
    // The operator was told the colleague's amount: typing now is a decision.
    if (colleaguesAmount !== undefined) knownAmounts.add(colleaguesAmount);
    trouble = colleaguesAmount = undefined;
    fromLegacyDraft = false;
    failures = 0;
    unsynced = true;
    typedAt = context.now();
    generation += 1;
    owners.drafts.persistDraft();
    sendIn(SAVE_PAUSE_MS);
    return true;
  }

  function report(kind: Trouble["kind"], message: string): void {
    const isRepeat = message === BEHIND_REFUSED && trouble?.message === message;
    trouble = { kind, message };
    if (kind === "conflict") cancelPlanDebounce();
    if (kind === "transient") sendIn(retryPauseMs(++failures));
    if (!isRepeat) view.reportSaveError(host, message);
  }

  /** Every read that moves the day's revision tells the server's amount, so that a write never passes over it unseen. */
  function takeServerPlan(amount: number): void {
    mustCompare = false;
    const hasLandedLate = unansweredAmounts.delete(amount) && !isSameAmount(state.plan, amount);
    if (hasLandedLate && !unsynced && isWritable()) {
      // Not simply saved again: a colleague who entered the same on purpose looks no different.
      unsynced = true;
      typedAt = context.now();
      watchForColleague(amount);
    } else if (!unsynced) {
      knownAmounts = new Set([amount]);
      if (!fromLegacyDraft && !blocksSync() && !isSameAmount(state.plan, amount)) show(amountText(amount));
    } else if (!isWritable()) {
      // Of a closed day the one who admits it tells, together with the rows.
      if (state.planManaged && !state.dayClosedPersisted && !isSameAmount(state.plan, amount))
        tellOfManagedPlan(amount);
      show(amountText(amount));
      resetPlanSave();
    } else if (state._offlinePlanClientKey) {
      unjudgedAmount = amount;
    } else if (!inFlight && isSameAmount(state.plan, amount)) {
      markConfirmed(amount);
    } else watchForColleague(amount);
  }

  /** Typed before the day was known, or before somebody else set the target in the day plan. */
  function tellOfManagedPlan(amount: number): void {
    const sums = [`В плане города — ${formatMoney(host, amount)}`, `Ты вписал — ${typedMoney(host, state.plan)}`];
    const advice = "Чтобы изменить сумму, открой план города и впиши её там.";
    showNotice(host, "Твой план дня не сохранён: он уже задан в плане города", sums, advice);
  }

  function watchForColleague(amount: number): void {
    unjudgedAmount = undefined;
    const isNews = amount !== 0 && !knownAmounts.has(amount) && !isSameAmount(state.plan, amount);
    const isTold = trouble?.kind === "conflict" && colleaguesAmount === amount;
    if (!isNews || isTold) return;
    colleaguesAmount = amount;
    const theirs = formatMoney(host, amount);
    report(
      "conflict",
      `План дня изменили параллельно: на сервере ${theirs}. Твоя сумма не отправлена — впиши план ещё раз.`,
    );
  }

  function takePlanReceipt(command: WriteBody, receipt: Reply): void {
    const amount = asNumber(command.plan);
    knownAmounts.add(amount);
    if (state._offlinePlanClientKey !== command.clientKey) return;
    // A write that is being queued just now would follow this one, and may carry another amount.
    const isSettled = isQueued() && !inFlight;
    delete state._offlinePlanClientKey;
    if (state.dayRevision !== undefined) state.dayRevision = Math.max(state.dayRevision, asNumber(receipt.revision));
    if (trouble?.kind !== "conflict") trouble = undefined;
    if (isSettled) markConfirmed(amount);
    else retryPlan();
  }

  function takePlanRemoval(): void {
    delete state._offlinePlanClientKey;
    mustCompare = true;
    if (trouble?.kind !== "conflict") trouble = undefined;
    void owners.merge.compareWithServer().then(retryPlan);
  }

  /** Behind a refused plan it is stuck until somebody has taken that one out. */
  function showPlanCommand(entry: OutboxEntry, isStuck: boolean): boolean {
    const before = trouble?.kind;
    const message = hasBeenRefused(entry) ? refusalOf(entry) : BEHIND_REFUSED;
    if (isStuck && before !== "transient") trouble = { kind: "failed", message };
    else if (isQueued()) trouble = { kind: entry.attempts ? "delayed" : "queued", message: QUEUED_ON_DEVICE };
    return trouble?.kind !== before;
  }

  /** What stands under the plan's field; nothing while the plan is confirmed or simply on its way. */
  function planNote(): SaveNote | undefined {
    // Online a command is confirmed in a moment, and a note would only blink.
    if (!hasUnconfirmedPlan() || !trouble || (trouble.kind === "queued" && context.isOnline())) return undefined;
    const { kind, message } = trouble;
    if (kind === "failed" || message === BEHIND_REFUSED) return { message, waitsFor: "queue" };
    return { message, waitsFor: kind === "refused" || kind === "conflict" ? "operator" : "server" };
  }

  /** Sends a plan that was restored from the draft or left waiting, unless it needs the operator. */
  function retryPlan(): void {
    const needsOperator = trouble?.kind === "refused" || trouble?.kind === "conflict";
    if (hasUnconfirmedPlan() && !needsOperator && !inFlight && timer === undefined && !isQueued())
      sendIn(SAVE_PAUSE_MS);
  }

  async function send(amount: number, isIntent: StillCurrent): Promise<JsonAnswer | undefined> {
    await owners.settlement.ensureBusinessDayId(context.getActiveWorkdayScope(), isIntent);
    if (mustCompare) await owners.merge.compareWithServer();
    const commands = await owners.commands.ofDay().catch(asTransient);
    if (isIntent() && unjudgedAmount !== undefined) watchForColleague(unjudgedAmount);
    if (!isIntent() || !isWritable() || trouble?.kind === "conflict") return undefined;
    context.demandWriteRight();
    if (commands.some((entry) => isPlan(entry) && hasBeenRefused(entry))) throw new TransientError(BEHIND_REFUSED);
    const hasQueue = stillGoing(commands).length > 0;
    // A direct write never overtakes the queued ones of its day.
    if (hasQueue && !offlineDayReady(context)) throw new TransientError(WAIT_FOR_QUEUE);
    knownAmounts.add(amount);
    owners.drafts.persistDraft();
    const body = { day_id: state.dayId, plan: amount, expectedRevision: state.dayRevision };
    const sendDirectly = () =>
      postTimed(context, PATH, body).catch((error) => {
        unansweredAmounts.add(amount);
        return asTransient(error);
      });
    if (!offlineDayReady(context)) return sendDirectly();
    // A device with no room for the command must not keep the plan from a server that is within reach.
    return queueOffline(context, { path: PATH, body, operation: "workday.plan", title: "План рабочего дня" }).catch(
      (error) => (!hasQueue && context.isOnline() && isIntent() ? sendDirectly() : asTransient(error)),
    );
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
      context.demandWriteRight();
      if (!isMoneyText(state.plan)) throw new Error("План дня указан не числом. Исправь сумму, чтобы сохранить его");
      if (!context.isOnline() && !offlineDayReady(context) && !owners.merge.wasServerJustReached()) {
        await context.draftsKept();
        if (!isIntent() || !unsynced) return false;
        trouble = { kind: "waiting", message: "Нет связи с сервером. План сохранён в черновике на устройстве." };
        view.setWorkdaySaveState("error");
        return false;
      }
      const amount = parseMoney(state.plan);
      const answer = await send(amount, isIntent);
      if (!answer || !isCurrent()) return false;
      const { response, data } = answer;
      if (data.queued === true) {
        noteQueued(asText(data.clientKey), amount);
        owners.drafts.persistDraft();
        showSaveState(context, "pending");
        return true;
      }
      if (!response.ok || data.ok !== true) return await handleRefusal(answer, isIntent);
      if (typeof data.revision === "number") state.dayRevision = data.revision;
      if (isIntent()) markConfirmed(amount);
      owners.merge.noteAcknowledgedWrite();
      owners.drafts.persistDraft();
      showSaveState(context, "saved");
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
    if (isQueued()) {
      owners.commands.follow();
      return Promise.resolve(true);
    }
    const started = generation;
    const write = savePlan(isCurrent).then((isSaved) => {
      if (inFlight !== write) return isSaved;
      inFlight = undefined;
      view.refreshSummary();
      // Its command may have ended before the plan knew the key.
      owners.commands.follow();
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
    takePlanReceipt,
    takePlanRemoval,
    showPlanCommand,
    planNote,
    noteOtherTab,
    cancelPlanDebounce,
    restore,
    stored,
    isLegacyRecovery: () => fromLegacyDraft,
    /** The amount on screen, unless an older version's draft shows it and nobody has edited it. */
    planToClose() {
      const [serversAmount] = knownAmounts;
      return (fromLegacyDraft && serversAmount) || parseMoney(state.plan);
    },
    hasUnconfirmedPlan,
    hasPendingPlanWrites: () => timer !== undefined || inFlight !== undefined || hasUnconfirmedPlan(),
    hasPlanFailed: () => hasUnconfirmedPlan() && trouble !== undefined && trouble.message !== QUEUED_ON_DEVICE,
    pendingPlanError: () =>
      unsynced ? (trouble?.message ?? "План Рабочего дня ещё не подтверждён. Черновик сохранён на устройстве.") : "",
  };
}
