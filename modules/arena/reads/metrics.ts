// How much the arena is used. A figure that the server does not send is one that cannot be computed yet.
import type { ArenaFunnelGroup, ArenaMetricsReply } from "../../../contracts/arena";
import type { Reply } from "../../../contracts/reply";
import { asNumber, asRecord, asText } from "../../../lib/parse";

/**
 * Stands in when the reply's windowDays is missing or zero, since the fallback treats both alike.
 */
const USUAL_WINDOW_DAYS = 30;

/**
 * Null and undefined stay null, so an unknown figure can be told from a real zero. What is sent is
 * never let below zero: -3 becomes 0.
 */
const figure = (value: unknown) => ((value ?? null) === null ? null : Math.max(0, asNumber(value)));

/**
 * Each figure may be null by itself, so a group can be partly known. Only pendingObservation skips
 * `figure`: it is a plain number, neither null when missing nor raised to zero when negative.
 */
function readGroup(value: unknown): ArenaFunnelGroup {
  const group = asRecord(value);
  const returns = asRecord(group.voluntaryReturn7Days);
  return {
    viewers: figure(group.viewers),
    created: figure(group.created),
    firstViewConversions: figure(group.firstViewConversions),
    medianSecondsToCreate: figure(group.medianSecondsToCreate),
    acceptedWithin15Minutes: figure(group.acceptedWithin15Minutes),
    started: figure(group.started),
    finished: figure(group.finished),
    cancelled: figure(group.cancelled),
    resultViewers: figure(group.resultViewers),
    voluntaryReturn7Days: {
      returned: figure(returns.returned),
      eligible: figure(returns.eligible),
      rate: figure(returns.rate),
      pendingObservation: asNumber(returns.pendingObservation),
    },
  };
}

/**
 * `ok` is set here, not copied from the reply. An empty start of telemetry becomes null, so views
 * need to test for one kind of absence only.
 */
export function readMetrics(reply: Reply): ArenaMetricsReply {
  const [reach, practice, paid] = [asRecord(reply.weeklyReach), asRecord(reply.practice), asRecord(reply.paid)];
  return {
    ok: true,
    windowDays: asNumber(reply.windowDays) || USUAL_WINDOW_DAYS,
    telemetryStartedAt: asText(reply.telemetryStartedAt) || null,
    weeklyReach: {
      viewedPhotographers: figure(reach.viewedPhotographers),
      activePhotographers: figure(reach.activePhotographers),
      rate: figure(reach.rate),
    },
    practice: { self: readGroup(practice.self), manager: readGroup(practice.manager) },
    paid: { self: readGroup(paid.self), manager: readGroup(paid.manager) },
  };
}
