import type { ServerId } from "../../../contracts/workday";
import { rowIsEmpty } from "../../../lib/domain/workday-row";
import { asRecords, errorMessage, parseJson } from "../../../lib/parse";
import type { WorkdayContext } from "../context";
import { render } from "../controller/painting";
import { postTimed } from "../writes";
import type { EditSteps } from "./edit-steps";

/** Adding rows, and going back and forth through whole row lists. */
export function createHistory(context: WorkdayContext, steps: EditSteps) {
  // An older list also lacks the shifts that colleagues have added since. Only the rows added here may be cancelled.
  const addedRowIds = new Set<string>();
  const addedShiftIds = new Set<ServerId>();
  let latestReconciliation = 0;

  function addRow(): void {
    const { state, view } = context;
    if (state.dayClosedPersisted) {
      view.notifyDayClosedOnce();
      return;
    }
    context.demandWriteRight();
    steps.checkpoint();
    const row = context.owners.codec.newRow();
    addedRowIds.add(row.id);
    state.rows.push(row);
    state._betaShiftFilter = "all";
    state._betaClosedCollapsed = false;
    steps.markDirty();
    render(context);
    view.focusLastWorkdayRow();
  }

  /** Answers with the reason of a failure; a shift that is gone already counts as cancelled. */
  async function cancelShift(shiftId: ServerId): Promise<string | undefined> {
    try {
      const path = `/api/work-day/shift/${encodeURIComponent(shiftId)}/cancel`;
      const reason = "Массовое изменение рабочего дня через undo/redo";
      const { response, data } = await postTimed(context, path, { reason });
      if ((response.ok && data.ok === true) || /выход не найден/i.test(data.error ?? "")) return undefined;
      return data.error || `HTTP ${response.status}`;
    } catch (error) {
      return errorMessage(error, "Ошибка");
    }
  }

  /** Cancels this page's own shifts that the list no longer holds, then saves the list. False: overtaken. */
  async function reconcileRows(previousSavedIds: readonly ServerId[]): Promise<false | undefined> {
    const { state, owners } = context;
    context.demandWriteRight();
    const reconciliation = ++latestReconciliation;
    const mayWrite = steps.captureEditorWrite();
    const { rows } = state;
    const isCurrent = () => mayWrite() && reconciliation === latestReconciliation && state.rows === rows;
    const failures: string[] = [];
    for (const shiftId of previousSavedIds) {
      if (!isCurrent()) return false;
      if (!addedShiftIds.has(shiftId) || rows.some((row) => row.savedId === shiftId)) continue;
      const failure = await cancelShift(shiftId);
      if (failure) failures.push(`${shiftId}: ${failure}`);
    }
    if (!isCurrent()) return false;
    if (failures.length) {
      owners.drafts.persistDraft();
      throw new Error(`Не удалось отменить прежние выходы. Новые строки не сохранены: ${failures.join("; ")}`);
    }
    for (const row of rows) if (!rowIsEmpty(row)) owners.rowCommands.scheduleRowSave(row);
    return undefined;
  }

  function travel(from: string[], to: string[]): void {
    const { state } = context;
    context.demandWriteRight();
    steps.invalidatePendingEdits();
    const mayWrite = steps.captureEditorWrite();
    const entry = mayWrite() ? from.pop() : undefined;
    if (entry === undefined) return;
    for (const { id, savedId } of state.rows) if (savedId !== null && addedRowIds.has(id)) addedShiftIds.add(savedId);
    const savedIds = state.rows.flatMap((row) => row.savedId ?? []);
    to.push(JSON.stringify(state.rows));
    state.rows = asRecords(parseJson(entry)).map((stored) => context.owners.codec.normalizeRow(stored));
    steps.markDirty();
    render(context);
    reconcileRows(savedIds).catch((error) => {
      if (mayWrite()) context.view.reportSaveError(context.host, errorMessage(error));
    });
  }

  return {
    addRow,
    undo: () => travel(context.state.history, context.state.future),
    redo: () => travel(context.state.future, context.state.history),
  };
}
