/** The value axis of a chart. It always holds zero, and has at most three gridlines beside it. */
export interface Scale {
  /** Rising, with zero among them. */
  ticks: number[];
  /** How far from the plot's top a value stands, in per cent. */
  top(value: number): number;
}

/** Room above the highest value for its dot or label. */
const HEADROOM = 1.08;

export function isValue(value: number | null | undefined): value is number {
  return Number.isFinite(value);
}

export function rounded(coordinate: number): number {
  return Math.round(coordinate * 100) / 100;
}

/** Whole steps only: the charts count money and people. */
function stepFor(span: number): number {
  const magnitude = 10 ** Math.max(0, Math.floor(Math.log10(span / 4)));
  return magnitude * ([1, 2, 5].find((factor) => factor * magnitude * 4 > span) ?? 10);
}

export function scaleOf(values: readonly (number | null | undefined)[]): Scale {
  const known = values.filter(isValue);
  const low = Math.min(0, ...known) * HEADROOM;
  const high = Math.max(0, ...known) * HEADROOM || (low < 0 ? 0 : 1);
  const step = stepFor(high - low);
  const first = Math.ceil(low / step);
  return {
    ticks: Array.from({ length: Math.floor(high / step) - first + 1 }, (_, index) => (first + index) * step),
    top: (value) => rounded(((high - value) / (high - low)) * 100),
  };
}

/** Which of the points get a label on the axis: all of a few; else the ends, the current one and what fits between. */
export function labelledPlaces(count: number, current = -1): number[] {
  const all = Array.from({ length: count }, (_, index) => index);
  if (count <= 8) return all;
  const stride = count > 20 ? Math.round(count / 15) * 5 : Math.ceil(count / 4.5);
  const between = all.filter((index) => index > 0 && (index + 1) % stride === 0);
  const chosen: number[] = [];
  for (const index of [current, 0, count - 1, ...between]) {
    if (index in all && chosen.every((other) => Math.abs(other - index) >= count / 8)) chosen.push(index);
  }
  return chosen.sort((one, other) => one - other);
}
