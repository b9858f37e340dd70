// How a running window would end if everybody kept their pace. It is shown, and never decides anything.
import type { DuelForecast } from "../../contracts/arena";
import { HOUR_MS, MINUTE_MS } from "../../lib/durations";
import { type Duel, isGroup, isRunning } from "./duel";
import type { Placed } from "./score";

/** Before this one check would be taken for a pace. */
const SHORTEST_OBSERVATION_MS = 5 * MINUTE_MS;

/**
 * By the minute, as people see it: a screen reads the arena every few seconds, and paints nothing for a reply that says the
 * same.
 */
const wholeMinute = (moment: number) => moment - (moment % MINUTE_MS);

function untilEndMs(duel: Duel, now: number): number {
  return isRunning(duel) && duel.window ? Math.max(0, duel.window.to - now) : 0;
}

/** Of the window itself: one that begins later has all of it. */
function remainingMs(duel: Duel, now: number): number {
  return untilEndMs(duel, now) && untilEndMs(duel, Math.max(wholeMinute(now), duel.window?.from ?? 0));
}

/** The takings that would put a side ahead of that score. */
function takingsToLead(duel: Duel, { standing }: Placed, best: number): number {
  const exits = duel.conditions.metric === "revenue_per_exit" ? Math.max(1, standing.exits) : 1;
  return (best + 1) * exits - standing.revenue;
}

/** Undefined for a leader, and where no window runs. */
export function paceToLeadMinor(duel: Duel, own: Placed, best: number, now: number): number | undefined {
  const left = remainingMs(duel, now);
  if (!left || own.score >= best) return undefined;
  return Math.round((takingsToLead(duel, own, best) * HOUR_MS) / left) * 100;
}

/** Checks are taken to arrive at random, so the spread of what is still to come grows with its root. */
function comebackPct(ahead: Placed, behind: Placed, stillToCome: number): number {
  const variance = ({ score, standing }: Placed) => (score ** 2 * stillToCome) / Math.max(1, standing.checkCount);
  const finalGap = (ahead.score - behind.score) * (1 + stillToCome);
  const spread = Math.sqrt(variance(ahead) + variance(behind));
  return Math.round(100 / (1 + Math.exp((1.7 * finalGap) / spread)));
}

export function forecastOf(duel: Duel, placed: readonly Placed[], now: number): DuelForecast | undefined {
  if (duel.status !== "active") return undefined;
  const [a, b] = placed;
  const left = remainingMs(duel, now);
  const untilEnd = untilEndMs(duel, now);
  const remainingSeconds = Math.floor((wholeMinute(untilEnd) || untilEnd) / 1000);
  if (!left || !duel.window || isGroup(duel) || !a || !b) return { remainingSeconds };

  const forecast: DuelForecast = { remainingSeconds, model: "linear" };
  const observed = wholeMinute(now) - duel.window.from;
  const stillToCome = observed >= SHORTEST_OBSERVATION_MS ? left / observed : undefined;
  if (stillToCome !== undefined) {
    const projected = ({ score }: Placed) => Math.round(score * (1 + stillToCome)) * 100;
    forecast.projectedScoreMinor = { a: projected(a), b: projected(b) };
  }
  if (a.score === b.score) return forecast;

  const [ahead, behind] = a.score > b.score ? [a, b] : [b, a];
  return {
    ...forecast,
    trailingSide: behind === a ? "a" : "b",
    neededToLeadMinor: (ahead.score - behind.score + 1) * 100,
    neededRevenueMinor: takingsToLead(duel, behind, ahead.score) * 100,
    requiredPacePerHourMinor: paceToLeadMinor(duel, behind, ahead.score, now),
    comebackProbabilityPct: stillToCome === undefined ? undefined : comebackPct(ahead, behind, stillToCome),
  };
}
