// How every view of the region writes its figures. Amounts are whole units of the city's own currency, with kopecks.

import type { RegionalCurrencyBucket, RegionalRecord, RegionalShift, RegionalWorkday } from "../../contracts/regional";
import { citiesText } from "../../lib/domain/counts";
import { currencyFormatter, formatNumber } from "../../lib/domain/money";
import { planPercent } from "../../lib/domain/plan-percent";
import { usualShiftPlan } from "../../lib/domain/usual-money";
import type { Tone } from "../../lib/screen/look/tone";

/** «1 500,00 ₽», and a dash for what is not known. */
export function money(value: number | null | undefined, currency = "RUB"): string {
  if (value === null || value === undefined) return "—";
  const amount = Number(value) || 0;
  try {
    return currencyFormatter(currency || "RUB", "ru-RU", 2)
      .format(amount)
      .replace("-", "−");
  } catch {
    return `${formatNumber(Math.round(amount))} ${currency}`;
  }
}

/** In a row of figures nothing is a dash, so that the eye finds what there is. */
export function moneyOrDash(value: number | null | undefined, currency?: string): string {
  return money(value || null, currency);
}

export function payrollCityCaption({ payrollScope }: RegionalRecord, { cities }: RegionalCurrencyBucket): string {
  return payrollScope?.includesHistoricalCities ? "Личный финансовый итог с историей" : citiesText(cities);
}

/** How many cities the region has: «Переводы» also lists those that have left it. */
export function regionSize({ cities, cityCodes }: RegionalRecord): number {
  return (cityCodes ?? cities).length;
}

const DAY_STATUS = { open: "Открыт", closed: "Закрыт" };

export function statusLabel(day: RegionalWorkday["day"]): string {
  return day ? DAY_STATUS[day.status] : "Не создан";
}

/** A shift's takings against its plan, or the usual one. */
export function shiftProgress({ plan, revenue }: Pick<RegionalShift, "plan" | "revenue">, currency: string) {
  const target = Math.max(1, plan || usualShiftPlan(currency));
  const taken = Math.max(0, revenue || 0);
  return { plan: target, revenue: taken, percent: planPercent(taken, target) };
}

export function planTone(percent: number): Tone {
  return percent >= 100 ? "good" : percent >= 70 ? "info" : "copper";
}

/** «10:00–17:30», or the one of the two that is known. */
export function shiftHours({ start_time, end_time }: Pick<RegionalShift, "start_time" | "end_time">): string {
  return [start_time, end_time].filter(Boolean).join("–") || "Время не указано";
}

/** «12,5%» for 0.125. */
export function percent(fraction: number | null | undefined, digits = 2): string {
  const value = (Number(fraction) || 0) * 100;
  return `${value.toLocaleString("ru-RU", { maximumFractionDigits: digits })}%`;
}
