import { joinedNotes } from "../../lib/domain/hiring-fields";
import { type AuditTarget, auditTrail } from "../ground/audit";
import { isStaff } from "../ground/rights";
import { type City, cardOfPerson } from "../ground/world";
import { type Attribution, type InCity, type Interview, interviewsOf, type Lead, sourcesOf } from "./records";

/** The history calls a record of no employee by its comment, unless it is told of a person. */
const named = (fullName: string, place: AuditTarget) => ({
  target: { ...place, recordLabel: fullName },
  detail: { fullName },
});

function originOf(city: City, { recruiterEmployeeId, revision, ...origin }: Attribution) {
  return {
    // The words below are the same for two recruiters of one name.
    revision,
    hiringSourceCode: sourcesOf(city).find(({ code }) => code === origin.sourceCode)?.label ?? origin.sourceCode,
    hiringCampaign: joinedNotes(origin),
    recruiter: city.employees.find(({ id }) => id === recruiterEmployeeId)?.fullName ?? "",
  };
}

export const leadTrail = auditTrail<InCity<Lead>>({
  entity: "lead",
  right: isStaff,
  describe({ city, record: { id, createdAt, statusSince, attribution, ...lead } }) {
    // Whoever reads that somebody was booked wants to know for when.
    const meeting = lead.status === "scheduled" && interviewsOf(city).findLast(({ leadId }) => leadId === id);
    const fields = {
      ...lead,
      ...originOf(city, attribution),
      ...(meeting && { scheduledDate: meeting.scheduledDate, time: meeting.time }),
    };
    return { id, city, fields, ...named(lead.name || lead.phone, { route: "leads" }) };
  },
});

export const interviewTrail = auditTrail<InCity<Interview>>({
  entity: "interview",
  right: isStaff,
  describe({ city, record: { id, createdAt, missedOn, attribution, ...interview } }) {
    const employee = cardOfPerson(city, interview.employeeId)?.fullName ?? "";
    const fields = { ...interview, ...originOf(city, attribution), employee };
    const place = { route: "interviews", businessDate: fields.scheduledDate };
    return { id, city, fields, ...named(fields.name || fields.phone, place) };
  },
});
