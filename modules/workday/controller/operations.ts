import type { WorkdayContext } from "../context";

export type WorkdayOperations = ReturnType<typeof operationsOf>;

/** What the rest of the screen may ask of the engine. */
export function operationsOf(context: WorkdayContext) {
  const { state } = context;
  const { codec, drafts, rowCommands, merge, settlement, initialLoad, editor, checks, reads } = context.owners;

  function setRowTakings(rowId: string, amount: number): boolean {
    const row = state.rows.find((each) => each.id === rowId);
    if (!row || state.dayClosedPersisted) return false;
    context.writeRuntime("editRow");
    editor.checkpoint();
    row.revenue = String(amount);
    row._dirtyMoney = { ...row._dirtyMoney, revenue: true };
    editor.markDirty();
    const isScheduled = rowCommands.scheduleRowSave(row);
    context.render();
    return isScheduled;
  }

  function resumeWorkdayWrites(): void {
    rowCommands.resumeRows();
    drafts.retryPlan();
  }

  return {
    loadWorkDay: initialLoad.loadWorkDay,
    refreshDayStatus: initialLoad.refreshDayStatus,
    mergeServerShifts: merge.mergeServerShifts,
    untilDayIsKnown: merge.untilDayIsKnown,
    noteWorkdayWrite: merge.noteAcknowledgedWrite,

    flush: settlement.flushWorkdayPending,
    flushWorkdayPending: settlement.flushWorkdayPending,
    hasPendingWrites: settlement.hasPendingWorkdayWrites,
    hasPendingWorkdayWrites: settlement.hasPendingWorkdayWrites,
    pendingSaveError: settlement.pendingSaveError,
    resolveConflicts: settlement.resolveConflicts,
    ensureBusinessDayId: settlement.ensureBusinessDayId,
    resumeWorkdayWrites,
    offlineDayReady: context.offlineDayReady,
    queueCommand: context.owners.commands.queue,

    loadDraft: drafts.loadDraft,
    hasStoredDraft: drafts.hasStoredDraft,
    persistDraft: drafts.persistDraft,
    saveDraft: drafts.saveDraft,
    schedulePlanSave: drafts.schedulePlanSave,
    planNote: drafts.planNote,
    planToClose: drafts.planToClose,

    newRow: codec.newRow,
    scheduleRowSave: rowCommands.scheduleRowSave,
    deleteRow: rowCommands.deleteRow,
    setRowTakings,
    addRow: editor.addRow,
    dropUnknownName: editor.dropUnknownName,
    handleTableInput: editor.handleTableInput,
    handleRouteAction: editor.handleRouteAction,
    handleCameraCommit: editor.handleCameraCommit,

    loadCityChecks: checks.loadCityChecks,
    loadCheckDeliveryInbox: reads.loadCheckDeliveryInbox,
  };
}
