/*
 * Turns ranking rows into a league: points ordered by takings per hour, each with a rank and a
 * strength against the city's median, plus city totals. `leagueOf` does this once per ranking, and
 * `pointsShown` then applies a person's search, filter and sort to the result. Rank and strength
 * therefore belong to the whole city and do not change with what is shown.
 */
import { sumOf } from "../../lib/domain/money";
import { itemsOf, type Ranking, type RankingItem } from "../../lib/screen/ranked-sheet/sheet";

/** How a point stands to the city's median of takings per hour. */
export type Strength = "strong" | "mid" | "weak";

export interface Point extends RankingItem {
  rank: number;
  /** Nothing without counted time: no rate is no weakness. */
  strength: Strength | undefined;
}

export interface League {
  /** The highest takings per hour first. */
  points: readonly Point[];
  /**
   * 0 when no point has a rate, so whoever divides by it must check first.
   */
  bestRate: number;
  takings: number;
  exits: number;
  /** Of the whole city, by the counted time alone. */
  perHour: number | null;
}

const STRONG_FROM = 1.1;
const MID_FROM = 0.9;

/**
 * With a median of 200 the borders lie near 220 and 180: 300 is strong, 200 mid and 100 weak.
 */
function strengthOf(rate: number | null, median: number): Strength | undefined {
  if (rate === null) return undefined;
  if (rate >= median * STRONG_FROM) return "strong";
  return rate < median * MID_FROM ? "weak" : "mid";
}

/**
 * Ranks are given after the sort, by position, and equal rates are ordered by takings.
 */
export function leagueOf(ranking: Pick<Ranking, "headers" | "rows">): League {
  const items = itemsOf(ranking).sort(
    (one, other) => (other.perHour ?? 0) - (one.perHour ?? 0) || other.takings - one.takings,
  );
  // Points without a rate, or with a rate of 0, are left out, or they would drag the median down.
  const rates = items.flatMap(({ perHour }) => (perHour ? [perHour] : [])).sort((one, other) => one - other);
  // For an even number this takes the upper of the two middle rates: 300 out of 100, 200, 300 and
  // 400.
  const median = rates[Math.floor(rates.length / 2)] ?? 0;
  const hours = sumOf(items, (item) => item.hours);
  return {
    points: items.map((item, index) => ({ ...item, rank: index + 1, strength: strengthOf(item.perHour, median) })),
    bestRate: rates.at(-1) ?? 0,
    takings: sumOf(items, ({ takings }) => takings),
    exits: sumOf(items, ({ exits }) => exits),
    perHour: hours > 0 ? sumOf(items, (item) => (item.perHour ?? 0) * item.hours) / hours : null,
  };
}

export const SORTS = [
  ["eff", "Эффективность"],
  ["total", "Сбор"],
  ["ex", "Выходы"],
  ["avg", "За выход"],
  ["name", "Название"],
] as const;
type SortKey = (typeof SORTS)[number][0];

/**
 * Numbers run from high to low, names and ranks upwards. A point without a value per exit sorts as
 * 0.
 */
const COMPARE: Record<SortKey, (one: Point, other: Point) => number> = {
  eff: (one, other) => one.rank - other.rank,
  total: (one, other) => other.takings - one.takings,
  ex: (one, other) => other.exits - one.exits,
  avg: (one, other) => (other.perExit ?? 0) - (one.perExit ?? 0),
  name: (one, other) => one.name.localeCompare(other.name, "ru"),
};

export const STRENGTHS = ["all", "strong", "mid", "weak"] as const;

export interface Choice {
  search: string;
  strength: Strength | "all";
  sort: SortKey;
}

/** A point that nobody worked at is no weak one. */
export function hasStrength(point: Point, strength: Strength | "all"): boolean {
  return strength === "all" || (point.strength === strength && (strength !== "weak" || point.exits > 0));
}

/**
 * An empty search matches every name. `filter` makes a new array, so the sort leaves the league's
 * own order alone.
 */
export function pointsShown({ points }: League, { search, strength, sort }: Choice): Point[] {
  const wanted = search.trim().toLowerCase();
  return points
    .filter((point) => point.name.toLowerCase().includes(wanted) && hasStrength(point, strength))
    .sort(COMPARE[sort]);
}
