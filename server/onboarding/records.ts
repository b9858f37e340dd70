// One template for the network, and what each person has done of it.
import type { OnboardingChecklist } from "../../contracts/onboarding";
import { worldRecords } from "../ground/records";
import { timestamp, type World } from "../ground/world";
import { seedProgress, seedTemplate } from "./seed";

export interface Progress {
  employeeId: string;
  stepId: string;
  doneAt?: number;
  note: string;
}

export const templateOf = worldRecords("onboarding.template", seedTemplate);
export const progressOf = worldRecords("onboarding.progress", seedProgress);

export function progressAt(world: World, employeeId: string, stepId: string): Progress | undefined {
  return progressOf(world).find((own) => own.employeeId === employeeId && own.stepId === stepId);
}

/** An archived step is listed only for those who have touched it. */
export function checklistOf(world: World, employeeId: string): OnboardingChecklist {
  const steps = templateOf(world).flatMap(({ id, step, active }) => {
    const own = progressAt(world, employeeId, id);
    const done_at = own?.doneAt ? timestamp(own.doneAt) : null;
    return active || own ? { step_id: id, step, active, done: done_at !== null, done_at, note: own?.note ?? "" } : [];
  });
  const counted = steps.filter(({ active }) => active);
  return { steps, done: counted.filter(({ done }) => done).length, total: counted.length };
}

/** A step is done if either card has it done, and both notes stay. */
export function moveProgress(world: World, fromId: string, toId: string): void {
  const all = progressOf(world);
  for (const moved of all.filter(({ employeeId }) => employeeId === fromId)) {
    const kept = progressAt(world, toId, moved.stepId);
    moved.employeeId = toId;
    if (!kept) continue;
    kept.doneAt ??= moved.doneAt;
    kept.note = [kept.note, moved.note].filter(Boolean).join(" · ");
    all.splice(all.indexOf(moved), 1);
  }
}
