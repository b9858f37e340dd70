// What the server sends for the workday. Money is in whole units of the city's currency unless its name says minor.

import type { AddonDay } from "./addons";
import type { CityDuelsOfDay, PhotographerDuel } from "./arena";
import type { CheckItem, DayChecksSnapshot } from "./checks";
import type { GameResult } from "./game";
import type { OfflineCapabilityLease } from "./offline-operations";
import type { RateValues } from "./rates";
import type { RoutePoint } from "./workday";

/** What a save may set. A member that is left out keeps its stored value; an empty one clears it. */
export interface WorkShiftFields {
  employee_name: string;
  employee_id: string;
  camera: string;
  category: string;
  location_name: string;
  trainee_name: string;
  trainee_employee_id: string;
  level_code: string;
  /** "HH:MM" in the city's zone, or empty. */
  start_time: string;
  end_time: string;
  phone: string;
  telegram: string;
  /** The takings. Every check raises them, so they are revisioned apart from the rest. */
  revenue: number;
  bonus: number;
  plan: number;
  /** What the call centre registered for this shift. */
  obzvon: number;
  referral_enabled: boolean;
  referrer_employee_id: string | null;
  route_points: RoutePoint[];
}

export interface WorkShift extends WorkShiftFields {
  id: string;
  client_key: string;
  /** The day's revision at this shift's last change. */
  revision: number;
  referrer_name: string;
  referral_bonus_minor: number;
  check_count: number;
  check_total: number;
  last_check_time: string;
  /** When the street's takings were last told: "HH:MM" in the city's zone. Empty for those of checks, or entered on a later day. */
  takings_typed_at?: string;
  /** Null where the takings are certain. */
  checks_in_question?: ChecksInQuestion | null;
  /** When the person first went out, on a later shift that is paid as a first day, too. Empty on all others. */
  first_shift_date?: string;
  /** Of a shift that a check has opened: the fields that still are as it has filled them in. What somebody types counts more. */
  filled_by_check?: (keyof WorkShiftFields)[];
}

/** What has happened to a shift's checks since somebody typed its takings, as long as nobody has said whether these held it already. */
export interface ChecksInQuestion {
  /** The total, with what somebody has agreed to since. */
  typed: number;
  /** Taken after the total was typed, and added to it. */
  added: CheckTally;
  /** Taken before, and arrived after. They pass for a part of the total. */
  late: CheckTally;
  /** The sum of those that were changed or deleted. The total stayed as it was. */
  corrected: { before: number; now: number };
  /**
   * Money of the person's photo session that the takings may hold: a check, or all that the session has brought, told along with them.
   * Nothing else is asked yet. Takings below the present ones, down to the other sum, send that check to its session.
   */
  payment?: Pick<CheckItem, "id" | "amount">;
  /** What else the takings may be. */
  couldBe: number[];
}

interface CheckTally {
  count: number;
  amount: number;
  /** Of the latest. */
  time: string;
}

export interface DeletedWorkShift extends WorkShift {
  deletion_reason: string;
  deleted_by: string;
  deleted_at: string;
}

export interface BusinessDayRecord {
  id: string;
  status: "open" | "closed";
  /** Raised by every change of the day. */
  revision: number;
  plan: number;
  planManaged: boolean;
}

export interface WorkDayFinance {
  date: string;
  /** The takings alone. */
  sum: number;
  /** The takings and the add-on turnover. */
  oborot: number;
  /** With `addonSalary`, as everywhere else. */
  photoSalary: number;
  traineeSalary: number;
  referralBonus: number;
  bonus: number;
  addonGross: number;
  addonSalary: number;
  addonCompany: number;
  expense: number;
  adExpense: number;
  penalty: number;
  /** `oborot` less all pay and `expense`. */
  net: number;
  /** The three shares are fractions of `net`; what remains, less advertising and with penalties, is `transfer`. */
  adminPct: number;
  adminShare: number;
  regionalPct: number;
  regionalShare: number;
  regionalDirectorEnabled: boolean;
  regionalDirectorPct: number;
  regionalDirectorShare: number;
  transfer: number;
}

/** What a day would cost, or bring one of the city's leaders, by the present terms. Where another is paid, both are named. */
export interface TermsChange {
  what: "photoSalary" | "traineeSalary" | "admin" | "regional" | "director";
  was: number;
  now: number;
  from?: string;
  to?: string;
}

export interface ApprovedBonus {
  name: string;
  amount: number;
}

/** GET `/api/work-day`. */
export interface WorkDayReply {
  ok: true;
  city: string;
  date: string;
  day: BusinessDayRecord;
  revision: number;
  planManaged: boolean;
  shifts: WorkShift[];
  deletedShifts: DeletedWorkShift[];
  finance: WorkDayFinance;
  /** By which the day is counted: a closed one keeps its own. */
  salaryRates?: RateValues;
  addonDay: AddonDay;
  /** With the cancelled ones. */
  duels: PhotographerDuel[];
  cityDuels: CityDuelsOfDay;
  canCreateCrossCity: boolean;
  /** Of a closed day: what its people were given for their month. */
  approvedBonuses: ApprovedBonus[];
  offlineOperations: OfflineCapabilityLease;
  offlineCurrent: DayBaseline;
}

/** What the day's offline commands carry as their baseline, and their receipts as `offlineAfter`. */
export interface DayBaseline {
  day: BusinessDayRecord;
  /** Without the deleted ones. */
  checks: { id: string; amount_minor: number; employee_name: string }[];
}

/** POST `/api/work-day/shift`. */
export interface WorkShiftSaveReply {
  ok: true;
  shift: WorkShift;
  /** Only when the takings changed. */
  game?: GameResult;
}

/** GET `/api/checks`. */
export interface DayChecksReply extends DayChecksSnapshot {
  ok: true;
  city: string;
  date: string;
}

/** An item of GET `/api/presence/changes`. */
export interface WorkdayChange {
  id: number;
  /** 0 for a photographer who has no account. */
  actorUid: number;
  actorName: string;
  action: string;
  summary: string;
}
