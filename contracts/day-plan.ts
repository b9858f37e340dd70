// A city's plan for one business date. Money is in minor units; a time is "HH:MM" in the city's zone, or empty.
import type { OfflineCapabilityLease } from "./offline-operations";
import type { ReadBoundary } from "./read-boundary";

export type DayPlanSurface = "workday" | "director" | "regional";
export type DayPlanRoleKind = "employee" | "pd";
/** The first three make a row inactive: it is no exit and belongs to no point. */
export type DayPlanOutcome = "cancelled" | "replaced" | "no_show" | "started" | "finished";
export type DayPlanStatusCode = DayPlanOutcome | "not_started";
export type DayPlanRiskLevel = "none" | "watch" | "high";
/** Matched to one worked shift, to several, or to none. */
export type DayPlanMatch = "linked" | "aggregate" | "none";

export interface DayPlanApproval {
  /** "changed": it was approved for other content. "unrecorded": a closed day that nobody approved. */
  state: "approved" | "pending" | "changed" | "unrecorded";
  approved: boolean;
  /** Of the content as it is now: the target, the active people and their personal plans. */
  contentSha256: string;
  approvedByUid: number | null;
  approvedAt: string | null;
}

export interface DayPlanHeader {
  /** Raised by every command that changes the plan. */
  revision: number;
  businessDayRevision: number;
  dayClosed: boolean;
  summaryNote: string;
  regionalApproval: DayPlanApproval;
}

export interface DayPlanWorkflow {
  enabled: boolean;
  frozen: boolean;
  /** A past day is "history" only once it is closed. */
  phase: "history" | "today" | "tomorrow" | "future";
  operationalDate: string;
  nextDate: string;
}

export interface DayPlanCapabilities {
  canEdit: boolean;
  canSetCityPlan: boolean;
  canPrepareWorkflow: boolean;
  canApprove: boolean;
}

export interface DayPlanCityTarget {
  defined: boolean;
  amountMinor: number;
  /** The business day's revision. */
  revision: number;
  mode: "manual" | "auto";
  autoAmountMinor: number;
}

export interface DayPlanCalculation {
  cityMode: "manual" | "auto";
  effectiveMinor: number;
  autoMinor: number;
  team: { amountMinor: number; personalMinor: number };
  /** The people on their first day. */
  pd: {
    count: number;
    amountMinor: number;
    defined: boolean;
    personalMinor: number;
    namedCount: number;
    complete: boolean;
  };
}

export interface DayPlanTotals {
  people: number;
  atRisk: number;
  /** Active rows that name nobody or whose source has changed. */
  unresolved: number;
  pd: number;
}

export interface DayPlanHint {
  /** Null without a single exit. */
  averageMinor: number | null;
  exits: number;
}

export interface DayPlanStatus {
  code: DayPlanStatusCode;
  label: string;
}

/** An id is empty where there is none; a row with all three empty may be linked to an employee's card. */
export interface DayPlanPerson {
  employeeId: string;
  candidateId: string;
  interviewAttemptId: string;
  displayName: string;
  fullName: string;
  name: string;
  levelCode: string;
  levelLabel: string;
}

export interface DayPlanAcademyReadiness {
  available: boolean;
  label: string;
  lessonsRead: number;
  lessonsTotal: number;
  testsPassed: number;
  testsTotal: number;
}

export interface DayPlanRosterRow {
  id: string;
  revision: number;
  person: DayPlanPerson;
  roleKind: DayPlanRoleKind;
  plannedStartLocal: string;
  /** Earlier than the start means the next day. */
  plannedEndLocal: string;
  locationName: string;
  targets: { minimumMinor: number };
  automaticStatus: DayPlanStatus;
  outcome: DayPlanOutcome | null;
  mentor: { employeeId: string; name: string } | null;
  note: string;
  risk: { level: DayPlanRiskLevel; reason: string };
  actual: {
    started: boolean;
    workShiftId: string | null;
    workShiftIds: string[];
    /** First where the person's one shift is now, then all its points. */
    shiftPoints?: string[];
    matchStatus: DayPlanMatch;
    revenueMinor: number;
    checksCount: number;
  };
  historicalHint: DayPlanHint;
  sourceState: { needsReview: boolean; label: string; targetDate: string };
  academyReadiness: DayPlanAcademyReadiness | null;
}

/** Somebody who went out without a row. */
export interface DayPlanUnplannedExit {
  id: string;
  employeeId: string;
  name: string;
  levelCode: string;
  automaticStatus: DayPlanStatus;
  matchStatus: DayPlanMatch;
  revenueMinor: number;
  checksCount: number;
  startTime: string;
  endTime: string;
  locationName: string;
  note: string;
}

export interface DayPlanBlocker {
  code: string;
  rowId: string;
  text: string;
}

/** What the board of cities and the network's screens show of a plan. */
export interface DayPlanSummary {
  city: string;
  title: string;
  businessDate: string;
  currencyCode: string;
  header: DayPlanHeader;
  cityPlan: DayPlanCityTarget;
  calculation: DayPlanCalculation;
  totals: DayPlanTotals;
  actual: { available: boolean; revenueMinor: number };
  interviews: { available: boolean; count: number };
  blockersCount: number;
}

/** Only what commands change, so an arriving check never moves it. The client sends it back as it came. */
export interface DayPlanBaseline {
  plan: {
    businessDate: string;
    header: { revision: number };
    roster: { id: string; revision: number }[];
  };
}

export interface DayPlan extends DayPlanSummary {
  workflow: DayPlanWorkflow;
  capabilities: DayPlanCapabilities;
  roster: DayPlanRosterRow[];
  unplannedActual: DayPlanUnplannedExit[];
  historicalCityHint: { available: boolean; averageMinor: number; days: number; fromDate: string; toDate: string };
  mentorOptions: { employeeId: string; name: string; levelLabel: string }[];
  availableReserves: { employeeId: string; name: string }[];
  blockers: DayPlanBlocker[];
  publishedSnapshot: { revision: number; publishedAt: string } | null;
  offlineOperations?: OfflineCapabilityLease;
  offlineCurrent?: DayPlanBaseline;
  /** Only on a copy that the device answered. */
  offlineSavedAt?: number;
}

/** GET /api/operations/day-plan?city=&date=: the plan itself, never under a member. */
export interface DayPlanReply extends DayPlan {
  ok: true;
  readBoundary?: ReadBoundary;
}

/** GET /api/operations/day-plans?date=&surface= */
export interface DayPlanBoard {
  ok: true;
  cities: DayPlanSummary[];
  errors: { city: string; error: string }[];
  readBoundary: ReadBoundary;
  generatedAt: string;
  offlineOperations: OfflineCapabilityLease;
}

export interface DayPlanRowChanges {
  minimumTargetMinor?: number;
  plannedStartLocal?: string;
  plannedEndLocal?: string;
  locationName?: string;
  note?: string;
  riskReason?: string;
  riskLevel?: string;
  mentorEmployeeId?: string;
  employeeId?: string;
}

interface RowTarget {
  rowId: string;
  expectedRowRevision: number;
}

/** Each command's payload by its name. */
export interface DayPlanPayloads {
  set_header: { summaryNote: string };
  set_plan_components: { pdCount: number; expectedBusinessDayRevision: number } & (
    | { teamAmountMinor: number; pdAmountMinor: number }
    | { mode: "calculate" }
  );
  patch_row: RowTarget & { changes: DayPlanRowChanges };
  upsert_row: {
    employeeId: string;
    roleKind: DayPlanRoleKind;
    commitmentState: "pending";
    minimumTargetMinor: number;
    plannedStartLocal: string;
    plannedEndLocal: string;
    locationName: string;
  };
  delete_row: RowTarget;
  replace_row: RowTarget & { employeeId: string; minimumTargetMinor: number; reason: string };
  /** Online only. */
  preview_replacement: RowTarget & { employeeId: string };
  set_regional_approval: { approved: boolean; contentSha256: string };
  /** Online only. */
  prepare_workflow: Record<string, never>;
  set_outcome: RowTarget & { outcome: "cancelled" | "no_show" | "" };
  // The editor builds none of the rest; the forms of the offline workspace do.
  set_city_plan: { amountMinor: number; expectedBusinessDayRevision: number };
  set_pd_plan: { count: number; amountMinor: number; expectedBusinessDayRevision: number };
  publish: Record<string, never>;
  return_to_draft: Record<string, never>;
}

export type DayPlanCommandName = keyof DayPlanPayloads;

/** The body of POST /api/operations/day-plan. */
export interface DayPlanCommand<Name extends DayPlanCommandName = DayPlanCommandName> {
  city: string;
  date: string;
  /** Never on the workday's own surface. */
  surface?: Exclude<DayPlanSurface, "workday">;
  viewUid?: string;
  command: Name;
  payload: DayPlanPayloads[Name];
  expectedPlanRevision: number;
  idempotencyKey: string;
  /** Only on the way through the outbox. */
  clientKey?: string;
}

export interface ReplacementPreview {
  planRevision: number;
  rowRevision: number;
  person: { name: string };
  plannedStartLocal: string;
  plannedEndLocal: string;
  locationName: string;
  historicalHint: DayPlanHint;
}

/** The plan after the command. A stale plan or row revision is a 409 with the code "REVISION_CONFLICT". */
export interface DayPlanCommandReply extends DayPlanReply {
  /** The key had been applied before, so the plan may be older than the latest. */
  idempotent?: true;
  preview?: ReplacementPreview;
  /** In a queued command's receipt: the next baseline. */
  offlineAfter?: DayPlanBaseline;
}

/** What a caller says when it opens the editor or mounts a widget. */
export interface DayPlanTarget {
  city: string;
  cityTitle?: string;
  /** "YYYY-MM-DD", "today" (the default) or "tomorrow". */
  date?: string;
  surface?: DayPlanSurface;
  /** The regional manager whose cities are being viewed. */
  viewUid?: string;
  actualMinor?: number | null;
  /** Shown by the button until the plan has a target of its own, and by the workday's card until the plan has come. */
  seedCityPlanMinor?: number | null;
  workdayClosed?: boolean;
  currencyCode?: string;
  focus?: "overview" | "roster" | "city-plan";
  /** The day was just closed: the editor greets with the next one. */
  afterClose?: boolean;
}

/** A target with every default filled in, and the account it was made for. */
export interface DayPlanOptions extends Required<DayPlanTarget> {
  actorKey: string;
}

export interface DayPlanRefresh {
  /** Every city when it is empty. */
  city?: string;
  /** Skips the 30 seconds for which a read holds. */
  force?: boolean;
  canContinue?(): boolean;
}

export type DayPlanUpdate = Pick<DayPlan, "city" | "businessDate" | "header" | "cityPlan" | "totals">;

declare global {
  interface Globals {
    /** False when it was refused, overtaken or failed; nothing when the editor could not be loaded. */
    openDayPlan(target: DayPlanTarget): Promise<boolean | undefined>;
    /** Sends what was typed into plans whose editor is closed by now, or ended with its page. */
    sendKeptDayPlans(): Promise<void>;
    /** Reads the open editor's plan again, if the editor is idle. */
    refreshDayPlanEditor(options: DayPlanRefresh): Promise<void> | undefined;

    /** The saved plan on the workday's surface, a button on the others. Calling it again updates it in place. */
    mountDayPlanKpi(
      element: HTMLElement,
      target: DayPlanTarget & Omit<DayPlanRefresh, "city">,
    ): Promise<DayPlan | undefined>;
    /** The board of every city that the account may see. */
    mountDayPlans(element: HTMLElement, target: Omit<DayPlanTarget, "city">): Promise<void>;
    /** Reads the workday's widgets whose plan is older than 30 seconds. */
    refreshDayPlanKpis(options: DayPlanRefresh): Promise<unknown> | undefined;
    /** Reads every visible widget and board, and the idle editor. */
    refreshDayPlan(options: DayPlanRefresh): Promise<void>;
    destroyDayPlan(element: HTMLElement): void;
    /** The editor hands the widgets every plan that it has read or had acknowledged. */
    showDayPlanInWidgets(options: DayPlanOptions, plan: DayPlan): void;
  }

  interface WindowEventMap {
    /** After every acknowledged command, never after a read. */
    "tarkel:day-plan-updated": CustomEvent<DayPlanUpdate>;
  }
}
