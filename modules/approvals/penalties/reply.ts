// A page of penalties is shown whole or not at all: its totals must add up, and its cases be those that were asked for.
import type {
  PenaltyStatus,
  PenaltySums,
  UnclosedPenaltyCase,
  UnclosedPenaltyJournal,
  UnclosedPenaltySummary,
} from "../../../contracts/approvals";
import type { Reply } from "../../../contracts/reply";
import { isIsoDate } from "../../../lib/domain/dates";
import { withQuery } from "../../../lib/net/api";
import { asText, isCount, isRecord } from "../../../lib/parse";

export const PAGE_SIZE = 100;
const AMOUNTS = ["accruedAmountMinor", "activeAmountMinor", "cancelledAmountMinor"] as const;
/**
 * Names the summary field that counts the cases of a status; the page's expected total is read
 * from it, so "cancelled" is paged over cancelledCaseCount.
 */
const COUNT_OF_STATUS = { all: "caseCount", active: "activeCaseCount", cancelled: "cancelledCaseCount" } as const;

export interface PenaltyFilter {
  city: string;
  status: PenaltyStatus;
  /** These three bound the working day that was not closed. */
  month: string;
  from: string;
  to: string;
  offset: number;
}

export const USUAL_FILTER: PenaltyFilter = { city: "", status: "active", month: "", from: "", to: "", offset: 0 };

export type Penalties = Omit<UnclosedPenaltyJournal, "ok" | "config">;

export function penaltiesAddress({ offset, status, city, month, from, to }: PenaltyFilter): string {
  // The offset becomes text before the filtering: the number 0 is falsy and would be dropped,
  // while "0" stays. Empty strings are dropped, so an unset city, month or date is not sent.
  const query = Object.entries({ limit: String(PAGE_SIZE), offset: String(offset), status, city, month, from, to });
  return withQuery("/api/system/unclosed-penalties", Object.fromEntries(query.filter(([, value]) => value)));
}

/**
 * One falsy value throws and so refuses the whole reply. The asserts signature also narrows types,
 * which lets the parsers return the checked fields without casts.
 */
function demand(holds: unknown): asserts holds {
  if (!holds) throw new Error("Некорректные полные итоги штрафов — повтори обновление");
}

function recordsIn(value: unknown): Record<string, unknown>[] {
  demand(Array.isArray(value) && value.every(isRecord));
  return value;
}

const isCurrency = (value: unknown): value is string => typeof value === "string" && /^[A-Z]{3}$/.test(value);
const isName = (value: unknown): value is string => typeof value === "string" && value !== "";
const areDistinct = (names: string[]) => new Set(names).size === names.length;

function parseSums({
  currency,
  accruedAmountMinor,
  activeAmountMinor,
  cancelledAmountMinor,
}: Record<string, unknown>): PenaltySums {
  demand(
    isCurrency(currency) && isCount(accruedAmountMinor) && isCount(activeAmountMinor) && isCount(cancelledAmountMinor),
  );
  demand(activeAmountMinor + cancelledAmountMinor === accruedAmountMinor);
  return { currency, accruedAmountMinor, activeAmountMinor, cancelledAmountMinor };
}

function parseSummary(summary: unknown): UnclosedPenaltySummary {
  demand(isRecord(summary));
  const { caseCount, activeCaseCount, cancelledCaseCount } = summary;
  demand(isCount(caseCount) && isCount(activeCaseCount) && isCount(cancelledCaseCount));
  demand(activeCaseCount + cancelledCaseCount === caseCount);
  const currencies = recordsIn(summary.currencies).map(parseSums);
  // There is one row per currency, and rows exist exactly when cases do: three cases without a
  // currency row throw, and so does a row beside a caseCount of 0.
  demand(areDistinct(currencies.map(({ currency }) => currency)) && (caseCount === 0) === (currencies.length === 0));
  return { caseCount, activeCaseCount, cancelledCaseCount, currencies };
}

/**
 * The part may have no more cases than the whole, and each of its currencies needs a row in the
 * whole with amounts at least as large. A currency that the whole lacks fails; a part without
 * currencies is judged by its case count alone.
 */
function isWithin(part: UnclosedPenaltySummary, whole: UnclosedPenaltySummary): boolean {
  const isCovered = (sums: PenaltySums) =>
    whole.currencies.some((all) => all.currency === sums.currency && AMOUNTS.every((name) => all[name] >= sums[name]));
  return part.caseCount <= whole.caseCount && part.currencies.every(isCovered);
}

function parseCase(record: Record<string, unknown>): UnclosedPenaltyCase {
  const { id, city, sourceDate, amountRub, currency, cancelled, canCancel, stageCount } = record;
  // The ISO form matters beyond display: passes compares sourceDate with the filter's bounds as
  // plain strings, which gives date order only for year-month-day text.
  demand(isName(id) && isName(city) && isName(sourceDate) && isIsoDate(sourceDate));
  demand(isCount(amountRub) && isCurrency(currency) && isCount(stageCount) && stageCount >= 1);
  demand(typeof cancelled === "boolean" && typeof canCancel === "boolean");
  return {
    id,
    city,
    sourceDate,
    amountRub,
    currency,
    cancelled,
    canCancel,
    stageCount,
    cityTitle: asText(record.cityTitle || record.city_title) || city,
    effectiveDate: asText(record.effectiveDate || record.effective_business_date),
    reason: asText(record.reason) || "Рабочий день не был закрыт вовремя",
    createdAt: asText(record.createdAt || record.created_at),
    lastAccruedAt: asText(record.lastAccruedAt),
    cancelledAt: asText(record.cancelledAt || record.cancelled_at),
    cancelledBy: asText(record.cancelledBy),
    reversalDate: asText(record.reversalDate),
    cancelReason: asText(record.cancelReason),
  };
}

/**
 * Applies the filter again to a received case. Empty settings let a case through: any string
 * starts with "" and sorts no earlier than it, while an empty upper bound or city is replaced by
 * the case's own value, because no date would be <= "".
 */
function passes({ city, cancelled, sourceDate }: UnclosedPenaltyCase, filter: PenaltyFilter): boolean {
  const isOfStatus = filter.status === "all" || cancelled === (filter.status === "cancelled");
  const isOfPeriod =
    sourceDate.startsWith(filter.month) && sourceDate >= filter.from && sourceDate <= (filter.to || sourceDate);
  return isOfStatus && isOfPeriod && city === (filter.city || city);
}

/**
 * Throws at the first mismatch and returns only after the last check. The config must be a record
 * too, although it is left out of the result.
 */
export function validateApprovalPenaltyData(reply: Reply, filter: PenaltyFilter): Penalties {
  const [summary, overallSummary] = [parseSummary(reply.summary), parseSummary(reply.overallSummary)];
  demand(isWithin(summary, overallSummary) && isRecord(reply.config));
  const cities = recordsIn(reply.cities).map(({ code, title }) => {
    demand(isName(code) && typeof title === "string");
    return { code, title: title || code };
  });
  const ledger = recordsIn(reply.ledger).map(parseCase);
  demand(areDistinct(ledger.map(({ id }) => id)) && ledger.every((item) => passes(item, filter)));

  const [{ offset }, total, said] = [filter, summary[COUNT_OF_STATUS[filter.status]], reply.page];
  // Built from the filter and the summary; the reply's own page must then agree in all four
  // fields. With offset 200, 50 rows and a total of 250, hasMore is 200 + 50 < 250, so false.
  const page = { limit: PAGE_SIZE, offset, total, hasMore: offset + ledger.length < total };
  demand(isRecord(said) && Object.entries(page).every(([name, value]) => said[name] === value));
  // The total fixes the number of rows: at offset 200 of 250 it is min(100, 50) = 50, no fewer. At
  // offset 300 the difference is -50, which Math.max turns into 0, so only an empty ledger passes.
  demand(ledger.length === Math.max(0, Math.min(PAGE_SIZE, total - offset)));
  return { ledger, summary, overallSummary, page, cities };
}
