/*
 * Gathers the parts' methods into one flat set of operations and adds a few that need several
 * parts at once. Takings are set in the state first and scheduled for saving; a separate call then
 * sends the row and reports the outcome.
 */
import { offlineDayReady } from "../commands/outbox";
import type { WorkdayContext } from "../context";
import { render } from "./painting";

export type WorkdayOperations = ReturnType<typeof operationsOf>;

/** What the rest of the screen may ask of the engine. */
export function operationsOf(context: WorkdayContext) {
  const { state } = context;
  const { drafts, rowCommands, merge, settlement, initialLoad, editor, checks, reads } = context.parts;

  // An unknown row or a closed day answers false, while a missing write right throws; both happen
  // before the row is touched. An amount of 1500 is stored as the text "1500". The answer tells
  // only whether a save was scheduled, not whether it succeeded.
  function setRowTakings(rowId: string, amount: number): boolean {
    const row = state.rows.find((each) => each.id === rowId);
    if (!row || state.dayClosedPersisted) return false;
    context.demandWriteRight();
    row.revenue = String(amount);
    // Copied rather than replaced, so marks on the row's other amounts survive.
    row._dirtyMoney = { ...row._dirtyMoney, revenue: true };
    editor.markDirty();
    const isScheduled = rowCommands.scheduleRowSave(row);
    render(context);
    return isScheduled;
  }

  /** After `setRowTakings`: answers whether the server has taken them. */
  async function areTakingsSaved(rowId: string): Promise<boolean> {
    const row = state.rows.find((each) => each.id === rowId);
    // A row that has gone from the state counts as not saved, and nothing is sent.
    return row !== undefined && rowCommands.saveAtOnce(row);
  }

  function resumeWorkdayWrites(): void {
    rowCommands.resumeRows();
    drafts.retryPlan();
  }

  // These methods are handed over detached from their parts, so they must not rely on `this`.
  return {
    loadWorkDay: initialLoad.loadWorkDay,
    refreshDayStatus: initialLoad.refreshDayStatus,
    mergeServerShifts: merge.mergeServerShifts,
    isKnownSince: merge.isKnownSince,
    untilDayIsKnown: merge.untilDayIsKnown,
    noteWorkdayWrite: merge.noteAcknowledgedWrite,

    flushWorkdayPending: settlement.flushWorkdayPending,
    sendWorkdayPending: settlement.sendWorkdayPending,
    hasPendingWorkdayWrites: settlement.hasPendingWorkdayWrites,
    pendingSaveError: settlement.pendingSaveError,
    resolveConflicts: settlement.resolveConflicts,
    ensureBusinessDayId: settlement.ensureBusinessDayId,
    resumeWorkdayWrites,
    offlineDayReady: () => offlineDayReady(context),
    queueCommand: context.parts.commands.queue,

    hasStoredDraft: drafts.hasStoredDraft,
    persistDraft: drafts.persistDraft,
    saveDraft: drafts.saveDraft,
    schedulePlanSave: drafts.schedulePlanSave,
    planNote: drafts.planNote,
    planToClose: drafts.planToClose,
    isPlanSafe: drafts.isPlanSafe,

    deleteRow: rowCommands.deleteRow,
    setRowTakings,
    areTakingsSaved,
    addRow: editor.addRow,
    dropUnknownName: editor.dropUnknownName,
    handleTableInput: editor.handleTableInput,
    handleRouteAction: editor.handleRouteAction,

    loadCityChecks: checks.loadCityChecks,
    loadCheckDeliveryInbox: reads.loadCheckDeliveryInbox,
  };
}
