// Days in a row, for takings and for learning alike.
import { DAY_MS } from "../../lib/durations";

/**
 * `dates` rise. A freeze forgives one missed day, and a new streak has them all again. `lengths` is the streak on each
 * of the dates; `freezes` is how many missed days are still forgiven today.
 */
export function streakOver(dates: readonly string[], freezeAllowed: number, today: string) {
  const lengths = new Map<string, number>();
  const run = { day: 0, length: 0, freezes: 0 };
  const missedBefore = (day: number) => Math.max(0, day - run.day - 1);
  const holdsOn = (day: number) => run.length > 0 && missedBefore(day) <= run.freezes;
  let longest = 0;
  for (const date of dates) {
    const day = Date.parse(date) / DAY_MS;
    const holds = holdsOn(day);
    run.freezes = holds ? run.freezes - missedBefore(day) : freezeAllowed;
    run.length = holds ? run.length + 1 : 1;
    run.day = day;
    lengths.set(date, run.length);
    longest = Math.max(longest, run.length);
  }
  const last = Date.parse(today) / DAY_MS;
  const isRunning = holdsOn(last);
  return {
    lengths,
    current: isRunning ? run.length : 0,
    longest,
    freezes: isRunning ? run.freezes - missedBefore(last) : freezeAllowed,
  };
}
