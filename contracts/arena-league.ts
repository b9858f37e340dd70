// What is made of the finals: archive, tables and seasons; and a person's saved conditions. A table holds one currency,
// that of `city` where the request names one, else that of the caller's first city.
import type { ArenaSources, DuelBaseline, DuelConditions, DuelSideKind } from "./arena";
import type { OfflineCapabilityLease } from "./offline-operations";

export type SeasonStatus = "draft" | "active" | "finished" | "archived";

export interface DuelSeason {
  id: string;
  title: string;
  status: SeasonStatus;
  startsOn: string;
  endsOn: string;
  _offlineCurrent: { id: string; status: SeasonStatus };
}

/** GET `/api/work-day/duels/seasons?includeArchived=1`, newest first. The lease is for "personal". */
export interface DuelSeasonsReply {
  ok: true;
  items: DuelSeason[];
  canManage: boolean;
  offlineCurrent: { count: number };
  offlineOperations: OfflineCapabilityLease;
}

/** POST `/api/work-day/duels/seasons` ("arena.season.create", entity "arena-seasons") makes a draft. */
export type SeasonCreate = Pick<DuelSeason, "title" | "startsOn" | "endsOn">;

/** POST `/api/work-day/duels/seasons/<id>/action` ("arena.season.action" or ".archive", entity "arena-season:<id>"). */
export interface SeasonAction {
  action: "activate" | "finish" | "archive";
}

export interface DuelTemplate {
  id: string;
  kind: DuelSideKind;
  title: string;
  /** "ДД.ММ.ГГГГ", to be shown as it is. */
  updatedAt: string;
  conditions: DuelConditions & { format: "pair" | "group" };
  _offlineCurrent: { id: string; revision: number };
}

/** GET `/api/work-day/duels/templates`: the caller's own. The lease is for "personal". */
export interface DuelTemplatesReply {
  ok: true;
  items: DuelTemplate[];
  offlineCurrent: { ownerUid: string; count: number };
  offlineOperations: OfflineCapabilityLease;
}

/**
 * POST `/api/work-day/duels/templates` ("arena.template.save"; entity "arena-template:<id>", without an id
 * "arena-templates:<ownerUid>"). One is removed by POST `/api/work-day/duels/templates/<id>/archive`.
 */
export interface TemplateSave {
  id?: string;
  kind: DuelSideKind;
  title: string;
  /** What the modes do not use is ignored, so a form's draft may be sent as it is. */
  conditions: Partial<DuelTemplate["conditions"]>;
}

/** Of the season and template commands. */
export interface ArenaSavedReply {
  ok: true;
  id: string;
}

/** A final or a cancellation. It carries its conditions, so that a rematch can be reviewed. */
export interface DuelArchiveEntry extends DuelConditions {
  id: string;
  kind: DuelSideKind;
  status: "settled" | "cancelled";
  date: string;
  isGroup: boolean;
  crossCity: boolean;
  /** `key` is an employee's id or a city's code. */
  participants: {
    key: string;
    name: string;
    displayName: string;
    city: string;
    cityTitle: string;
    stakePercent: number;
  }[];
  /** Empty where the sides are of several cities. */
  city: string;
  cityTitle: string;
  /** Titles. */
  cities: string[];
  currencyCode: string;
  stakeMinor: number;
  transferMinor: number;
  winnerKey: string;
  cancelReason: string;
  rematchOfDuelId: string;
  /** A final that rests on a mistake. */
  canCancel: boolean;
  _offlineCurrent: DuelBaseline;
  /** Only where one of its cities is the caller's. */
  _offlineOperations?: OfflineCapabilityLease;
}

/** GET `/api/work-day/duels/archive?scope=network&seasonId&limit`, newest first; all finals without a season. */
export interface DuelArchiveReply extends ArenaSources {
  ok: true;
  seasonId: string;
  items: DuelArchiveEntry[];
}

export interface DuelLeagueRow {
  kind: DuelSideKind;
  rank: number;
  /** An employee's id or a city's code. */
  subjectKey: string;
  displayName: string;
  /** The title. */
  city: string;
  elo: number;
  duels: number;
  wins: number;
  losses: number;
  /** In per cent. */
  winRate: number;
  netMinor: number;
}

/** GET `/api/work-day/duels/league?scope=network&seasonId`, by ELO; without `seasonId` the active season, else all. */
export interface DuelLeagueReply {
  ok: true;
  season: DuelSeason | null;
  currencyCode: string;
  photo: DuelLeagueRow[];
  city: DuelLeagueRow[];
}

/** GET `/api/work-day/duels/champions?scope=network&seasonId`: the league's first three of each kind. */
export interface DuelChampionsReply {
  ok: true;
  seasonId: string;
  currencyCode: string;
  items: DuelLeagueRow[];
}

/** GET `/api/work-day/duels/history?scope=network&limit`: photographers, of all time. */
export interface DuelHistoryReply {
  ok: true;
  currencyCode: string;
  items: DuelArchiveEntry[];
  leaderboard: (DuelLeagueRow & {
    employeeId: string;
    favoriteOpponent: { employeeId: string; name: string } | null;
  })[];
}

/** GET `/api/work-day/city-duels/league?scope=network&from&limit`. */
export interface CityLeagueReply {
  ok: true;
  currencyCode: string;
  items: DuelLeagueRow[];
  history: DuelArchiveEntry[];
}

export interface DuelTowerRow {
  /** Equal wins and winnings share a place. */
  rank: number;
  employeeId: string;
  name: string;
  avatarUrl: string;
  /** The title. */
  city: string;
  duels: number;
  wins: number;
  losses: number;
  /** A fraction. */
  winRate: number;
  /** In whole units. */
  netWinnings: number;
  isSelf: boolean;
}

/** GET `/api/work-day/duels/tower?scope&city` (`city` may be empty) and `/api/my/duels/tower?scope`: of all time. */
export interface DuelTowerReply {
  ok: true;
  scope: "city" | "network";
  currencyCode: string;
  items: DuelTowerRow[];
  self: DuelTowerRow | null;
}
