// The network's cities as their administrators see them.
import type { CityRecord } from "./city";
import type { OfflineCapabilityLease } from "./offline-operations";

export type TelegramRole = "none" | "member" | "moderator" | "full_admin";
export type VkRole = "none" | "member" | "admin";

/** A member of a city's team in its chats, as it travels. */
export interface CityTeamItem {
  username: string;
  tgId: string;
  adminRole: TelegramRole;
  workRole: TelegramRole;
  vkRole: VkRole;
  vkId: string;
  vkUsername: string;
  /** "YYYY-MM-DD"; empty for good. */
  expiresOn: string;
  locked: boolean;
}

/** GET /api/city-provision/people?q= : who can be put into a team. */
export interface CityPerson {
  tgId: string;
  username: string;
  fullName: string;
  avatar: string;
  cities: string[];
  vkId: string;
  vkUsername: string;
  vkConflict: boolean;
  employmentActive: boolean;
}

export type ProvisionStatus =
  | "server_pending"
  | "pending"
  | "provisioning"
  | "waiting_vk"
  | "retry_wait"
  | "archiving"
  | "paused"
  | "error"
  | "ready"
  | "archived"
  | "not_queued";

export interface ProvisionStage {
  id: string;
  label: string;
  status: "pending" | "waiting" | "running" | "ready" | "error" | "paused" | "archived";
  detail: string;
  done: number;
  total: number;
  error: string;
}

interface ProvisionProgress {
  /** 1 is the one that runs; 0 for none. */
  queuePosition: number;
  queueSize: number;
  estimatedStartAt: string;
  canStart: boolean;
  blockedBy: string;
  telegramCooldownSec: number;
  currentStage: { label: string } | null;
  stageAgeMinutes: number;
  nextAttemptAt: string;
  lastError: string;
}

export interface CityProvision extends ProvisionProgress {
  status: ProvisionStatus;
  ready: boolean;
}

export interface CityAutomation extends ProvisionProgress {
  overall: "waiting" | "running" | "ready" | "paused" | "error" | "archived";
  /** The first nine are the infrastructure. */
  stages: ProvisionStage[];
  updatedAt: string;
  attempts: number;
  vk: CityVk;
}

export interface CityVk {
  summary: string;
  peerId: string;
  /** Checks are really received. */
  actualReady: boolean;
  /** Set up, as an older way of checking has found; nobody has seen a check arrive. */
  ready?: boolean;
  inviteLink: string;
  avatarActual: boolean;
  avatarPending?: boolean;
  teamActualReady: boolean;
  issues: { title: string; detail: string; fix: string }[];
}

/** Somebody with access to a city. */
export interface CityManager {
  accountKey: string;
  full_name: string;
  username: string;
  avatarUrl: string;
  role: "regional" | "full_admin" | "viewer" | "city_lead";
  accessVerified: boolean;
  protected: boolean;
  accessRevision: number;
  leads?: boolean;
}

export interface OfficeRent {
  enabled: boolean;
  /** 1 to 31. */
  day: number | null;
  /** Whole units of the city's currency. */
  amount: number | null;
  address: string;
  deposit: number;
  revision: number;
}

export type ShareField = "admin_pct" | "regional_pct" | "regional_director_pct";

/** A city in GET /api/cities?all=1, archived ones too. */
export interface AdminCity extends CityRecord {
  id: string;
  is_active: boolean;
  has_sheet: boolean;
  admin_pct: number;
  regional_pct: number;
  regional_director_pct: number;
  regional_tg: string;
  regional_tg_resolved: boolean;
  regional_director_tg: string;
  regional_director_tg_resolved: boolean;
  /** What the reader is paid by, and so can't change. */
  own_shares: ShareField[];
  rent_enabled: boolean;
  rent_day: number | "";
  rent_amount: number | "";
  rent_address: string;
  rent_deposit: number | "";
  rent_revision: number;
  provision: CityProvision;
  automation: CityAutomation;
  managers: CityManager[];
  _offlineCurrent: unknown;
}

export interface AdminCitiesReply {
  ok: true;
  cities: AdminCity[];
  offlineOperations: OfflineCapabilityLease;
  /** For "personal" and each of the cities. */
  offlineCityCapabilities: OfflineCapabilityLease[];
}

/** The answer to every write of a city. */
export interface CityWriteReply {
  ok: true;
  city: AdminCity;
  regional: { resolved: boolean };
  regionalDirector: { resolved: boolean };
  rent: OfficeRent;
  provision: CityProvision;
}

/** GET /api/cities/<id>/automation */
export interface CityAutomationReply {
  ok: true;
  city: AdminCity;
  provision: CityProvision;
  automation: CityAutomation;
  _offlineCurrent: unknown;
}

/** POST /api/cities/<id>/automation/verify */
export interface CityVerification {
  state: "ready" | "attention";
  passed: number;
  total: number;
  verifiedAt: string;
  blockers: { label: string; detail: string }[];
  warnings: string[];
}

/** What to do about a problem. */
export interface CityIssueHelp {
  kind: string;
  title: string;
  summary: string;
  steps: readonly string[];
  /** The server tries again by itself. */
  autoRetry: boolean;
  /** The window may be closed without losing anything. */
  safeToClose: boolean;
  status: string;
}

export interface CityPreflightCheck {
  id: string;
  label: string;
  status: "running" | "ready" | "warning" | "error" | "skipped";
  detail: string;
  /** Where the server knows better than the page what helps. */
  help?: Pick<CityIssueHelp, "summary" | "steps">;
}

/** POST /api/cities, and of its check at /api/cities/preflight. */
export interface CityCreateBody {
  code: string;
  title: string;
  /** Empty leaves it to the country. */
  timezone: string;
  country_code: string;
  team: CityTeamItem[];
}

export interface CityPreflightReply {
  ok: true;
  ready: boolean;
  passed: number;
  checks: CityPreflightCheck[];
  /** The very city that would be created. */
  normalized: CityCreateBody;
}

export interface CityTemplateTopic {
  role: string;
  title: string;
  aliases: string[];
  iconEmojiId?: string;
}

/** GET and POST /api/city-provision/template */
export interface CityProvisionTemplate {
  revision: number;
  alertMinutes: number;
  members: CityTeamItem[];
  bots: { username: string; tgId: string; adminRole: TelegramRole; workRole: TelegramRole; enabled: boolean }[];
  chats: {
    admin: { title: string; generalTitle: string; topics: CityTemplateTopic[] };
    work: { title: string; hideGeneral: boolean; topics: CityTemplateTopic[] };
  };
}

export interface CityTemplateSaved {
  ok: true;
  template: CityProvisionTemplate;
  mode: "reconcile" | "members" | "";
  /** Cities whose chats will be compared with it. */
  queued: number;
}
