import type {
  HiringAttributionReport,
  HiringCityRow,
  HiringCounters,
  HiringRates,
  HiringRecruiterRow,
  HiringSourceRow,
  HiringSpend,
  UnlinkedInterview,
} from "../../../contracts/analysis";
import type { Reply } from "../../../contracts/reply";
import { type Period, payrollRange } from "../../../lib/domain/calendar";
import { addDaysIso } from "../../../lib/domain/dates";
import { asFigure, asNumber, asRecord, asRecords, asText, isCount } from "../../../lib/parse";

/** Older servers leave some figures out, so each is read where it is shown. */
type Loose<Record> = { readonly [Field in keyof Record]?: unknown };
export type Counters = Loose<HiringCounters>;
export type SourceRow = Loose<HiringSourceRow>;
export type RecruiterRow = Loose<HiringRecruiterRow>;
export type CityRow = Loose<HiringCityRow>;

export interface HiringReport {
  summary: Counters;
  /** Of the finished days, and of as many before. Without a figure in either there is no change to tell. */
  compared: Counters;
  before: Counters;
  hasManualMarks: boolean;
  rates: Loose<HiringRates>;
  network: { cityCount: number; averages: Counters; rates: Loose<HiringRates> };
  stages: readonly Loose<HiringAttributionReport["stages"][number]>[];
  largestDrop: Loose<NonNullable<HiringAttributionReport["largestDrop"]>> | undefined;
  sources: readonly SourceRow[];
  spending: readonly Loose<HiringSpend>[];
  needsReview: readonly UnlinkedInterview[];
  recruiters: readonly RecruiterRow[];
  byCity: readonly CityRow[];
  weeks: readonly Loose<HiringAttributionReport["weeks"][number]>[];
  coverage: Loose<HiringAttributionReport["attributionCoverage"]>;
  cities: readonly CityChoice[];
}

export interface CityChoice {
  code: string;
  title: string;
}

function citiesOf({ availableCities, cities }: Reply): CityChoice[] {
  const listed = asRecords(Array.isArray(availableCities) ? availableCities : cities).map((city) => ({
    code: asText(city.city) || asText(city.code),
    title: asText(city.title) || asText(city.cityTitle),
  }));
  const byCode = new Map(listed.toReversed().map((city) => [city.code, city]));
  return listed.filter((city) => city.code && byCode.get(city.code) === city);
}

function unlinkedOf(row: Record<string, unknown>): UnlinkedInterview {
  const suggested = asRecord(row.suggestedEmployee);
  const employeeId = asText(suggested.employeeId);
  return {
    interviewId: asText(row.interviewId),
    candidateName: asText(row.candidateName),
    city: asText(row.city),
    cityTitle: asText(row.cityTitle),
    scheduledAt: asText(row.scheduledAt),
    suggestedEmployee: employeeId ? { employeeId, employeeName: asText(suggested.employeeName) } : null,
  };
}

export function parseReport(reply: Reply): HiringReport {
  const [network, comparison] = [asRecord(reply.networkAverage), asRecord(reply.comparison)];
  return {
    summary: asRecord(reply.summary),
    compared: asRecord(comparison.current),
    before: asRecord(comparison.summary),
    hasManualMarks: reply.manualFirstExitAvailable === true,
    rates: asRecord(reply.rates),
    network: {
      cityCount: asNumber(network.cityCount),
      averages: asRecord(network.summary),
      rates: asRecord(network.rates),
    },
    stages: asRecords(reply.stages),
    largestDrop: reply.largestDrop ? asRecord(reply.largestDrop) : undefined,
    sources: asRecords(reply.sources),
    spending: asRecords(asRecord(reply.economics).sources),
    needsReview: asRecords(reply.needsReview).map(unlinkedOf),
    recruiters: asRecords(reply.recruiters),
    byCity: asRecords(reply.cities),
    weeks: asRecords(reply.weeks),
    coverage: asRecord(reply.attributionCoverage),
    cities: citiesOf(reply),
  };
}

export type HiringPeriod = "month" | "30" | "90";

/** `today` is the city's calendar date: hiring knows no business day. */
export function datesOf(period: HiringPeriod, month: string, today: string): Period {
  if (period === "month") return payrollRange(month, "month");
  return { from: addDaysIso(today, 1 - Number(period)), to: today };
}

/** The marks are answers by hand. A half of them, or a broken one, would pass for a result. */
export function hasMarks(counters: Counters): boolean {
  return [
    counters.manualFirstExitMarked,
    counters.manualFirstExitAttended,
    counters.manualFirstExitNoShow,
    counters.manualFirstExitUnknown,
  ].every((mark) => isCount(asFigure(mark)));
}

/** In per cent with one decimal; null without a base. */
export function shareOf(value: unknown, base: unknown): number | null {
  return asNumber(base) ? Math.round((asNumber(value) * 1000) / asNumber(base)) / 10 : null;
}

const RELEVANT = ["interviews", "candidates", "plans", "firstexits"];

/** Whether a change of hiring data, here or in another tab, can move the report of `city` ("all" for every city). */
export function concernsReport(signal: Record<string, unknown>, city: string): boolean {
  const resources = [signal.resources].flat().map((name) => asText(name).toLowerCase().replace(/[-_]/g, ""));
  const named = asText(signal.city).trim().toLowerCase();
  return resources.some((name) => RELEVANT.includes(name)) && (!named || city === "all" || named === city);
}
