import { globals } from "../globals";

export function sum(values: readonly number[]): number {
  return values.reduce((total, value) => total + value, 0);
}

/** Rounded; 0 where there is nothing to divide by. */
export function ratio(amount: number, by: number): number {
  return by ? Math.round(amount / by) : 0;
}

export function mean(values: readonly number[]): number {
  return ratio(sum(values), values.length);
}

export function percent(part: number, whole: number): number {
  return ratio(part * 100, whole);
}

/** Counts in the order in which the keys were first met. */
export function tally(keys: readonly string[]): [key: string, count: number][] {
  const counts = new Map<string, number>();
  for (const key of keys) counts.set(key, (counts.get(key) ?? 0) + 1);
  return [...counts];
}

/** The most frequent first; equal counts keep their order. */
export function ranking(keys: readonly string[]): [key: string, count: number][] {
  return tally(keys).sort(([, one], [, other]) => other - one);
}

export function grouped(count: number): string {
  return count.toLocaleString("ru-RU");
}

export function money(amount: number): string {
  return globals.formatMoney(amount);
}
