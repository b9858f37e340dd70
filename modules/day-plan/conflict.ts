// Somebody else has changed the plan: the person keeps the server's data or applies theirs to the new version.
import { flush, runInLane } from "./autosave";
import { moveToFreshPlan } from "./fresh-plan";
import { failureText } from "./reads";
import type { DayPlanEditorState } from "./state";

export async function resolveConflict(state: DayPlanEditorState, keepMine: boolean): Promise<void> {
  const asked = () => state.failure?.id ?? "action";
  const id = asked();
  // Also while one's own data are being applied. Those never wait: they would replace what has only just been shown.
  if (!keepMine) await state.running;
  if (state.running || !state.conflict || asked() !== id) return;
  const isResolved = await runInLane(state, () =>
    moveToFreshPlan(state, id, keepMine).catch((error: unknown) => {
      state.failure = { id, message: failureText(error) };
      return false;
    }),
  );
  if (isResolved) await flush(state);
}
