// The running day against the usual one, and against the owner's target.

import type { CashPaceCity, CashPaceReply, TargetProgress } from "../../contracts/cash-pace";
import { sumOf } from "../../lib/domain/money";
import type { Call } from "../ground/call";
import { readChoice, readWhole } from "../ground/fields";
import { citiesInUse } from "../ground/rights";
import type { City, World } from "../ground/world";
import { businessDate, cityTime } from "../workday/days";
import { type CityDay, networkDayOf } from "./city-day";
import { opsSettingsOf, setsTarget } from "./ops-settings";
import { type History, SAMPLE_TARGET, USUAL_HISTORY, type UsualTakings, usualTakings } from "./usual";

/**
 * Fewer samples still give a benchmark; the city is only marked as not `sufficient`.
 */
const MINIMUM_SAMPLES = 3;
/**
 * Cities in another currency get no part, and a caller whose reply is in another currency can't
 * set the target.
 */
const TARGET_CURRENCY = "RUB";
/**
 * Equal to `most` of `cashPaceTargetMinor`, so whatever fits the setting can also be tried out.
 * Change the two together.
 */
const MAX_TARGET_MINOR = 100_000_000_000;

/**
 * Rounds to whole units first, then converts: 1234.56 becomes 1235 and then 123 500, never 123
 * 456.
 */
const minor = (amount: number) => Math.round(amount) * 100;

/** Until the city's last check usually comes. */
export function hoursLeft({ minute, isClosed }: CityDay, usual: UsualTakings): number {
  // At minute 1170 with a usual last check at 1260 this is 1.5 hours. Past that minute it stays 0,
  // as it does without samples, where `lastMinute` is 0.
  return isClosed ? 0 : Math.max(0, usual.lastMinute - minute) / 60;
}

/** Among all rouble cities, whoever asks. The running sum is rounded, so the parts add up to the target exactly. */
function splitTarget(world: World, history: History, target: number): Map<City, number> {
  // A target of 0 leaves no cities, so the map is empty and each city's target is undefined rather
  // than 0.
  const cities = target ? citiesInUse(world).filter(({ currencyCode }) => currencyCode === TARGET_CURRENCY) : [];
  // A city weighs as much as its usual full day, taken on its own business date, since the cities'
  // clocks may differ.
  const weighed = cities.map((city) => ({ city, weight: usualTakings(city, businessDate(city), history).final }));
  const whole = sumOf(weighed, ({ weight }) => weight);
  const parts = new Map<City, number>();
  let [weighedSoFar, given] = [0, 0];
  // A city without usual takings gets no entry at all. The filter also means that `whole` is above
  // 0 whenever the loop runs.
  for (const { city, weight } of weighed.filter(({ weight }) => weight > 0)) {
    weighedSoFar += weight;
    // A target of 100 over three equal weights gives running sums of 33, 67 and 100, so parts of
    // 33, 34 and 33. Rounding each part by itself would give 99.
    const upToHere = Math.round((target * weighedSoFar) / whole);
    parts.set(city, upToHere - given);
    given = upToHere;
  }
  return parts;
}

/**
 * `target` is in whole currency units, not minor ones, and undefined for a city that has no part
 * in the split.
 */
interface Pace {
  day: CityDay;
  usual: UsualTakings;
  target: number | undefined;
}

/** Of one city or of several. What one is ahead by makes up for another. */
function progressOf(paces: readonly Pace[]): TargetProgress {
  // Without a single target the amounts below are null, which tells "no target" from "nothing left
  // to collect".
  const aiming = paces.filter(({ target }) => target !== undefined);
  const ifAiming = (amount: number) => (aiming.length ? minor(amount) : null);
  // The target is spread over the day as the usual takings are: with 9000 to reach and 300 of the
  // usual 600 in by now, 4500 is due. Only cities with a target are divided, and those have a
  // usual final above 0.
  const dueNow = sumOf(aiming, ({ day, usual, target = 0 }) =>
    Math.round((target * usual.by(day.minute)) / usual.final),
  );
  // Summed over all the cities, also those without a target, and cut at 0 only afterwards. A
  // target of 1000 with 400 taken, beside a city without a target that took 300, leaves 300.
  const remaining = Math.max(
    0,
    sumOf(paces, ({ day, target = 0 }) => target - day.revenue),
  );
  // The city that stays at work longest sets the time left. The leading 0 covers an empty list.
  const hours = Math.max(0, ...aiming.map(({ day, usual }) => hoursLeft(day, usual)));
  // Per hour, 9000 over 1.5 hours is 6000. With no hours left and money still missing there is no
  // such rate: null. With nothing missing the rate is 0, and `remaining &&` keeps 0 from being
  // divided by 0 hours.
  return {
    targetExpectedNowMinor: ifAiming(dueNow),
    targetNeededNowMinor: ifAiming(dueNow),
    targetRemainingMinor: ifAiming(remaining),
    targetRequiredPerHourMinor: hours > 0 || remaining === 0 ? ifAiming(remaining && remaining / hours) : null,
  };
}

function paceCity(pace: Pace): CashPaceCity {
  const { day, usual, target } = pace;
  const { code, title, currencyCode, world } = day.city;
  const sampleDays = usual.sampleDates.length;
  const included = sampleDays > 0;
  // Without samples the usual amounts are null and not 0, so that no city seems to be ahead of
  // nothing. `late` also needs samples, because `hoursLeft` is 0 without them. The target fields
  // come from the function that makes the total, given this one city.
  return {
    city: code,
    title,
    currencyCode,
    asOfTime: cityTime(world, day.city),
    expectedMinor: included ? minor(usual.by(day.minute)) : null,
    actualMinor: minor(day.revenue),
    historicalFinalMinor: included ? minor(usual.final) : null,
    targetAllocatedMinor: target === undefined ? null : minor(target),
    ...progressOf([pace]),
    late: included && hoursLeft(day, usual) === 0,
    sampleDays,
    included,
    sufficient: sampleDays >= MINIMUM_SAMPLES,
  };
}

export function cashPaceReply(call: Call): CashPaceReply {
  const { world, account, input } = call;
  const history: History = {
    mode: readChoice(input.mode ?? USUAL_HISTORY.mode, "Выбор исторической базы", ["weekday", "all"]),
    period: readChoice(input.period ?? USUAL_HISTORY.period, "Глубина истории", ["month", "30", "60", "90"]),
  };
  // Always the running day: a finished one is never set against this minute.
  const { date, days, currencyCode } = networkDayOf({ ...call, input: {} });
  // Judged by the currency of the caller's reply, so it can differ between two people on the same
  // network.
  const targetAvailable = currencyCode === TARGET_CURRENCY;
  const shared = opsSettingsOf(world).cashPaceTargetMinor;
  // The analysis tries a target out without setting it.
  const targetMinor = input.targetMinor ? readWhole(input.targetMinor, "Цель сети", 0, MAX_TARGET_MINOR) : shared;
  // The split covers the network's cities and `paces` only the caller's, so a manager sees the
  // city's true part and not the whole target. Amounts go in as roubles. The map is keyed by the
  // city object itself, not by its code.
  const targets = splitTarget(world, history, targetMinor / 100);
  const paces = days.map((day) => ({
    day,
    usual: usualTakings(day.city, day.date, history),
    target: targets.get(day.city),
  }));
  // Each city is set against itself; only the sums need one currency.
  const cities = paces.map(paceCity);
  // `counted` are the cities whose money can be added up; `compared` are those of them with a
  // benchmark. The expected sum and `comparableActualMinor` both use `compared`, so they speak of
  // the same cities.
  const counted = cities.filter((city) => city.currencyCode === currencyCode);
  const compared = counted.filter(({ included }) => included);
  // Null only when no row has an amount; otherwise a missing one adds 0.
  const sumOrNull = (rows: CashPaceCity[], amountOf: (row: CashPaceCity) => number | null) =>
    rows.some((row) => amountOf(row) !== null) ? sumOf(rows, (row) => amountOf(row) ?? 0) : null;
  // A stored 0 is reported as null, meaning no target. `lateCities` leaves out a city that has
  // reached its target and one that has none, since a remainder of 0 or null does not count.
  return {
    ok: true,
    date,
    ...history,
    currencyCode,
    sampleTarget: SAMPLE_TARGET,
    minimumSamples: MINIMUM_SAMPLES,
    mixedCurrency: false,
    targetAvailable,
    canSetTarget: targetAvailable && setsTarget(account),
    sharedTargetMinor: (targetAvailable && shared) || null,
    total: {
      currencyCode,
      expectedMinor: sumOrNull(compared, (city) => city.expectedMinor),
      comparableActualMinor: sumOrNull(compared, (city) => city.actualMinor),
      actualAllMinor: sumOf(counted, (city) => city.actualMinor),
      targetMinor: sumOrNull(counted, (city) => city.targetAllocatedMinor),
      ...progressOf(paces.filter(({ day }) => day.city.currencyCode === currencyCode)),
      lateCities: counted.filter(({ late, targetRemainingMinor }) => late && targetRemainingMinor).length,
      eligibleCities: compared.length,
      totalCities: counted.length,
    },
    cities,
  };
}
