/*
 * Builds the notices about leads and interviews, and the keys by which they are later settled.
 */
import { dottedDate } from "../../lib/domain/dates";
import type { Notice } from "../ground/notifications";
import { isStaff } from "../ground/rights";
import type { InCity, Interview, Lead } from "./records";

/**
 * The prefix keeps a lead and an interview with equal ids from sharing a key.
 */
export const leadKey = ({ id }: Pick<Lead, "id">) => `lead ${id}`;
export const interviewKey = ({ id }: Pick<Interview, "id">) => `interview ${id}`;

export function leadArrived({ city, record }: InCity<Lead>): Notice {
  const { id, name, phone } = record;
  // A lead may have no name, and then the phone tells who it is.
  const values = { name: name || phone };
  return { kind: "lead", values, city, route: "leads", entityId: id, audience: isStaff, key: leadKey(record) };
}

export function interviewBooked({ city, record }: InCity<Interview>): Notice {
  const { id, name, phone, scheduledDate, time } = record;
  return {
    kind: "interview",
    values: { name: name || phone, date: dottedDate(scheduledDate), time },
    city,
    route: "interviews",
    entityId: id,
    audience: isStaff,
    key: interviewKey(record),
  };
}

/** With what it was moved from: a candidate's name alone does not say which meeting is meant. */
export function interviewMoved(found: InCity<Interview>, before: Pick<Interview, "scheduledDate" | "time">): Notice {
  // The record already holds the new time, so the old one has to be passed in. The key stays that
  // of the booking.
  const notice = interviewBooked(found);
  const values = { ...notice.values, before: `${dottedDate(before.scheduledDate)} ${before.time}` };
  return { ...notice, template: "interview_moved", values };
}
