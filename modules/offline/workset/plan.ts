/*
 * Lists the sections to prepare for a person's kind, city, day and week, each with the path to ask
 * and the kind that decides who keeps the reply. The same list drives the downloads, the proofs
 * and the display, so its order and ids are shared by all three. Nothing is fetched here.
 */
import type { WorksetStep } from "../../../contracts/workset";
import { addDaysIso } from "../../../lib/domain/dates";
import type { WorksetContext } from "./context";

type Place = Pick<WorksetContext, "profileKind" | "city" | "date" | "week">;

export const PAGE_SIZE = 100;

/**
 * The id is more than a label: proof looks up its shape check by it, and for hiring lists it is
 * also the reply's field and the last part of the API path.
 */
function step(
  id: string,
  title: string,
  kind: WorksetStep["kind"],
  path: string,
  more: Partial<WorksetStep> = {},
): WorksetStep {
  return { id, title, kind, path, ...more };
}

export function hiringPath(list: "leads" | "interviews", { city, date, week }: Place): string {
  // Both ends count, so 30 days back gives 31 days: 2026-07-31 starts at 2026-07-01. Interviews
  // run from the week's first day to its seventh.
  const [from, to] = list === "leads" ? [addDaysIso(date, -30), date] : [week, addDaysIso(week, 6)];
  return `/api/${list}?city=${encodeURIComponent(city)}&offlinePrepare=1&active=1&from=${from}&to=${to}&limit=${PAGE_SIZE}`;
}

/** What each kind of person needs without a network, in the order of preparing and of showing. */
export function plan(place: Place): WorksetStep[] {
  const { date, week } = place;
  const city = `city=${encodeURIComponent(place.city)}`;
  if (place.profileKind === "hr") {
    return [
      step("sources", "Источники найма", "hiring", `/api/hiring/sources?${city}&includeDisabled=1`),
      step("recruiters", "Рекрутёры", "hiring", `/api/hiring/recruiters?${city}`),
      step("leads", "Активные лиды за 31 день", "hrprep", hiringPath("leads", place)),
      step("interviews", "Активные собеседования этой недели", "hrprep", hiringPath("interviews", place)),
    ];
  }
  if (place.profileKind === "photographer") {
    return [
      step("day", "Сводка моего рабочего дня", "scoped", `/api/my/work-history?from=${date}&to=${date}&limit=1`),
      step("checks", "Мои чеки", "operation", `/api/my/checks?date=${date}`),
      step("tasks", "Мои задачи", "tasks", "/api/my/tasks", { cap: 300 }),
      step("slots", "Доступные смены этой недели", "shift", `/api/my/open-slots?week=${week}`),
      step("shifts", "Мои смены этой недели", "scoped", `/api/my/shifts?week=${week}`),
      step("directories", "Справочники", "unsupported", "", {
        reason: "Сохраняются подписи текущего дня и смен. Полные справочники фотографу не подготавливаются.",
      }),
    ];
  }
  // Any kind other than hr and photographer gets this list. The day plan counts as ready only once
  // the team and points it requires are ready.
  return [
    step("workday", "Рабочий день", "operation", `/api/work-day?${city}&date=${date}`),
    step("team", "Команда города", "operation", `/api/employees?${city}`),
    step("tasks", "Задачи города", "tasks", `/api/tasks?${city}`, { cap: 500 }),
    step("points", "Точки города", "scoped", `/api/points?${city}`),
    step("plan", "План рабочего дня", "operation", `/api/operations/day-plan?${city}&date=${date}`, {
      requires: ["team", "points"],
    }),
  ];
}
