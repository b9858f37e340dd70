// Whose shift a typed name makes it. Its level, phone and Telegram are that person's: left on the shift, the pay would be
// counted by the level of whoever had it before.

import type { EmployeeRosterEntry } from "../../../contracts/directory";
import { LEVEL_TO_CODE, levelOfCode, levelOnShift } from "../../../lib/domain/levels";
import { photographerMeant } from "../../../lib/domain/roster";
import type { Region } from "../context";
import { isSomebodys, type ShiftTexts } from "./shift-fields";
import type { ListedShift } from "./shift-list";

type PersonTexts = Pick<ShiftTexts, "level_code" | "phone" | "telegram">;

export type ShiftPeople = ReturnType<typeof createShiftPeople>;

export function createShiftPeople({ drafts, shifts, staff }: Pick<Region, "drafts" | "shifts" | "staff">) {
  /** What each form has taken over from the person that is named in it. */
  const taken = new Map<string, { id: string; texts: PersonTexts }>();

  /** Forms of somebody's shift in which a name was left that names nobody. */
  const unknown = new Set<string>();

  /** Nobody while the name is still the stored one. */
  function personNamed(name: string, listed: ListedShift): EmployeeRosterEntry | null {
    const isStored = name.trim() === listed.shift.employee_name.trim();
    return isStored ? null : photographerMeant(staff.of(listed.city), name, shifts.outBeside(listed));
  }

  /** Call it once a name is typed. What the manager has typed of the person stays. */
  function follow(key: string): void {
    const [listed, form] = [shifts.find(key), drafts.read(key)];
    if (!listed || !form) return;
    const name = form.values.employee_name ?? "";
    const named = personNamed(name, listed);
    if (named) drafts.type(key, "employee_name", named.full_name);
    const person = named?.id === listed.shift.employee_id ? null : named;
    const before = taken.get(key);
    const isUnknown = !named && form.typed.includes("employee_name") && isSomebodys(listed.shift);
    if (isUnknown) unknown.add(key);
    else unknown.delete(key);
    if (person?.id === before?.id) return;

    const texts = person && {
      level_code: LEVEL_TO_CODE[levelOfCode(levelOnShift(person, listed.date))] ?? "",
      phone: person.phone,
      telegram: person.telegram,
    };
    for (const field of ["level_code", "phone", "telegram"] as const) {
      const isOwn = form.typed.includes(field) && form.values[field] !== before?.texts[field];
      if (isOwn) continue;
      if (texts) drafts.type(key, field, texts[field]);
      else drafts.release(key, field);
    }
    if (texts) taken.set(key, { id: person.id, texts });
    else taken.delete(key);
  }

  return {
    follow,
    namesNobody: (key: string) => unknown.has(key),
    /** While it is being typed, a name need not name anybody. */
    noteTyping: (key: string) => void unknown.delete(key),
    clear() {
      taken.clear();
      unknown.clear();
    },
  };
}
