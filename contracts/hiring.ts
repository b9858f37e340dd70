/** Leads, interviews and their catalogues, as the server sends them. Dates and times are the city's wall clock. */

export type HiringList = "leads" | "interviews";
export type HiringEntity = "lead" | "interview";

export type LeadStatus = "new" | "callback" | "no_answer" | "refused" | "scheduled";
export type InterviewStatus = "planned" | "confirmed" | "completed" | "no_show" | "cancelled";
export type FirstExit = "" | "attended" | "no_show";

/** Where a candidate first came from. Every text is empty where nothing is known. */
export interface HiringAttribution {
  sourceCode: string;
  sourceLabel: string;
  recruiterEmployeeId: string;
  recruiterName: string;
  sourceCampaign: string;
  sourceDetail: string;
  attributionRevision: number;
  attributionEditable: boolean;
}

export interface HiringLease {
  protocol: 3;
  city: string;
  expiresAt: number;
  actor: Record<string, unknown>;
}

/** A card's baselines travel back unchanged. With a lease, every write of the card waits in the outbox, online too. */
export interface HiringCard {
  id: string;
  cityCode: string;
  cityName: string;
  name: string;
  phone: string;
  telegram: string;
  comment: string;
  /** A built-in source's code, the title of any other, or "собеседование-неявка". */
  source: string;
  attribution: HiringAttribution;
  offlineEditState?: Record<string, unknown>;
  offlineCommandState?: Record<string, unknown>;
  _offlineCommandOperations?: HiringLease;
}

export interface PhoneOrigin {
  sourceCode: string;
  origin: string;
  observedAt: string;
  chatUrl: string;
}

export interface LeadRecord extends HiringCard {
  chatUrl: string;
  status: LeadStatus;
  /** "YYYY-MM-DD HH:MM". */
  callbackAt: string | null;
  leadDate: string;
  created_at: string;
  phoneOrigins: PhoneOrigin[];
}

export type SmsState = "queued" | "retry" | "sending" | "sent" | "delivered" | "failed" | "cancelled";

export interface InterviewSms extends Partial<Record<"confirmation" | "reminder" | "manual", { state: SmsState }>> {
  hasValidPhone: boolean;
}

export interface InterviewRecord extends HiringCard {
  age: number | null;
  scheduledDate: string;
  time: string;
  status: InterviewStatus;
  /** Empty unless it was booked for a lead. */
  leadId: string;
  /** Empty until the candidate is hired. */
  employeeId: string;
  /** As the employee's card has it now. Absent where the server does not say. */
  employeeStatus?: string;
  /** Absent where the server does not know such marks yet. */
  firstExitAttendance?: FirstExit;
  /** Absent, like the version, where the server names none that could be sent back. */
  workflowRevision?: number;
  version?: number;
  /** Names the interview to the SMS service; without it there are no SMS. */
  attemptId: string;
  smsEnabledOverride: boolean;
  smsConsentConfirmed: boolean;
  sms: InterviewSms;
}

/** A part of a list that was read ahead for work without a network. */
export interface HiringPreparation {
  from: string;
  to: string;
  total: number;
  preparedCount?: number;
  complete: boolean;
}

interface ListReply {
  ok: true;
  city: string;
  offlineEditProtocol: 2;
  offlineCommandProtocol: 3;
  offlinePreparation?: HiringPreparation;
}

export interface LeadsReply extends ListReply {
  leads: LeadRecord[];
  counts: Record<LeadStatus, number>;
}

export interface InterviewsReply extends ListReply {
  interviews: InterviewRecord[];
}

export interface HiringSource {
  id: string;
  code: string;
  label: string;
  builtin: boolean;
  scope: "city" | "global";
  editable: boolean;
  enabled: boolean;
  sortOrder: number;
  requiresRecruiter: boolean;
}

export interface SourcesReply {
  ok: true;
  city: string;
  canEdit: boolean;
  sources: (HiringSource & { title: string })[];
  offlineCreateProtocol: 1;
  offlineCreateSmsContract: 20;
  offlineCreateSmsReplayContract: 20;
}

export interface HiringRecruiter {
  employeeId: string;
  name: string;
  avatarUrl: string;
  isSelf: boolean;
}

export interface RecruitersReply {
  ok: true;
  city: string;
  recruiters: { employeeId: string; name: string; avatar: string }[];
  currentEmployeeId: string;
}
