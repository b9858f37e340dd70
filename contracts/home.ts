// Home's replies. Amounts are whole units; a city's or a person's are in its own `currencyCode`, a total in the reply's.
import type { CityDayFinance } from "./director";
import type { ReadBoundary } from "./read-boundary";

/** By the forecast for the end of the day. */
export type CityStatus = "ontrack" | "behind" | "atrisk";

export interface HomeCity {
  city: string;
  title: string;
  date: string;
  currencyCode: string;
  /** Null without a plan, and early in the day. */
  status: CityStatus | null;
  /** The turnover: the shifts' takings and the add-on sales. */
  revenue: number;
  /** What the day before had brought by the same minute: all of it, once this day is over. */
  beforeByNow: number;
  plan: number;
  percentToPlan: number;
  exits: number;
}

export interface HomeDashboardCity extends HomeCity {
  /** Today's and tomorrow's places in the shift schedule that nobody has taken. */
  shiftsOpen: number;
  netToday: number;
  pendingApprovals: number;
  newLeads: number;
  dayExists?: boolean;
  dayClosed?: boolean;
  /** Only with `fin=1`. */
  fin?: CityDayFinance;
}

export interface CurrencyBucket {
  currencyCode: string;
  revenue: number;
  net: number;
  cities: string[];
}

/** GET /api/dashboard?date&ago&fin=1: the caller's cities on one day, or with `ago` each on its own running one (0) or the one before (1). With `fin=1` the archived ones are listed, too. */
export interface HomeDashboardReply {
  ok: true;
  date: string;
  /** The caller's first currency. The money of `totals` covers only the cities that count in it. */
  currencyCode: string;
  totals: { revenue: number; plan: number; percentToPlan: number; net: number; citiesAtRisk: number };
  attention: { pendingApprovals: number; openShifts: number; newLeads: number; citiesAtRisk: string[] };
  cities: HomeDashboardCity[];
  currencies: string[];
  currencyBuckets: Record<string, CurrencyBucket>;
  mixedCurrency: boolean;
  /** Only with `fin=1`: it moves with every change anywhere. */
  readBoundary?: ReadBoundary;
}

export type MyDayView = "head_admin" | "regional" | "city_lead";

export interface MyDaySnapshot {
  collectedToday: number;
  /** Of it. */
  addonSales: number;
  planToday: number;
  percentToPlan: number;
  exitsToday: number;
  netToday: number;
  yesterdayCollected: number;
  /** By the same minute. Compare with this one: in the morning every day is far behind a whole one. */
  yesterdayByNow: number;
  /** What is still to be sent, and from how many cities. */
  toShipTotal: number;
  toShipCities: number;
}

export interface MyDayCity extends HomeCity {
  /** That day's transfer to the company. */
  toShip: number | null;
  /** What of it is not marked as sent. */
  leftToShip?: number;
}

export interface MyDayAlert {
  /** "unclosed", "plan", "shortfall" */
  kind: string;
  level: "bad" | "warn";
  city: string;
  /** The city's. */
  title: string;
  text: string;
  headline?: string;
  reason?: string;
  /** Of "unclosed": how many days, and which. */
  value?: number;
  dates?: string[];
}

export interface MyDayTeamRow {
  employee: string;
  /** Null for a name that is bound to no card. */
  employee_id: string | null;
  /** 0 without a photo. */
  avatarVersion: number;
  city: string;
  currencyCode: string;
  revenue: number;
  exits: number;
  avgPerExit: number;
  levelCode: string;
}

export interface MyDayTeam {
  onShiftToday: number;
  /** Best first within a currency; the caller's first currency leads. `top` and `lagging` are of that one. */
  ranked: MyDayTeamRow[];
  top: MyDayTeamRow[];
  lagging: MyDayTeamRow[];
}

interface OfCity {
  city: string;
  title: string;
}

export interface MyDayChecklist {
  openDays: (OfCity & { date: string; revenue: number; currencyCode: string })[];
  leadsCallback: (OfCity & { count: number })[];
  interviewsSoon: (OfCity & { name: string; when: "today" | "tomorrow"; time: string })[];
  shiftsUncalled: (OfCity & { openSlots: number })[];
}

export interface MyDayApprovals {
  /** In all the caller's cities; 0 for those who may not see the queue. */
  count: number;
  total: number;
  items: (OfCity & { kind: string; comment: string; date: string; amount: number; currencyCode: string })[];
}

/** Ranks only what counts in the reply's currency. */
export interface MyDayLeaderboard {
  cities: (OfCity & { rank: number; revenue: number; percentToPlan: number })[];
  regionals: { rank: number; name: string; isMe: boolean; citiesCount: number; exits: number; revenue: number }[];
  myRank: number | null;
}

export interface MyDaySplit {
  month: string;
  currencyCode: string;
  partners: { key: string; label: string; amount: number; pct: number }[];
}

/** GET /api/my-day?date&ago */
export interface MyDayReply {
  ok: true;
  date: string;
  view: MyDayView;
  /** Null for the whole network. */
  scope: string[] | null;
  /** The caller's first currency. `snapshot` and the approvals' `total` cover only the cities that count in it. */
  currencyCode: string;
  snapshot: MyDaySnapshot;
  cities: MyDayCity[];
  checklist: MyDayChecklist;
  approvals: MyDayApprovals;
  alerts: MyDayAlert[];
  team: MyDayTeam;
  leaderboard: MyDayLeaderboard;
  health: null;
  split: MyDaySplit | null;
  splitState: null;
}
