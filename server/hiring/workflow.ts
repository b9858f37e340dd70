// The one way in which an interview changes, whoever asks: a list, a dialog, a queued command, the attendance question.
import type { FirstExit, InterviewStatus } from "../../contracts/hiring";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { storedText } from "../../lib/domain/hiring-fields";
import type { AuditNote } from "../ground/audit";
import { Refusal } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import { type Author, type City, calendarDateOf } from "../ground/world";
import { firstOuting } from "./first-day";
import { addLead, removeLead, statusFields } from "./leads";
import { interviewKey, interviewMoved, leadKey } from "./notices";
import { type InCity, type Interview, interviewsOf, isOpen, leadsOf } from "./records";
import { interviewTrail, leadTrail } from "./trails";

type Change = Partial<Omit<Interview, "id" | "version" | "workflowRevision" | "noShowLeadId">>;

function workflowOf({ status, scheduledDate, time, firstExitAttendance }: Interview) {
  return { status, scheduledDate, time, firstExitAttendance };
}

/**
 * A moved meeting is planned anew, and only somebody who came can have had a first day. That of a hired person is kept for
 * when a mark made by mistake is put right.
 */
function withConsequences({ city, record: before }: InCity<Interview>, change: Change): Interview {
  const next = { ...before, ...change };
  if (next.scheduledDate !== before.scheduledDate || next.time !== before.time) next.status = "planned";
  if (next.status !== "completed") {
    if (change.firstExitAttendance) throw new Refusal(422, "Выход отмечают только после проведённого собеседования");
    next.firstExitAttendance = "";
  }
  if (next.firstExitAttendance === "attended") next.firstExitDate ||= next.scheduledDate;
  else if (!next.employeeId) next.firstExitDate = "";
  if (next.firstExitAttendance !== "no_show") next.missedOn = undefined;
  else next.missedOn ??= missedDay(city, next);
  return next;
}

/** On the morning after it is yesterday, but nobody has missed a day that is still to come. */
function missedDay(city: City, interview: Interview): string {
  const { date } = firstOuting(city, interview);
  const isPast = date < calendarDateOf(city);
  return isPast ? date : calendarDateOf(city);
}

function missedCandidate({ name, phone, telegram, comment, attribution }: Interview) {
  const contacts = { name, phone, telegram, comment: storedText("lead", "comment", comment) };
  return { ...contacts, attribution: { ...attribution, revision: 0 }, chatUrl: "", isFromNoShow: true };
}

/**
 * Nobody is to call somebody who is expected again, or who came after all: the lead that their no-show has made goes. One
 * on which a recruiter has worked stays, and is new again if that meeting is missed, too. Answers which one there is now.
 */
function followNoShow(author: Author, { city, record: before }: InCity<Interview>, next: Interview): string {
  const { status, noShowLeadId: id } = next;
  const hasMissed = status === "no_show";
  if (hasMissed && !id) return addLead(author, city, missedCandidate(next)).id;
  const record = leadsOf(city).find((lead) => lead.id === id);
  const isBookedAnew = interviewsOf(city).some(({ leadId }) => leadId === id);
  if (record?.status !== (hasMissed ? "scheduled" : "new") || status === "cancelled" || isBookedAnew) return id;
  if (!hasMissed && isCanonicallyEqual({ ...record, ...missedCandidate(before) }, record)) {
    removeLead(author, { city, record });
    return "";
  }
  leadTrail.changed(author, { city, record }, { action: "lead.status" }, () =>
    Object.assign(record, statusFields(author, record, hasMissed ? "new" : "scheduled")),
  );
  if (!hasMissed) settleNotice(author.world, leadKey(record));
  return id;
}

/** False when nothing differs. */
export function changeInterview(author: Author, found: InCity<Interview>, change: Change, note: AuditNote): boolean {
  const { record } = found;
  const next = withConsequences(found, change);
  if (!isCanonicallyEqual({ ...next, attribution: record.attribution }, record)) next.version += 1;
  if (!isCanonicallyEqual(workflowOf(next), workflowOf(record))) next.workflowRevision += 1;
  if (next.status !== record.status) next.noShowLeadId = followNoShow(author, found, next);
  const { scheduledDate, time } = record;
  const isMoved = next.scheduledDate !== scheduledDate || next.time !== time;
  const hasChanged = interviewTrail.changed(author, found, note, () => Object.assign(record, next));
  if (isMoved || !isOpen(record)) settleNotice(author.world, interviewKey(record));
  if (isMoved) notify(author, interviewMoved(found, { scheduledDate, time }));
  return hasChanged;
}

export function moveInterview(
  author: Author,
  found: InCity<Interview>,
  mark: { status?: InterviewStatus; firstExitAttendance?: FirstExit },
): boolean {
  return changeInterview(author, found, mark, { action: "interview.workflow" });
}
