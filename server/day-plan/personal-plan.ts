import type { PortalPersonalPlan } from "../../contracts/portal-today";
import type { WorkShiftFields } from "../../contracts/workday-api";
import { sumOf } from "../../lib/domain/money";
import type { Day, Shift } from "../workday/records";
import { shiftsOfRow, statusOf } from "./actual";
import { planOf } from "./plans";
import { activeRows } from "./records";

/** What a shift that a first check opens takes from the person's row, so that their plan does not change with it. */
export function plannedShiftFields({ city, date }: Day, employeeId: string): Partial<WorkShiftFields> {
  const row = activeRows(planOf(city, date)).find((each) => each.employeeId === employeeId);
  const plan = Math.round((row?.targetMinor ?? 0) / 100);
  return { ...(plan > 0 && { plan }), ...(row?.locationName && { location_name: row.locationName }) };
}

/** One person's own rows, and nothing of anybody else. Once a shift is saved with a plan, that one counts. */
export function personalPlan(day: Day, employeeId: string, shifts: readonly Shift[]): PortalPersonalPlan {
  const rows = planOf(day.city, day.date).rows.filter((row) => row.employeeId === employeeId);
  const active = rows.filter(({ outcome }) => !outcome);
  const targetMinor = sumOf(active, (row) => row.targetMinor);
  const ofShiftsMinor = sumOf(shifts, ({ fields }) => fields.plan) * 100;
  const plannedSource = targetMinor ? "schedule" : "";
  return {
    state: "ready",
    available: true,
    effectiveTargetMinor: ofShiftsMinor || targetMinor || null,
    effectiveSource: ofShiftsMinor ? "shift" : plannedSource,
    targetDefined: targetMinor > 0,
    targetMinor,
    ambiguous: active.length > 1,
    rows: rows.map((row) => {
      const { code, label } = statusOf(day, shiftsOfRow(day, row), row.outcome);
      return {
        startTime: row.start,
        endTime: row.end,
        locationName: row.locationName,
        status: code,
        statusLabel: label,
        excluded: row.outcome !== undefined,
        targetDefined: row.targetMinor > 0,
        targetMinor: row.targetMinor,
      };
    }),
  };
}
