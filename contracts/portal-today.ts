// What the cabinet tells a photographer about their own money. Amounts are whole units unless a name ends in `Minor`.
import type { MemeSlots } from "./gamif-config";
import type { PayParts } from "./pay";

export interface ShiftRank {
  code: string;
  label: string;
  emoji: string;
}

export interface RankProgress {
  current?: ShiftRank;
  /** Absent at the top rank. */
  next?: ShiftRank;
  toNext: number;
  pct: number;
}

export interface PlannedExit {
  startTime: string;
  endTime: string;
  locationName: string;
  statusLabel: string;
  status: string;
  excluded: boolean;
  targetDefined: boolean;
  targetMinor: number;
}

export interface PortalPersonalPlan {
  /** "unavailable" when the plan could not be read. */
  state: string;
  available: boolean;
  effectiveTargetMinor: number | null;
  /** "shift" when the amount is the saved shift's; otherwise it is the schedule's. */
  effectiveSource: string;
  /** Of the schedule. */
  targetDefined: boolean;
  targetMinor: number;
  ambiguous: boolean;
  rows: PlannedExit[];
}

/** What somebody has staked today, perhaps by their manager's order. */
export interface PortalDayDuel {
  rivals: string[];
  stake: number;
  /** They challenge the person, who has not agreed. */
  isChallenge?: boolean;
  /** Once it is decided: what it has added to the day's pay, or taken from it. */
  change?: number;
}

/** What the pay holds beside salary, commission and bonuses. Each has a reason of its own. */
export type PortalOtherPay = Omit<PayParts, "salary" | "addonSalary" | "bonus">;

export interface PortalBonus {
  amount: number;
  /** As its giver typed it; empty for one that stands on a shift. */
  reason: string;
}

/** GET /api/my/earnings-live. It also carries the `receiptAudio` of the last five checks. */
export interface PortalEarningsLive {
  date: string;
  /** With `rate.trainee` and the day's duels, without the commission on add-on sales. */
  earnedToday: number;
  /** All that the date is worth to the person, of which `addon` is the commission on add-on sales. */
  pay?: PortalOtherPay & { total: number; addon: number; bonuses: PortalBonus[] };
  duel?: PortalDayDuel;
  shiftRevenue: number;
  /** The level's Latin code. */
  level: string;
  /** `trainee` goes to the trainer, and only from a first day. `percent` is what the running shift pays of its takings. */
  rate: { salary: number; trainee: number; percent?: number };
  progress: {
    bestShiftRevenue: number;
    isRecord: boolean;
    toRecord: number;
    planPct?: number;
    planLeft?: number;
    planTarget?: number;
  };
  rank?: ShiftRank;
  rankProgress?: RankProgress;
  personalPlan?: PortalPersonalPlan;
  /**
   * Of this month and the last: what the closed days have brought, and how often they were paid. No screen shows it. A phone that stays on the
   * checks learns by it that a day was closed or paid, and reads the month again (`refreshCheckExtras`).
   */
  settled: { earned: number; payouts: number };
}

/** An item of GET /api/my/mentees-live. */
export interface PortalMenteeItem {
  name: string;
  location: string;
  revenue: number;
  checksCount: number;
  /** Both empty before the first check. */
  lastCheckAt: string;
  lastCheckLocal: string;
  ended: boolean;
  /** Since the last check, or since the shift began. */
  sinceMin: number;
}

export interface PortalMonthlyGoal {
  monthly: number | null;
  doneMonth: number;
  onTrack?: boolean;
  perDay: number;
  perDayRevenue: number;
}

/** GET /api/my/week-stats. Unlike the stats it counts the running day too. */
export interface PortalWeekStats {
  days: { date: string; dow: string; sum: number }[];
  prevDays: { sum: number }[];
  weekSum: number;
  prevToDate: number;
  /** `open` is the part of days that are not closed yet, which statistics and payroll leave out. */
  month?: { revenue: number; earned: number; daysWorked: number; open?: { revenue: number; earned: number } };
  forecast?: { earned: number };
  goal?: PortalMonthlyGoal;
}

export interface PortalHomeShift {
  exists: boolean;
  /** "active", "scheduled", "completed", "closed" or "none". */
  state: string;
  location: string;
  /** «16 июля, чт». */
  date: string;
  startTime: string;
  endTime: string;
  /** The level's letter. */
  level: string;
  checksCount?: number;
  /** What somebody has given to another photographer of today's checks. `to` is empty while there are none. */
  givenAway: { amount: number; to: string };
  plan: number;
  revenue: number;
  gear: PortalGear;
}

export interface PortalGear {
  camera: string;
  powerbank: boolean;
}

export interface PortalStatsFigures extends PortalOtherPay {
  /** Dates with a shift, as in the payroll. */
  exits: number;
  revenue: number;
  /** With the commission on add-on sales, as on the manager's card. */
  salary: number;
  bonus: number;
  payout: number;
}

/** What has become of the pay of a decade or a month, as the payroll has it. */
export interface PortalSettlement {
  /** What the person was handed, in how many payouts, and the date of the last; empty before the first. */
  paid: number;
  payouts: number;
  paidAt: string;
  left: number;
  /** Not paid, because these periods got too much. */
  takenOff: number;
  takenOffFor: { from: string; to: string }[];
  /** Of what was paid, the part beyond the pay: so much less is paid next, or has been since. */
  advance: number;
}

/** GET /api/my/stats?from&to: closed days, oldest first. */
export interface PortalStatsReply {
  /** Absent for any other period than a decade or a month. */
  settlement?: PortalSettlement;
  /** On which the person worked, and which are in no figure: nobody has closed them, or they were opened for a correction. */
  openDates: string[];
  totals: PortalStatsFigures;
  breakdown: (PortalStatsFigures & { date: string; bonuses: PortalBonus[] })[];
}

export interface LeaderPlace {
  /** 0 without a shift today. */
  rank: number;
  revenue: number;
  total: number;
  ahead?: { employee: string; revenue: number };
}

/** GET /api/my/leaderboard-live. `employee` is a handle without its at sign. */
export interface PortalLeaderLive {
  network: LeaderPlace;
  city: LeaderPlace;
  top3: { rank: number; employee: string; employeeId: string; revenue: number; isMe: boolean }[];
}

/** One of `challenges` in GET /api/my/challenges. */
export interface PortalChallenge {
  key: string;
  /** "money", or anything else for what is counted. */
  kind: string;
  title: string;
  emoji: string;
  progress: number;
  target: number;
  pct: number;
  done: boolean;
  reward: string;
}

/** An item of GET /api/my/arena. */
export interface PortalArenaItem {
  employee: string;
  revenue: number;
  isMe: boolean;
  rank?: ShiftRank;
}

export interface PortalTopRow {
  /** 0 for somebody whose quality cannot be judged yet. */
  rank: number;
  name: string;
  employeeId: string;
  isMe: boolean;
  revenue: number;
  exits: number;
  perExit: number;
  eligible: boolean;
  score: number;
  cleanRate: number;
  stability: number;
  discipline: number;
}

export interface PortalTopScopeBlock {
  rows: PortalTopRow[];
  my?: PortalTopRow;
  myRank?: number;
  count: number;
  gapToNext?: number;
  /** The leader, then the last place. */
  awardRows: PortalTopRow[];
  qualityRows: PortalTopRow[];
  myQuality?: PortalTopRow;
  myQualityRank?: number;
  qualityCount: number;
  gapToNextQuality?: number;
}

/** GET /api/my/leaderboard?from&to&period */
export interface PortalLeaderboardReply {
  city: PortalTopScopeBlock;
  network: PortalTopScopeBlock;
  leaderboardMemes: MemeSlots;
}

declare global {
  interface Globals {
    /** Until the tasks offer these, the cabinet shows no tile and no signal of theirs. */
    /** With an id that task is unfolded. */
    openMyTasksDialog(id?: string | number): unknown;
    loadMyTasksBlock?(): unknown;
    /** Paints `#portalDuelTower` beside the boards. */
    loadMyDuelTower?(options: { scope: "city" | "network"; quiet?: boolean }): unknown;
  }
}
