// What the server answers about the month of one regional manager, and about their cities' audits. Amounts are whole
// units of a city's currency.
import type { InventoryAuditRow } from "./director";
import type { RegionalOption, RegionalRole } from "./network-today";
import type { ReadBoundary } from "./read-boundary";
import type { ReceiptCollection } from "./receipts";
import type { MonthRest } from "./summary";
import type { BusinessDayRecord, DeletedWorkShift, WorkDayFinance, WorkShift } from "./workday-api";

export type RegionalSection = "base" | "summary" | "finance" | "transfers" | "salaryTransfers" | "workday" | "team";

export interface RegionalSectionState {
  state: "ready" | "error";
  error?: { message: string };
}

/** The money of one day, or its sum over several. */
export interface RegionalFinance {
  /** The turnover: `baseOborot` and `addonSales`. */
  oborot: number;
  baseOborot: number;
  addonSales: number;
  exits: number;
  photoSalary: number;
  traineeSalary: number;
  /** Lowers the net, as the salaries and the bonus do. */
  referralBonus: number;
  bonus: number;
  expense: number;
  adExpense: number;
  net: number;
  adminShare: number;
  regionalShare: number;
  regionalDirectorShare: number;
  /** For days that were not closed in time. It is part of the transfer. */
  penalty: number;
  transfer: number;
}

export interface RegionalDayFinance extends RegionalFinance {
  date: string;
}

export interface RegionalCity {
  code: string;
  id: string;
  title: string;
  currencyCode: string;
  /** On opening terms the manager's salary is the administrator's share. */
  opening: boolean;
  /** A "team-only" reply has neither this nor anything below. */
  net?: number;
  /** What goes to this very person, in whichever role. */
  salary?: number;
  salaryMode?: "opening_admin" | "regional";
  /** Fractions of the net. */
  salaryPct?: number;
  adminPct?: number;
  regionalPct?: number;
  /** The regional manager's share of the city belongs to this person. */
  regionalAssigned?: boolean;
  regionalDirectorAssigned?: boolean;
  regionalDirectorPct?: number;
  regionalDirectorSalary?: number;
}

/** What the person has earned in one currency. */
export interface RegionalCurrencyBucket {
  currencyCode: string;
  /** With `regionalDirectorSalary`. */
  salary: number;
  /** The amounts as they were marked. */
  paid: number;
  balance: number;
  /** How many cities. */
  cities: number;
  regionalDirectorSalary: number;
  paidTotalsKnown: boolean;
}

export interface RegionalMonthSummary {
  /** Every date of the month, in order. Like `totals` and `kpis` only the cities of the first currency bucket. */
  days: RegionalDayFinance[];
  totals: RegionalFinance;
  kpis: { oborot: number; chistaya: number; daysWithRevenue: number };
  /** Each city in its own currency. Days without any figure have no key. */
  byCity: { city: string; title: string; currencyCode: string; dailyFinance: Record<string, RegionalFinance> }[];
  /** By currency; the first city's comes first. */
  currencyBuckets: Record<string, { currencyCode: string; oborot: number; net: number; transfer: number }>;
}

/** A day's transfer to the company. Days without an amount, a mark or a receipt have none. */
export interface RegionalShipmentMark {
  city: string;
  date: string;
  amount: number;
  sent: boolean;
  receipt: ReceiptCollection | null;
  /** What was sent, where that is another sum by now. */
  sentAmount?: number;
  currencyCode?: string;
}

/** A day's payout to the regional manager or to the regional director, whoever of the two is looked at. */
export interface RegionalSalaryTransfer {
  city: string;
  date: string;
  kind: RegionalRole;
  amount: number;
  currencyCode: string;
  paid: boolean;
  receipt: ReceiptCollection | null;
  /** The accrual changed after the payout was marked. */
  invalidated: boolean;
  /** What was paid, if so. */
  paidAmount?: number;
  /** Of a director's payout. */
  periodLabel?: string;
  /** Who earned it, where that is not the manager who is shown. Empty when nobody is named. */
  recipient?: string;
}

/** A new shift that the person adds on the screen has `_new` until it is saved; the server never sends it. */
export type RegionalShift = WorkShift & { _new?: true };

export interface RegionalWorkday {
  city: string;
  cityTitle: string;
  currencyCode: string;
  /** Absent while nobody has opened the date: GET /api/work-day opens it. */
  day?: BusinessDayRecord;
  shifts: RegionalShift[];
  /** `deleted_at` is in the city's own time: "YYYY-MM-DDTHH:MM". */
  deletedShifts: DeletedWorkShift[];
  /** Here `sum` is the turnover, with add-on sales. */
  finance: WorkDayFinance;
  totals: { revenue: number };
}

export interface RegionalBusinessRole {
  source: string;
  label: string;
  /** A fraction of the net; null until it is set. */
  pct: number | null;
  assigned: boolean;
}

export interface RegionalLeaderPerson {
  accountId: string;
  /** The account's number. */
  tgId: number;
  fullName: string;
  avatar: string;
  phone: string;
  telegram: string;
  /** Absent without an employee's card. */
  employeeId?: string;
  isAdministrator: boolean;
  /** "full_admin": appointed to run the city. */
  adminRole: string;
  workRole: string;
  businessRoles: RegionalBusinessRole[];
  businessRolesState: "ready";
}

export interface RegionalLeaderCity {
  city: string;
  cityId: string;
  cityTitle: string;
  items: RegionalLeaderPerson[];
}

/** The manager and what the reply's sections bring. */
export interface RegionalRecord {
  /** The account's number. */
  uid: number;
  accountId: string;
  username: string;
  resolved: boolean;
  displayName: string;
  fullName: string;
  avatar: string;
  /** The scope: both lists below, each city once. */
  cityCodes: string[];
  regionalCityCodes: string[];
  regionalDirectorCityCodes: string[];
  selectedDate: string;
  cities: RegionalCity[];
  /** A "team-only" reply lacks this and the next four. */
  summary?: RegionalMonthSummary;
  currencyBuckets?: RegionalCurrencyBucket[];
  mixedCurrency?: boolean;
  payrollScope?: { includesHistoricalCities: boolean };
  /** For the month; the first is shown. */
  plans?: { amount: number; currencyCode: string; note: string }[];
  transfers?: RegionalShipmentMark[];
  salaryTransfers?: RegionalSalaryTransfer[];
  /** Of the months before, for «Переводы»: what their cities and this manager have not been marked as sent and paid. */
  earlierRest?: MonthRest[];
  workdays?: RegionalWorkday[];
  workdaysLoadedDate?: string;
  leaders?: RegionalLeaderCity[];
}

/** GET /api/reg-summary?month&detail&date&view_uid */
export interface RegionalSummary {
  ok: true;
  month: string;
  regional: RegionalRecord;
  loadedSections: RegionalSection[];
  sectionState: Partial<Record<RegionalSection, RegionalSectionState>>;
  readBoundary: ReadBoundary;
  /** Only on a copy saved on the device. */
  offlineSavedAt?: number;
  regionalOptions: Pick<RegionalOption, "uid" | "displayName">[];
  canSelectRegional: boolean;
  canMarkShipment: boolean;
  canMarkRegionalSalary: boolean;
  canDeleteRegionalSalaryReceipt: boolean;
}

/** GET /api/regional/inventory/audits-overview?month: the caller's own assigned cities, whoever is looked at. */
export interface RegionalAuditsOverview {
  ok: true;
  month: string;
  cities: InventoryAuditRow[];
}
