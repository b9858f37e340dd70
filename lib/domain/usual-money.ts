import { MAX_AMOUNT } from "./money";

/** Units of a currency that buy about what one rouble does. What the network counts in roubles starts with them abroad. */
const UNITS_PER_ROUBLE: Readonly<Record<string, number>> = {
  AMD: 5,
  AZN: 0.02,
  BYN: 0.04,
  GEL: 0.03,
  KGS: 1,
  KZT: 6,
  MDL: 0.2,
  TJS: 0.1,
  TMT: 0.04,
  UAH: 0.5,
  UZS: 150,
};

export function unitsPerRouble(currency: string): number {
  return UNITS_PER_ROUBLE[currency] ?? 1;
}

/** About as much in the currency as that many roubles: for a sum that nobody has chosen yet, and for examples. */
export function usualSum(roubles: number, currency: string): number {
  return Math.round(roubles * unitsPerRouble(currency));
}

/** How much more room a table of sums needs than one of roubles: about a twelfth for each digit more. */
export function roomForSums(currency: string): number {
  return 1 + 0.085 * Math.max(0, Math.log10(unitsPerRouble(currency)));
}

/** What a check's quick buttons offer, the most usual first. */
export function quickSums(currency: string): number[] {
  return [500, 1000, 100].map((roubles) => usualSum(roubles, currency));
}

/** Nobody pays more at once: whoever types it has a digit too many. */
export function mostPerCheck(currency: string): number {
  return Math.min(MAX_AMOUNT, 1_000_000 * unitsPerRouble(currency));
}

/** What a shift is to take in while nobody has said otherwise. */
export function usualShiftPlan(currency: string): number {
  return usualSum(5000, currency);
}
