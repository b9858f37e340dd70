import type { StillCurrent } from "../../../contracts/globals/shell";
import type { WorkdayRow } from "../../../contracts/workday";
import type { WorkdayContext } from "../context";

export type EditSteps = ReturnType<typeof createEditSteps>;

/** What every kind of edit is made of. */
export function createEditSteps(context: WorkdayContext) {
  let generation = 0;

  function markDirty(): void {
    if (!context.state.dayClosedPersisted) context.view.setWorkdaySaveState("saving");
  }

  /** For an edit that is not complete enough to be sent: it goes into the draft only. */
  function keepOnDevice(): void {
    markDirty();
    context.parts.drafts.scheduleSave();
  }

  function commit(row: WorkdayRow): void {
    keepOnDevice();
    context.parts.rowCommands.scheduleRowSave(row);
    context.view.paintCardsSoon();
    context.view.refreshSummary();
  }

  /** For a step that goes on after a wait: the same person may still make this edit on the same open day. */
  function captureEditorWrite(): StillCurrent {
    const captured = generation;
    const isStillTheirs = context.captureWriteOwner();
    return () =>
      captured === generation && isStillTheirs() && !context.state.dayClosedPersisted && context.canWriteWorkday();
  }

  function invalidatePendingEdits(): void {
    generation++;
  }

  return { markDirty, keepOnDevice, commit, captureEditorWrite, invalidatePendingEdits };
}
