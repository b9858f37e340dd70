// What the engine has the page show. Its tests take other eyes: several people's days in one page, and no screen.
import { focusLastWorkdayRow } from "../card-fields";
import { renderChecksMismatch } from "../check-delivery/reconciliation";
import { isCheckBeingEdited, renderChecksBoard } from "../checks/board";
import { clearWorkdayChecks } from "../checks/reset";
import { notifyDayClosedOnce, updateDayStatusBadge } from "../closing/day-status";
import { loadWorkdayReceipts, renderCheckDeliveryAttention, updateFinanceMetrics } from "../late";
import { noteStored, reportSaveError, setWorkdaySaveState } from "../save-badge";
import { paintBoard, paintDay, refreshSummary } from "./board";
import { hasBeenSeen, paintCardsSoon } from "./card-list";

export type DayView = typeof dayView;

/**
 * Each member is the imported function itself, not a wrapper: a call through this object runs the
 * same code and touches the same module state as a direct import would.
 */
export const dayView = {
  paintDay,
  refreshSummary,
  paintCardsSoon,
  paintBoard,
  hasBeenSeen,
  focusLastWorkdayRow,

  setWorkdaySaveState,
  noteStored,
  reportSaveError,
  notifyDayClosedOnce,
  updateDayStatusBadge,
  updateFinanceMetrics,
  loadWorkdayReceipts,

  renderChecksBoard,
  clearWorkdayChecks,
  isCheckBeingEdited,
  renderChecksMismatch,
  renderCheckDeliveryAttention,
};
