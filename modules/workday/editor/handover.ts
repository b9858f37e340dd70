import type { EmployeeRosterEntry } from "../../../contracts/directory";
import type { ShiftContent, WorkdayRow } from "../../../contracts/workday";
import { isSomebodyElse } from "../../../lib/screen/whose-checks";
import { shownVersion } from "../merge/shown-version";
import { contentOf } from "../row-codec/read-row";

/** Whether the other name on the card would take the checks from their photographer. */
export function takesChecks(row: WorkdayRow, { id, full_name: name }: EmployeeRosterEntry): boolean {
  const { savedId, _checkCount, _personBefore: former } = row;
  if (savedId === null || _checkCount === 0 || !former) return false;
  return isSomebodyElse({ id: former.employee_id, name: former.employee }, { id, name });
}

function pick(content: ShiftContent, names: readonly string[]): Partial<ShiftContent> {
  return Object.fromEntries(Object.entries(content).filter(([name]) => names.includes(name)));
}

/**
 * Makes the card again what it was before the other name. Answers what has been typed since: it was meant for that person. What
 * colleagues and checks have changed meanwhile stays.
 */
export function takeBackName(row: WorkdayRow): Partial<ShiftContent> {
  const { _dirtyMoney, _levelTouched, ...before } = row._personBefore ?? row;
  const now = contentOf(row);
  const known = [before, shownVersion(row) ?? before].map((version) => new Map(Object.entries(contentOf(version))));
  const typed = Object.entries(now).flatMap(([name, value]) =>
    known.some((version) => JSON.stringify(version.get(name)) === JSON.stringify(value)) ? [] : [name],
  );
  Object.assign(row, pick(contentOf(before), ["employee", "employee_id", "phone", "telegram", ...typed]));
  Object.assign(row, { _dirtyMoney, _levelTouched });
  delete row._personBefore;
  delete row._identityEditPending;
  return pick(now, typed);
}
