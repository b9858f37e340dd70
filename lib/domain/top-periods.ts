import type { Period } from "./calendar";
import { addDaysIso } from "./dates";

/** The periods of every leaderboard. All of them end today; what is no known period is the month. */
export function ptopRange(period: string | undefined, today: string): Period {
  const month = today.slice(0, 7);
  const decade = Math.min(2, Math.floor((Number(today.slice(8)) - 1) / 10));
  const starts = new Map([
    ["day", today],
    ["week", addDaysIso(today, -6)],
    ["decade", `${month}-${decade}1`],
    ["all", "2000-01-01"],
  ]);
  return { from: starts.get(period ?? "") ?? `${month}-01`, to: today };
}
