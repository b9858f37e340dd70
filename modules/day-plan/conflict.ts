// Somebody else has changed the plan: the person keeps the server's data or applies theirs to the new version.
import { flush, runInLane } from "./autosave";
import { adoptWithDrafts, baselineOf, dropDraft, ownRevision } from "./drafts";
import { discardRefused } from "./outbox";
import { failureText } from "./reads";
import { editorOwner, readLivePlan } from "./send";
import { type DayPlanEditorState, isAddition, type PlanFailure, rowOf } from "./state";
import { isAllShown } from "./theirs";

/** A draft with no field left to correct it in. The conflict stays open, so that the server's data can be kept. */
function orphanedDraft(state: DayPlanEditorState): PlanFailure | null {
  for (const id of state.drafts.keys()) {
    if (id === "city" || id === "summary" || isAddition(id)) continue;
    const row = rowOf(state, id);
    if (!row) return { id, message: "Эту строку удалили. Оставьте данные сервера, затем добавьте человека заново." };
    if (row.outcome === "replaced") return { id, message: "Сотрудник уже заменён: строка осталась в истории плана" };
  }
  return null;
}

async function moveToFreshPlan(state: DayPlanEditorState, id: string, keepMine: boolean): Promise<boolean> {
  const isOwned = editorOwner(state);
  const fresh = await readLivePlan(state);
  if (!isOwned()) throw new Error("Открытый план изменился. Прежнее подтверждение не применяется к новому экрану.");
  if (keepMine && !isAllShown(state, id, fresh)) {
    state.theirs = { plan: fresh, change: { isUnseen: true } };
    return false;
  }
  if (!(await discardRefused(state)) && keepMine)
    throw new Error("Исходная команда сохранена. Сначала отмените её в очереди и проверьте новую версию.");

  adoptWithDrafts(state, fresh);
  const mine = state.drafts.get(id);
  if (!keepMine) dropDraft(state, id);
  else if (mine) Object.assign(mine, ownRevision(fresh, id), baselineOf(fresh));

  state.failure = orphanedDraft(state);
  if (state.failure) return false;
  state.errors.clear();
  Object.assign(state, { pending: null, conflict: false, theirs: null, cardError: "" });
  return true;
}

export async function resolveConflict(state: DayPlanEditorState, keepMine: boolean): Promise<void> {
  if (state.running || !state.conflict) return;
  const id = state.failure?.id ?? "action";
  const isResolved = await runInLane(state, () =>
    moveToFreshPlan(state, id, keepMine).catch((error: unknown) => {
      state.failure = { id, message: failureText(error) };
      return false;
    }),
  );
  if (isResolved) await flush(state);
}
