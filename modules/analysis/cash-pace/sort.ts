/*
 * Holds the orders in which the cities can be listed, and sorts by them. One table pairs each
 * order's label with the way to get its figure from a city, so the buttons, the check of stored
 * keys and the sorting all follow from it. A new order needs only an entry there. The deviation is
 * worked out from actual and expected, while the others are read straight from the city.
 */
import { homeCashPaceDelta } from "../../../lib/screen/cash-pace/delta";
import type { PaceCity } from "../../../lib/screen/cash-pace/record";

export const PACE_SORTS = {
  actual: { label: "Факт", valueOf: (city) => city.actual },
  expected: { label: "Обычно", valueOf: (city) => city.expected },
  delta: { label: "Отклонение", valueOf: (city) => homeCashPaceDelta(city.actual, city.expected)?.amount ?? null },
  target: { label: "Цель", valueOf: (city) => city.targetAllocated },
  required: { label: "Нужный темп", valueOf: (city) => city.targetRequiredPerHour },
} satisfies Record<string, { label: string; valueOf(city: PaceCity): number | null }>;
export type PaceSort = keyof typeof PACE_SORTS;

export function isPaceSort(key: string): key is PaceSort {
  // Own keys only: with a plain "in" test, inherited names such as "toString" would pass as sorts.
  return Object.hasOwn(PACE_SORTS, key);
}

/** The highest first, and what has no value last. */
export function sortPace(cities: readonly PaceCity[], sort: PaceSort): PaceCity[] {
  // A missing figure becomes minus infinity, so it ranks below a zero and below negative
  // deviations.
  const rank = (city: PaceCity) => PACE_SORTS[sort].valueOf(city) ?? Number.NEGATIVE_INFINITY;
  return cities.toSorted((one, other) => {
    const [first, second] = [rank(one), rank(other)];
    // Equality is tested first because two missing figures are equal here, while subtracting them
    // would give NaN. Equals stand by title in Russian order, which keeps the list steady between
    // repaints.
    return first === second ? one.title.localeCompare(other.title, "ru") : second > first ? 1 : -1;
  });
}
