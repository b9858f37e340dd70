// What the board has read. Only the reads write it; panels read it at the moment they paint.
import type {
  CityDayFinance,
  DirectorAdRoiReport,
  DirectorConfig,
  DirectorDebtsLedger,
  DirectorExpenses,
  DirectorMoneyGrid,
  DirectorSummary,
  InventoryAuditsOverview,
  SettlementHistory,
} from "../../../contracts/director";

const VIEWS = ["today", "summary", "cities", "payroll", "finance", "transfers", "analytics"] as const;

export type DirectorView = (typeof VIEWS)[number];

/** "ship" is an older build's name; "plans", like anything unknown, means the first view. */
export function normalizeDirView(view: unknown): DirectorView {
  return VIEWS.find((known) => known === (view === "ship" ? "transfers" : view)) ?? "today";
}

type DetailName = "money" | "expenses" | "config" | "payroll" | "adRoi";

export interface FailedHistory {
  ok: false;
  items: [];
  error: string;
}

export interface DayFinanceCity {
  title: string;
  code: string;
  fin: CityDayFinance | null;
  finStatus: "ok" | "unavailable";
}

/** Only the cities that are in the network's figures. */
export type DirectorDayFinanceEntry =
  | { status: "loading" }
  | { status: "ok"; cities: DayFinanceCity[]; offlineSavedAt?: number }
  | { status: "error"; error: string };

export interface AuditsRead {
  month: string;
  status: "loading" | "ready" | "error";
  error: string;
  /** False once another month, view or read has taken its place. */
  current(): boolean;
}

export interface DirectorData {
  dirSummary: DirectorSummary | null;
  dirExpenses: DirectorExpenses | null;
  dirConfig: DirectorConfig | null;
  dirMoney: DirectorMoneyGrid | null;
  dirAdRoi: DirectorAdRoiReport | null;
  dirAudits: InventoryAuditsOverview | null;
  dirDebts: DirectorDebtsLedger | null;
  dirDebtsError: string;
  dirDebtsLoading: boolean;
  /** Earlier months: null when the read failed, no entry while it is not loaded. */
  dirPrevSummary: Map<string, DirectorSummary | null>;
  dirLoading: boolean;
  dirPayrollLoading: boolean;
  dirError: string;
  /** Why the last month read did not bring everything; empty after a good one, and after one that was overtaken. */
  _dirRefreshError: string;
  /** When the shown figures were true, in milliseconds; 0 when there are none. */
  _dirLastUpdatedAt: number;
  /** The month whose payroll is merged into the summary, or empty. */
  _dirPayrollMonth: string;
  /** The month of each admitted detail; "global" for the configuration. */
  _directorDetailMonths: Partial<Record<DetailName, string>>;
  _directorSupplementErrors: Partial<Record<DetailName, string>>;
  /** Raised whenever something is admitted. */
  _directorDataRevision: number;
  /** By month; none while it is not read yet. */
  _dirbSettleHist: Record<string, SettlementHistory | FailedHistory>;
  /** By date. */
  _dirbDayFin: Record<string, DirectorDayFinanceEntry>;
  _dirAuditsRead: AuditsRead | null;
}

export function emptyData(): DirectorData {
  return {
    dirSummary: null,
    dirExpenses: null,
    dirConfig: null,
    dirMoney: null,
    dirAdRoi: null,
    dirAudits: null,
    dirDebts: null,
    dirDebtsError: "",
    dirDebtsLoading: false,
    dirPrevSummary: new Map(),
    dirLoading: false,
    dirPayrollLoading: false,
    dirError: "",
    _dirRefreshError: "",
    _dirLastUpdatedAt: 0,
    _dirPayrollMonth: "",
    _directorDetailMonths: {},
    _directorSupplementErrors: {},
    _directorDataRevision: 0,
    _dirbSettleHist: {},
    _dirbDayFin: {},
    _dirAuditsRead: null,
  };
}
