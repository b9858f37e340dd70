// Onto the plan as it is by now, with what the person has typed or without it.
import type { DayPlan } from "../../contracts/day-plan";
import { adoptWithDrafts, baselineOf, dropDraft, ownRevision } from "./drafts";
import { discardRefused } from "./outbox";
import { editorOwner, readLivePlan } from "./send";
import { type DayPlanEditorState, isAddition, type PlanFailure, rowOf } from "./state";
import { isAllShown } from "./theirs";

export const ROW_GONE = "Эту строку удалили. Оставьте данные сервера, затем добавьте человека заново.";

/** A draft with no field left to correct it in. The conflict stays open, so that the server's data can be kept. */
function orphanedDraft(state: DayPlanEditorState): PlanFailure | null {
  for (const id of state.drafts.keys()) {
    if (id === "city" || id === "summary" || isAddition(id)) continue;
    const row = rowOf(state, id);
    if (!row) return { id, message: ROW_GONE };
    if (row.outcome === "replaced") return { id, message: "Сотрудник уже заменён: строка осталась в истории плана" };
  }
  return null;
}

/** `justRead` saves reading the plan once more. */
export async function moveToFreshPlan(
  state: DayPlanEditorState,
  id: string,
  keepMine: boolean,
  justRead?: DayPlan,
): Promise<boolean> {
  const isOwned = editorOwner(state);
  const fresh = justRead ?? (await readLivePlan(state));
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
