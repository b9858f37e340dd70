import { personKey, personNamed } from "../pay/day-people";
import { activeChecks, type Check, type Day, liveShifts, type Shift } from "./records";

/** Somebody who takes money. Without an employee card they are known by name only. */
export interface Photographer {
  employeeId?: string;
  fullName: string;
}

const keyIn = ({ city }: Day, employeeId: string, name: string) => personKey(personNamed(city, employeeId, name));

/** A shift with a typed name is never two namesakes' at once: their checks would meet on it, and be paid to neither. */
export function shiftsOf(day: Day, { employeeId = "", fullName }: Photographer, shifts = liveShifts(day)): Shift[] {
  const own = keyIn(day, employeeId, fullName);
  return shifts.filter(({ fields }) => keyIn(day, fields.employee_id, fields.employee_name) === own);
}

/** The checks that were theirs until somebody put another name on the shift. */
export function checksGivenAway(day: Day, { employeeId = "", fullName }: Photographer): { check: Check; to: string }[] {
  const own = keyIn(day, employeeId, fullName);
  const others = liveShifts(day).filter(({ fields }) => keyIn(day, fields.employee_id, fields.employee_name) !== own);
  return others.flatMap((shift) =>
    activeChecks(day, shift)
      .filter((check) => keyIn(day, check.employeeId, check.employeeName) === own)
      .map((check) => ({ check, to: shift.fields.employee_name })),
  );
}
