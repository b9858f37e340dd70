import type { RankProgress } from "../../contracts/portal-today";
import type { City } from "../ground/world";
import { gamificationOf } from "./records";

/** Where a shift's takings stand among the configured ranks. Their thresholds are in kopecks of a rouble. */
export function rankProgress({ world, seed }: City, takings: number): RankProgress {
  const ladder = gamificationOf(world).ranks.map(([threshold, code, label, emoji]) => ({
    from: Math.ceil((threshold * seed.moneyScale) / 100),
    rank: { code, label, emoji },
  }));
  const reached = ladder.findLast(({ from }) => from <= takings);
  const next = ladder.find(({ from }) => from > takings);
  if (!next) return { current: reached?.rank, toNext: 0, pct: 100 };
  const start = reached?.from ?? 0;
  const pct = Math.floor(((takings - start) * 100) / (next.from - start));
  return { current: reached?.rank, next: next.rank, toNext: next.from - takings, pct };
}
