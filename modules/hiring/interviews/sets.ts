// Which interviews a period shows, and in which order. Dates are the city's calendar days.

import type { InterviewRecord, InterviewStatus } from "../../../contracts/hiring";
import { addDaysIso, cityWallClockToMs, formatShortDate } from "../../../lib/domain/dates";
import { serverNow } from "../../../lib/net/server-clock";

export const SCOPES = ["today", "tomorrow", "all", "overdue"] as const;
export type Scope = (typeof SCOPES)[number];

type Interviews = readonly InterviewRecord[];
export type InterviewSets = Record<Scope, Interviews>;

/** Its outcome is not marked yet. */
export function isOpen({ status }: InterviewRecord): boolean {
  return status === "planned" || status === "confirmed";
}

export function isOverdue(interview: InterviewRecord, today: string): boolean {
  return isOpen(interview) && interview.scheduledDate !== "" && interview.scheduledDate < today;
}

export function countOf(interviews: Interviews, wanted: InterviewStatus): number {
  return interviews.filter(({ status }) => status === wanted).length;
}

function inOrder(interviews: Interviews): InterviewRecord[] {
  const orderKey = ({ scheduledDate, time }: InterviewRecord) => `${scheduledDate} ${time}`;
  return [...interviews].sort((a, b) => Number(orderKey(a) > orderKey(b)) - Number(orderKey(a) < orderKey(b)));
}

/** A day runs from the morning on; the other two begin with the latest. Cancelled ones are in none. */
export function setsOf(interviews: Interviews, today: string): InterviewSets {
  const active = inOrder(interviews.filter(({ status }) => status !== "cancelled"));
  const on = (date: string) => active.filter(({ scheduledDate }) => scheduledDate === date);
  const all = [...active].reverse();
  const overdue = all.filter((interview) => isOverdue(interview, today));
  return { today: on(today), tomorrow: on(addDaysIso(today, 1)), all, overdue };
}

/** The open ones from today on, nearest first. */
export function upcomingOf(interviews: Interviews, today: string): InterviewRecord[] {
  return inOrder(interviews.filter((interview) => isOpen(interview) && interview.scheduledDate >= today));
}

export function scopeOfDate(date: string, today: string): Scope {
  if (date === today) return "today";
  return date === addDaysIso(today, 1) ? "tomorrow" : "all";
}

/** Whole minutes until the start, negative after it, NaN without a date or a time. */
export function ivbCountdown({ scheduledDate, time }: InterviewRecord, zone: string, now = serverNow()): number {
  return Math.round((cityWallClockToMs(scheduledDate, time, zone) - now) / 60_000);
}

export function whenText(minutes: number, date: string, today: string): string {
  if (minutes >= 0 && minutes < 60) return `через ${minutes} мин`;
  if (minutes >= 60 && minutes <= 720) return `через ${Math.floor(minutes / 60)} ч ${minutes % 60} мин`;
  const scope = scopeOfDate(date, today);
  return scope === "all" ? formatShortDate(date) : scope === "today" ? "сегодня" : "завтра";
}

/** Old records carry the age in the comment as well. */
export function repeatsAge({ age, comment }: InterviewRecord): boolean {
  return age !== null && /^(\d+)\s*(?:лет|года|год)?$/i.exec(comment.trim())?.[1] === String(age);
}
