// What the server answers the director's board. Network figures are whole roubles; only names ending in `Minor` are
// hundredths. Records' times are "YYYY-MM-DD HH:MM:SS" in UTC.
import type { ReadBoundary } from "./read-boundary";
import type { ByDate } from "./receipts";
import type { MonthRest } from "./summary";

interface DirectorRead {
  ok: true;
  /** Only on a copy saved on the device: it may be shown, and never acted on. */
  offlineSavedAt?: number;
}

/** A reply that says which state of the data it shows. */
export interface ObservedRead extends DirectorRead {
  readBoundary: ReadBoundary;
}

export interface DirectorPartner {
  /** Made once and never changed by a rename: pay-ins refer to it. */
  key: string;
  label: string;
  /** A fraction of 1. */
  pct: number;
}

export interface OwnersSplit {
  partners: DirectorPartner[];
  /** A fraction of 1. */
  sumPct: number;
  sumOk: boolean;
}

/** GET /api/dir-config, and PUT /api/dir-config {partners} */
export interface DirectorConfig extends ObservedRead, OwnersSplit {}

/** The name under which a partner's share stands among the figures: see `dirShareField`. */
export type ShareField = `share${string}`;

/** The rouble cities' money of one day, or its sum or average over a month. */
export interface DirectorFigures {
  /** With add-on sales. */
  oborot: number;
  adExpense: number;
  expense: number;
  bonus: number;
  referralBonus: number;
  regionalDirectorShare: number;
  transfer: number;
  /** Changes neither `net` nor `transfer`; the owners share `transfer` less this. */
  dirExpense: number;
  net: number;
  [share: ShareField]: number;
}

export interface DirectorDay extends DirectorFigures {
  date: string;
  /** Codes of the cities whose day has shifts and is not closed. */
  openCities: string[];
}

/** In the city's own currency. Only "RUB" rows are in the network's figures. */
export interface DirectorCityRow {
  city: string;
  title: string;
  currencyCode: string;
  oborot: number;
  net: number;
  /** Days with takings. */
  days: number;
  /** Of the finished ones. */
  avgDay: number;
  addonSales: number;
  addonCompany: number;
  transfer: number;
  adminShare: number;
  regionalShare: number;
  regionalDirectorShare: number;
  /** Days without takings have no key. */
  daily: ByDate<number>;
  /** Days with neither takings nor a transfer have no key. */
  dailyTransfer: ByDate<number>;
}

export interface DirectorKpis {
  oborot: number;
  baseOborot: number;
  daysWithRevenue: number;
  /** Per finished day with takings, one decimal. */
  avgChecksPerDay: number;
  addonSales: number;
  addonSalary: number;
  addonCompany: number;
  chistaya: number;
  adExpense: number;
  expense: number;
  bonus: number;
  referralBonus: number;
  dirExpense: number;
  /** The five items above. */
  totalExpense: number;
  /** Percents with one decimal, null without a turnover; `chistayaAfterDir` is an amount. */
  ratios: {
    expenseToOborot: number | null;
    adToOborot: number | null;
    marginAfterDir: number | null;
    chistayaAfterDir: number;
  };
  forecast: {
    factOborot: number;
    /** Of the finished days with takings. */
    avgDay: number;
    monthForecast: number;
    /** 0: no city has a plan. */
    monthPlan: number;
    /** Of the cities that have a plan: only this is set against it. */
    plannedOborot: number;
    /** They have taken something, and have no plan. */
    unplannedCities: number;
    /** What each day that is left, today with them, must bring; null where the forecast reaches the plan. */
    neededPerDay: number | null;
    /** What the cities with a plan have of it, a whole percent; absent without a plan. */
    forecastDonePct?: number;
  };
}

export interface SettlementEntry {
  accrued: number;
  /** The previous month's `balance`. */
  carryover: number;
  available: number;
  paid: number;
  balance: number;
  /** In the months after this one, and so perhaps for what was left of it. */
  paidLater: number;
  /** In all months: what is left of one is carried on, and may be paid in another. */
  paidEver: number;
}

/** A past day with shifts and no takings. The date "*" stands for the whole month. */
export interface DataFlag {
  city: string;
  date: string;
}

export interface DirectorCapabilities {
  canAssignCityLeader: boolean;
  canMarkLeaderSalary: boolean;
}

/** A month of the whole network, without the envelope of a reply. */
export interface DirectorMonth {
  ok: true;
  month: string;
  /** Every date of the month, in order. */
  days: DirectorDay[];
  totals: DirectorFigures;
  /** Per finished day with takings, rounded. */
  averages: DirectorFigures;
  /** Rouble cities by turnover, largest first; then the others. */
  byCity: DirectorCityRow[];
  /** Codes of the cities that are in the network's figures. */
  cities: string[];
  kpis: DirectorKpis;
  /** By partner key. */
  settlement: Record<string, SettlementEntry>;
  split: OwnersSplit;
  dataFlags: DataFlag[];
  mixedCurrency: boolean;
  currencies: string[];
  capabilities: DirectorCapabilities;
}

/** GET /api/dir-summary?month. The leaders' fields and `regionalPayroll` are there once the payroll is merged in. */
export interface DirectorSummary extends DirectorMonth, ObservedRead {
  byCity: (DirectorCityRow & Partial<LeaderPayrollRow>)[];
  regionalPayroll?: RegionalPayroll;
}

export interface CityLeader {
  /** The account's number. */
  tgId: number;
  username: string;
  fullName: string;
  avatar: string;
}

export interface LeaderSalaryDay {
  date: string;
  salaryMinor: number;
  paidAmountMinor: number;
  /** Absent on a day that was never marked. */
  reconciliationDeltaMinor?: number;
  /**
   * What the leader got too much for another day and is taken off this one, by that day's date. Below zero on the day that got
   * too much.
   */
  credits?: {
    date: string;
    amountMinor: number;
    /** Its title, where the other day is another city's. */
    city?: string;
  }[];
  /** Or, where the day got too much, that its return can be marked. */
  canMarkPaid: boolean;
  paid: boolean;
  /** The recipient, frozen when the day was closed. */
  leaderName: string;
  /** The recipient's account; absent while nobody is named. */
  leaderId?: number;
  blockedReason?: string;
  /** The cities of the undecided duels that hold it back. */
  blockedByDuels?: string;
}

/** A person's part of a city's month. */
interface LeaderSalarySums {
  leaderSalaryBaseMinor: number;
  cityDuelAdjustmentMinor: number;
  leaderSalaryMinor: number;
  leaderSalaryDueMinor: number;
  leaderSalaryPaid: boolean;
  leaderSalaryPaidMinor: number;
}

export interface LeaderShare extends LeaderSalarySums {
  /** Absent while nobody leads the city. */
  leader?: CityLeader;
}

/** The city's leader, its regional manager and its regional director. */
export type CityPost = "admin" | "regional" | "director";

/** GET /api/director/appointment?city&post: what comes to whoever is named beside the days from now on. */
export interface AppointmentDue {
  ok: true;
  /** The shares of closed days for which nobody was named. */
  waiting?: { from: string; amountMinor: number };
  /** The running day, once it has brought something: it goes to them whole. */
  today?: string;
}

/** Its sums are those of the whole city. */
export interface LeaderPayrollRow extends LeaderSalarySums {
  city: string;
  leaders: CityLeader[];
  leaderCandidates: (CityLeader & { selected: boolean })[];
  leaderSalaryResolved: boolean;
  leaderSalaryLeader?: { name: string; avatar: string };
  leaderSalaryEmployeeLinked: boolean;
  leaderSalaryBlockedReason?: string;
  /** Whole units, from a server that sends no `…Minor`. */
  leaderSalaryBase?: number;
  cityDuelAdjustment?: number;
  leaderSalary?: number;
  leaderSalaryDue?: number;
  leaderSalaryEmployeeLinkState?: string;
  leaderSalaryDays: LeaderSalaryDay[];
  /** The present leader's first, then those who led the city on other days of the month. */
  leaderShares?: LeaderShare[];
}

export interface RegionalPayrollGroup {
  displayName: string;
  avatar: string;
  resolved: boolean;
  cities: {
    title: string;
    salary: number;
    currencyCode: string;
    opening: boolean;
    regionalAssigned: boolean;
    regionalDirectorAssigned: boolean;
  }[];
  currencyBuckets: { currencyCode: string; salary: number }[];
}

export interface RegionalPayroll {
  month: string;
  groups: RegionalPayrollGroup[];
}

/** GET /api/dir-payroll?month&projection=summary. `byCity` has exactly the cities of the projection's. */
export interface DirectorPayrollReply extends ObservedRead {
  month: string;
  byCity: LeaderPayrollRow[];
  regionalPayroll: RegionalPayroll;
  capabilities: DirectorCapabilities;
  summaryProjection: DirectorMonth;
}

export interface DirectorExpenseItem {
  id: string;
  date: string;
  /** Below zero: money returned to the cash desk. */
  amount: number;
  comment: string;
  /** Voided: it stays in the list and counts nowhere. */
  reversed: boolean;
  reversal?: { by: string; at: string; reason: string };
  fileCount: number;
  receipt: boolean;
}

/** GET /api/dir-expenses?month, newest first. */
export interface DirectorExpenses extends ObservedRead {
  month: string;
  total: number;
  items: DirectorExpenseItem[];
}

export interface SettlementChange {
  by: string;
  at: string;
  beforeAmount: number;
  afterAmount: number;
  beforeComment: string;
  afterComment: string;
}

export interface SettlementPaymentRecord {
  id: number;
  partner: string;
  /** "set", which fixed the month's `total`, is only ever read: this server writes "add". */
  mode?: "add" | "set";
  amount: number;
  total?: number;
  comment: string;
  by: string;
  at: string;
  receipt: boolean;
  /** Names the file, so that nobody puts another one in its place who has not seen it. */
  receiptId?: string;
  editable: boolean;
  cancellable: boolean;
  cancellationBlockedReason?: string;
  voided: boolean;
  deletedBy?: string;
  deletedAt?: string;
  deletionReason?: string;
  edited: boolean;
  changes: SettlementChange[];
}

/** GET /api/dir-settlement/history?month, newest first. */
export interface SettlementHistory extends ObservedRead {
  month: string;
  items: SettlementPaymentRecord[];
}

/**
 * GET /api/dir-money?month. Per decade: a head row ("Дата", the rouble cities, "Итого"), a row for each "DD.MM.YYYY", an
 * empty row. Then "Общая сумма", "%", "План" and "Выполнение"; a share is a fraction.
 */
export interface DirectorMoneyGrid extends ObservedRead {
  month: string;
  grid: (string | number)[][];
  syncedAt: string;
}

export interface AdRoiRow {
  city: string;
  title: string;
  /** Approved advertising of `adMonth`. */
  ad: number;
  revPrev: number;
  revCur: number;
  dRev: number;
  ratio: number;
}

/** GET /api/dir/ad-roi?month */
export interface DirectorAdRoiReport extends ObservedRead {
  month: string;
  adMonth: string;
  /** Both months are cut at this day; 0 when they are compared whole. */
  toDay: number;
  rows: AdRoiRow[];
  totals: { ad: number; ratio: number | null };
  /** The cities without advertising. */
  controls: { cities: number; dRevPct: number | null };
}

export interface InventoryAuditRow {
  city: string;
  city_title: string;
  status?: "open" | "done" | "legacy_done" | "no_audit_record";
  counts?: { total?: number; checked?: number; diff?: number; missing?: number };
  audit_id?: number;
  finished_by?: string;
  finished_at?: string;
  last_checked_by?: string;
  last_checked_at?: string;
  /** An older reply has these in place of `status`. */
  done?: boolean;
  losses_minor?: number;
  park_value_minor?: number;
  items_no_price?: number;
}

/** GET /api/inventory/audits-overview?month */
export interface InventoryAuditsOverview extends DirectorRead {
  month: string;
  cities: InventoryAuditRow[];
}

export interface CityDayFinance {
  /** With add-on sales. */
  sum: number;
  /** With the commission on add-on sales. */
  photoSalary: number;
  traineeSalary: number;
  adExpense: number;
  expense: number;
  bonus: number;
  referralBonus: number;
  net: number;
  admin: number;
  regional: number;
  regionalDirectorShare: number;
  transfer: number;
}

/** What the director reads of GET /api/dashboard?date&fin=1: the caller's cities, also archived, each in its currency. */
export interface DashboardReply extends ObservedRead {
  date: string;
  cities: { city: string; title: string; currencyCode: string; fin?: CityDayFinance }[];
}

/** Which state of the data a city's transfer marks were read in. */
export interface ShipmentObservation {
  month: string;
  /** The scope of the month summary that they were read for. */
  summaryScope: string;
  readBoundary: ReadBoundary;
  loadedAt: number;
}

export type DebtLedgerKey = "kantora" | "kardo";

export interface DebtOperation {
  id: string;
  date: string;
  /** Above zero the debt grew, below it was paid off. */
  amount: number;
  comment: string;
  author?: string;
  createdAt?: string;
}

export interface DebtLedger {
  title?: string;
  start: number;
  operations: number;
  total: number;
  /** Newest first. */
  items: DebtOperation[];
}

/** GET /api/dir/debts */
export interface DirectorDebtsLedger extends DirectorRead {
  ledgers: Record<DebtLedgerKey, DebtLedger>;
  grandTotal: number;
}

/** What a month came to when it was closed. Later shares and pay-ins do not move it. */
export interface ClosureSnapshot {
  oborot: number;
  net: number;
  partners: { key: string; label: string; rest: number }[];
}

export interface OpenDay {
  city: string;
  title: string;
  date: string;
}

export interface ClosurePreview {
  oborot: number;
  /** What `net` subtracts. `beside` lowers only what the owners share. */
  expenses: { total: number; beside?: { advertising: number; director: number } };
  /** All pay for shifts, so that the turnover less expenses and pay is `net`. */
  salary: { accrued: number };
  net: number;
  /** `rest` is of this month alone. */
  partners: { key: string; label: string; accrued: number; paid: number; rest: number }[];
  carryover_in: { byPartner: Record<string, number>; months: { month: string; rest: number }[] };
  dataFlags: DataFlag[];
}

/** GET /api/dir/month-closure?month, with `preview=1` for the preview. */
export interface MonthClosureStatus extends DirectorRead {
  month: string;
  closed: boolean;
  isLastClosed: boolean;
  /** In every city. */
  monthEnded: boolean;
  laterClosed: string[];
  /** The first earlier month that has to be closed before this one. */
  earlierOpen?: string;
  preconditions: {
    open_days: OpenDay[];
    pending_expenses: number;
    /** Duels without a winner. After the closure they can only be called off. */
    ties?: { names: string; date: string }[];
  };
  info?: { closedAt: string; closedBy: string; pdfDocumentId?: string; snapshot: ClosureSnapshot };
  preview?: ClosurePreview;
  previewError?: string;
  /** What of the month and of those before it is still to be sent and paid, which a closure leaves possible. Oldest first. */
  rest?: MonthRest[];
}
