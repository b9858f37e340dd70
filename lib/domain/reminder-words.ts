import type { ReminderBody, ReminderKind, ReminderState } from "../../contracts/reminders";

const KINDS: Readonly<Record<ReminderKind, string>> = {
  once: "Разово",
  daily: "Ежедневно",
  weekly: "Еженедельно",
  monthly: "Ежемесячно",
  interval: "Каждые N мин",
};

const WEEKDAYS = ["Пн", "Вт", "Ср", "Чт", "Пт", "Сб", "Вс"];

export type Schedule = Pick<ReminderBody, "kind" | "timeHm" | "weekday" | "monthDay" | "intervalMin">;

/** How often, on which day and at what time. The kind decides which of the fields count. */
export function scheduleOf({ kind, timeHm, weekday, monthDay, intervalMin }: Schedule) {
  if (kind === "interval") return { often: `Каждые ${intervalMin} мин` };
  const often = KINDS[kind] ?? kind;
  if (kind === "once") return { often };
  const day = { weekly: WEEKDAYS[weekday ?? 0], monthly: `${monthDay}-го`, daily: undefined }[kind];
  return { often, day, time: timeHm };
}

/** "2026-07-18T09:00": when it comes next, by the clock of the city where it was made. */
export function nextFireLocal({
  nextFireUtc,
  tzOffsetMin,
}: Pick<ReminderState, "nextFireUtc" | "tzOffsetMin">): string {
  const moment = Date.parse(`${nextFireUtc.replace(" ", "T")}:00Z`) - tzOffsetMin * 60_000;
  return Number.isNaN(moment) ? "" : new Date(moment).toISOString().slice(0, 16);
}
