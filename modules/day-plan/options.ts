// What a plan is opened or shown for, and the key under which it is kept.
import type { DayPlanCommand, DayPlanOptions, DayPlanTarget } from "../../contracts/day-plan";

export function currentActorKey(): string {
  return globalThis.TarkelDayPlanBridge?.getActorKey() ?? "";
}

export function planOptions(given: Partial<DayPlanTarget>): DayPlanOptions {
  return {
    actorKey: currentActorKey(),
    city: (given.city ?? "").trim().toLowerCase(),
    cityTitle: given.cityTitle || given.city || "Город",
    date: given.date || "today",
    surface: given.surface || "workday",
    viewUid: given.viewUid ?? "",
    actualMinor: given.actualMinor ?? null,
    seedCityPlanMinor: given.seedCityPlanMinor ?? null,
    workdayClosed: Boolean(given.workdayClosed),
    currencyCode: given.currencyCode || "RUB",
    focus: given.focus || "overview",
    afterClose: Boolean(given.afterClose),
  };
}

/** One plan as one person sees it on one surface. "today" and the same day as a date are different scopes. */
export function scopeOf({ actorKey, city, date, surface, viewUid }: DayPlanOptions): string {
  return [actorKey || currentActorKey(), city, date, surface || "workday", viewUid].join("|");
}

/** Only the delegated views name themselves to the server. */
export function apiScope({ surface, viewUid }: DayPlanOptions): Pick<DayPlanCommand, "surface" | "viewUid"> {
  if (surface !== "director" && surface !== "regional") return {};
  return viewUid ? { surface, viewUid } : { surface };
}
