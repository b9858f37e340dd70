import { decadeOf, type Period, payrollRange } from "./calendar";
import { addDaysIso } from "./dates";

/** The periods of every leaderboard. All of them end today; what is no known period is the month. */
export function ptopRange(period: string | undefined, today: string): Period {
  const month = today.slice(0, 7);
  const starts = new Map([
    ["day", today],
    ["week", addDaysIso(today, -6)],
    ["decade", payrollRange(month, decadeOf(today)).from],
    ["all", "2000-01-01"],
  ]);
  return { from: starts.get(period ?? "") ?? `${month}-01`, to: today };
}
