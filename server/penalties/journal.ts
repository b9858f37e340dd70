/*
 * Builds the reply of the penalty journal from the cases of the cities that the account may see.
 * City and period narrow them first, then the status; the list is sorted and cut into a page last.
 * The two summaries are taken before the status filter and the paging, so their totals do not
 * depend on the page shown. Nothing is changed here.
 */
import type { UnclosedPenaltyCase, UnclosedPenaltyJournal, UnclosedPenaltySummary } from "../../contracts/approvals";
import { sumOf } from "../../lib/domain/money";
import type { Call } from "../ground/call";
import { readChoice, readDate, readMonth } from "../ground/fields";
import { pageOf } from "../ground/paging";
import { isApprover, ownCity, type Right, visibleCities } from "../ground/rights";
import { utcTime } from "../ground/world";
import { amountOf, type FoundPenalty, penaltiesOf } from "./records";
import { ruleOf } from "./rule";

/**
 * Decides both the canCancel mark in the journal and who may call the cancelling route, so the two
 * cannot disagree. An approver also needs the right to manage users and must not be read-only.
 */
export const managesPenalties: Right = (account) =>
  isApprover(account) && account.rights.can_manage_users === true && !account.rights.read_only_admin;

/**
 * Counts cases over all currencies but adds up money for each currency apart, since roubles and
 * tenge have no common sum.
 */
function summaryOf(cases: readonly FoundPenalty[]): UnclosedPenaltySummary {
  const cancelledCaseCount = cases.filter(({ record }) => record.cancelled).length;
  const currencies = [...new Set(cases.map(({ city }) => city.currencyCode))].map((currency) => {
    const own = cases.filter(({ city }) => city.currencyCode === currency).map(({ record }) => record);
    // Amounts are stored in whole units, the contract wants hundredths: 750 becomes 75000.
    const accruedAmountMinor = sumOf(own, amountOf) * 100;
    const cancelledAmountMinor =
      sumOf(
        own.filter(({ cancelled }) => cancelled),
        amountOf,
      ) * 100;
    // Cancelled cases stay in the accrued sum. With cases of 1000 and 750, the second cancelled,
    // accrued is 175000, cancelled 75000 and active 100000.
    return {
      currency,
      accruedAmountMinor,
      activeAmountMinor: accruedAmountMinor - cancelledAmountMinor,
      cancelledAmountMinor,
    };
  });
  return {
    caseCount: cases.length,
    activeCaseCount: cases.length - cancelledCaseCount,
    cancelledCaseCount,
    currencies,
  };
}

/**
 * The amountRub it fills is in the currency named beside it: a first step in a tenge city reads
 * 3000 with KZT.
 */
function caseOf({ city, record }: FoundPenalty, mayCancel: boolean): UnclosedPenaltyCase {
  const { id, sourceDate, steps, cancelled } = record;
  // The first step dates the case and the last one its latest growth; with a single step both
  // times are the same.
  return {
    id,
    city: city.code,
    cityTitle: city.title,
    sourceDate,
    effectiveDate: steps[0].date,
    amountRub: amountOf(record),
    currency: city.currencyCode,
    stageCount: steps.length,
    reason: "Рабочий день не был закрыт вовремя",
    createdAt: utcTime(steps[0].at),
    lastAccruedAt: utcTime((steps.at(-1) ?? steps[0]).at),
    cancelled: Boolean(cancelled),
    canCancel: mayCancel && !cancelled,
    cancelledAt: cancelled ? utcTime(cancelled.at) : "",
    cancelledBy: cancelled?.by ?? "",
    reversalDate: cancelled?.date ?? "",
    cancelReason: cancelled?.reason ?? "",
  };
}

export function penaltyJournal(call: Call): UnclosedPenaltyJournal {
  const { world, account, input } = call;
  const status = readChoice(input.status ?? "all", "Статус", ["all", "active", "cancelled"]);
  const chosenCity = input.city ? ownCity(call, input.city) : undefined;
  const month = input.month ? readMonth(input.month) : "";
  const [from, to] = [input.from, input.to].map((date) => (date ? readDate(date) : ""));
  // ISO dates sort as text in calendar order, so plain comparison is enough. Both bounds are
  // inclusive, and month, from and to must all hold when given together.
  const isOfPeriod = (date: string) => date.startsWith(month) && (!from || date >= from) && (!to || date <= to);

  const cities = visibleCities(world, account);
  const all = cities.flatMap((city) => penaltiesOf(city).map((record) => ({ city, record })));
  // Without a chosen city each city is compared with itself, so all visible ones pass.
  const chosen = all.filter(({ city, record }) => city === (chosenCity ?? city) && isOfPeriod(record.sourceDate));
  // The filter returns a new array, so sorting it, newest day first, leaves the order of chosen
  // alone.
  const listed = chosen
    .filter(({ record }) => status === "all" || Boolean(record.cancelled) === (status === "cancelled"))
    .sort((first, second) => second.record.sourceDate.localeCompare(first.record.sourceDate));
  const { items, limit, offset, total, hasMore } = pageOf(listed, input, { usual: 100, most: 200 });
  return {
    ok: true,
    ledger: items.map((found) => caseOf(found, managesPenalties(account))),
    config: ruleOf(world).config,
    summary: summaryOf(chosen),
    overallSummary: summaryOf(all),
    page: { limit, offset, total, hasMore },
    cities: cities.map(({ code, title }) => ({ code, title })),
  };
}
