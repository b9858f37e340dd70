// The region's month with a place for every figure that the tab shows. A rate that the server leaves out is unknown, any
// other figure is nothing, and a row whose currency it does not name is in its city's.
import type { RegionAnalysis, RegionAnalysisCity, RegionAnalysisMonth } from "../../../contracts/analysis";
import type { CityRecord } from "../../../contracts/city";
import type { Reply } from "../../../contracts/reply";
import { cityFacts } from "../../../lib/domain/city";
import { asFigure, asNumber, asNumbers, asRecord, asRecords, asText, isRecord } from "../../../lib/parse";
import { readConsistency } from "../checks/warning";

/**
 * A row as it came over the wire: the keys are known by name, but each value is still to be parsed
 * before use.
 */
type Fields = Record<string, unknown>;

/**
 * Read through asNumbers like other counts. The coverage's rate is not in this list, because
 * monthOf reads it with asFigure, which can leave it unknown.
 */
const COVERAGE = [
  ...(["total", "eligible", "open", "missing", "invalid", "excluded"] as const),
  ...(["eligibleRevenue", "eligibleHours", "excludedRevenue"] as const),
];

function monthOf(value: unknown): RegionAnalysisMonth {
  // The rates and the two nested records are taken out by name first, so `counted` holds only what
  // is left for asNumbers to pick from.
  const { revPerExit, avgCheck, planPct, trendPct, timeCoverage, checkConsistency, ...counted } = asRecord(value);
  return {
    ...asNumbers(counted, ["exits", "hours", "checkCount", "people", "points", "goalCities", "totalCities"]),
    ...asNumbers(counted, ["revenue", "forecastRevenue", "salaryForecast"]),
    revPerExit: asFigure(revPerExit),
    avgCheck: asFigure(avgCheck),
    planPct: asFigure(planPct),
    trendPct: asFigure(trendPct),
    timeCoverage: { ...asNumbers(timeCoverage, COVERAGE), rate: asFigure(asRecord(timeCoverage).rate) },
    checkConsistency: readConsistency(checkConsistency),
  };
}

/**
 * Gives undefined when the reply has no monthly record or no list of cities, so a caller must
 * check before use. An empty list of cities passes and makes a region without cities.
 */
export function readRegion(reply: Reply, known: readonly CityRecord[]): RegionAnalysis["regional"] | undefined {
  const region = asRecord(reply.regional);
  if (!isRecord(region.monthly) || !Array.isArray(region.cities)) return undefined;

  // One city's row. It sits inside readRegion because it needs `known` to find the currency of a
  // row that names none.
  function cityOf(row: Fields): RegionAnalysisCity {
    // `??` passes over null and undefined only, so a code that is there but empty is kept. The
    // title below uses `||` and gives way to the code when it is empty as well.
    const code = asText(row.code ?? row.city);
    // The turnover stands under either name.
    const turnover = asNumber(row.oborot ?? row.revenue);
    // A row with only `oborot: "900.00"` gets 900 as its turnover, and the same 900 as its revenue
    // and as its part for the comparison.
    return {
      ...asNumbers(row, ["net", "monthGoal", "prevSame", "exits", "hours", "people", "points"]),
      code,
      title: asText(row.title) || code,
      oborot: turnover,
      revenue: asNumber(row.revenue, turnover),
      currencyCode: asText(row.currencyCode) || cityFacts(known, code).currency,
      // Without its own part for the comparison, all that the month has brought is compared.
      currentSame: asNumber(row.currentSame, turnover),
      daily: Array.isArray(row.daily) ? row.daily.map((amount) => asNumber(amount)) : [],
      planPct: asFigure(row.planPct),
      trendPct: asFigure(row.trendPct),
      forecastRevenue: asFigure(row.forecastRevenue),
      avgCheck: asFigure(row.avgCheck),
      revPerExit: asFigure(row.revPerExit),
      regionalSalary: asNumber(row.regionalSalary ?? row.baseRegionalSalary),
      regionalDirectorSalary: asNumber(row.regionalDirectorSalary),
      checkConsistency: readConsistency(row.checkConsistency),
    };
  }

  // Goal and bucket rows carry no city to borrow a currency from, so a missing one is read as
  // roubles. Both lists use this one function, which keeps a plan and a bucket without a currency
  // in the same money.
  const currencyOf = (row: Fields) => asText(row.currencyCode) || "RUB";
  // The raw region is spread first and the parsed fields overwrite it. In the reverse order the
  // unparsed values would win. A field that is not named below passes through exactly as the
  // server sent it.
  return {
    ...(region as unknown as RegionAnalysis["regional"]),
    monthly: monthOf(region.monthly),
    cities: asRecords(region.cities).map(cityOf),
    currencyBuckets: asRecords(region.currencyBuckets).map((row) => ({
      ...asNumbers(row, ["cities", "oborot", "net", "transfer", "salary", "regionalDirectorSalary"]),
      currencyCode: currencyOf(row),
    })),
    plans: asRecords(region.plans).map((row) => ({
      amount: asNumber(row.amount),
      currencyCode: currencyOf(row),
      note: asText(row.note),
    })),
    daily: asRecords(region.daily).map((row) => ({ date: asText(row.date), oborot: asNumber(row.oborot) })),
    tasks: asNumbers(region.tasks, ["active", "review", "overdue"]),
    integrity: asNumbers(region.integrity, ["total", "critical"]),
  };
}
