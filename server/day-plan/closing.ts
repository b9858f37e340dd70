import type { WorkShiftFields } from "../../contracts/workday-api";
import { Refusal } from "../ground/http";
import type { Day } from "../workday/records";
import { employeeIdOf } from "./actual";
import { planOf } from "./plans";
import { activeRows, nameOfRow } from "./records";

/** A day closes only when everybody in its plan has one of the shifts that it is being closed with. */
export function demandPlanResolved({ city, date }: Day, shifts: readonly WorkShiftFields[]): void {
  const wentOut = new Set(shifts.map((fields) => employeeIdOf(city, fields)));
  const absent = activeRows(planOf(city, date)).filter(({ employeeId }) => !employeeId || !wentOut.has(employeeId));
  if (!absent.length) return;
  const unresolved = absent.map((row) => ({ rowId: row.id, name: nameOfRow(city, row) }));
  const names = unresolved.map(({ name }) => name).join(", ");
  throw new Refusal(
    422,
    `В плане есть люди без выхода: ${names}. Отметьте, кто не вышел, или замените их, затем закройте смену.`,
    {
      code: "DAY_PLAN_UNRESOLVED",
      unresolved,
    },
  );
}
