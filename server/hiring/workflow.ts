// The one way in which an interview changes, whoever asks: a list, a dialog, a queued command, the attendance question.
import type { FirstExit, InterviewStatus } from "../../contracts/hiring";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { storedText } from "../../lib/domain/hiring-fields";
import type { AuditNote } from "../ground/audit";
import { Refusal } from "../ground/http";
import { notify, settleNotice } from "../ground/notifications";
import type { Author, City } from "../ground/world";
import { addLead, statusFields } from "./leads";
import { interviewBooked, interviewKey, leadKey } from "./notices";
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
function withConsequences(before: Interview, change: Change): Interview {
  const next = { ...before, ...change };
  if (next.scheduledDate !== before.scheduledDate || next.time !== before.time) next.status = "planned";
  if (next.status !== "completed") {
    if (change.firstExitAttendance) throw new Refusal(422, "Выход отмечают только после проведённого собеседования");
    next.firstExitAttendance = "";
  }
  if (next.firstExitAttendance === "attended") next.firstExitDate ||= next.scheduledDate;
  else if (!next.employeeId) next.firstExitDate = "";
  return next;
}

function leadOfNoShow(author: Author, { city, record }: InCity<Interview>): string {
  const { name, phone, telegram, attribution } = record;
  const comment = storedText("lead", "comment", record.comment);
  const fields = { name, phone, telegram, comment, attribution: { ...attribution, revision: 0 } };
  return addLead(author, city, { ...fields, chatUrl: "", isFromNoShow: true }).id;
}

/**
 * Nobody is to call somebody who is expected again, or who came after all. Missing that meeting, too, makes them a new lead
 * once more. What a recruiter has done with the lead meanwhile stays.
 */
function moveNoShowLead(author: Author, city: City, { status, noShowLeadId }: Interview): void {
  const record = leadsOf(city).find(({ id }) => id === noShowLeadId);
  const hasMissed = status === "no_show";
  const isBookedAnew = interviewsOf(city).some(({ leadId }) => leadId === noShowLeadId);
  if (record?.status !== (hasMissed ? "scheduled" : "new") || status === "cancelled" || isBookedAnew) return;
  leadTrail.changed(author, { city, record }, { action: "lead.status" }, () =>
    Object.assign(record, statusFields(author, record, hasMissed ? "new" : "scheduled")),
  );
  if (!hasMissed) settleNotice(author.world, leadKey(record));
}

/** False when nothing differs. */
export function changeInterview(author: Author, found: InCity<Interview>, change: Change, note: AuditNote): boolean {
  const { city, record } = found;
  const next = withConsequences(record, change);
  if (!isCanonicallyEqual({ ...next, attribution: record.attribution }, record)) next.version += 1;
  if (!isCanonicallyEqual(workflowOf(next), workflowOf(record))) next.workflowRevision += 1;
  if (next.status === "no_show") next.noShowLeadId ||= leadOfNoShow(author, { city, record: next });
  if (next.status !== record.status) moveNoShowLead(author, city, next);
  const isMoved = next.scheduledDate !== record.scheduledDate || next.time !== record.time;
  const hasChanged = interviewTrail.changed(author, found, note, () => Object.assign(record, next));
  if (isMoved || !isOpen(record)) settleNotice(author.world, interviewKey(record));
  if (isMoved) notify(author, interviewBooked(found));
  return hasChanged;
}

export function moveInterview(
  author: Author,
  found: InCity<Interview>,
  mark: { status?: InterviewStatus; firstExitAttendance?: FirstExit },
): boolean {
  return changeInterview(author, found, mark, { action: "interview.workflow" });
}
