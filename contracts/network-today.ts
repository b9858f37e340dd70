// The plans of the network's cities beside the facts of their running day. Money is in minor units of the row's currency.
import type { DayPlan, DayPlanSummary } from "./day-plan";
import type { LiveReloadContext } from "./live";
import type { ReadBoundary } from "./read-boundary";

/** Whose assignments are shown: those of the regional managers or of the regional directors. */
export type RegionalRole = "regional" | "director";

export interface NetworkReason {
  code?: string;
  text: string;
  /** The earliest of the days that nobody closed, where it is about them. */
  openDate?: string;
}

export interface NetworkBusinessRole {
  /** "opening_admin_override": the administrator's share while the city is opening. */
  source: string;
  label: string;
  /** 0.05 is 5%. Null when no share is set. */
  pct: number | null;
}

export interface NetworkOwner {
  uid: string | number;
  displayName: string;
  businessRoles: NetworkBusinessRole[];
  workingAdministrator: boolean;
}

/** A city's plan for the row's `planDate`. */
export type NetworkPlanning =
  ({ state: "available" } & DayPlanSummary) | { state: "error" | "missing"; error?: string };

export interface NetworkCityRow {
  city: string;
  title: string;
  /** The city's own running date: the facts are of this day. */
  businessDate: string;
  /** `businessDate`, or the next calendar day for `plan_day=tomorrow`. */
  planDate: string;
  timezone: string;
  currencyCode: string;
  /** With add-on sales; `addonMinor` is their part. */
  revenue: { amountMinor: number | null; addonMinor?: number };
  staffing: {
    workedToday: number | null;
    workingNow: number | null;
    workingNowUnknown: number | null;
    scheduledConfirmed: number | null;
    scheduledTentative: number | null;
  };
  checks: { count: number | null; averageMinor: number | null };
  decision: { level: string; riskScore: number; reasons: NetworkReason[] };
  day: { exists: boolean; closed: boolean };
  /** Absent while the network has no tasks. */
  plan?: { tasks?: { total: number; items: { title: string; dueTime: string; assignee: string }[] } };
  regionalOwners: NetworkOwner[];
  /** "working": the viewed manager works there as the city's administrator; "access_only": has access only. */
  regionalScopeKind?: string;
  planning: NetworkPlanning;
}

export type NetworkPlanDetail = { state: "available"; plan: DayPlan } | { state: "error"; error: string };

export interface RegionalOption {
  uid: string | number;
  displayName: string;
  hasRegionalAssignment: boolean;
  regionalCityCodes: string[];
  hasRegionalDirectorAssignment: boolean;
  regionalDirectorCityCodes: string[];
}

/** GET /api/reg-directory */
export interface RegionalDirectory {
  ok: true;
  canSelectRegional: boolean;
  regionalOptions: RegionalOption[];
}

/** GET /api/regional/network/today?date=&view_uid=&role=&projection=plans&plan_day=&detail_city= */
export interface NetworkToday {
  ok: true;
  generatedAt: string;
  readBoundary: ReadBoundary;
  /** `selection` is "all" for `view_uid=all`; `subjectUid` is the one manager whose cities these are. */
  scope: { role: RegionalRole; selection?: string; subjectUid?: string | number | null; label?: string };
  cities: NetworkCityRow[];
  planProjection: {
    version: 1;
    day: "today" | "tomorrow";
    state: "available" | "partial";
    /** Every row's planning, and the detail that was asked for, is "available". */
    complete: boolean;
    detailCity: string | null;
  };
  /** By city code: only the city of `detail_city`. */
  planDetails?: Record<string, NetworkPlanDetail>;
  capabilities?: { canSelectRegional: boolean };
  regionalOptions?: RegionalOption[];
  /** Of the check inbox: "ok", "deferred", or anything else where somebody must look. */
  delivery: { state: string };
}

export interface NetworkMount {
  surface: "regional" | "director";
  /** The regional screen's viewed manager; empty for the person's own cities. */
  uid?: string;
  /** That manager's name. */
  title?: string;
  /** The view has just been opened again, in the element that it had before. */
  isEntry?: boolean;
}

declare global {
  interface Globals {
    /**
     * The panel «Планы» in an empty element of the screen, which leaves its content alone. For every paint of the view:
     * the first one in this element, or for another `uid`, reads by itself; the others only repaint, and are cheap.
     */
    mountNetworkPlans(place: HTMLElement, mount: NetworkMount): Promise<void>;
    /** For the live refresh of the view. True once one confirmed observation with every city's plan is on screen. */
    refreshNetworkPlans(
      surface: NetworkMount["surface"],
      context?: Pick<Partial<LiveReloadContext>, "canContinue" | "currentSince">,
    ): Promise<boolean> | undefined;
  }

  interface WindowEventMap {
    /** A manager was chosen in the regional screen's panel: a number as text, "all", or "" for the person's own cities. */
    "tarkel:network-regional-selected": CustomEvent<{ uid: string; title: string }>;
  }
}
