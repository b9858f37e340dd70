// «Топ фотографов». A board counts closed days in one currency; its money is in whole units.
import type { GameBadge, GameLevel, GameStreak } from "./game";
import type { MemeSlots } from "./gamif-config";

/** One person, also where they worked in several cities or under several cards. */
export interface LeaderboardRow {
  employee: string;
  /** The card and the city that brought most. Somebody without a card has no id. */
  employee_id: string;
  city: string;
  cities: string[];
  employeeIds: string[];
  /** By takings, from 1. */
  rank: number;
  level_code: string;
  /** By career takings. */
  level: GameLevel;
  revenue: number;
  exits: number;
  payout: number;
  hours: number;
  avgPerExit: number;
  avgCheck: number;
  maxCheck: number;
  bestDay: number;
  activeDays: number;
  careerRevenue: number;
  /** Within the period; the dates are those of the longest run. */
  streak: GameStreak & { from: string; to: string };
  badges: GameBadge[];
  badgeCount: number;
}

/** GET /api/gamification/leaderboard?period&limit&city */
export interface LeaderboardReply {
  ok: true;
  period: string;
  from: string;
  /** The last day that is counted. */
  to: string;
  currencyCode: string;
  /** May exceed the rows. */
  count: number;
  /** Also hold the shifts that name nobody. */
  totals: { revenue: number; exits: number; payout: number; employees: number };
  thresholds: { marathonDays: number };
  rows: LeaderboardRow[];
  /** The first place and the last. */
  awardRows: LeaderboardRow[];
  leaderboardMemes: MemeSlots;
}

export interface ManagerRow {
  employee: string;
  citiesCount: number;
  exits: number;
  revenue: number;
}

/** GET /api/gamification/managers?period */
export interface ManagersReply {
  ok: true;
  period: string;
  currencyCode: string;
  /** The best leader of a city and the trailing one. */
  awardRows: ManagerRow[];
  leaderboardMemes: MemeSlots;
}
