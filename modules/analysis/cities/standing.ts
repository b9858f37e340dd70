import type { LeagueCity } from "../../../contracts/analysis";
import { sumOf } from "../../../lib/domain/money";
import { paceOf } from "../../../lib/domain/verdicts";

/** From here on a city's takings per hour say something about it. */
const FEWEST_HOURS = 40;
const TIMED_SHARE = 0.8;

/** The cities that share one currency: others cannot be added to them, nor ranked among them. */
export interface Standing {
  currency: string;
  /** By takings, with those that had no exit. */
  cities: LeagueCity[];
  active: LeagueCity[];
  takings: number;
  pace: number | null;
  leader: LeagueCity | undefined;
  /** The lowest takings per hour, where at least two cities can be compared. */
  weakest: LeagueCity | undefined;
}

function isTimed({ revPerHour, timeCoverage: { eligibleHours, eligible, total } }: LeagueCity): boolean {
  return revPerHour !== null && eligibleHours >= FEWEST_HOURS && eligible >= total * TIMED_SHARE;
}

function standingOf(currency: string, cities: LeagueCity[]): Standing {
  const active = cities.filter(({ exits }) => exits > 0);
  const timed = active.filter(isTimed);
  const [weakest] = timed.toSorted((one, other) => (one.revPerHour ?? 0) - (other.revPerHour ?? 0));
  return {
    currency,
    cities,
    active,
    takings: sumOf(active, ({ revenue }) => revenue),
    pace: paceOf(cities),
    leader: active[0],
    weakest: timed.length > 1 ? weakest : undefined,
  };
}

/** The given currency's first, then the others in the order of the reply. */
export function standingsOf(cities: readonly LeagueCity[], currency: string): [Standing, ...Standing[]] {
  const others = new Set(cities.map(({ currencyCode }) => currencyCode));
  others.delete(currency);
  const standing = (code: string) =>
    standingOf(
      code,
      cities.filter(({ currencyCode }) => currencyCode === code),
    );
  return [standing(currency), ...[...others].map(standing)];
}
