// No question is stored: each follows from how its interview stands, so a mark made in a list answers it too.
import type { AttendanceQuestion } from "../../contracts/hiring-attendance";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { type City, timestamp } from "../ground/world";
import { type Interview, interviewsOf, sourcesOf } from "../hiring/records";
import { assignmentOf, dutyOf } from "./duty";

const DUE_AFTER_MS = 3_600_000;
/** A meeting without a time is asked about when its day is over. */
const END_OF_DAY = "23:59";

/** Also one that is not due yet. */
export function questionOf(city: City, interview: Interview): AttendanceQuestion | undefined {
  const { since, principal, revision } = dutyOf(city);
  const { status, scheduledDate, firstExitAttendance, attribution } = interview;
  if (!principal || !since || scheduledDate < since) return undefined;
  if (status === "cancelled" || status === "no_show" || firstExitAttendance) return undefined;
  const time = interview.time || END_OF_DAY;
  const hourAfter = cityWallClockToMs(scheduledDate, time, city.timezone) + DUE_AFTER_MS;
  const hasCome = status === "completed";
  return {
    interviewId: interview.id,
    city: city.code,
    cityTitle: city.title,
    cityTimezone: city.timezone,
    phase: hasCome ? "first_exit" : "interview",
    status,
    firstExitAttendance,
    workflowRevision: interview.workflowRevision,
    assignmentRevision: revision,
    responsiblePrincipal: principal,
    responsibleName: assignmentOf(city).responsibleName,
    name: interview.name || interview.phone,
    phone: interview.phone,
    sourceTitle: sourcesOf(city).find(({ code }) => code === attribution.sourceCode)?.label ?? "",
    scheduledAtLocal: `${scheduledDate} ${time}`,
    dueAtUtc: timestamp(hasCome ? Math.min(hourAfter, city.world.now()) : hourAfter),
  };
}

/** The oldest first, but a candidate who has come is finished with before the next is begun. */
export function queueOf(cities: readonly City[], now: () => number) {
  const all = cities
    .filter((city) => dutyOf(city).since)
    .flatMap((city) => interviewsOf(city).flatMap((interview) => questionOf(city, interview) ?? []))
    .sort((one, other) => one.dueAtUtc.localeCompare(other.dueAtUtc));
  const serverNowUTC = timestamp(now());
  const due = all.filter(({ dueAtUtc }) => dueAtUtc <= serverNowUTC);
  return {
    due: due.toSorted((one, other) => Number(other.phase === "first_exit") - Number(one.phase === "first_exit")),
    serverNowUTC,
    nextDueAtUTC: all[due.length]?.dueAtUtc ?? null,
  };
}
