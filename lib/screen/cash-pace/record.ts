// The cash-pace reply in whole units, whichever way its keys are spelt. An amount that it lacks is null, never 0.
import type { CashPacePrefs } from "../../../contracts/cash-pace";
import { sumOf } from "../../domain/money";
import { compactPersonName } from "../../domain/people";
import { asRecord, asRecords, asText } from "../../parse";

type Source = Record<string, unknown>;

export type PaceCity = ReturnType<typeof cityOf>;
export type HomeCashPace = ReturnType<typeof normalizeHomeCashPace>;

/**
 * Order is priority: the first name that carries a usable number wins, in this list and in the one
 * below.
 */
const EXPECTED = ["expected", "usual", "average"];
const ACTUAL = ["actual", "current", "collected"];

/** Each name in camel case, then in snake case. */
function valuesOf(source: Source, names: readonly string[]): unknown[] {
  const snake = (name: string) => name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
  return names
    .flatMap((name) => [source[name], source[snake(name)]])
    .filter((value) => value !== undefined && value !== null);
}

/**
 * Only null and undefined are passed over, so a false, a 0 or an empty string counts as an answer
 * and stops the search.
 */
const firstOf = (source: Source, ...names: string[]) => valuesOf(source, names)[0];
const textOf = (source: Source, ...names: string[]) => asText(firstOf(source, ...names)).trim();
/**
 * A reply that says nothing about the target leaves it available; only a literal false, in either
 * spelling, closes it.
 */
const isAvailable = (source: Source) => !valuesOf(source, ["targetAvailable"]).includes(false);

/**
 * Blank strings are dropped first, because Number("") would turn a missing amount into 0. Text
 * that is no number is skipped as well, and the next name gets its turn.
 */
function numberOf(source: Source, names: readonly string[]): number | null {
  const written = valuesOf(source, names).filter(
    (value) => typeof value === "number" || (typeof value === "string" && value.trim()),
  );
  return written.map(Number).find(Number.isFinite) ?? null;
}

function countOf(source: Source, names: readonly string[], otherwise: number, least = 0): number {
  return Math.max(least, Math.round(numberOf(source, names) ?? otherwise));
}

/** Minor units win over whole ones. */
function cashPaceMoneyValue(
  source: Source,
  whole: readonly string[],
  minor = whole.map((name) => `${name}Minor`),
): number | null {
  // For "expected" the minor names are tried first, such as expectedMinor: 12345 there gives
  // 123.45, whatever the whole amount says. A caller that passes no whole names, as for the shared
  // target, accepts minor units alone.
  const amount = numberOf(source, minor);
  return amount === null ? numberOf(source, whole) : amount / 100;
}

function currencyOf(code: string): string {
  return /^[a-z]{3}$/i.test(code) ? code.toUpperCase() : "RUB";
}

function progressOf(source: Source) {
  return {
    targetExpectedNow: cashPaceMoneyValue(source, ["targetExpectedNow"]),
    targetNeededNow: cashPaceMoneyValue(source, ["targetNeededNow"]),
    targetRemaining: cashPaceMoneyValue(source, ["targetRemaining"]),
    targetRequiredPerHour: cashPaceMoneyValue(source, ["targetRequiredPerHour"]),
  };
}

function cityOf(row: Source, asOfTime: string, minimumSamples: number) {
  const expected = cashPaceMoneyValue(row, EXPECTED);
  const dates = firstOf(row, "sampleDates");
  // The length of the date list is used only when no count was sent as a number.
  const sampleDays = countOf(row, ["sampleDays", "usableDays"], Array.isArray(dates) ? dates.length : 0);
  // The server's flag goes before the sample count, but neither helps a city without a usual
  // amount. With 2 sample days, a minimum of 3 and no flags, a city is included yet not
  // sufficient, which makes it low in confidence.
  const included =
    expected !== null && Boolean(firstOf(row, "included", "benchmarkIncluded", "hasBenchmark") ?? sampleDays > 0);
  const sufficient =
    expected !== null && Boolean(firstOf(row, "sufficient", "isSufficient") ?? sampleDays >= minimumSamples);
  return {
    city: textOf(row, "city", "code"),
    title: compactPersonName(textOf(row, "title", "name", "city"), "Город"),
    currencyCode: currencyOf(textOf(row, "currencyCode", "currency")),
    asOfTime: textOf(row, "asOfTime") || asOfTime,
    expected,
    actual: cashPaceMoneyValue(row, ACTUAL),
    targetAllocated: cashPaceMoneyValue(row, ["targetAllocated"]),
    ...progressOf(row),
    targetAvailable: isAvailable(row),
    late: Boolean(firstOf(row, "late", "targetLate", "isLate")),
    historicalFinal: cashPaceMoneyValue(row, ["historicalFinal"]),
    sampleDays,
    included,
    sufficient,
    lowConfidence: included && !sufficient,
  };
}

/**
 * Turns one reply into the record that the controls and totals rely on. The cities are read first,
 * because the currency check, the sums and the default counts are all built from them.
 */
export function normalizeHomeCashPace(reply: Source, prefs: CashPacePrefs) {
  const [total, filter] = [asRecord(reply.total), asRecord(reply.filter)];
  const asOfTime = textOf(reply, "asOfTime");
  const minimumSamples = countOf(reply, ["minimumSamples"], 3, 1);
  const cities = asRecords(reply.cities).map((row) => cityOf(row, asOfTime, minimumSamples));
  const included = cities.filter((city) => city.included);
  // Currencies of cities that are not included don't matter here, since those cities never enter a
  // sum.
  const currencies = new Set(included.map((city) => city.currencyCode));
  // A total that is of one currency leaves the other cities out, and says so.
  const mixedCurrency = Boolean(
    firstOf(reply, "mixedCurrency") ?? firstOf(total, "mixedCurrency") ?? currencies.size > 1,
  );
  // All or nothing: one included city without the amount makes the sum null, since 100 and an
  // unknown are not 100. Mixed currencies and an empty list give null as well.
  const summed = (name: "expected" | "actual") =>
    !mixedCurrency && included.length > 0 && included.every((city) => city[name] !== null)
      ? sumOf(included, (city) => city[name] ?? 0)
      : null;
  // The server's figure goes before the sum made here, and its comparable one before a plain
  // actual. It also stands in below for the actual of all cities when that was not sent.
  const comparableActual = cashPaceMoneyValue(total, ["comparableActual", ...ACTUAL]) ?? summed("actual");
  // Mode and period come from the reply, then from its filter, then from the preferences. The
  // currency is the total's, else that of the first included city, else RUB.
  return {
    date: textOf(reply, "date"),
    asOfTime,
    sampleTarget: countOf(reply, ["sampleTarget"], 8, 1),
    minimumSamples,
    mode: asText(reply.mode ?? filter.mode ?? prefs.mode),
    period: asText(reply.period ?? filter.period ?? prefs.period),
    mixedCurrency,
    targetAvailable: !mixedCurrency && isAvailable(reply),
    canSetTarget: reply.canSetTarget === true,
    sharedTarget: cashPaceMoneyValue(reply, [], ["sharedTargetMinor"]),
    targetUnavailableReason: textOf(reply, "targetUnavailableReason"),
    currencyCode: currencyOf(textOf(total, "currencyCode") || (included[0]?.currencyCode ?? "")),
    total: {
      expected: cashPaceMoneyValue(total, EXPECTED) ?? summed("expected"),
      /** Of the cities that have a usual amount, so that like is set against like. */
      comparableActual,
      actual: cashPaceMoneyValue(total, ["actualAll"]) ?? comparableActual,
      target: cashPaceMoneyValue(total, ["target"]),
      ...progressOf(total),
      targetAvailable: !mixedCurrency && isAvailable(total),
      lateCities: countOf(total, ["lateCities"], 0),
      eligibleCities: countOf(total, ["eligibleCities"], included.length),
      totalCities: countOf(total, ["totalCities"], cities.length),
    },
    cities,
  };
}
