export type HealthState = "ok" | "degraded" | "error" | "running";

export interface SystemHealthComponent {
  /** Chooses the words for `metrics`. */
  id: string;
  title: string;
  /** The diagnosis in one line. */
  detail: string;
  state: HealthState;
  stateLabel?: string;
  metricLabel?: string;
  metrics?: Record<string, number>;
  /** Of the last signal, in seconds. */
  ageSec?: number;
  /** Why it is not "ok": chooses the advice. */
  reasonCode?: string;
}

export interface RecentCheck {
  id: string;
  /** The city's code. */
  city: string;
  employee_name: string;
  source: string;
  sourceLabel: string;
  /** Whole units of the city's currency. */
  amount: number;
  at: string;
  /** The workday that lists it. */
  businessDate: string;
}

export interface CityReadiness {
  code: string;
  title: string;
  state: HealthState;
  /** Verified before cities were set up by the wizard. */
  legacyVerified: boolean;
  /** Empty once nothing is in progress. */
  currentStage: string;
  readyStages: number;
  totalStages: number;
}

/** GET /api/system/health. Times carry their zone. */
export interface SystemHealth {
  ok: true;
  overall: HealthState;
  generatedAt: string;
  components: SystemHealthComponent[];
  /** "attention" needs a person, "retrying" is being delivered. */
  deliveryQueue: { attention: number; retrying: number; total: number };
  /** Newest first. */
  recentChecks: RecentCheck[];
  cities: { items: CityReadiness[] };
  restorePolicy: { archiveVerified: boolean; coldStartNote: string };
}
