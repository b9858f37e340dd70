import { publish } from "../../../lib/publish";
import type { DraftPlanOwner, WorkdayContext } from "../context";
import { createDrafts } from "./drafts";
import { createPlanAutosave } from "./plan-autosave";

/** Drafts and the plan share an owner because both decide what the device holds of one workday. */
function create(context: WorkdayContext): DraftPlanOwner {
  const plan = createPlanAutosave(context);
  const drafts = createDrafts(context, plan);

  function cancelDebounces(): void {
    plan.cancelPlanDebounce();
    drafts.cancelDraftSave();
  }

  return Object.freeze({ ...drafts, ...plan, cancelDebounces });
}

export const workdayDraftPlanOwner = publish("TarkelWorkdayDraftPlanOwner", { create });
