import type { WorkShiftFields } from "../../contracts/workday-api";
import { Refusal } from "../ground/http";
import type { Day } from "../workday/records";
import { withoutExit } from "./actual";
import { plannedRows } from "./plans";
import { nameOfRow } from "./records";

/** A day closes only when everybody in its plan has one of the shifts that it is being closed with. */
export function demandPlanResolved({ city, date }: Day, shifts: readonly WorkShiftFields[]): void {
  const absent = withoutExit(city, plannedRows(city, date), shifts);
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
