import type { PlannedExit, PortalPersonalPlan } from "../../contracts/portal-today";
import { sumOf } from "../../lib/domain/money";
import { CALL_IS_OPEN, isUnanswered } from "../../lib/domain/shift-board";
import { presentShift } from "../portal/own-day";
import { presentPoint } from "../portal/today/shift";
import { bookingsOn } from "../shifts/places";
import type { Day, Shift } from "../workday/records";
import { shiftsOfRow, statusOf } from "./actual";
import { planOf } from "./plans";
import type { Row } from "./records";
import { upToDate } from "./sources";

/** Who has gone out stands where their shift is, wherever they were planned. */
function plannedExit(day: Day, row: Row, shift: Shift | undefined): PlannedExit {
  const { code, label } = statusOf(day, shiftsOfRow(day, row), row.outcome);
  return {
    startTime: row.start,
    endTime: row.end,
    locationName: (shift && !row.outcome && presentPoint(day, shift)) || row.locationName,
    status: code,
    statusLabel: label,
    excluded: row.outcome !== undefined,
    targetDefined: row.targetMinor > 0,
    targetMinor: row.targetMinor,
  };
}

/** The plan holds only who has confirmed, but a booking stands before that, too: its person is to come. */
function bookedExit({ city, date }: Day, employeeId: string): PlannedExit[] {
  const booking = bookingsOn(city, date).get(employeeId);
  if (!booking) return [];
  const isRequest = isUnanswered(booking.status);
  return [
    {
      startTime: booking.time,
      endTime: "",
      locationName: "",
      status: "not_started",
      statusLabel: isRequest ? "на подтверждении" : CALL_IS_OPEN,
      excluded: isRequest,
      targetDefined: false,
      targetMinor: 0,
    },
  ];
}

/** One person's own rows, and nothing of anybody else. Once a shift is saved with a plan, that one counts. */
export function personalPlan(day: Day, employeeId: string, shifts: readonly Shift[]): PortalPersonalPlan {
  // What the schedule has taken back stands in the plan until its manager has looked at it.
  const isOutdated = ({ source, review }: Row) => Boolean(source?.isWithdrawn && review) && !shifts.length;
  const rows = upToDate(planOf(day.city, day.date)).rows.filter(
    (row) => row.employeeId === employeeId && !isOutdated(row),
  );
  const active = rows.filter(({ outcome }) => !outcome);
  const targetMinor = sumOf(active, (row) => row.targetMinor);
  const ofShiftsMinor = sumOf(shifts, ({ fields }) => fields.plan) * 100;
  const shift = active.length === 1 ? presentShift(day, shifts) : undefined;
  const plannedSource = targetMinor ? "schedule" : "";
  return {
    state: "ready",
    available: true,
    effectiveTargetMinor: ofShiftsMinor || targetMinor || null,
    effectiveSource: ofShiftsMinor ? "shift" : plannedSource,
    targetDefined: targetMinor > 0,
    targetMinor,
    ambiguous: active.length > 1,
    rows: rows.length || shifts.length ? rows.map((row) => plannedExit(day, row, shift)) : bookedExit(day, employeeId),
  };
}
