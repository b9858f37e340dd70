import type { StillCurrent } from "../../../contracts/globals/shell";
import type { Reply } from "../../../contracts/reply";
import type { WorkdayReadStatus } from "../../../contracts/workday";
import { asNumber } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { render, showSaveState } from "../controller/painting";
import { readDay } from "../day-read";
import { typingPause } from "../view/keystroke";
import { admitDay } from "./admit-day";
import { createReadDisplay } from "./read-display";

const READ_LIMIT_MS = 15_000;
const STALE_AFTER_MS = 120_000;
const JUST_REACHED_MS = 8000;

interface Merge {
  result: Promise<boolean>;
  isCurrent: StillCurrent;
}

/** The one door through which the server's state of the day reaches the screen: one read at a time. */
export function createMerge(context: WorkdayContext) {
  const { view, state, parts } = context;
  const display = createReadDisplay(context);
  let running: (Merge & { controller: AbortController }) | undefined;
  let forced: (Merge & { key: string }) | undefined;
  let lastContactAt: number | undefined;
  let painted: { entry: WorkdayReadStatus; reply: Reply; rows: string; facts: unknown[] } | undefined;

  /** A snapshot asked for before a write was acknowledged may lack that write, and is dropped unseen. */
  function captureMerge(): { key: string; isCurrent: StillCurrent } {
    const read = display.captureWorkdayReadContext();
    const generation = context.getWorkdayAckGeneration();
    return {
      key: `${read.key}|${generation}`,
      isCurrent: () =>
        context.getWorkdayAckGeneration() === generation && context.isActiveWorkdayScope() && read.current(),
    };
  }

  function isInCardField(): boolean {
    return document.activeElement?.matches("[data-row-id] :is(input, select, textarea)") === true;
  }

  function renderMerged(hasJustClosed = false): void {
    state._workdayStructureRefreshPending = isInCardField() && !hasJustClosed;
    if (state._workdayStructureRefreshPending) view.refreshSummary();
    else render(context, { persistDraft: false, isNews: true });
  }

  function showFailure(entry: WorkdayReadStatus): void {
    display.finish(entry, "error");
    const isOld = lastContactAt !== undefined && context.now() - lastContactAt >= STALE_AFTER_MS;
    const isQuiet = state.route === "today" && !state.dayClosedPersisted && parts.rowCommands.timerCount() === 0;
    if (isOld && isQuiet && !parts.settlement.hasPendingWorkdayWrites()) view.setWorkdaySaveState("stale");
    view.refreshSummary();
  }

  /** Every reply renews the lease, which is not on screen. */
  function isSameDay(one: Reply, other: Reply): boolean {
    const withoutLease = ({ offlineOperations, ...day }: Reply) => JSON.stringify(day);
    return one === other || withoutLease(one) === withoutLease(other);
  }

  /** With the rows and the plan, all that the day's read gives the screen. */
  function dayFacts(): unknown[] {
    const { dayId, dayRevision, dayStatus, planManaged, dayFinance, addonDay, deletedShifts, dayRates } = state;
    return [
      dayId,
      dayRevision,
      dayStatus,
      planManaged,
      dayFinance,
      addonDay,
      deletedShifts,
      dayRates,
      state._dayOfflineContext,
    ];
  }

  /** Most reads bring the very day that stands here untouched: to lay it under the rows again would change nothing. */
  function isHeldAlready(entry: WorkdayReadStatus, reply: Reply): boolean {
    if (painted?.entry !== entry || painted.reply !== reply || reply.offlineSavedAt) return false;
    const { facts, rows } = painted;
    return (
      dayFacts().every((fact, index) => fact === facts[index]) &&
      // Whether an unanswered save still counts is a matter of time.
      !state.rows.some((row) => row._unansweredSaves) &&
      rows === JSON.stringify([state.rows, state.plan])
    );
  }

  function showDay(entry: WorkdayReadStatus, reply: Reply, duelGeneration: number): boolean {
    const wasClosed = state.dayClosedPersisted;
    const wasAtRest = entry.status === "ready" && entry.snapshotOwnerCurrent();
    const isRepeated = wasAtRest && isHeldAlready(entry, reply);
    if (isRepeated) void context.nextPaint().then(() => parts.drafts.followOtherTabs(entry.scope));
    else admitDay(context, reply, entry.scope);
    parts.reads.admitDayDuels(reply, duelGeneration);
    if (!isRepeated) {
      entry.offlineSavedAt = asNumber(reply.offlineSavedAt) || undefined;
      if (state.dayFinance) display.bindFinance(entry, state.dayFinance);
    }
    display.finish(entry, "ready");
    parts.rowCommands.retryTransientRows();
    parts.drafts.retryPlan();
    parts.commands.follow();
    if (!entry.offlineSavedAt) lastContactAt = context.now();
    showSaveState(context, entry.offlineSavedAt ? "saved-copy" : "loaded");

    if (isRepeated) return true;
    const before = painted;
    painted = { entry, reply, rows: JSON.stringify([state.rows, state.plan]), facts: dayFacts() };
    const isOnScreen = wasAtRest && before?.entry === entry && before.rows === painted.rows;
    if (isOnScreen && isSameDay(before.reply, reply)) return !entry.offlineSavedAt;
    renderMerged(state.dayClosedPersisted && !wasClosed);
    view.updateDayStatusBadge(state.dayStatus, state.rows.filter((row) => row.savedId !== null).length);
    view.updateFinanceMetrics();
    return !entry.offlineSavedAt;
  }

  async function merge(isCurrent: StillCurrent, signal: AbortSignal): Promise<boolean> {
    const duelGeneration = parts.reads.duelsGeneration();
    const held = state._workdayReadStatus;
    const showsSomething = state.rows.length > 0 || state.plan.trim() !== "" || state.dayId !== null;
    const entry = held?.current() ? held : display.beginWorkdayReadDisplay(showsSomething);
    // A read that fails is an everyday thing in the street: the status line tells it, not the console.
    const leftAt = performance.now();
    const reply = await readDay(context, signal, READ_LIMIT_MS).catch(() => undefined);
    if (!isCurrent()) return false;
    // Coming back to the screen meanwhile begins a new entry; this answer is as good for that one.
    const latest = state._workdayReadStatus?.current() ? state._workdayReadStatus : entry;
    if (reply) {
      latest.leftAt = leftAt;
      return showDay(latest, reply, duelGeneration);
    }
    showFailure(latest);
    return false;
  }

  function run(): Promise<boolean> {
    const { isCurrent } = captureMerge();
    if (!isCurrent()) return Promise.resolve(false);
    const controller = new AbortController();
    const result = merge(isCurrent, controller.signal)
      .catch((error) => {
        console.warn("[workday merge]", error);
        return false;
      })
      .finally(() => {
        if (running?.result === result) running = undefined;
      });
    running = { result, isCurrent, controller };
    return result;
  }

  /** Waits for the read that is already on its way and then reads once more; later callers share that read. */
  function runForced(): Promise<boolean> {
    const { key, isCurrent } = captureMerge();
    if (forced?.key === key && forced.isCurrent()) return forced.result;
    // Nobody should wait for an answer that will be dropped anyway.
    if (running && !running.isCurrent()) running.controller.abort();
    const result = Promise.resolve(running?.result)
      .then(() => isCurrent() && run())
      .finally(() => {
        if (forced?.result === result) forced = undefined;
      });
    forced = { key, isCurrent, result };
    return result;
  }

  /** Never rejects. True when a fresh snapshot of the day was admitted. */
  function mergeServerShifts(force = false): Promise<boolean> {
    if (!state.date) return Promise.resolve(false);
    return force ? runForced() : ((forced ?? running)?.result ?? run());
  }

  /** A forced merge that reads again when another write's acknowledgement retired it: false means no contact. */
  async function compareWithServer(): Promise<boolean> {
    const generation = context.getWorkdayAckGeneration();
    const scope = context.getActiveWorkdayScope();
    if (await mergeServerShifts(true)) return true;
    return (
      context.getWorkdayAckGeneration() !== generation && context.isActiveWorkdayScope(scope) && compareWithServer()
    );
  }

  /** For a press that can come before the day itself. False when the day could not be read. */
  async function untilDayIsKnown(): Promise<boolean> {
    const isKnown = () => state._workdayDayScope === context.currentWorkdayScope();
    if (!isKnown()) await mergeServerShifts();
    return isKnown();
  }

  /** Retires the reads that may lack the write, and reads the day's finance again. */
  function noteAcknowledgedWrite(): void {
    context.advanceWorkdayAckGeneration();
    parts.drafts.noteAheadOfReads(true);
    lastContactAt = context.now();
    state._workdayFinanceState = "pending";
    const { isCurrent } = captureMerge();
    const read = () => isCurrent() && mergeServerShifts(true);
    const pause = typingPause();
    // A later acknowledgement retires this read and asks for its own, so a burst ends in one admitted read.
    void (pause ? pause.then(read) : mergeServerShifts(true)).then((isAdmitted) => {
      if (isAdmitted || !isCurrent() || state._workdayFinanceState !== "pending") return;
      state._workdayFinanceState = "error";
      view.refreshSummary();
    });
    display.beginWorkdayReadDisplay(true);
  }

  /**
   * Whether the day and its checks on screen were asked for after that moment, and nothing was written or waits to be. Then a
   * read would bring them once more.
   */
  function isKnownSince(moment = Number.POSITIVE_INFINITY): boolean {
    const { _workdayReadStatus: day, _workdayChecksReadStatus: checks } = state;
    return [day, checks].every(
      (read) =>
        read?.status === "ready" &&
        !read.offlineSavedAt &&
        (read.leftAt ?? 0) >= moment &&
        read.current() &&
        read.snapshotOwnerCurrent?.(),
    );
  }

  return {
    mergeServerShifts,
    isKnownSince,
    compareWithServer,
    untilDayIsKnown,
    noteAcknowledgedWrite,
    captureWorkdayReadContext: display.captureWorkdayReadContext,
    beginWorkdayReadDisplay: display.beginWorkdayReadDisplay,
    /** A read went through within the last seconds, whatever the device says about its connection. */
    wasServerJustReached: () => lastContactAt !== undefined && context.now() - lastContactAt <= JUST_REACHED_MS,
    /** The repaint that a merge put off while the operator was in a card's field. */
    renderIfDue() {
      if (state._workdayStructureRefreshPending && !isInCardField()) renderMerged();
    },
  };
}
