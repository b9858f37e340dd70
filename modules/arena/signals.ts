// A change of leader, and the last 30 and 10 minutes of a timed duel.

import type { Host } from "../../contracts/host";
import { serverNow } from "../../lib/net/server-clock";
import { type Duel, isCityDuel } from "./model";

const ALERT_MINUTES = [30, 10];
const TIE = Symbol("tie");

function duelSignalSides(duel: Duel): { name: string; score: number }[] {
  if (!isCityDuel(duel))
    return duel.participants.map(({ name, revenueMinor }) => ({ name: name || "Фотограф", score: revenueMinor }));
  return duel.participants.map((side) => ({
    name: side.cityName || "Город",
    score: duel.metric === "revenue_per_exit" ? side.revenuePerExitMinor : side.totalRevenueMinor,
  }));
}

/** Answers with what is news since the duels were last seen. A duel's first sight names no leader. */
export function createDuelWatch() {
  const leaders = new Map<string, string | typeof TIE>();
  const alerted = new Set<string>();

  function newsOf(duel: Duel, now: number): string[] {
    const [first, second] = duelSignalSides(duel).sort((one, other) => other.score - one.score);
    if (duel.status !== "active" || !first || !second) return [];
    const news: string[] = [];
    const key = `${duel.kind}:${duel.id}`;
    const [before, leader] = [leaders.get(key), first.score === second.score ? TIE : first.name] as const;
    if (before !== undefined && before !== leader && leader !== TIE) news.push(`В зарубе сменился лидер: ${leader}`);
    leaders.set(key, leader);

    const secondsLeft = Math.floor((Date.parse(duel.scheduledEndsAt ?? "") - now) / 1000);
    for (const minutes of ALERT_MINUTES) {
      if (!(secondsLeft > 0 && secondsLeft <= minutes * 60) || alerted.has(`${key}:${minutes}`)) continue;
      alerted.add(`${key}:${minutes}`);
      news.push(`До конца зарубы ${minutes} минут`);
    }
    return news;
  }

  return (duels: readonly Duel[], now: number) => duels.flatMap((duel) => newsOf(duel, now));
}

/** The arena and the workday's banner share one memory, or each would tell the same news. */
const watches = new WeakMap<Host, ReturnType<typeof createDuelWatch>>();

export function observeDuelSignals(host: Host, duels: readonly Duel[]): void {
  const watch = watches.get(host) ?? createDuelWatch();
  watches.set(host, watch);
  for (const message of watch(duels, serverNow())) host.toast(message, "news");
}
