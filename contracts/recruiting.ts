/** Hiring in all of a person's cities at once. "Today" is each city's own calendar day. */
import type { HiringEntity, InterviewRecord, LeadRecord } from "./hiring";

export interface RecruitingStats {
  newLeadsToday: number;
  interviewsToday: number;
  interviewsTomorrow: number;
  completedToday: number;
  noShowToday: number;
  confirmedToday: number;
}

export interface RecruitingLead extends LeadRecord {
  callbackDue: boolean;
  callbackToday: boolean;
}

export interface RecruitingWorkspace {
  ok: true;
  cities: { code: string; title: string; timezone: string }[];
  datesByCity: Record<string, { today: string; tomorrow: string }>;
  statsByCity: Record<string, RecruitingStats>;
  leads: RecruitingLead[];
  interviews: InterviewRecord[];
  duplicatePhones: { items: { entity: HiringEntity; id: string; cityCode: string }[] }[];
}
