import type { PortalPersonalPlan } from "../../contracts/portal-today";
import { sumOf } from "../../lib/domain/money";
import type { Day, Shift } from "../workday/records";
import { shiftsOfRow, statusOf } from "./actual";
import { planOf } from "./plans";
import { upToDate } from "./sources";

/** One person's own rows, and nothing of anybody else. Once a shift is saved with a plan, that one counts. */
export function personalPlan(day: Day, employeeId: string, shifts: readonly Shift[]): PortalPersonalPlan {
  const rows = upToDate(planOf(day.city, day.date)).rows.filter((row) => row.employeeId === employeeId);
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
