/** How a city's leads convert, and which of them have waited too long. */

/** Days back from today, today included. */
export type FunnelPeriod = "all" | "30" | "7";

/** Rates are per cent of the period's leads, with one decimal. */
export interface HiringFunnel {
  totalLeads: number;
  winRate: number;
  contactRate: number;
  refusedRate: number;
  stages: { code: string; label: string; count: number; avgDaysInStage: number | null }[];
  /** A source that the client knows by its code, any other by its title. */
  sources: { source: string; total: number; conversionPct: number }[];
}

export interface HiringRule {
  stage: string;
  days: number;
  enabled: boolean;
}

export interface StuckReply {
  ok: true;
  /** By lead id: the whole days that it has been in its status. */
  stuck: Record<string, { days: number }>;
}
