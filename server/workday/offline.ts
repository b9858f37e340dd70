// The day as the commands from a device's outbox see it: shifts, plan and checks are one entity, so they keep their order.
import type { DayBaseline } from "../../contracts/workday-api";
import type { Marks } from "../ground/offline/chain";
import type { Entity } from "../ground/offline/operation";
import { dayRecord } from "./days";
import { activeChecks, type Day, liveShifts } from "./records";

export function dayBaseline(day: Day): DayBaseline {
  const checks = activeChecks(day).map(({ id, amount, employeeName }) => ({
    id,
    amount_minor: amount * 100,
    employee_name: employeeName,
  }));
  return { day: dayRecord(day), checks };
}

export const PLAN_REVISION = "plan revision";

/** The name under which a guard asks the chain about a shift's or a check's value. */
export function markOf({ id }: { id: string }, value: "id" | "typed revision" | "takings revision" | "amount"): string {
  return `${id} ${value}`;
}

function dayMarks(day: Day): Marks {
  const marks: Marks = { [PLAN_REVISION]: day.planRevision };
  for (const shift of liveShifts(day)) {
    marks[markOf(shift, "id")] = shift.id;
    marks[markOf(shift, "typed revision")] = shift.revisions.typed;
    marks[markOf(shift, "takings revision")] = shift.revisions.takings;
    marks[markOf(shift, "amount")] = shift.fields.revenue;
  }
  for (const check of activeChecks(day)) marks[markOf(check, "amount")] = check.amount;
  return marks;
}

/** The baseline moves with every arriving check, so each operation is judged by its own guard. */
export const dayEntity: Entity<Day> = {
  entityKey: ({ id }) => `workday:${id}`,
  baseline: dayBaseline,
  conflictCode: "WORK_DAY_CONFLICT",
  marks: dayMarks,
};

/** What a chain of commands has itself added may be taken back without a reason. */
export function needsReason(amount: number, trail: readonly unknown[]): boolean {
  return trail.every((earlier) => amount < Number(earlier ?? 0));
}
