// The audit of the cities' management in the running month. Money is whole roubles, shares are whole percents.

export type AuditPriority = "critical" | "high" | "attention" | "stable";

export interface AuditIssue {
  title?: string;
  reason?: string;
  /** What to do within seven days. */
  action?: string;
}

/** What the server does not know is absent, and named in the city's `dataQuality`. */
export interface CityAuditMetrics {
  leaderName?: string;
  leaderAvatar?: string;
  /** Out of 100. */
  leaderScore?: number;
  revenue?: number;
  revenuePerHour?: number;
  revenuePerExit?: number;
  interviews?: number;
  newcomers?: number;
  firstDayAverage?: number;
  firstDayPeople?: number;
  firstDayShifts?: number;
  /** Of those who began in `matureCohortMonth`, the part that has reached a fifth shift. */
  matureRetention5Pct?: number;
  matureCohortMonth?: string;
  people?: number;
  exits?: number;
  points?: number;
  topPoint?: string;
  topPointShare?: number;
  topPerson?: string;
  topPersonShare?: number;
  /** 0 to 23. */
  peakHour?: number;
  /** On the team, and long without a shift. */
  sleepers?: number;
  lateClosures?: number;
  openPastDays?: number;
}

export interface AuditedCity {
  city: string;
  title?: string;
  priority?: { key: AuditPriority; label: string };
  /** Five blocks of 1 to 3 points each. */
  riskScore?: number;
  riskMax?: number;
  /** The main one first. */
  issues?: AuditIssue[];
  dataQuality?: { key: string; label?: string }[];
  metrics?: CityAuditMetrics;
}

/** GET /api/dir/city-audit */
export interface CityManagementAudit {
  ok: true;
  month?: string;
  asOf?: string;
  /** `urgent` is the critical and the high together. */
  summary?: Partial<Record<AuditPriority | "cities" | "urgent" | "missingLeaders", number>>;
  /** The highest risk first. */
  cities?: AuditedCity[];
  method?: { note?: string };
}
