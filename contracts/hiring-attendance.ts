// Who answers for a city's interviews, and the questions that this person is asked about them.
import type { FirstExit, InterviewStatus } from "./hiring";

type AttendancePhase = "interview" | "first_exit";
export type AttendanceValue = "attended" | "no_show";
type AskedStatus = "planned" | "confirmed" | "completed";

export interface AttendanceQuestion {
  interviewId: string;
  city: string;
  cityTitle: string;
  cityTimezone: string;
  phase: AttendancePhase;
  status: AskedStatus;
  firstExitAttendance: "";
  workflowRevision: number;
  assignmentRevision: number;
  responsiblePrincipal: string;
  responsibleName: string;
  name: string;
  phone: string;
  sourceTitle: string;
  /** "YYYY-MM-DD HH:MM" by the city's clock. */
  scheduledAtLocal: string;
  dueAtUtc: string;
}

export interface DutyAssignment {
  revision: number;
  responsiblePrincipal: string | null;
  responsibleName: string;
  status: "active" | "unassigned" | "requires_attention";
  /** "pending_policy" until somebody is made responsible for the first time: nothing is asked before. */
  enforcementStatus: "enabled" | "pending_policy";
}

export interface DutyCandidate {
  principal: string;
  displayName: string;
}

interface AttendancePage<Item> {
  ok: true;
  actorPrincipal: string;
  items: Item[];
  hasMore: boolean;
  offset: number;
  nextOffset: number;
  serverNowUTC: string;
  nextDueAtUTC?: string | null;
}

export interface AttendanceQueuePage extends AttendancePage<AttendanceQuestion> {
  subjectPrincipal: string;
  enforcement: "assigned_only";
  policyPendingCities: string[];
}

export interface AttendanceCityDuty extends AttendancePage<AttendanceQuestion> {
  city: string;
  cityTitle: string;
  assignment: DutyAssignment;
  canManageDuty: boolean;
  canAnswer: boolean;
}

export interface AttendanceCandidatePage extends AttendancePage<DutyCandidate> {
  city: string;
}

export interface MarkBody {
  interviewId: string;
  phase: AttendancePhase;
  value: AttendanceValue;
  expectedStatus: AskedStatus;
  expectedWorkflowRevision: number;
  expectedAssignmentRevision: number;
  expectedActorPrincipal: string;
  clientKey: string;
}

export interface ResponsibleBody {
  city: string;
  responsiblePrincipal: string | null;
  expectedAssignmentRevision: number;
  expectedActorPrincipal: string;
  clientKey: string;
  /** Control begins with the city's today; older unmarked interviews are never asked about. */
  backlogPolicy?: "from_today";
}

export interface MarkAck {
  ok: true;
  clientKey: string;
  actorPrincipal: string;
  /** What this very command committed, whatever has become of the interview since. */
  operation: { interviewId: string; status: InterviewStatus; workflowRevision: number; firstExitAttendance: FirstExit };
  interview: { id: string };
  assignmentRevision: number;
  nextQuestion: AttendanceQuestion | null;
}

export interface ResponsibleAck {
  ok: true;
  clientKey: string;
  actorPrincipal: string;
  city: string;
  operationRevision: number;
  assignment: DutyAssignment;
}

export interface CityDutyState {
  actorPrincipal: string | null;
  city: string | null;
  /** The current city's duty has been read, and nothing has outdated it. */
  ready: boolean;
  canManageDuty: boolean;
  /** A choice of the responsible person is unconfirmed, or may be. */
  pendingResponsible: boolean;
  busy: boolean;
  writeBusy: boolean;
}

declare global {
  interface Globals {
    /** With `reuseFresh`, what was read within the last minute is not read again. */
    syncHiringAttendanceService(options?: { reuseFresh?: boolean }): void;
    /** For a screen that shows the panel: loads the service, and answers nothing if that fails. */
    showHiringAttendance(): Promise<true | undefined>;
    prepareCityDuty(code: string): Promise<boolean | undefined>;
    getCityDutyState(): CityDutyState | undefined;
    /** Shows or hides the settings' hiring section by `getCityDutyState`. */
    syncTeamAccessHiring(): void;
  }
}
