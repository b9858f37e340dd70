import type { DayFinance, ReadContext, WorkdayReadStatus } from "../../../contracts/workday";
import { showsOneDay } from "../../../lib/domain/workday-row";
import { forTheSame } from "../../../lib/once";
import type { WorkdayContext } from "../context";
import { rowFingerprint } from "../row-codec/compare";

/** Tells the screen whether it shows a preview or confirmed facts, and whether the day's finance still fits them. */
export function createReadDisplay(context: WorkdayContext) {
  const { view, state, parts } = context;

  // A tick asks twenty times, and the person's rights and cities make a long text.
  const describe = forTheSame((...reader: unknown[]) => JSON.stringify(reader));

  function describeReader(): string {
    const scopes = [context.currentWorkdayScope(), context.getActiveWorkdayScope()];
    return describe(...scopes, state.route, context.canWriteWorkday(), context.describePerson());
  }

  /** Without the live tick's signal: a read for a write's sake must not end with the tick that happened to run. */
  function captureWorkdayReadContext(withRoute = true): ReadContext {
    const { profile } = state;
    const reader = describeReader();
    const route = withRoute ? context.captureRouteRender() : undefined;
    return {
      key: `${reader}${route?.key ?? ""}`,
      current: () =>
        !state.bootHalted && state.profile === profile && describeReader() === reader && (route?.current() ?? true),
    };
  }

  function beginWorkdayReadDisplay(preview = false): WorkdayReadStatus {
    const previous = state._workdayReadStatus;
    const reader = captureWorkdayReadContext(false);
    const route = context.captureRouteRender();
    const generation = context.getWorkdayAckGeneration();
    const isSameDay = () => context.getWorkdayAckGeneration() === generation && showsOneDay(state) && reader.current();
    const entry: WorkdayReadStatus = {
      scope: context.currentWorkdayScope(),
      generation,
      status: "pending",
      preview,
      current: () => state._workdayReadStatus === entry && isSameDay() && route.current(),
      snapshotOwnerCurrent: () =>
        isSameDay() &&
        !parts.settlement.hasPendingWorkdayWrites() &&
        parts.rowCommands.pendingCount() === 0 &&
        state._workdayFinanceState === "",
    };
    // The last confirmed figures stay on screen while the day is read again, and go if that read fails.
    if (previous && (previous.financeCurrent?.() || isSnapshotCurrent(previous))) {
      const { finance, financeInputsCurrent } = previous;
      const financeCurrent = () => entry.current() && entry.status !== "error" && financeInputsCurrent?.() === true;
      Object.assign(entry, { finance, financeInputsCurrent, financeCurrent });
    }
    state._workdayReadStatus = entry;
    if (!preview && entry.current()) view.setWorkdaySaveState("loading");
    return entry;
  }

  function financeInputs(): string {
    return JSON.stringify([state.plan, state.rows.map((row) => [row.savedId, rowFingerprint(row)]), state.addonDay]);
  }

  /** After rows, plan and add-ons are final: any later edit of them withdraws the figures. */
  function bindFinance(entry: WorkdayReadStatus, finance: DayFinance): void {
    const inputs = financeInputs();
    const financeInputsCurrent = () =>
      state.dayFinance === finance &&
      state._workdayDayScope === entry.scope &&
      (finance.date ?? state.date) === state.date &&
      !parts.drafts.hasUnconfirmedPlan() &&
      !state.rows.some((row) => row._unsynced || row._pendingSave) &&
      financeInputs() === inputs;
    const financeCurrent = () =>
      !entry.offlineSavedAt && entry.status === "ready" && entry.current() && financeInputsCurrent();
    Object.assign(entry, { finance, financeInputsCurrent, financeCurrent });
  }

  function finish(entry: WorkdayReadStatus, status: "ready" | "error"): void {
    if (!entry.current()) return;
    entry.status = status;
    if (status === "ready") entry.confirmedAt = context.now();
    // Of a day that no read has brought yet, the device's draft is on screen: the badge has nothing else to say of it.
    const isUnread = state._workdayDayScope !== entry.scope;
    if (!entry.preview || isUnread) view.setWorkdaySaveState(status === "ready" ? "read-loaded" : "read-error");
    // Whatever a later read of this entry meets, the screen now has confirmed rows to go on showing.
    if (status === "ready") entry.preview = true;
  }

  return { captureWorkdayReadContext, beginWorkdayReadDisplay, bindFinance, finish };
}

/** The snapshot is still the whole truth, though the route may have been painted anew since. */
export function isSnapshotCurrent(entry: WorkdayReadStatus): boolean {
  return entry.status === "ready" && entry.snapshotOwnerCurrent() && entry.financeInputsCurrent?.() === true;
}
