// When a reminder fires, by the clock of the device that set it.
import type { ReminderKind } from "../../contracts/reminders";
import { DAY_MS, MINUTE_MS } from "../../lib/durations";

export interface Schedule {
  kind: ReminderKind;
  timeHm: string;
  /** 0 is Monday. */
  weekday: number | null;
  monthDay: number | null;
  intervalMin: number | null;
  /** UTC minus local time. */
  tzOffsetMin: number;
}

/** The local wall clock as if it were UTC, so that its date can be counted on without any zone. */
const localOf = (moment: number, { tzOffsetMin }: Pick<Schedule, "tzOffsetMin">) => moment - tzOffsetMin * MINUTE_MS;

/** "YYYY-MM-DD HH:MM", in UTC or by the clock of `schedule`. */
export function stampOf(moment: number, schedule = { tzOffsetMin: 0 }): string {
  return new Date(localOf(moment, schedule)).toISOString().slice(0, 16).replace("T", " ");
}

export function momentOf(localStamp: string, { tzOffsetMin }: Pick<Schedule, "tzOffsetMin">): number {
  return Date.parse(`${localStamp.replace(" ", "T")}:00Z`) + tzOffsetMin * MINUTE_MS;
}

/** Whether a local date, given by its midnight, is one of the reminder's. */
function isItsDay({ kind, weekday, monthDay }: Schedule, midnight: number): boolean {
  const date = new Date(midnight);
  if (kind === "weekly") return (date.getUTCDay() + 6) % 7 === weekday;
  if (kind !== "monthly") return true;
  // A short month's last day stands for those that it lacks.
  const lastDay = new Date(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() + 1, 0)).getUTCDate();
  return date.getUTCDate() === Math.min(monthDay ?? 1, lastDay);
}

/** The first firing after `moment`. An interval counts from `last`, so that it keeps its minute. Not for "once". */
export function nextAfter(schedule: Schedule, moment: number, last = moment): number {
  if (schedule.kind === "interval") {
    const step = (schedule.intervalMin ?? 1) * MINUTE_MS;
    return last + (Math.floor((moment - last) / step) + 1) * step;
  }
  const [hours = 0, minutes = 0] = schedule.timeHm.split(":").map(Number);
  const now = localOf(moment, schedule);
  let midnight = Math.floor(now / DAY_MS) * DAY_MS;
  const firing = () => midnight + (hours * 60 + minutes) * MINUTE_MS;
  while (firing() <= now || !isItsDay(schedule, midnight)) midnight += DAY_MS;
  return firing() + schedule.tzOffsetMin * MINUTE_MS;
}
