import { auditTrail } from "../ground/audit";
import { isStaff } from "../ground/rights";
import type { InCity, Interview, Lead } from "./records";

export const leadTrail = auditTrail<InCity<Lead>>({
  entity: "lead",
  right: isStaff,
  describe({ city, record: { id, createdAt, statusSince, ...fields } }) {
    return { id, city, fields, target: { route: "leads", recordLabel: fields.name || fields.phone } };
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
