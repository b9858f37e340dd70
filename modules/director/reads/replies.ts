// Where the board's money is read from, and which replies it takes.
import type {
  DashboardReply,
  DirectorAdRoiReport,
  DirectorConfig,
  DirectorDebtsLedger,
  DirectorExpenses,
  DirectorMoneyGrid,
  DirectorMonth,
  DirectorPartner,
  DirectorPayrollReply,
  DirectorSummary,
  InventoryAuditsOverview,
  SettlementHistory,
} from "../../../contracts/director";
import { DAY_MS } from "../../../lib/durations";
import { withQuery } from "../../../lib/net/api";
import { displayReadBoundary, isSavedRead, sameDisplayObservation } from "../../../lib/net/read-boundary";
import { asRecord, isRecord } from "../../../lib/parse";
import { readMonthFigures } from "./month-figures";

/**
 * One text for a wrong shape, a wrong month and cities that do not match, since the remedy is the
 * same: read again.
 */
export const NEEDS_REREAD = "Финансовые данные требуют повторной загрузки";

/**
 * Passed to each boundary check here, so that a saved copy is not accepted by one and turned down
 * by another.
 */
const SAVED_COPY_LIFE_MS = DAY_MS;

export const MAIN_READS = {
  summary: (month: string) => withQuery("/api/dir-summary", { month }),
  // The projection asks for the month's summary within the payroll reply; payrollSummaryProjection
  // throws without it.
  payroll: (month: string) => withQuery("/api/dir-payroll", { month, projection: "summary" }),
  expenses: (month: string) => withQuery("/api/dir-expenses", { month }),
  config: () => "/api/dir-config",
  money: (month: string) => withQuery("/api/dir-money", { month }),
};

export const AUX_READS = {
  adRoi: (month: string) => withQuery("/api/dir/ad-roi", { month }),
  audits: (month: string) => withQuery("/api/inventory/audits-overview", { month }),
  settlementHistory: (month: string) => withQuery("/api/dir-settlement/history", { month }),
  dayFinance: (date: string) => withQuery("/api/dashboard", { date, fin: "1" }),
  shipmentMarks: (city: string, month: string) => withQuery("/api/shipment-marks", { city, month }),
  debts: () => "/api/dir/debts",
};

/** Knows a reply by the lists and records that the panels walk through. */
function shape<Known>(lists: (keyof Known & string)[], records: (keyof Known & string)[] = []) {
  // Looks at ok and at the kind of each named container, not at what is inside. So { ok: true,
  // grid: [] } passes as a money grid, and the month and the observation have to be checked
  // elsewhere.
  return (reply: unknown): reply is Known =>
    isRecord(reply) &&
    reply.ok === true &&
    lists.every((name) => Array.isArray(reply[name])) &&
    records.every((name) => isRecord(reply[name]));
}

/**
 * Also applied to the summary inside a payroll reply, which therefore needs an ok of its own.
 */
const isMonth = shape<DirectorMonth>(["days", "byCity"], ["totals", "kpis", "settlement"]);
const isPayroll = shape<DirectorPayrollReply>(["byCity"], ["regionalPayroll", "summaryProjection"]);
export const isExpenses = shape<DirectorExpenses>(["items"]);
export const isConfig = shape<DirectorConfig>(["partners"]);
export const isMoneyGrid = shape<DirectorMoneyGrid>(["grid"]);
export const isAdRoi = shape<DirectorAdRoiReport>(["rows"], ["totals", "controls"]);
export const isAudits = shape<InventoryAuditsOverview>(["cities"]);
export const isHistory = shape<SettlementHistory>(["items"]);
export const isDashboard = shape<DashboardReply>(["cities"]);
export const isDebts = shape<DirectorDebtsLedger>([], ["ledgers"]);

export function requireDisplayRead(reply: unknown) {
  const boundary = displayReadBoundary(reply, SAVED_COPY_LIFE_MS);
  if (!boundary) throw new Error("Сохранённые финансовые данные недоступны");
  return boundary;
}

/** A saved copy never stands beside a fresh reply, even one of the same observation. */
export function sameDisplayReadObservation(a: unknown, b: unknown): boolean {
  return isSavedRead(a) === isSavedRead(b) && sameDisplayObservation(a, b, SAVED_COPY_LIFE_MS);
}

/** `partners` are the configured ones, for a summary that does not name them. */
export function summaryOf(reply: unknown, month: string, partners?: readonly DirectorPartner[]): DirectorSummary {
  // Comes before the shape check, so a reply without a usable boundary gets the message about
  // saved data even if its shape is wrong too.
  const readBoundary = requireDisplayRead(reply);
  if (!isMonth(reply) || reply.month !== month) throw new Error(NEEDS_REREAD);
  return { ...readMonthFigures({ ...reply }, partners), readBoundary };
}

/**
 * Rejects rather than repairs: a code with capitals or outer spaces becomes empty and fails the
 * comparison, since the later merge looks for exact codes.
 */
function canonicalPayrollCity(row: unknown): string {
  const { city } = asRecord(row);
  return typeof city === "string" && city === city.trim().toLowerCase() ? city : "";
}

function haveSameCities(a: readonly unknown[], b: readonly unknown[]): boolean {
  const [ofA, ofB] = [new Set(a.map(canonicalPayrollCity)), new Set(b.map(canonicalPayrollCity))];
  // The four sizes agree only if neither list has repeats and both are equally long. Five cities
  // against the same five listed twice give 5, 10, 5 and 5, so they differ. Two empty lists do
  // pass.
  const sizes = new Set([a.length, b.length, ofA.size, ofB.size]);
  return sizes.size === 1 && [...ofA].every((city) => city !== "" && ofB.has(city));
}

/** The month inside a payroll reply with the salaries merged in. The outer envelope vouches for both. */
export function payrollSummaryProjection(
  reply: unknown,
  month: string,
  partners?: readonly DirectorPartner[],
): DirectorSummary {
  const readBoundary = displayReadBoundary(reply, SAVED_COPY_LIFE_MS);
  if (!readBoundary || !isPayroll(reply)) throw new Error(NEEDS_REREAD);
  const { summaryProjection, regionalPayroll, byCity, offlineSavedAt } = reply;
  // The envelope, the summary and the regional payroll each name their month, and one stray part
  // is enough to refuse the whole reply.
  const isOfMonth = [reply, summaryProjection, regionalPayroll].every((part) => part.month === month);
  // The order matters: byCity of the inner summary may be compared only after isMonth has shown
  // that it is a list.
  const isWhole =
    isMonth(summaryProjection) &&
    Array.isArray(regionalPayroll.groups) &&
    haveSameCities(summaryProjection.byCity, byCity);
  if (!isOfMonth || !isWhole) throw new Error(NEEDS_REREAD);
  const summary = readMonthFigures({ ...summaryProjection }, partners);
  // The envelope's boundary is written after the summary's fields and so replaces any that came
  // with them. The offlineSavedAt key appears only if the reply had one.
  return {
    ...summary,
    byCity: summary.byCity.map((row) => {
      const pay = byCity.find(({ city }) => city === row.city);
      // Payroll fields win over the summary's own. Both lists fall back to empty, so panels can
      // walk through them when a city's pay names no leaders.
      return { ...row, ...pay, leaders: pay?.leaders ?? [], leaderCandidates: pay?.leaderCandidates ?? [] };
    }),
    regionalPayroll,
    capabilities: { ...summary.capabilities, ...reply.capabilities },
    readBoundary,
    ...(offlineSavedAt !== undefined && { offlineSavedAt }),
  };
}
