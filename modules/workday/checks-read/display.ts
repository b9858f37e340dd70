import type { DayChecksReadStatus } from "../../../contracts/checks";
import type { StillCurrent } from "../../../contracts/globals/shell";
import type { AppState } from "../../../contracts/state";
import { showsOneDay } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";

/** Whether the checks on screen may stay there while the next read runs. */
function staysOnScreen(previous: DayChecksReadStatus, { _dayChecksData: shown }: AppState): boolean {
  if (!shown || previous.data !== shown) return false;
  return previous.previewCurrent() || (previous.status === "ready" && previous.snapshotOwnerCurrent?.() === true);
}

/** The status record of a read that begins now. The view labels the checks by asking its tests. */
export function beginDisplay(context: WorkdayContext, live: boolean, readIsCurrent: StillCurrent): DayChecksReadStatus {
  const { state, parts } = context;
  const previous = state._workdayChecksReadStatus;
  const preview = previous ? staysOnScreen(previous, state) : false;

  // Without the route: who comes back to the day finds it as it was left, until the new reply is there.
  const workday = parts.merge.captureWorkdayReadContext(false);
  // Not tied to the live tick: what a tick has shown stays when the tick ends.
  const routeRender = context.captureRouteRender();
  const acknowledged = context.getWorkdayAckGeneration();

  const sameViewer = () => showsOneDay(state) && workday.current();
  const nothingWrittenSince = () => context.getWorkdayAckGeneration() === acknowledged;
  const nothingToWrite = () =>
    !parts.settlement.hasPendingWorkdayWrites() &&
    parts.rowCommands.pendingCount() === 0 &&
    !state._workdayFinanceState;

  const display: DayChecksReadStatus = {
    status: "pending",
    preview,
    quietRefresh: live && preview && previous?.status === "ready" && previous.current(),
    data: preview ? previous?.data : null,
    leftAt: performance.now(),
    previewCurrent: () => sameViewer() && routeRender.current(),
    snapshotOwnerCurrent: () => sameViewer() && nothingWrittenSince() && nothingToWrite(),
    current: () =>
      state._workdayChecksReadStatus === display &&
      nothingWrittenSince() &&
      display.previewCurrent() &&
      (display.status !== "pending" || readIsCurrent()),
  };
  return display;
}
