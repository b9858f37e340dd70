// Days in a row, for takings and for learning alike.
const DAY_MS = 86_400_000;

/**
 * `dates` rise. A freeze forgives one missed day, and a new streak has them all again. `lengths` is the streak on each
 * of the dates; `freezes` is how many missed days are still forgiven today.
 */
export function streakOver(dates: readonly string[], freezeAllowed: number, today: string) {
  const lengths = new Map<string, number>();
  let run = { date: "", length: 0, freezes: 0 };
  const missedBefore = (date: string) => Math.max(0, (Date.parse(date) - Date.parse(run.date)) / DAY_MS - 1);
  const holdsOn = (date: string) => run.length > 0 && missedBefore(date) <= run.freezes;
  for (const date of dates) {
    run = holdsOn(date)
      ? { date, length: run.length + 1, freezes: run.freezes - missedBefore(date) }
      : { date, length: 1, freezes: freezeAllowed };
    lengths.set(date, run.length);
  }
  const isRunning = holdsOn(today);
  return {
    lengths,
    current: isRunning ? run.length : 0,
    longest: Math.max(0, ...lengths.values()),
    freezes: isRunning ? run.freezes - missedBefore(today) : freezeAllowed,
  };
}
