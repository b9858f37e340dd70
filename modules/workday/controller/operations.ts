import { latestCheckTimeIndex } from "../../../lib/domain/checks";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";

export type WorkdayOperations = ReturnType<typeof operationsOf>;

/** What other screens may ask of the workday. */
export function operationsOf(context: WorkdayContext) {
  const { bridge, state } = context;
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
    noteWorkdayWrite: merge.noteAcknowledgedWrite,

    flush: settlement.flushWorkdayPending,
    flushWorkdayPending: settlement.flushWorkdayPending,
    hasPendingWrites: settlement.hasPendingWorkdayWrites,
    hasPendingWorkdayWrites: settlement.hasPendingWorkdayWrites,
    pendingSaveError: settlement.pendingSaveError,
    resolveConflicts: settlement.resolveConflicts,
    ensureBusinessDayId: settlement.ensureBusinessDayId,
    resumeWorkdayWrites,

    loadDraft: drafts.loadDraft,
    hasStoredDraft: drafts.hasStoredDraft,
    persistDraft: drafts.persistDraft,
    saveDraft: drafts.saveDraft,
    schedulePlanSave: drafts.schedulePlanSave,

    newRow: codec.newRow,
    rowIsEmpty,
    scheduleRowSave: rowCommands.scheduleRowSave,
    deleteRow: rowCommands.deleteRow,
    setRowTakings,
    addRow: editor.addRow,
    renderCameraOptions: editor.renderCameraOptions,
    handleTableInput: editor.handleTableInput,
    handleRouteAction: editor.handleRouteAction,
    handleCameraCommit: editor.handleCameraCommit,
    renderBeta: () => bridge.renderBetaView(),

    loadCityChecks: checks.loadCityChecks,
    latestCheckTimeIndex,
    loadDuelsWorkspace: reads.loadDuelsWorkspace,
    loadCheckDeliveryInbox: reads.loadCheckDeliveryInbox,
  };
}
