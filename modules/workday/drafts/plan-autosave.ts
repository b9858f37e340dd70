import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import { retryPauseMs } from "../../../lib/async";
import { isMoneyText, parseMoney } from "../../../lib/domain/money";
import { asText, errorMessage } from "../../../lib/parse";
import { hasBeenRefused, isPlan, offlineDayReady, stillGoing } from "../commands/outbox";
import type { JsonAnswer, Timer, WorkdayContext } from "../context";
import { showSaveState } from "../controller/painting";
import { isSameAmount } from "../row-codec/compare";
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
import { type CommandEvent, isUnconfirmed, mustLeave, NO_PLAN, next, type Plan, type PlanEvent } from "./plan-state";

const PATH = "/api/work-day/plan";
const NO_LINE = "Нет связи с сервером. План сохранён в черновике на устройстве.";

export interface SaveNote {
  message: string;
  /** "queue": the server refused the command, and it has to be taken out of the device's queue. */
  waitsFor: "server" | "operator" | "queue";
}

export type PlanAutosave = ReturnType<typeof createPlanAutosave>;

/** Sends the city's plan of the day and tells what became of it, as `plan-state.ts` decides. */
export function createPlanAutosave(context: WorkdayContext) {
  const { host, view, state, parts } = context;
  let plan = NO_PLAN;
  let timer: Timer | undefined;
  /** The plan's writes, and the reads that tell why one came to nothing, go one after the other. */
  let lastTurn: Promise<unknown> = Promise.resolve();

  const isWritable = () => !state.dayClosedPersisted && !state.planManaged;
  const isCutOff = () => !context.isOnline() && !offlineDayReady(context) && !parts.merge.wasServerJustReached();
  const currentPlan = (): Plan => ({ ...plan, text: state.plan });
  const hasUnconfirmedPlan = () => isUnconfirmed(plan) && !state.planManaged;

  function setPlan(news: Plan): void {
    plan = news;
    state.plan = news.text;
    const field = context.elements.planInput;
    if (!field || field.value === news.text) return;
    field.value = news.text;
    field.ariaInvalid = isMoneyText(news.text) ? null : "true";
  }

  function trouble(): string | undefined {
    if (plan.stage === "queued") return plan.trouble ?? QUEUED_ON_DEVICE;
    if (plan.stage !== "conflict") return plan.trouble;
    const theirs = formatMoney(host, plan.base);
    return `План дня изменили параллельно: на сервере ${theirs}. Твоя сумма не отправлена — впиши план ещё раз.`;
  }

  function take(event: PlanEvent): void {
    const before = trouble();
    setPlan(next(currentPlan(), event));
    const now = trouble();
    // Of its commands the outbox tells.
    if (!now || now === before || plan.stage === "queued") return;
    if (now === NO_LINE) view.setWorkdaySaveState("error");
    else view.reportSaveError(host, now);
  }

  /** What stands under the plan's field; nothing while the plan is confirmed or simply on its way. */
  function planNote(): SaveNote | undefined {
    const message = trouble();
    if (!message || !hasUnconfirmedPlan()) return undefined;
    // Online a command is confirmed in a moment, and a note would only blink.
    if (message === QUEUED_ON_DEVICE && !plan.failures && context.isOnline()) return undefined;
    if (plan.stage === "refused" || plan.stage === "conflict") return { message, waitsFor: "operator" };
    const isStuck = message === BEHIND_REFUSED || (plan.stage === "queued" && plan.trouble);
    return { message, waitsFor: isStuck ? "queue" : "server" };
  }

  function sendIn(ms: number): void {
    const isCurrent = context.captureWriteOwner();
    context.clearTimer(timer);
    timer = context.setTimer(() => {
      timer = undefined;
      // Behind another write its turn comes later, and somebody may be typing again.
      if (state.route === "today") void savePlan(isCurrent, () => timer === undefined);
    }, ms);
  }

  function schedulePlanSave(): boolean {
    if (state.route !== "today" || !isWritable()) return false;
    context.demandWriteRight();
    take({ kind: "typed", at: context.now() });
    parts.drafts.persistDraft();
    sendIn(SAVE_PAUSE_MS);
    return true;
  }

  /** Sends what was restored from the draft or left waiting. */
  function retryPlan(): void {
    if (plan.stage === "typed" && timer === undefined) sendIn(SAVE_PAUSE_MS);
  }

  function inTurn(work: () => Promise<unknown>): Promise<unknown> {
    lastTurn = lastTurn.then(work, work);
    return lastTurn;
  }

  /** What is typed while it is on its way leaves by the next one. */
  function savePlan(isCurrent = context.captureWriteOwner(), isWhole = () => true): Promise<unknown> {
    return inTurn(async () => {
      if (!isCurrent() || !isWritable() || !isWhole()) return;
      if (mustLeave(plan)) {
        await write(state.plan, isCurrent);
        view.refreshSummary();
      }
      // Its command may have ended before the plan knew the key.
      parts.commands.follow();
    });
  }

  async function write(text: string, isCurrent: StillCurrent): Promise<void> {
    try {
      const answer = await send(text, isCurrent);
      if (!answer) return;
      if (isCurrent()) await takeAnswer(text, answer);
      else take({ kind: "failed", text });
    } catch (error) {
      const isFinal = !(error instanceof TransientError);
      const isOffline = !isFinal && isCutOff();
      // The draft is named only once a killed browser would still have it.
      if (isOffline) await context.draftsKept();
      const message = isOffline ? NO_LINE : errorMessage(error, "Не удалось сохранить план дня");
      take({ kind: "failed", text, trouble: isCurrent() ? message : undefined, isFinal });
      if (plan.stage === "typed" && plan.trouble && !isOffline) sendIn(retryPauseMs(plan.failures));
    }
  }

  /** Nothing when this text need not leave after all. */
  async function send(text: string, isCurrent: StillCurrent): Promise<JsonAnswer | undefined> {
    context.demandWriteRight();
    if (!isMoneyText(text)) throw new Error("План дня указан не числом. Исправь сумму, чтобы сохранить его");
    if (isCutOff()) throw new TransientError(NO_LINE);
    await parts.settlement.ensureBusinessDayId(context.getActiveWorkdayScope(), isCurrent);
    const commands = await parts.commands.ofDay().catch(asTransient);
    // What has been typed meanwhile has a pause of its own.
    if (!isCurrent() || !isWritable() || !mustLeave(plan) || state.plan !== text) return undefined;
    if (commands.some((entry) => isPlan(entry) && hasBeenRefused(entry))) throw new TransientError(BEHIND_REFUSED);
    const hasQueue = stillGoing(commands).length > 0;
    // A direct write never overtakes the queued ones of its day.
    if (hasQueue && !offlineDayReady(context)) throw new TransientError(WAIT_FOR_QUEUE);
    const amount = parseMoney(text);
    take({ kind: "leaves", amount });
    parts.drafts.persistDraft();
    const body = { day_id: state.dayId, plan: amount, expectedRevision: plan.revision };
    const sendDirectly = () => postTimed(context, PATH, body).catch(asTransient);
    if (!offlineDayReady(context)) return sendDirectly();
    // A device with no room for the command must not keep the plan from a server that is within reach.
    const command = { path: PATH, body, operation: "workday.plan", title: "План рабочего дня" };
    return queueOffline(context, { ...command, insteadOf: plan.command?.key }).catch((error) =>
      !hasQueue && context.isOnline() && isCurrent() ? sendDirectly() : asTransient(error),
    );
  }

  async function takeAnswer(text: string, { response, data }: JsonAnswer): Promise<void> {
    const amount = parseMoney(text);
    const isQueued = data.queued === true;
    if (!isQueued && !(response.ok && data.ok === true)) return takeRefusal(text, response.status, data);
    if (isQueued) take({ kind: "queued", command: { key: asText(data.clientKey), amount } });
    else {
      if (typeof data.revision === "number") state.dayRevision = data.revision;
      take({ kind: "saved", amount, revision: state.dayRevision });
      parts.merge.noteAcknowledgedWrite();
    }
    parts.drafts.persistDraft();
    showSaveState(context, isQueued ? "pending" : "saved");
  }

  async function takeRefusal(text: string, status: number, data: Reply): Promise<void> {
    const message = data.error || "План дня изменился параллельно. Проверьте данные и повторите сохранение.";
    if (status !== 409) throw isTransientReply(status, data) ? new TransientError(message) : new Error(message);
    take({ kind: "failed", text });
    const { revision } = plan;
    // Only a read can tell a colleague's plan from our own write whose answer was lost.
    await parts.merge.compareWithServer();
    if (plan.revision === revision) throw new TransientError(message);
  }

  /** Typed before the day was known, or before somebody else set the target in the day plan. */
  function tellOfManagedPlan(amount: number): void {
    const sums = [`В плане города — ${formatMoney(host, amount)}`, `Ты вписал — ${typedMoney(host, state.plan)}`];
    const advice = "Чтобы изменить сумму, открой план города и впиши её там.";
    showNotice(host, "Твой план дня не сохранён: он уже задан в плане города", sums, advice);
  }

  /** Every read that moves the day's revision tells the server's amount. */
  function takeServerPlan(amount: number): void {
    // Of a closed day the one who admits it tells, together with the rows.
    const isOverruled = isUnconfirmed(plan) && state.planManaged && !state.dayClosedPersisted;
    if (isOverruled && !isSameAmount(state.plan, amount)) tellOfManagedPlan(amount);
    take({ kind: "read", amount, revision: state.dayRevision, isWritable: isWritable() });
  }

  /** What the outbox says of the plan's commands. Answers whether the plan has something new to say. */
  function takePlanCommand(event: CommandEvent): boolean {
    const before = planNote()?.message;
    take(event);
    // Nothing is sent again before a read has told what made the server refuse it.
    if (event.kind === "removed") void inTurn(parts.merge.compareWithServer);
    retryPlan();
    return planNote()?.message !== before;
  }

  return {
    currentPlan,
    schedulePlanSave,
    savePlan,
    retryPlan,
    takeServerPlan,
    takePlanCommand,
    planNote,
    hasUnconfirmedPlan,
    /** Whoever leaves the screen leaves nothing behind that only the draft holds. */
    isPlanSafe: () => !hasUnconfirmedPlan() || plan.stage === "queued",
    hasPlanFailed: () => hasUnconfirmedPlan() && ![undefined, QUEUED_ON_DEVICE].includes(trouble()),
    pendingPlanError: () =>
      hasUnconfirmedPlan()
        ? (trouble() ?? "План Рабочего дня ещё не подтверждён. Черновик сохранён на устройстве.")
        : "",
    /** The amount on screen, unless an older version's draft shows it and nobody has edited it. */
    planToClose: () => (plan.stage === "recovered" && plan.base) || parseMoney(state.plan),
    restorePlan(stored: Plan) {
      context.clearTimer(timer);
      timer = undefined;
      lastTurn = Promise.resolve();
      setPlan(stored);
    },
    noteOtherTab: (other: Plan) => take({ kind: "otherTab", plan: other }),
  };
}
