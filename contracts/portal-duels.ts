// The cabinet's side of the arena. Its duels are those of `arena.ts`, without anybody else's salary; its tower is
// `DuelTowerReply` of `arena-league.ts`.
import type { ArenaSources, CityDuel, PhotographerDuel, PracticeMatch } from "./arena";

export interface DuelShift {
  employeeId: string;
  name: string;
  avatarUrl: string;
  /** The level's Latin code. */
  level: string;
  location: string;
  /** "HH:MM". */
  startedAt: string;
  revenue: number;
  checkCount: number;
  avgCheck: number;
  /** May be challenged by the viewer now. */
  available: boolean;
  /** Is or was in a money duel on this day. */
  busy: boolean;
}

export interface StakePreference {
  stakeAmount: number;
  stakeMinor: number;
}

/** GET `/api/my/duels`. It holds no tower. In a preview its leases are read-only and every flag is false. */
export interface PortalDuelsReply extends ArenaSources {
  ok: true;
  /** Whose cabinet it is. */
  employeeId: string;
  city: string;
  date: string;
  currencyCode: string;
  preference: StakePreference;
  /** The day's own duel, else a challenge that waits for an answer; never a cancelled one. */
  duel: PhotographerDuel | null;
  /** Further challenges, sent or received: until both have agreed one binds nobody. */
  otherChallenges?: PhotographerDuel[];
  cityDuel: CityDuel | null;
  /** Colleagues' challenges that the viewer may approve. */
  moderationDuels: PhotographerDuel[];
  todayShifts: DuelShift[];
  eligibleOpponents: Pick<DuelShift, "employeeId" | "name">[];
}

/**
 * POST `/api/my/duels`. It, and POST `/api/my/duels/<id>/confirm`, `/api/my/duels/<id>/approve` and
 * `/api/my/city-duels/<id>/confirm` with an empty body, are "arena.command" and answer a `DuelCommandReply`.
 */
export interface DuelChallenge {
  date: string;
  opponentEmployeeId: string;
  /** Null for the whole day. */
  durationMinutes: number | null;
  stakeAmount: number;
  wagerComment?: string;
}

/** POST `/api/my/duel-preference` with `stakeAmount`. */
export interface StakePreferenceReply extends StakePreference {
  ok: true;
}

export interface PracticeOpponent {
  employeeId: string;
  name: string;
  level: string;
  location: string;
  available: boolean;
  reasons: string[];
}

/** GET `/api/my/arena-practice`. */
export interface ArenaPracticeReply {
  ok: true;
  available: boolean;
  reason: string;
  /** The running match. */
  current: PracticeMatch | null;
  /** Invitations, sent or received. */
  pending: PracticeMatch[];
  /** Newest first. */
  results: PracticeMatch[];
  recommendedOpponents: PracticeOpponent[];
  opponents: PracticeOpponent[];
  timezone: string;
}

/** POST `/api/my/arena-practice`; never queued. */
export interface PracticeInvite {
  opponentEmployeeId: string;
  durationMinutes: 30;
}

/** POST `/api/my/arena-practice/action`; never queued. */
export interface PracticeAction {
  matchId: string;
  action: "accept" | "decline" | "cancel" | "finish";
  expectedRevision: number;
}

/** Of both practice commands. */
export interface PracticeCommandReply {
  ok: true;
  match: PracticeMatch;
}

declare global {
  interface Globals {
    /** Reads the day's duels and paints their tab, and the profile's `#portalProfileDuel` where the page has it. */
    loadMyDuelCenter?(options?: { quiet?: boolean }): Promise<unknown>;
  }
}
