import type { WorkdayContext } from "../context";
import { hasFailed } from "../writes";

/** Repaints the day and keeps the caret. Unless told not to, it also stores the draft a moment later. */
export function render({ view, state, parts }: WorkdayContext, { persistDraft = true, isNews = false } = {}): void {
  view.paintDay(isNews);
  parts.manualChecks.renderManualCheck();
  const read = state._workdayReadStatus;
  const isStillBlank = read?.status === "pending" && !read.preview && state.rows.length === 0 && !state.plan.trim();
  if (persistDraft && !isStillBlank) parts.drafts.scheduleSave();
}

/** Good news for the badge, which speaks for the whole day: one row's success never covers another's failure. */
export function showSaveState(
  { isOnline, view, state, parts }: WorkdayContext,
  status: "draft-saved" | "pending" | "saved" | "loaded" | "saved-copy",
): void {
  const isWaiting = state.rows.some((row) => row._unsynced) || parts.drafts.hasUnconfirmedPlan();
  if (state.rows.some(hasFailed) || parts.drafts.hasPlanFailed()) view.setWorkdaySaveState("error");
  else if (status === "pending") {
    // "Pending" keeps the badge's words, and without a network «Сохраняю…» would stand there all evening.
    if (!isOnline()) view.setWorkdaySaveState("draft-saved");
    view.setWorkdaySaveState(status);
  } else if (!isWaiting || status === "draft-saved") view.setWorkdaySaveState(status);
  else if (status === "saved") view.setWorkdaySaveState("saving");
}
