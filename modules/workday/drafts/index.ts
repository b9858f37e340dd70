import type { WorkdayContext } from "../context";
import { createDrafts } from "./drafts";
import { createPlanAutosave } from "./plan-autosave";

/** Drafts and the plan are one part because both decide what the device holds of one workday. */
export function createDraftsAndPlan(context: WorkdayContext) {
  const plan = createPlanAutosave(context);
  const drafts = createDrafts(context, plan);
  return { ...drafts, ...plan };
}
