// Who leads, and by how much.
import type { CityDuel, CityDuelParticipant, DuelParticipant, PhotographerDuel } from "../../../contracts/arena";
import { minutesText } from "../../../lib/domain/counts";
import { windowLabel } from "./records";

export interface Ranked<Side> {
  side: Side;
  score: number;
  /** Equal scores share a place: 1, 2, 2, 4. */
  place: number;
  behind: number;
  /** In per cent of the leader's score. It never vanishes while somebody has scored. */
  share: number;
}

export interface Ranking<Side> {
  rows: Ranked<Side>[];
  /** All who share the first place. */
  leaders: Side[];
  /** Of the first over the second. */
  lead: number;
}

export function rankingOf<Side>(sides: readonly Side[], scoreOf: (side: Side) => number): Ranking<Side> {
  const scored = sides.map((side) => ({ side, score: Math.max(0, scoreOf(side)) })).sort((a, b) => b.score - a.score);
  const best = scored[0]?.score ?? 0;
  const rows = scored.map(({ side, score }) => ({
    side,
    score,
    place: scored.findIndex((other) => other.score === score) + 1,
    behind: best - score,
    share: best > 0 ? Math.max(2, (score / best) * 100) : 0,
  }));
  const leaders = rows.filter((row) => row.place === 1).map((row) => row.side);
  return { rows, leaders, lead: best - (rows[1]?.score ?? 0) };
}

export function photographerRanking({ participants }: PhotographerDuel): Ranking<DuelParticipant> {
  return rankingOf(participants, (person) => person.scoreMinor / 100);
}

export function cityDuelScore(side: CityDuelParticipant, { metric }: CityDuel): number {
  return metric === "revenue_per_exit" ? side.revenuePerExit : side.revenue;
}

export function cityRanking(duel: CityDuel): Ranking<CityDuelParticipant> {
  return rankingOf(duel.participants, (side) => cityDuelScore(side, duel));
}

export function cityDuelNotStarted({ status, startedAt }: CityDuel): boolean {
  return status === "pending" || (status === "cancelled" && !startedAt);
}

/** A partial record must never become a zero score, a tie or a made-up leader. */
export function cityDuelIsIncomplete(duel: CityDuel): boolean {
  const isScored = (side: CityDuelParticipant) =>
    [side.revenue, side.exits, side.revenuePerExit].every(Number.isFinite);
  return duel.participants.length < 2 || !(cityDuelNotStarted(duel) || duel.participants.every(isScored));
}

export function cityDuelMetricLabel({ metric, duelMode }: CityDuel): string {
  if (metric === "revenue_per_exit") return "Сбор на выход";
  return duelMode === "timed" ? "Сбор по чекам за время" : "Общий сбор";
}

export function cityDuelTimeLabel({ duelMode, startLocal, endLocal, durationMinutes }: CityDuel): string {
  if (duelMode !== "timed") return "Весь рабочий день";
  return windowLabel(startLocal, endLocal) || minutesText(durationMinutes ?? 0);
}

/** What each leader stakes; 0 while a percentage has not become a sum. */
export function cityDuelFrozenStake({ stakeAmount, participants }: CityDuel): number {
  return Math.max(stakeAmount, ...participants.map((side) => side.stakeAmount ?? 0));
}

export function isWinningCity(side: CityDuelParticipant, duel: CityDuel): boolean {
  return side.winner || side.city === duel.winnerCity;
}

/** Stands for a figure of a duel that has not started. */
export function deferredWord({ status }: CityDuel): string {
  return status === "pending" ? "После старта" : "Не состоялась";
}
