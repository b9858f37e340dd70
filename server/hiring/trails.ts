import { type AuditTarget, auditTrail } from "../ground/audit";
import { isStaff } from "../ground/rights";
import { type InCity, type Interview, interviewsOf, type Lead } from "./records";

/** The history calls a record of no employee by its comment, unless it is told of a person. */
const named = (fullName: string, place: AuditTarget) => ({
  target: { ...place, recordLabel: fullName },
  detail: { fullName },
});

export const leadTrail = auditTrail<InCity<Lead>>({
  entity: "lead",
  right: isStaff,
  describe({ city, record: { id, createdAt, statusSince, ...lead } }) {
    // Whoever reads that somebody was booked wants to know for when.
    const meeting = lead.status === "scheduled" && interviewsOf(city).findLast(({ leadId }) => leadId === id);
    const fields = { ...lead, ...(meeting && { scheduledDate: meeting.scheduledDate, time: meeting.time }) };
    return { id, city, fields, ...named(lead.name || lead.phone, { route: "leads" }) };
  },
});

export const interviewTrail = auditTrail<InCity<Interview>>({
  entity: "interview",
  right: isStaff,
  describe({ city, record: { id, createdAt, missedOn, ...fields } }) {
    const place = { route: "interviews", businessDate: fields.scheduledDate };
    return { id, city, fields, ...named(fields.name || fields.phone, place) };
  },
});
