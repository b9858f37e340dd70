import { personKey, personNamed } from "../pay/day-people";
import { type Day, liveShifts, type Shift } from "./records";

/** Somebody who takes money. Without an employee card they are known by name only. */
export interface Photographer {
  employeeId?: string;
  fullName: string;
}

/** A shift with a typed name is never two namesakes' at once: their checks would meet on it, and be paid to neither. */
export function shiftsOf(day: Day, { employeeId = "", fullName }: Photographer, shifts = liveShifts(day)): Shift[] {
  const keyOf = (id: string, name: string) => personKey(personNamed(day.city, id, name));
  const own = keyOf(employeeId, fullName);
  return shifts.filter(({ fields }) => keyOf(fields.employee_id, fields.employee_name) === own);
}
