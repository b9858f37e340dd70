// The two cards that close the classic Home.

export type InsightSeverity = "critical" | "warn" | "info";

export interface Insight {
  severity: InsightSeverity;
  title: string;
  detail: string;
  /** Already formatted. */
  metric: string;
  sparkline?: number[];
  link_route: string;
}

/** GET /api/insights?city */
export interface InsightsReply {
  ok: true;
  city: string;
  insights: Insight[];
  summary: Record<InsightSeverity, number>;
}

export interface HrReminder {
  kind: "birthday" | "anniversary" | "doc_expiry";
  employeeId: string;
  fullName: string;
  /** Below 0 for a document that has run out. */
  daysUntil: number;
  age?: number;
  years?: number;
}

/** GET /api/hr/reminders?city&days: the nearest first. */
export interface HrRemindersReply {
  ok: true;
  city: string;
  items: HrReminder[];
}
