// How the plan's amounts, times, dates and names are read from a person and shown back. Money is in minor units.
import type { DayPlan, DayPlanHint, DayPlanRosterRow } from "../../contracts/day-plan";
import { addDaysIso, formatDayOfMonth, isCalendarDate } from "../../lib/domain/dates";
import { formatMinor, withoutCurrency } from "../../lib/domain/money";
import { parseTimeInput } from "../../lib/domain/typed-time";
import { asNumber } from "../../lib/parse";
import { currencySign as signOf } from "../../lib/screen/money-field";
import { twoDigits } from "../../lib/text";

type Priced = { currencyCode?: string } | null | undefined;

const TYPED_MONEY = /^\+?(\d+|\d{1,3}([ \u00a0\u202f]\d{3})+)([.,]\d{1,2})?$/;
const USUAL_SHIFT_HOURS = 5;
const NOT_GOING_OUT: readonly unknown[] = ["cancelled", "replaced", "no_show"];

export function integer(value: unknown): number {
  return Math.round(asNumber(value));
}

/** Strict, unlike the workday's `parseMoney`: what is not plainly an amount is null, never a guess. */
export function parseMoneyInput(typed: string): number | null {
  const text = withoutCurrency(typed).trim();
  if (!TYPED_MONEY.test(text)) return null;
  const minor = Math.round(Number(text.replace(/\s/g, "").replace(",", ".")) * 100);
  return Number.isSafeInteger(minor) ? minor : null;
}

/** An empty field of a plan plans nothing. */
export const plannedMoney = (typed: string) => (typed.trim() ? parseMoneyInput(typed) : 0);

const currencyOf = (plan: Priced) => plan?.currencyCode || "RUB";

/** «12 500 ₽», «12 500,50 ₽». */
export function money(minor: number | null | undefined, plan: Priced): string {
  if (typeof minor !== "number" || !Number.isFinite(minor)) return "—";
  return formatMinor(minor, currencyOf(plan));
}

export const currencySign = (plan: Priced) => signOf(currencyOf(plan));

/** An amount as it stands in a field: «1500», «12,5». */
export function major(minor: number | null | undefined): string {
  return minor === null || minor === undefined ? "" : String(minor / 100).replace(".", ",");
}

export function defaultPlanEnd(typedStart: string): string {
  const start = parseTimeInput(typedStart);
  return start ? twoDigits((Number(start.slice(0, 2)) + USUAL_SHIFT_HOURS) % 24) + start.slice(2) : "";
}

/** «5 мая». */
export function dateText(date: string | null | undefined): string {
  return date && isCalendarDate(date) ? formatDayOfMonth(date) : "Сегодня";
}

export function nextDate(date: string | null | undefined): string {
  return date && isCalendarDate(date) ? addDaysIso(date, 1) : "";
}

export function personLabel(row: DayPlanRosterRow | undefined): string {
  const person = row?.person;
  return person?.displayName || person?.fullName || person?.name || "Сотрудник";
}

export function isActiveRow(row: DayPlanRosterRow): boolean {
  return !NOT_GOING_OUT.includes(row.outcome);
}

export function historyLabel({ averageMinor, exits }: DayPlanHint, plan: Priced): string {
  const label = `Средний ${money(averageMinor, plan)} · выходов: ${exits}`;
  return exits === 1 ? `${label} · мало истории` : label;
}

/** The revision that guards a change of the city's target. */
export function cityRevision(plan: DayPlan): number {
  return integer(plan.cityPlan.revision ?? plan.header.businessDayRevision);
}
