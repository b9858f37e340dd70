import type { DayPlanRosterRow } from "../../../contracts/day-plan";
import { type DayPlanEditorState, rowValue } from "../state";
import { major } from "../values";
import { inLowerCase } from "./parts";

/** What a row's fields show: its draft over its record. */
export function shownValues(state: DayPlanEditorState, row: DayPlanRosterRow) {
  const shown = (field: string, stored: string | null | undefined) => rowValue(state, row, field, stored ?? "");
  return {
    id: row.id,
    start: shown("plannedStartLocal", row.plannedStartLocal),
    end: shown("plannedEndLocal", row.plannedEndLocal),
    point: shown("locationName", row.locationName),
    target: shown("minimumTarget", major(row.targets.minimumMinor || null)),
    note: shown("note", row.note),
    mentorId: shown("mentorEmployeeId", row.mentor?.employeeId),
    employeeId: shown("employeeId", row.person.employeeId),
  };
}

export function isUnlinkedRow({ person }: DayPlanRosterRow): boolean {
  return !person.employeeId && !person.candidateId && !person.interviewAttemptId;
}

/** Has not gone out so far, and nobody stands in for them. */
export function isAbsent(row: DayPlanRosterRow): boolean {
  const { actual } = row;
  const hasGoneOut = [row.outcome, row.automaticStatus?.code].some((code) => code === "started" || code === "finished");
  const hasShift = actual?.started || actual?.workShiftId || actual?.workShiftIds?.length;
  return row.outcome !== "replaced" && !hasGoneOut && !hasShift;
}

/** Where somebody at work stands, if their shift never comes to the row's point: a plan moves nobody who has gone out. */
export function otherPoint({ directory }: DayPlanEditorState, row: DayPlanRosterRow, point: string): string {
  const nameOf = (name: string) => directory?.mainNames.get(inLowerCase(name)) ?? name;
  const { shiftPoints = [] } = row.actual ?? {};
  const planned = inLowerCase(nameOf(point.trim()));
  const isOnTheWay = shiftPoints.some((name) => inLowerCase(nameOf(name)) === planned);
  return row.automaticStatus?.code === "started" && !isOnTheWay ? (shiftPoints[0] ?? "") : "";
}

/** Only somebody who is named. */
export function replacementAllowed(row: DayPlanRosterRow): boolean {
  return !isUnlinkedRow(row) && isAbsent(row);
}

/** The city's people whom no row names, a replaced one included. */
export function peopleOffRoster({ directory, plan }: DayPlanEditorState) {
  const named = new Set(plan?.roster.map((row) => String(row.person.employeeId)));
  return directory?.people.filter(({ id }) => !named.has(id)) ?? [];
}
