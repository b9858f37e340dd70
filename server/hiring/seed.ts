import { addDaysIso, cityWallClock } from "../../lib/domain/dates";
import type { City } from "../ground/world";

export function seedHiring({ world, timezone, seed: { index } }: City) {
  const { date } = cityWallClock(timezone, new Date(world.startedAt));
  return {
    newLeads: 3 + index * 2,
    interviewDates: [-1, 0, 0, 1, 2].slice(0, 5 - (index % 4)).map((days) => addDaysIso(date, days)),
  };
}

const SOURCES = [
  ["job_board", "Сайт вакансий"],
  ["classifieds", "Доска объявлений"],
  ["social", "Соцсети"],
  ["flyers", "Листовки"],
  ["referral", "Рекомендация"],
  ["newspaper", "Газета"],
] as const;

/** Where candidates come from. Advertising for hiring is booked against one of them. */
export function seedSources() {
  return SOURCES.map(([code, title], place) => ({
    id: place + 1,
    code,
    title,
    label: title,
    scope: "global",
    builtin: true,
    enabled: code !== "newspaper",
    requiresRecruiter: false,
    editable: false,
    sortOrder: place + 1,
  }));
}
