/*
 * Keeps a world's reminders and turns a record into what clients receive. `stateOf` gives the
 * settings with times in UTC, the form that a client sends back as the state it expects.
 * `reminderView` nests that state beside the id and a short next time by the clock of the device
 * that set it.
 */
import type { ReminderRecord, ReminderState } from "../../contracts/reminders";
import { worldRecords } from "../ground/records";
import { type Account, utcTime } from "../ground/world";
import { type Schedule, stampOf } from "./schedule";
import { seedReminders } from "./seed";

export interface Reminder extends Schedule {
  /** 24 hexadecimal digits. */
  id: string;
  owner: Account;
  text: string;
  /** Of one that is over: its last firing. */
  nextAt: number;
  /**
   * Null means no limit; otherwise the firings still to come.
   */
  countLeft: number | null;
  enabled: boolean;
  /** It has fired for the last time, and that switched it off. */
  isOver: boolean;
  createdAt: number;
}

export const remindersOf = worldRecords("reminders.reminders", seedReminders);

export function stateOf(reminder: Reminder): ReminderState {
  const { text, kind, timeHm, weekday, monthDay, intervalMin, tzOffsetMin, countLeft, enabled } = reminder;
  return {
    text,
    kind,
    timeHm,
    weekday,
    monthDay,
    intervalMin,
    tzOffsetMin,
    countLeft,
    enabled,
    nextFireUtc: stampOf(reminder.nextAt),
    createdAt: utcTime(reminder.createdAt),
  };
}

/** "16.07 09:00". */
function shortStamp(stamp: string): string {
  const [, month, day, time] = /^\d+-(\d\d)-(\d\d) (.*)$/.exec(stamp) ?? [];
  return `${day}.${month} ${time}`;
}

/**
 * One that is over shows no next time, because its `nextAt` has passed; `stateOf` still reports
 * that moment.
 */
export function reminderView(reminder: Reminder): ReminderRecord {
  const { id, text, kind, timeHm, weekday, monthDay, intervalMin, countLeft, enabled, isOver, nextAt } = reminder;
  return {
    id,
    text,
    kind,
    timeHm,
    weekday,
    monthDay,
    intervalMin,
    countLeft,
    enabled,
    nextLocal: isOver ? "" : shortStamp(stampOf(nextAt, reminder)),
    offlineState: stateOf(reminder),
  };
}
