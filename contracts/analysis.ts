// What the server answers about a month of work: by days, points, people and cities. Money is in whole units of a
// city's currency, but for the spend on hiring. Every reply is a sum over the same records of shifts, so all of them
// add up to the same takings. Takings leave add-on sales out, except in the region, which shows the turnover.
import type { RegionalCurrencyBucket, RegionalRecord, RegionalSummary } from "./regional";

/** How well the time of some exits is known. Counts are fractions where an exit is shared between points. */
export interface TimeCoverage {
  total: number;
  /** With a start and an end. Only their hours count, and a rate divides only their takings. */
  eligible: number;
  /** Still running. */
  open: number;
  missing: number;
  invalid: number;
  /** All that are not eligible. */
  excluded: number;
  eligibleRevenue: number;
  eligibleHours: number;
  excludedRevenue: number;
  /** Takings per hour; null without hours. */
  rate: number | null;
}

/** One exit, or the part of it that was spent at one point. */
export interface AnalysisShift {
  date: string;
  /** Empty for a row without a name. */
  employeeName: string;
  /** The normalised name (`analysisKey`), "-" when it is empty. */
  employeeKey: string;
  pointName: string;
  pointKey: string;
  revenue: number;
  /** 1, or a fraction of a route. */
  exits: number;
  photoSalary: number;
  /** What a first day pays to its trainer. */
  internSalary: number;
  /** The person's own target for the whole exit; 0 without one. */
  plan: number;
  /** "P", "SP", "N", "SH", "SSH", "PRO", "IF" or "0". */
  level: string;
  dayStatus: "closed" | "open";
  isCurrent: boolean;
  startTime: string;
  /** A counter that is left out is 0. */
  timeCoverage: Partial<TimeCoverage>;
}

export type AnalysisCell = number | string | null;

export interface AnalysisDayRow {
  /** Empty on the total. */
  date: string;
  isTotal: boolean;
  dayStatus?: "closed" | "open";
  isCurrent?: boolean;
  timeCoverage: TimeCoverage;
  cells: AnalysisCell[];
}

interface Sheet<Row> {
  ok: true;
  city: { code: string; title: string; currencyCode: string };
  month: string;
  headers: string[];
  rows: Row[];
  syncedAt: string;
  /** Only on a copy saved on the device, which keeps `headers` and each row's `cells`, and no shifts. */
  offlineSavedAt?: number;
}

/** GET /api/analysis?city&month. A day without shifts and expenses has no row; the last row is the total. */
export interface AnalysisSheet extends Sheet<AnalysisDayRow> {
  /** The business date, which may lie outside the month. */
  todayDate: string;
  /** One for each exit. */
  scopeShifts: AnalysisShift[];
  /** The same exits, each divided among the points of its route. */
  scopePointShifts: AnalysisShift[];
  /** What add-on sales have left in the cash desk: it is in the net, and in no takings. */
  addonCompany: number;
  /** The takings that the running month is likely to end with. Null for any other, and where nothing is known to go by. */
  forecast: number | null;
}

/**
 * GET /api/points-analysis?city&month and GET /api/staff-analysis?city&month. The second cell is the name; there is no
 * total. The highest takings come first.
 */
export type RankedSheet = Sheet<{ cells: AnalysisCell[] }>;

/** Checks that belong to no exit: their money is in no takings. */
export interface CheckConsistency {
  orphanCount: number;
  orphanTotal: number;
  /** Where they are to be seen; empty without a finding. */
  checksQueries: { endpoint: "/api/checks"; city: string; dates: string[] }[];
}

/** GET /api/analysis/cities?month */
export interface CityLeague {
  ok: true;
  month: string;
  /** By currency, the first visible city's first, and in each by takings. */
  cities: LeagueCity[];
}

/** The turnover of the month's finished days, and of the same days of the month before: only these two are compared. */
export interface SameDays {
  currentSame: number;
  prevSame: number;
}

export interface LeagueCity extends SameDays {
  city: string;
  title: string;
  currencyCode: string;
  exits: number;
  revenue: number;
  /** Days with takings. */
  daysActive: number;
  people: number;
  points: number;
  revPerHour: number | null;
  revPerExit: number | null;
  /** By the turnover, as on every screen. */
  trendPct: number | null;
  /** By the mean takings of a finished day. 0 is Sunday. Null while there are not two weekdays to compare. */
  bestWeekday: number | null;
  worstWeekday: number | null;
  /** From the first of the month to its end or to today. */
  daily: number[];
  timeCoverage: TimeCoverage;
  checkConsistency: CheckConsistency;
}

export interface ComparedPeriod {
  from: string;
  to: string;
  revenue: number;
  exits: number;
  timeCoverage: TimeCoverage;
}

/** GET /api/analysis/insights?city&month */
export interface AnalysisInsights {
  ok: true;
  city: string;
  month: string;
  currencyCode: string;
  /** The city's pace, as in its league. */
  trendPct: number | null;
  monthGoal: {
    /** `plannedTotal` and `estimatedTotal`; 0 while no day has a plan. */
    goal: number;
    /** The turnover: add-on sales count towards every plan. */
    done: number;
    pct: number;
    /** What the month is to bring by «Сводные»; 0 without such a target. */
    target: number;
    /** Null where the forecast reaches the goal, and once the month is over. */
    needPerDay: number | null;
    /** With today. */
    daysLeft: number;
    plannedTotal: number;
    /** Days without a plan count with the mean of the others. */
    estimatedTotal: number;
    estimatedDays: number;
  };
  checks: {
    consistency: CheckConsistency;
    /** By size, from small to large. */
    buckets: { label: string; n: number; sum: number }[];
    count: number;
    median: number | null;
    avg: number | null;
  };
  /** Of the closed days of the city's whole history. */
  records: {
    bestDay: { date: string; rev: number } | null;
    bestMonth: { month: string; rev: number } | null;
  };
  /** The twelve months up to the asked one, as far as the history goes, oldest first. Open days count. */
  year: { month: string; rev: number }[];
  /** Null before the month has a finished day, and without a month before it. */
  comparison: {
    current: ComparedPeriod;
    previous: ComparedPeriod;
    /** Both end with the same finished day. */
    isPartial: boolean;
  } | null;
}

/** GET /api/maps-config */
export interface MapsConfig {
  ok: true;
  /** Public; empty when the deployment has none. */
  dgisKey: string;
}

/** GET /api/point-coords?city */
export interface PointCoordsReply {
  ok: true;
  city: string;
  /** Its longitude is `lng`. */
  center: { lat: number; lng: number } | null;
  /** By the point's name as the sheets write it. Here the longitude is `lon`. */
  coords: Record<string, { lat: number; lon: number }>;
}

/** POST /api/point-coords {city, name, lat, lon} */
export interface PointBoundReply {
  ok: true;
  name: string;
  lat: number;
  lon: number;
}

export interface HiringCounters {
  /** People, however many leads and interviews they have. */
  candidates: number;
  fromLeads: number;
  directInterviews: number;
  /** Candidates who were booked. Each counter below counts candidates too, unless it says otherwise. */
  interviews: number;
  showed: number;
  /** They did not come, and have no other meeting. With `showed` the base of the attendance. */
  missed: number;
  hired: number;
  /** The hired who have gone out: with the employee's card named on the shift. */
  firstShift: number;
  fiveShifts: number;
  /** They still work thirty days after the first shift. */
  retained30d: number;
  /** Those whose first shift was at least thirty days ago. */
  eligibleRetained30d: number;
  manualFirstExitMarked: number;
  manualFirstExitAttended: number;
  manualFirstExitNoShow: number;
  manualFirstExitUnknown: number;
  /** Records by their present status. */
  leadNew: number;
  leadCallback: number;
  leadNoAnswer: number;
  leadRefused: number;
  leadScheduled: number;
  planned: number;
  confirmed: number;
  cancelled: number;
  noShow: number;
  /** Held interviews without an employee's card. */
  unknownHireLink: number;
  unknownLeadStatus: number;
  unknownInterviewStatus: number;
}

/** Per cent with one decimal; null without a base. */
export interface HiringRates {
  candidateToInterviewPct: number | null;
  showPct: number | null;
  hirePct: number | null;
  fiveShiftsPct: number | null;
  retained30dPct: number | null;
}

export interface HiringSourceRow extends HiringCounters {
  /** "unknown" where none was named. */
  sourceCode: string;
  sourceTitle: string;
}

export interface HiringRecruiterRow extends HiringCounters {
  employeeId: string;
  name: string;
}

export interface HiringCityRow extends HiringCounters {
  city: string;
  title: string;
}

/** In minor units. */
export interface HiringSpend {
  sourceCode: string;
  /** Null, as the next three, when nothing was spent or it was spent in several currencies. */
  currencyCode: string | null;
  spendMinor: number | null;
  costPerHireMinor: number | null;
  costPerFiveShiftsMinor: number | null;
  spendByCurrency: { currencyCode: string; amountMinor: number }[];
}

export interface UnlinkedInterview {
  interviewId: string;
  candidateName: string;
  city: string;
  cityTitle: string;
  /** "YYYY-MM-DDTHH:MM" in the city's own time. */
  scheduledAt: string;
  /** The only one in the city with exactly this phone. */
  suggestedEmployee: { employeeId: string; employeeName: string } | null;
}

/** GET /api/hiring/attribution?from&to&city, where the city may be "all" */
export interface HiringAttributionReport {
  ok: true;
  from: string;
  to: string;
  summary: HiringCounters;
  rates: HiringRates;
  manualFirstExitAvailable: boolean;
  /** The finished days of the period, and as many before; null until the first of them has ended. */
  comparison: { from: string; to: string; summary: HiringCounters; current: HiringCounters } | null;
  /** Over all cities that the caller sees. */
  networkAverage: {
    cityCount: number;
    summary: Pick<HiringCounters, "candidates" | "interviews" | "hired">;
    rates: Pick<HiringRates, "showPct" | "hirePct">;
  };
  /**
   * Not lost, though they are at the stage before only: `ahead` may still come to this one, and of `unmarked` nobody has
   * said whether they came to their meeting.
   */
  stages: {
    code: string;
    label: string;
    count: number;
    ahead: number;
    unmarked: number;
    conversionFromPreviousPct: number | null;
  }[];
  largestDrop: { fromLabel: string; toLabel: string; lost: number } | null;
  sources: HiringSourceRow[];
  economics: { sources: HiringSpend[] };
  needsReview: UnlinkedInterview[];
  /** Those who are named as recruiters, by their hires. */
  recruiters: HiringRecruiterRow[];
  /** The cities of the report. */
  cities: HiringCityRow[];
  /** By the Monday on which each begins; a candidate belongs to the week in which they turned up. */
  weeks: { week: string; leads: number; interviews: number }[];
  /** Of how many candidates the source is known. */
  attributionCoverage: { total: number; attributed: number; unknown: number };
  availableCities: { city: string; title: string }[];
}

/** POST /api/hiring/link {city, interviewId, employeeId} */
export interface HiringLinkReply {
  ok: true;
  interviewId: string;
  employeeId: string;
  employeeName: string;
}

/** Here `revenue` is the turnover, as on the regional screen. */
export interface RegionAnalysisCity extends SameDays {
  code: string;
  title: string;
  currencyCode: string;
  oborot: number;
  revenue: number;
  net: number;
  /** The summary's month target; 0 when none is set. */
  monthGoal: number;
  planPct: number | null;
  /** Null where nothing is known to go by: the city has just begun. */
  forecastRevenue: number | null;
  trendPct: number | null;
  /** From the first of the month to its end or to today. */
  daily: number[];
  exits: number;
  hours: number;
  people: number;
  points: number;
  /** Of the source checks. */
  avgCheck: number | null;
  revPerExit: number | null;
  regionalSalary: number;
  regionalDirectorSalary: number;
  checkConsistency: CheckConsistency;
}

/** Money is that of the first currency's cities; counts are of all. */
export interface RegionAnalysisMonth {
  exits: number;
  revPerExit: number | null;
  hours: number;
  timeCoverage: TimeCoverage;
  avgCheck: number | null;
  checkCount: number;
  checkConsistency: CheckConsistency;
  people: number;
  points: number;
  /** The plan and the cities with one are of that currency, too. */
  planPct: number | null;
  goalCities: number;
  totalCities: number;
  revenue: number;
  forecastRevenue: number;
  salaryForecast: number;
  trendPct: number | null;
}

/** GET /api/reg-summary?month&date&detail=analysis */
export interface RegionAnalysis extends Omit<RegionalSummary, "regional"> {
  regional: Pick<RegionalRecord, "uid" | "displayName" | "cityCodes" | "plans"> & {
    monthly: RegionAnalysisMonth;
    daily: { date: string; oborot: number }[];
    mixedCurrency: boolean;
    currencyBuckets: (Pick<RegionalCurrencyBucket, "currencyCode" | "cities" | "salary" | "regionalDirectorSalary"> & {
      oborot: number;
      net: number;
      transfer: number;
    })[];
    cities: RegionAnalysisCity[];
    tasks: { active: number; review: number; overdue: number };
    /** This server keeps no list of discrepancies yet. */
    integrity: { total: number; critical: number };
  };
}
