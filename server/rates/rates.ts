// What photographers earn. A city keeps only what its save made differ from the network's rates, and follows the rest.
import type { RateConfig, RateValues } from "../../contracts/rates";
import type { SalaryRates } from "../../contracts/salary";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { SALARY_RATES_FALLBACK } from "../../lib/domain/salary";
import { asRecord } from "../../lib/parse";
import { noteTerms } from "../cities/handovers";
import { auditTrail } from "../ground/audit";
import { decimalOf } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityRecords, worldRecords } from "../ground/records";
import { isManagement } from "../ground/rights";
import type { City, World } from "../ground/world";

const BOUNDS = { least: 100, most: 9_999_999 };

/**
 * A level or place missing here means the city follows the network there. differenceOf fills this
 * in, and withOwn lays it back over whatever rates the network has.
 */
interface Own {
  /** By level: the bracket's place and its rate. */
  tiers: Record<string, Record<number, number>>;
  /** The two bounds of a level belong together. */
  bounds: Record<string, SalaryRates["bounds"][string]>;
  trainee?: number;
}

export const networkRatesOf = worldRecords("rates.networkRates", (): { rates: SalaryRates } => ({
  rates: SALARY_RATES_FALLBACK,
}));
/**
 * Seeded by comparing the city's rates with the network's, so both setters below read it before
 * they assign anything.
 */
const ownRatesOf = cityRecords("rates.ownRates", ({ world, salaryRates }) => ({
  own: differenceOf(salaryRates, networkRatesOf(world).rates),
}));

/** What was the city's own stays so while the network happens to have the same. */
function differenceOf(rates: SalaryRates, from: SalaryRates, was: Own = { tiers: {}, bounds: {} }): Own {
  const tiers = Object.entries(rates.tiers).map(([level, values]) => {
    // Say the city kept 0.4 against the network's 0.35, and the network then rose to 0.4. Saving
    // 0.4 again matches `was`, so the rate stays the city's own and a later network rate of 0.45
    // does not replace it.
    const isOwn = (value: number, place: number) =>
      value !== from.tiers[level]?.[place] || value === was.tiers[level]?.[place];
    // Own rates are keyed by their index: [0.35, 0.42, 0.45] against [0.35, 0.4, 0.45] leaves { 1:
    // 0.42 }. A level with nothing of its own leaves an empty object.
    return [level, Object.fromEntries(values.flatMap((value, place) => (isOwn(value, place) ? [[place, value]] : [])))];
  });
  // A pair is kept or dropped whole, so moving one bound makes both the city's own.
  const bounds = Object.entries(rates.bounds).filter(
    ([level, pair]) => !isCanonicallyEqual(pair, from.bounds[level]) || isCanonicallyEqual(pair, was.bounds[level]),
  );
  const { trainee } = rates;
  return {
    tiers: Object.fromEntries(tiers),
    bounds: Object.fromEntries(bounds),
    ...((trainee !== from.trainee || trainee === was.trainee) && { trainee }),
  };
}

/**
 * The network decides which levels there are and how many places each has; own rates are only
 * looked up within them. The fallback is `??` and not `||` because an own rate of 0 is a real
 * value.
 */
function withOwn(network: SalaryRates, { tiers, bounds, trainee }: Own): SalaryRates {
  const merged = Object.entries(network.tiers).map(([level, values]) => [
    level,
    values.map((value, place) => tiers[level]?.[place] ?? value),
  ]);
  return {
    tiers: Object.fromEntries(merged),
    bounds: { ...network.bounds, ...bounds },
    trainee: trainee ?? network.trainee,
  };
}

/** 0.07 × 100 is a hair more than 7 in binary. */
const percentOf = (fraction: number) => Math.round(fraction * 1e8) / 1e6;

/**
 * Fractions become percents, 0.35 to 35, while bounds are money and keep their numbers. Each pair
 * is copied, so changing the result leaves the stored rates alone.
 */
export function rateValues({ tiers, bounds, trainee }: SalaryRates): RateValues {
  const percents = Object.entries(tiers).map(([level, rates]) => [level, rates.map(percentOf)]);
  const pairs = Object.entries(bounds).map(([level, pair]) => [level, [...pair]]);
  return { tiers: Object.fromEntries(percents), bounds: Object.fromEntries(pairs), trainee: percentOf(trainee) };
}

/** A city that counts in another currency starts from bounds in that currency. */
export function ratesInCurrency(rates: SalaryRates, scale: number): SalaryRates {
  // Only the bounds are amounts of money. At a scale of 0.2 a bound of 6000 becomes 1200, while
  // the tiers and the trainee's share are passed on untouched.
  const bounds = Object.entries(rates.bounds).map(([level, pair]) => [
    level,
    pair.map((bound) => Math.round(bound * scale)),
  ]);
  return { ...rates, bounds: Object.fromEntries(bounds) };
}

/**
 * The defaults come from the fallback rates, not from the network's present ones, and are scaled
 * to the city's money; the network itself uses a scale of 1.
 */
export function rateConfig(world: World, city: City | null, canEdit: boolean): RateConfig {
  const rates = city?.salaryRates ?? networkRatesOf(world).rates;
  return {
    ok: true,
    ...rateValues(rates),
    defaults: rateValues(ratesInCurrency(SALARY_RATES_FALLBACK, city?.seed.moneyScale ?? 1)),
    canEdit,
  };
}

function readPercent(value: unknown): number {
  const percent = decimalOf(value);
  // Both ends pass, and 35 is stored as 0.35. NaN fails both comparisons, so it is refused as
  // well.
  if (percent >= 0 && percent <= 100) return percent / 100;
  throw new Refusal(400, "Процент — от 0 до 100");
}

function readBounds(level: string, value: unknown): readonly [number, number] {
  const pair = Array.isArray(value) ? value.map(decimalOf) : [];
  const [lower, upper] = pair;
  if (pair.length !== 2 || lower === undefined || upper === undefined || !pair.every(Number.isInteger)) {
    throw new Refusal(400, "Границы должны быть целым числом");
  }
  // One limit for each bound is enough, because the next check puts the lower below the upper:
  // together they hold both within the range.
  if (lower < BOUNDS.least || upper > BOUNDS.most)
    throw new Refusal(400, "Граница должна быть в диапазоне 100…9999999");
  if (lower >= upper) throw new Refusal(400, `${level}: первая граница должна быть меньше второй`);
  return [lower, upper];
}

/** What the body leaves out stays as it is. */
export function readRates({ tiers, bounds, trainee }: Body, current: SalaryRates): SalaryRates {
  const [sentTiers, sentBounds] = [asRecord(tiers), asRecord(bounds)];
  // The levels come from the current rates, so a level that only the body names is ignored. A
  // level that is sent must bring all its rates, since a rate belongs to its bracket by place
  // alone.
  const wanted = Object.entries(current.tiers).map(([level, rates]) => {
    const sent = sentTiers[level];
    if (sent === undefined) return [level, rates];
    if (!Array.isArray(sent) || sent.length !== rates.length) throw new Refusal(400, "Все поля должны быть числом");
    return [level, sent.map(readPercent)];
  });
  const pairs = Object.entries(current.bounds).map(([level, pair]) => [
    level,
    sentBounds[level] === undefined ? pair : readBounds(level, sentBounds[level]),
  ]);
  return {
    tiers: Object.fromEntries(wanted),
    bounds: Object.fromEntries(pairs),
    trainee: trainee === undefined ? current.trainee : readPercent(trainee),
  };
}

/** The running day is counted with the new rates at once; those that have ended keep theirs. */
export function setNetworkRates(world: World, rates: SalaryRates): void {
  // Seeded differences are from the rates of the start, so they are taken before those go.
  const own = world.cities.map((city) => ({ city, own: ownRatesOf(city).own }));
  networkRatesOf(world).rates = rates;
  for (const { city, own: kept } of own) {
    // Has to run before the assignment, while the city still holds the rates that applied until
    // now.
    noteTerms(city);
    // The kept differences are not recalculated here, so an own rate survives even when the
    // network's new rate happens to equal it.
    city.salaryRates = withOwn(rates, kept);
  }
}

export function setCityRates(city: City, rates: SalaryRates): void {
  const kept = ownRatesOf(city);
  noteTerms(city);
  // The previous differences go in as `was`; without them a rate that the network has since caught
  // up with would silently start to follow the network.
  kept.own = differenceOf(rates, networkRatesOf(city.world).rates, kept.own);
  city.salaryRates = rates;
}

/** A field for each level, which the history shows: "35 / 40 / 45% · 6000 / 12000". */
function loggedRates({ tiers, bounds, trainee }: RateValues) {
  const levels = Object.entries(tiers).map(([level, percents]) => {
    const pair = bounds[level];
    return [`rate ${level}`, `${percents.join(" / ")}%${pair ? ` · ${pair.join(" / ")}` : ""}`];
  });
  return { ...Object.fromEntries(levels), traineeShare: `${trainee}%` };
}

export const rateTrail = auditTrail<{ world: World; city: City | null }>({
  entity: "rate_config",
  right: isManagement,
  // Reads the rates in force at the moment of the call. The id, a city's code or "network", is
  // also what the routes look up the last change by.
  describe: ({ world, city }) => ({
    id: city?.code ?? "network",
    city,
    fields: loggedRates(rateValues(city?.salaryRates ?? networkRatesOf(world).rates)),
    target: { route: "settings", recordLabel: city?.title ?? "Вся сеть" },
  }),
});
