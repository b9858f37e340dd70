// The tiles' figures. Each is the length of the list that its tile opens.
import type { EmployeeRosterEntry } from "../../contracts/directory";
import type { ShiftSlot } from "../../contracts/shifts";
import { nameKey } from "../../lib/domain/checks";
import { datesOfWeek, isUnanswered } from "../../lib/domain/shift-board";
import type { WeekView } from "./context";

/** Somebody who has moved to another date is no risk here; the rail counts them as one. */
const SFB_RISK = ["no_answer", "no_show", "quit"];

export interface ShiftWeekSummary {
  total: readonly ShiftSlot[];
  /** Photographers' own, of every week: nobody looks for them week by week. Nearest first. */
  requests: ShiftSlot[];
  confirmed: ShiftSlot[];
  risk: ShiftSlot[];
  promo: ShiftSlot[];
  holes: { date: string; isPast: boolean }[];
  /** False without a roster: nobody idle would then be a guess. */
  idleKnown: boolean;
  idle: EmployeeRosterEntry[];
  /** Most shifts first; equals in the order in which they were met. */
  top: { name: string; count: number }[];
}

export const isAtRisk = ({ status }: ShiftSlot) => SFB_RISK.includes(status);
export const isConfirmed = ({ status }: ShiftSlot) => status === "confirmed";

export function summarize(
  { monday, today, slots, requestsElsewhere }: Pick<WeekView, "monday" | "today" | "slots" | "requestsElsewhere">,
  roster: readonly EmployeeRosterEntry[],
): ShiftWeekSummary {
  const counts = new Map<string, number>();
  for (const name of slots.map((slot) => slot.name.trim()).filter(Boolean))
    counts.set(name, (counts.get(name) ?? 0) + 1);
  const booked = new Set([...counts.keys()].map((name) => nameKey(name)));
  const asked = slots.filter(({ status, slot_date }) => isUnanswered(status) && slot_date >= today);
  const momentOf = ({ slot_date, slot_time }: ShiftSlot) => `${slot_date} ${slot_time}`;
  const active = roster.filter(({ status }) => status !== "fired");
  return {
    total: slots,
    requests: [...asked, ...requestsElsewhere].sort((one, other) => momentOf(one).localeCompare(momentOf(other))),
    confirmed: slots.filter(isConfirmed),
    risk: slots.filter(isAtRisk),
    promo: slots.filter(({ status }) => status === "promo"),
    holes: datesOfWeek(monday)
      .filter((date) => !slots.some((slot) => slot.slot_date === date))
      .map((date) => ({ date, isPast: date < today })),
    idleKnown: active.length > 0,
    idle: active.filter(({ full_name }) => !booked.has(nameKey(full_name))),
    top: [...counts].map(([name, count]) => ({ name, count })).sort((one, other) => other.count - one.count),
  };
}

type DayCondition = "muted" | "alert" | "warn" | "fine";

/** `weekMax` is the most people on one day of the week. */
export function dayCondition(count: number, weekMax: number, isPast: boolean): DayCondition {
  if (!count) return isPast ? "muted" : "alert";
  return !isPast && weekMax >= 2 && count <= weekMax / 2 ? "warn" : "fine";
}
