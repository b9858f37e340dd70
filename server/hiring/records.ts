// What a city keeps about its candidates. Days here are calendar days: an interview at 07:00 is not yesterday's.
import type { FirstExit, HiringSource, InterviewStatus, LeadStatus, PhoneOrigin } from "../../contracts/hiring";
import { cityRecords } from "../ground/records";
import type { City } from "../ground/world";
import { seedCandidates, seedSources } from "./seed";

export interface Attribution {
  sourceCode: string;
  recruiterEmployeeId: string;
  sourceCampaign: string;
  sourceDetail: string;
  revision: number;
}

export interface Candidate {
  id: string;
  name: string;
  phone: string;
  telegram: string;
  comment: string;
  attribution: Attribution;
  createdAt: number;
}

export interface Lead extends Candidate {
  chatUrl: string;
  status: LeadStatus;
  /** When it got its present status. */
  statusSince: number;
  callbackAt: string | null;
  leadDate: string;
  phoneOrigins: PhoneOrigin[];
  /** It was made of somebody who did not come to an interview. */
  isFromNoShow: boolean;
}

export interface Interview extends Candidate {
  age: number | null;
  scheduledDate: string;
  time: string;
  status: InterviewStatus;
  leadId: string;
  employeeId: string;
  /** The lead that its no-show made. It stays when that lead is deleted, so that there is never a second. */
  noShowLeadId: string;
  firstExitAttendance: FirstExit;
  /** Empty until a first day is known. */
  firstExitDate: string;
  /** The last day on which they were expected when somebody said that they had not come to work. */
  missedOn?: string;
  /** Raised by a change of the status, the time or the first exit. */
  workflowRevision: number;
  /** Raised by every change but one of the attribution. */
  version: number;
  smsEnabled: boolean;
  smsConsent: boolean;
  /** When somebody last asked for an SMS by hand. */
  smsRequestedAt?: number;
}

export type InCity<Record> = { city: City; record: Record };

const candidatesOf = cityRecords("hiring.candidates", seedCandidates);

export const leadsOf = (city: City): Lead[] => candidatesOf(city).leads;
export const interviewsOf = (city: City): Interview[] => candidatesOf(city).interviews;
/** The built-in sources and the city's own, the switched-off ones too. */
export const sourcesOf: (city: City) => HiringSource[] = cityRecords("hiring.sources", seedSources);

export function recruitersOf(city: City) {
  return city.employees.filter(({ status }) => status === "active");
}

export function isOpen({ status }: Interview): boolean {
  return status === "planned" || status === "confirmed";
}

export function newLeadCount(city: City): number {
  return leadsOf(city).filter(({ status }) => status === "new").length;
}

/** The one count behind the sidebar's badge, the recruiting workspace and the day plan. */
export function interviewCountOn(city: City, date: string): number {
  return interviewsOf(city).filter(({ scheduledDate, status }) => scheduledDate === date && status !== "cancelled")
    .length;
}
