// No question is stored: each follows from how its interview stands, so a mark made in a list answers it too.
import type { AttendanceQuestion } from "../../contracts/hiring-attendance";
import { cityWallClockToMs } from "../../lib/domain/dates";
import { HOUR_MS } from "../../lib/durations";
import { type City, cardOfPerson, timestamp } from "../ground/world";
import { firstOuting } from "../hiring/first-day";
import { type Interview, interviewsOf, sourcesOf } from "../hiring/records";
import { employeeIdOf } from "../pay/day-people";
import { daysOpened } from "../workday/days";
import { liveShifts } from "../workday/records";
import { assignmentOf, dutyOf } from "./duty";

const DUE_AFTER_MS = HOUR_MS;
/** What has no hour is asked about when its day is over. */
const END_OF_DAY = "23:59";

/** The meeting, and for whoever was hired after it their first day; of nobody else a first day is expected. */
function occasionOf(city: City, interview: Interview): { date: string; time: string } | undefined {
  const { status, employeeId, firstExitDate, scheduledDate, time } = interview;
  if (status !== "completed") return { date: scheduledDate, time: time || END_OF_DAY };
  const isAtWork = employeeId !== "" && cardOfPerson(city, employeeId)?.status !== "fired";
  if (!isAtWork || !firstExitDate) return undefined;
  const { date, start } = firstOuting(city, interview);
  return { date, time: start || END_OF_DAY };
}

/** Also one that is not due yet. */
export function questionOf(city: City, interview: Interview): AttendanceQuestion | undefined {
  const { since, principal, revision } = dutyOf(city);
  const { status, scheduledDate, firstExitAttendance, attribution } = interview;
  if (!principal || !since || scheduledDate < since) return undefined;
  if (status === "cancelled" || status === "no_show" || firstExitAttendance) return undefined;
  const occasion = occasionOf(city, interview);
  if (!occasion) return undefined;
  const { date, time } = occasion;
  return {
    interviewId: interview.id,
    city: city.code,
    cityTitle: city.title,
    cityTimezone: city.timezone,
    phase: status === "completed" ? "first_exit" : "interview",
    status,
    firstExitAttendance,
    workflowRevision: interview.workflowRevision,
    assignmentRevision: revision,
    responsiblePrincipal: principal,
    responsibleName: assignmentOf(city).responsibleName,
    name: interview.name || interview.phone,
    phone: interview.phone,
    sourceTitle: sourcesOf(city).find(({ code }) => code === attribution.sourceCode)?.label ?? "",
    scheduledAtLocal: `${date} ${time}`,
    dueAtUtc: timestamp(cityWallClockToMs(date, time, city.timezone) + DUE_AFTER_MS),
  };
}

/** Their takings say that they have begun to work, in whichever city. */
function hasTakings({ world }: City, { employeeId, scheduledDate }: Interview): boolean {
  return world.cities.some((city) =>
    daysOpened(city)
      .filter(({ date }) => date >= scheduledDate)
      .flatMap(liveShifts)
      .some(({ fields }) => fields.revenue > 0 && employeeIdOf(city, fields) === employeeId),
  );
}

/** Somebody may be answering while the first check comes: that answer is still taken. */
function openQuestions(city: City): AttendanceQuestion[] {
  return interviewsOf(city).flatMap((interview) => {
    const question = questionOf(city, interview);
    const isKnown = question?.phase === "first_exit" && hasTakings(city, interview);
    return question && !isKnown ? question : [];
  });
}

/** The oldest first. */
export function queueOf(cities: readonly City[], now: () => number) {
  const all = cities
    .filter((city) => dutyOf(city).since)
    .flatMap(openQuestions)
    .sort((one, other) => one.dueAtUtc.localeCompare(other.dueAtUtc));
  const serverNowUTC = timestamp(now());
  const due = all.filter(({ dueAtUtc }) => dueAtUtc <= serverNowUTC);
  return { due, serverNowUTC, nextDueAtUTC: all[due.length]?.dueAtUtc ?? null };
}
