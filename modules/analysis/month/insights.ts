import type { AnalysisInsights } from "../../../contracts/analysis";
import type { Host } from "../../../contracts/host";
import type { Reply } from "../../../contracts/reply";
import { withQuery } from "../../../lib/net/api";
import { asFigure, asNumbers, isRecord } from "../../../lib/parse";
import type { Tone } from "../../../lib/screen/look/tone";
import { createRead, type Read } from "../../../lib/screen/read";
import { readConsistency } from "../checks/warning";

const FAILED = "Не удалось загрузить данные";

function isInsights(reply: unknown): reply is AnalysisInsights {
  return (
    isRecord(reply) &&
    isRecord(reply.monthGoal) &&
    isRecord(reply.checks) &&
    isRecord(reply.checks.consistency) &&
    isRecord(reply.records) &&
    Array.isArray(reply.year)
  );
}

/** It is made of the days' plans, and is not the month's target of «Сводные». */
export function goalCaption({ monthGoal }: AnalysisInsights): string {
  return monthGoal.estimatedTotal > 0 ? "Оценочная сумма планов города" : "Сумма планов города";
}

/** Nothing is celebrated while the month's target is open. */
export function goalTone({ monthGoal: { done, goal, target } }: AnalysisInsights): Tone {
  return done >= Math.max(goal, target) ? "good" : "info";
}

/** Without the checks by their size their panel stays away, and sums that name no currency are in the city's. */
function parse(reply: Reply, currency: string): AnalysisInsights {
  const insights: unknown = reply;
  if (!isInsights(insights)) throw new Error(FAILED);
  const { checks, currencyCode, monthGoal } = insights;
  const sizes = { buckets: [], count: 0, median: null, avg: null };
  const goal = asNumbers(monthGoal, [
    "goal",
    "done",
    "pct",
    "target",
    "daysLeft",
    "plannedTotal",
    "estimatedTotal",
    "estimatedDays",
  ]);
  return {
    ...insights,
    currencyCode: currencyCode || currency,
    trendPct: asFigure(insights.trendPct),
    monthGoal: { ...goal, needPerDay: asFigure(monthGoal.needPerDay) },
    checks: { ...sizes, ...checks, consistency: readConsistency(checks.consistency) },
  };
}

/** The month never waits for it. */
export function createInsightsRead(host: Host, month: () => string, repaint: () => void): Read<AnalysisInsights> {
  return createRead(host, {
    url: () => withQuery("/api/analysis/insights", { city: host.city.code(), month: month() }),
    bare: true,
    parse: (reply) => parse(reply, host.city.currency()),
    onNews: repaint,
    failure: FAILED,
  });
}
