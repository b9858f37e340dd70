// The network's running day. Amounts are whole units; null is a figure that cannot be told yet.

export type Figure = number | null;

/** The "sheet" is the takings written on the shifts; "live" is the checks. */
export interface LiveBoardCityAnalysis {
  has_data: boolean;
  date: string;
  analysis_sum: number;
  live_sum: number;
  cash: number;
  cash_percent: Figure;
  salary_total: number;
  intern_salary: number;
  salary_percent: Figure;
  exits: number;
  hours: number;
  sum_per_hour: Figure;
  avg_per_exit: Figure;
  cash_per_exit: Figure;
  max_collection: number;
  max_salary: number;
  data_lag: number;
  data_lag_percent: Figure;
  /** First-day people and novices. */
  risk_status_count: number;
  risk_status_percent: Figure;
  /** The higher, the worse. */
  efficiency_score: Figure;
  efficiency_reasons: string[];
}

export interface LiveBoardCity {
  key: string;
  title: string;
  currencyCode: string;
  plan: number;
  fact: number;
  percent: number;
  gap_to_plan?: number;
  /** "risk" and "behind", "watch", "ok"; null where there is no verdict. */
  risk_level?: string | null;
  statuses?: Record<"p" | "n" | "sh" | "ssh" | "pro", number>;
  exits?: number;
  local_time?: string;
  local_date?: string;
  last_check?: { amount: number; minutes_ago: number } | null;
  max_check?: { amount: number; author: string } | null;
  forecast_total?: Figure;
  forecast_percent?: Figure;
  forecast_gap?: Figure;
  sum_per_hour?: number;
  checks_per_hour?: number;
  needed_per_hour?: Figure;
  check_count?: number;
  avg_check?: Figure;
  avg_per_person?: Figure;
  analysis?: LiveBoardCityAnalysis;
  /** Newest first. */
  feed?: { time: string; amount: number; author: string; source: string }[];
}

export interface LiveBoardRiskItem {
  key: string;
  title: string;
  currencyCode: string;
  risk_level?: string | null;
  gap_to_plan?: Figure;
  score?: Figure;
  reasons?: string[];
}

export interface LiveBoardHealthComponent {
  ok: boolean;
  age_sec?: number;
  error?: string;
  detail?: string;
}

export type LiveBoardSource = "telegram" | "sheets" | "memory" | "snapshot";

/** GET /api/live-board. It has no `ok`, and is usable when it lists cities. */
export interface LiveBoardReply {
  cities: LiveBoardCity[];
  businessDate?: string;
  /** Totals and rankings cover the cities that count in it. */
  currencyCode?: string;
  age_seconds?: number;
  stale?: boolean;
  generated_at_text?: string;
  total?: number;
  total_plan?: number;
  total_percent?: Figure;
  total_exits?: number;
  total_avg_check?: Figure;
  total_avg_per_person?: Figure;
  workday_end?: string;
  total_forecast?: Figure;
  total_forecast_percent?: Figure;
  total_forecast_gap?: Figure;
  total_checks_per_hour?: number;
  total_sum_per_hour?: number;
  economy_total_cash?: number;
  economy_total_salary?: number;
  economy_salary_percent?: Figure;
  economy_total_analysis_sum?: number;
  economy_data_lag?: number;
  risk_cities?: LiveBoardRiskItem[];
  efficiency_anti_top?: LiveBoardRiskItem[];
  best_avg_per_person_city?: { key: string; title: string; avg_per_person: number; exits: number } | string | null;
  health?: { components?: Partial<Record<LiveBoardSource, LiveBoardHealthComponent>>; memory_fallback?: boolean };
}
