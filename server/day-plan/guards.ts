// When a command is out of date. What the commands before it in its own chain have changed never counts.
import { asRecord } from "../../lib/parse";
import type { RequestCall } from "../ground/call";
import { conflict } from "../ground/conflict";
import { readWhole } from "../ground/fields";
import type { Body, Refusal } from "../ground/http";
import type { Marks } from "../ground/offline/chain";
import type { Plan, PlannedDay, Row } from "./records";

const PLAN = "plan revision";
const TARGET = "target revision";

/**
 * Zero is a valid revision here, so a caller may name one from before the first change.
 */
const readExpected = (value: unknown) => readWhole(value, "Ревизия", 0, Number.MAX_SAFE_INTEGER);

export function planMarks({ plan, day }: PlannedDay): Marks {
  const rows = plan.rows.map(({ id, revision }) => [id, revision]);
  // The checks below ask `chain` by these same keys: the two constants and the bare row id.
  // Changing a key in one place only would part a baseline from its check.
  return { [PLAN]: plan.revision, [TARGET]: day.planRevision, ...Object.fromEntries(rows) };
}

/** `lastChange` says who was faster. */
export function revisionConflict(message: string, lastChange: Body = {}): Refusal {
  return conflict(message, { code: "REVISION_CONFLICT", ...lastChange });
}

export function rowById(plan: Plan, id: unknown): Row {
  const row = plan.rows.find((known) => known.id === id);
  if (!row) throw revisionConflict("Строка больше не существует на сервере. Обновите план.");
  return row;
}

export function demandRowUnchanged({ input, chain }: RequestCall, plan: Plan, lastChange: () => Body): void {
  const { rowId, expectedRowRevision } = asRecord(input.payload);
  const row = rowById(plan, rowId);
  // The row's own revision is compared, not the plan's. Any revision in the trail will do, which
  // lets the second patch in a chain still name the one from before the first.
  if (chain.trail(row.id, row.revision).includes(readExpected(expectedRowRevision))) return;
  throw revisionConflict("Эту строку уже изменил другой пользователь.", lastChange());
}

export function demandPlanUnchanged({ input, chain }: RequestCall, plan: Plan, lastChange: () => Body): void {
  if (chain.trail(PLAN, plan.revision).includes(readExpected(input.expectedPlanRevision))) return;
  throw revisionConflict("План уже изменил другой пользователь.", lastChange());
}

/** The day's revision rises with every check, so only a later change of the target itself counts. */
export function demandTargetUnchanged(
  { input, chain }: RequestCall,
  { day }: PlannedDay,
  lastChange: () => Body,
): void {
  // A bound rather than a match: with the target last changed at revision 4, a caller who saw the
  // day at 6 passes, and one who saw it at 3 is refused. Equality would refuse whoever read the
  // day after a check had raised its revision.
  const changedAt = Number(chain.without(TARGET, day.planRevision));
  if (changedAt <= readExpected(asRecord(input.payload).expectedBusinessDayRevision)) return;
  throw revisionConflict("План города уже изменил другой пользователь.", lastChange());
}
