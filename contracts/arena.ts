// Duels as the server sends them, and the commands about them. Seasons, tables and templates: `arena-league.ts`.
// Every amount comes twice, in whole units and in minor units, in the duel's own `currencyCode`, and is never null.
import type { OfflineCapabilityLease } from "./offline-operations";

declare module "./state" {
  interface AppState {
    /** The day that the cabinet's duels show. */
    portalDuelsDate?: string;
  }
}

export type DuelStatus = "pending" | "active" | "settled" | "cancelled";
export type DuelSideKind = "photo" | "city";
export type DuelKind = `${DuelSideKind}_${"pair" | "group"}`;
export type StakeMode = "fixed" | "percentage";
export type DuelMode = "day" | "timed";
export type CityDuelMetric = "total_revenue" | "revenue_per_exit";

// ── Baselines of offline commands (operation "arena.command") ──

/** A city's working day. It counts the day's duels, so a repeated challenge is another intent. */
export interface ArenaDayToken {
  city: string;
  businessDate: string;
  duelCount: number;
}

/** A duel's `_offlineCurrent`. An action on it has the entity key "arena:<kind>:<id>". */
export interface DuelBaseline {
  schema: 1;
  kind: DuelKind;
  duelId: string;
  status: DuelStatus;
  awaitsDecision: boolean;
  days: Pick<ArenaDayToken, "city" | "businessDate">[];
}

/** What a create or a rematch stands on. Its entity key is "arena-create:<kind>:<command key>". */
export interface ArenaCreateBaseline {
  schema: 1;
  kind: DuelKind;
  duelId: null;
  linkHash: null;
  sourceHash: null;
  days: ArenaDayToken[];
  sourceDuel?: DuelBaseline;
}

/** On every read that commands may stand on. */
export interface ArenaSources {
  offlineOperations: OfflineCapabilityLease;
  /** The asked day and every city's current one; those of the caller's own cities have a lease. */
  offlineArenaDays: (ArenaDayToken & { _offlineOperations?: OfflineCapabilityLease })[];
  /** By city code. */
  offlineArenaCurrentDates: Record<string, string>;
}

// ── Duels ──

/** Only while a duel is active. Without `model` (a day duel, a group) there is no forecast. */
export interface DuelForecast {
  /** 0 for a duel that lasts the day. */
  remainingSeconds: number;
  model?: "linear";
  trailingSide?: "a" | "b";
  /** In the metric's own terms. */
  neededToLeadMinor?: number;
  /** In takings. */
  neededRevenueMinor?: number;
  requiredPacePerHourMinor?: number;
  projectedScoreMinor?: { a: number; b: number };
  comebackProbabilityPct?: number;
}

export interface ResultEntry {
  totalRevenueMinor: number;
  checkCount: number;
  voidedCount: number;
  outsideWindowCount: number;
  /** By how much the cards' takings differ from their checks. */
  manualOrShiftDeltaMinor: number;
  /** These three are a city's. */
  exits?: number;
  revenuePerExitMinor?: number;
  addonRevenueMinor?: number;
}

/** Of a settled duel. A photographers' group is in ranked order, everything else in that of `participants`. */
export interface ResultComposition {
  basis: "canonical_checks_window" | "day_takings";
  participants: ResultEntry[];
}

/** The conditions of a duel, without its people. */
export interface DuelConditions {
  stakeMode: StakeMode;
  /** Of each side; 0 under a percentage. */
  stakeAmount: number;
  /** 0 for a fixed stake. */
  stakePercent: number;
  duelMode: DuelMode;
  /** Null for a duel that lasts the day. */
  durationMinutes: number | null;
  /** Photographers always have "total_revenue". */
  metric: CityDuelMetric;
  wagerComment: string;
}

interface DuelRecord extends DuelConditions {
  id: string;
  status: DuelStatus;
  kind: DuelKind;
  isGroup: boolean;
  /** The business date of the first side. */
  date: string;
  currencyCode: string;
  stakeMinor: number;
  /** "HH:MM" in the first side's city; empty for a day duel, and before the start. */
  startLocal: string;
  endLocal: string;
  /** ISO moments. */
  createdAt: string;
  startedAt?: string;
  scheduledEndsAt?: string;
  live?: DuelForecast;
  resultComposition?: ResultComposition;
  /** What the winner got; 0 until it is settled. */
  transfer: number;
  transferMinor: number;
  cancelReason: string;
  canCancel: boolean;
  canFinish: boolean;
  canTiebreak: boolean;
  /** Its time is over and it is not settled: a tie. */
  finishRequired: boolean;
  /** Outside the asked city: every flag is false and no salary is sent. */
  readOnlyNetwork: boolean;
  _offlineCurrent: DuelBaseline;
}

export interface DuelParticipant {
  employeeId: string;
  name: string;
  /** Empty: management takes the employee's photo, the cabinet shows initials. */
  avatarUrl: string;
  networkPublic: boolean;
  /** Only in a duel across cities. */
  city?: string;
  cityTitle?: string;
  businessDate?: string;
  confirmed: boolean;
  reserved: boolean;
  isCurrentUser: boolean;
  revenue: number;
  revenueMinor: number;
  scoreMinor: number;
  checkCount: number;
  averageCheck: number;
  averageCheckMinor: number;
  gapToLeader: number;
  gapToLeaderMinor: number;
  /** Of a trailing side in a running window. */
  requiredPacePerHourMinor?: number;
  stakePercent: number;
  /** Under a percentage only for who may see the salary. */
  stakeAmount?: number;
  stakeMinor?: number;
  /** These are left out for who may not see the salary. `loseSalary` is below 0 by the `stakeDebt`. */
  salary?: number;
  salaryMinor?: number;
  winSalary?: number;
  winSalaryMinor?: number;
  loseSalary?: number;
  loseSalaryMinor?: number;
  stakeDebt?: number;
  stakeDebtMinor?: number;
}

export interface PhotographerDuel extends DuelRecord {
  participants: DuelParticipant[];
  crossCity: boolean;
  /** Empty in a duel across cities. */
  city: string;
  cityTitle: string;
  /** Titles. */
  cities: string[];
  /** Between the first and the second place. */
  revenueGap: number;
  gapMinor: number;
  /** Empty until it is settled. */
  winnerEmployeeId: string;
  canApprove: boolean;
  tieNeedsDecision: boolean;
}

export interface CityDuelParticipant {
  cityId: string;
  /** The code. */
  city: string;
  cityName: string;
  captainId: string;
  captainName: string;
  captainTitle: string;
  captainAvatarUrl: string;
  businessDate: string;
  /** "HH:MM" in this city; empty for a day duel, and before the start. */
  localStart: string;
  localEnd: string;
  revenue: number;
  revenueMinor: number;
  totalRevenueMinor: number;
  exits: number;
  revenuePerExit: number;
  revenuePerExitMinor: number;
  confirmed: boolean;
  reserved: boolean;
  winner: boolean;
  isOwnCaptain: boolean;
  canViewSalary: boolean;
  /** The same for every leader. Under a percentage it is left out before the start, and outside the asked city. */
  stakeAmount?: number;
  stakeMinor?: number;
  /** These come only with `canViewSalary`. */
  salaryPrivate?: { salaryBase: number; salaryBaseMinor: number; stakeDebt: number; stakeDebtMinor: number };
  winSalary?: number;
  winSalaryMinor?: number;
  loseSalary?: number;
  loseSalaryMinor?: number;
}

export interface CityDuel extends DuelRecord {
  participants: CityDuelParticipant[];
  /** Both are empty until it is settled. */
  winnerCityId: string;
  winnerCity: string;
  canConfirm: boolean;
  finishRequiresReason: boolean;
  awaitingTiebreak: boolean;
  canViewOpponentSalary: boolean;
}

export interface CityCaptain {
  id: string;
  name: string;
  title: string;
  avatarUrl: string;
}

export interface EligibleCity {
  code: string;
  name: string;
  currencyCode: string;
  businessDate: string;
  /** Empty for a city without a leader, which cannot take part. */
  captains: CityCaptain[];
}

// ── Reads ──

/** Also the day read's `cityDuels`. Cancelled duels are among the items. */
export interface CityDuelsOfDay {
  items: CityDuel[];
  /** Every city of the asked city's currency, itself included. */
  eligibleCities: EligibleCity[];
  captainsByCity: Record<string, CityCaptain[]>;
  canActivateDirect: boolean;
}

/** GET `/api/work-day/city-duels?city&date`. */
export interface CityDuelsReply extends CityDuelsOfDay, ArenaSources {
  ok: true;
  date: string;
  currencyCode: string;
}

/** GET `/api/work-day/duels?scope=network&date&city&limit`: the date's duels and finals, without cancelled ones. */
export interface ArenaNetworkReply extends ArenaSources {
  ok: true;
  scope: "network" | "city";
  date: string;
  photo: PhotographerDuel[];
  city: CityDuel[];
  /** Pending and active ones only. */
  totals: { photo: number; city: number };
}

export interface NetworkDuelCandidate {
  employee_id: string;
  employee: string;
  name: string;
  city: string;
  cityTitle: string;
  businessDate: string;
  revenue: number;
  currencyCode: string;
}

/** GET `/api/work-day/duels/participants?scope=network`: who is on shift and free in the caller's own cities. */
export interface DuelCandidatesReply extends ArenaSources {
  ok: true;
  items: NetworkDuelCandidate[];
}

// ── Commands ──

interface StakeRequest {
  stakeAmount?: number;
  stakePercent?: number;
  durationMinutes?: number | null;
  wagerComment?: string;
}

/** POST `/api/work-day/duels`. It starts at once; without a duration and an end it lasts the day. */
export interface PhotoDuelCreate extends StakeRequest {
  city: string;
  date: string;
  participantAId?: string;
  participantBId?: string;
  participantAStakePercent?: number;
  participantBStakePercent?: number;
  /** A group, or a duel across cities. */
  participantEmployeeIds?: string[];
  crossCity?: boolean;
  currencyCode?: string;
  participantDates?: Record<string, string>;
  startLocal?: string;
  endLocal?: string;
}

/** POST `/api/work-day/city-duels`. */
export interface CityDuelCreate extends StakeRequest {
  challengerCity?: string;
  opponentCity?: string;
  participantCityCodes?: string[];
  metric: CityDuelMetric;
  stakeMode: StakeMode;
  duelMode: DuelMode;
  activateDirect?: boolean;
}

/** POST `/api/work-day/duels/<id>/action` and `/api/work-day/city-duels/<id>/action`. */
export interface DuelAction {
  action: "approve" | "confirm" | "cancel" | "finish" | "tiebreak";
  reason?: string;
  winnerEmployeeId?: string;
  winnerCity?: string;
}

/** POST `/api/work-day/duels/rematch`: the same sides and conditions, by the rules of a create. */
export interface DuelRematch {
  duelId: string;
  kind?: DuelSideKind;
  /** For photographers of one city; every other rematch is played on the cities' current days. */
  businessDate?: string;
  activateDirect?: boolean;
}

/** Of every command above, and of the cabinet's. A finish that meets a tie answers "active". */
export interface DuelCommandReply {
  ok: true;
  id: string;
  kind: DuelKind;
  status: DuelStatus;
}

// ── Practice and its funnel ──

export type PracticeStatus = "pending" | "active" | "finished" | "declined" | "cancelled" | "expired";

export interface PracticeMatch {
  id: string;
  status: PracticeStatus;
  /** The one who invited comes first. The score counts checks. */
  participants: { employeeId: string; name: string; score: number }[];
  durationMinutes: number;
  startedAt?: string;
  scheduledEndsAt?: string;
  canAccept: boolean;
  canDecline: boolean;
  canCancel: boolean;
  canFinish: boolean;
  isDraw: boolean;
  winnerEmployeeId: string;
  revision: number;
}

/** GET `/api/work-day/arena-practice?city&date`. */
export interface ManagerPracticeReply {
  ok: true;
  date: string;
  items: PracticeMatch[];
  results: PracticeMatch[];
}

export type ArenaMode = "paid" | "practice";

/** POST `/api/work-day/arena-events` (with `city`) and `/api/my/arena-events`; never queued. */
export interface ArenaEvent {
  city?: string;
  event: "arena_view" | "result_view";
  mode: ArenaMode;
  matchId?: string;
}

/** Null stands for a figure that cannot be computed yet. Rates are fractions. */
export interface ArenaFunnelGroup {
  viewers: number | null;
  created: number | null;
  firstViewConversions: number | null;
  medianSecondsToCreate: number | null;
  acceptedWithin15Minutes: number | null;
  started: number | null;
  finished: number | null;
  cancelled: number | null;
  resultViewers: number | null;
  voluntaryReturn7Days: {
    returned: number | null;
    eligible: number | null;
    rate: number | null;
    pendingObservation: number;
  };
}

/** GET `/api/work-day/arena-metrics?city`. */
export interface ArenaMetricsReply {
  ok: true;
  windowDays: number;
  telemetryStartedAt: string | null;
  weeklyReach: { viewedPhotographers: number | null; activePhotographers: number | null; rate: number | null };
  practice: Record<"self" | "manager", ArenaFunnelGroup>;
  paid: Record<"self" | "manager", ArenaFunnelGroup>;
}
