import { auditTrail } from "../ground/audit";
import { isStaff } from "../ground/rights";
import { type InCity, type Interview, interviewsOf, type Lead } from "./records";

export const leadTrail = auditTrail<InCity<Lead>>({
  entity: "lead",
  right: isStaff,
  describe({ city, record: { id, createdAt, statusSince, ...lead } }) {
    // Whoever reads that somebody was booked wants to know for when.
    const meeting = lead.status === "scheduled" && interviewsOf(city).findLast(({ leadId }) => leadId === id);
    const fields = { ...lead, ...(meeting && { scheduledDate: meeting.scheduledDate, time: meeting.time }) };
    return { id, city, fields, target: { route: "leads", recordLabel: lead.name || lead.phone } };
  },
});

export const interviewTrail = auditTrail<InCity<Interview>>({
  entity: "interview",
  right: isStaff,
  describe({ city, record: { id, createdAt, ...fields } }) {
    const target = {
      route: "interviews",
      recordLabel: fields.name || fields.phone,
      businessDate: fields.scheduledDate,
    };
    return { id, city, fields, target };
  },
});
