import { showsOneDay } from "../../../lib/domain/workday-row";
import type { WorkdayContext } from "../context";
import { hasFailed } from "../writes";

/** The cards must stay on screen even when the figures around them are broken. */
function paintChrome({ bridge }: WorkdayContext): void {
  try {
    bridge.renderWorkdayMetrics();
    bridge.updateWorkdayLabels();
    bridge.updateWorkdayHistoryButtons();
  } catch (error) {
    bridge.reportWorkdayReadError("workday chrome", error);
  }
}

export function render(context: WorkdayContext, { persistDraft = true, isNews = false } = {}): void {
  const { bridge, state, owners } = context;
  bridge.withPreservedFocus(() => {
    state.todayBeta = true;
    bridge.renderBetaView({ isNews });
    owners.manualChecks.renderManualCheck();
    const board = bridge.getDocument().getElementById("betaBoard");
    if (board?.hidden && showsOneDay(state)) board.hidden = false;
    paintChrome(context);

    const read = state._workdayReadStatus;
    const isStillBlank = read?.status === "pending" && !read.preview && state.rows.length === 0 && !state.plan.trim();
    if (persistDraft && !isStillBlank) owners.drafts.scheduleSave();
    if (state._dayChecksByName) bridge.refreshRevenueChecksBadges();
    bridge.paintRevenueTiles();
  });
}

/** The badge speaks for the whole day: one row's success never covers another's failure. */
export function showSaveState(
  { bridge, state, owners }: WorkdayContext,
  status: "draft-saved" | "pending" | "saved" | "loaded" | "saved-copy",
): void {
  const isWaiting = state.rows.some((row) => row._unsynced) || owners.drafts.hasUnconfirmedPlan();
  if (state.rows.some(hasFailed) || owners.drafts.hasPlanFailed()) bridge.setWorkdaySaveState("error");
  else if (status === "pending") {
    // "Pending" keeps the badge's words, and without a network «Сохраняю…» would stand there all evening.
    if (!bridge.isOnline()) bridge.setWorkdaySaveState("draft-saved");
    bridge.setWorkdaySaveState(status);
  } else if (!isWaiting || status === "draft-saved") bridge.setWorkdaySaveState(status);
  else if (status === "saved") bridge.setWorkdaySaveState("saving");
}
