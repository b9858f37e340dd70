import type { FirstExit, InterviewStatus } from "../../../contracts/hiring";
import { joinedNotes } from "../../../lib/domain/hiring-fields";

interface Contacts {
  name: string;
  phone: string;
  telegram: string;
  comment: string;
}

export interface LeadFields extends Contacts {
  chatUrl: string;
}

export interface Meeting {
  scheduledDate: string;
  time: string;
}

/** Left out for a recruiter. */
export interface SmsChoice {
  smsEnabledOverride?: boolean;
  smsConsentConfirmed?: boolean;
}

export interface InterviewFields extends Contacts, Meeting, SmsChoice {
  age: number | null;
}

export interface InterviewEdit extends InterviewFields {
  status: InterviewStatus;
  correctionReason?: string;
}

export interface AttributionFields {
  sourceCode: string;
  recruiterEmployeeId: string;
  sourceCampaign: string;
  sourceDetail: string;
}

/** Only when the saved attribution was changed. */
export interface AttributionCorrection extends AttributionFields {
  reason: string;
}

export type WorkflowPatch = { status: InterviewStatus } | { firstExitAttendance: FirstExit };

/** As the outbox carries it: one text for campaign and detail. */
export function queuedAttribution(fields: AttributionFields) {
  return {
    sourceCode: fields.sourceCode,
    recruiterEmployeeId: fields.recruiterEmployeeId || null,
    campaignDetail: joinedNotes(fields),
  };
}
