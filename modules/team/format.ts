// How the team's screens write a person, a sum and a time in the company.

import type { RosterEmployee } from "../../contracts/team";
import { daysText } from "../../lib/domain/counts";
import { isCalendarDate } from "../../lib/domain/dates";
import { levelOnShift } from "../../lib/domain/levels";
import { photoUrlOf } from "../../lib/domain/people";
import { EMP_LEVEL_MAP, EMP_STATUS_MAP } from "../../lib/domain/staff-tables";
import { DAY_MS } from "../../lib/durations";
import type { Tone } from "../../lib/screen/look/tone";

/** Lowest first. «0» and «СП» are levels too, but no steps of mastery. */
export const EMP_LEVEL_SCALE: readonly string[] = ["P", "N", "SH", "SSH", "PRO"];

const TONES = { green: "good", blue: "info", amber: "warn", red: "bad", muted: "muted" } as const;

export function levelLabel(code: string): string {
  return EMP_LEVEL_MAP[code] ?? code;
}

/** With the level by which a shift is paid today: one day after the first shift «П» has become «Н», whatever the card says. */
export function atPresentLevel(person: RosterEmployee, today: string): RosterEmployee {
  return person.first_shift_date ? { ...person, level_code: levelOnShift(person, today) } : person;
}

/** A status that this client does not know shows as active. */
export function statusLook(code: string): { label: string; tone: Tone } {
  const { label = "Активен", tone = "green" } = EMP_STATUS_MAP[code] ?? {};
  return { label, tone: TONES[tone] };
}

export function photoOf({ id, has_avatar, avatar_version }: Partial<RosterEmployee>): string {
  return id && has_avatar ? `${photoUrlOf(id)}?v=${avatar_version ?? 0}` : "";
}

/** «999», «2,5к», «384к». */
export function tmbFmtK(amount: number): string {
  const whole = Math.round(amount) || 0;
  if (whole < 1000) return String(whole);
  if (whole >= 100_000) return `${Math.round(whole / 1000)}к`;
  const tenths = Math.round(whole / 100);
  return `${Math.floor(tenths / 10)},${tenths % 10}к`;
}

export function tmbPassNo({ id, level_code }: Pick<RosterEmployee, "id" | "level_code">): string {
  const tail = id.replace(/[^\p{L}\d]/gu, "").slice(-2);
  return `${levelLabel(level_code) || "—"}·${tail.toUpperCase() || "00"}`;
}

/** Null without a hire date, 0 for one that is still to come. */
export function tmbTenureDays(hiredAt: string, today: string): number | null {
  return isCalendarDate(hiredAt) ? Math.max(0, (Date.parse(today) - Date.parse(hiredAt)) / DAY_MS) : null;
}

export function shortTenure(days: number): string {
  if (days < 45) return daysText(days);
  if (days < 365) return `${Math.round(days / 30)} мес`;
  const [years, months] = [Math.floor(days / 365), Math.round((days % 365) / 30)];
  if (months === 12) return `${years + 1} г`;
  return months ? `${years} г ${months} мес` : `${years} г`;
}
