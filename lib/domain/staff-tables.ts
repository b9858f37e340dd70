import type { HiringCard } from "../../contracts/hiring";
import { CODE_TO_LEVEL } from "./levels";

/** The codes are what the server stores; each list's order is the order in which screens offer its values. */

export type Tone = "green" | "amber" | "red" | "blue" | "muted";

export interface Choice {
  code: string;
  label: string;
}

interface Status extends Choice {
  tone: Tone;
}

export function choices(labels: Record<string, string>): readonly Choice[] {
  return Object.entries(labels).map(([code, label]) => ({ code, label }));
}

export function statuses(table: Record<string, [label: string, tone: Tone]>): readonly Status[] {
  return Object.entries(table).map(([code, [label, tone]]) => ({ code, label, tone }));
}

export function byCode(list: readonly Status[]): Record<string, Status> {
  return Object.fromEntries(list.map((status) => [status.code, status]));
}

/** An individual session is a level of one shift, never of a person. */
export const EMP_LEVEL_MAP = Object.fromEntries(Object.entries(CODE_TO_LEVEL).filter(([code]) => code !== "IF"));
export const EMP_LEVELS = choices(EMP_LEVEL_MAP);

export const EMP_STATUSES = statuses({
  active: ["Активен", "green"],
  intern: ["Стажёр", "blue"],
  candidate: ["Кандидат", "amber"],
  paused: ["Пауза", "muted"],
  fired: ["Уволен", "red"],
});
export const EMP_STATUS_MAP = byCode(EMP_STATUSES);

export const LEAD_STATUSES = statuses({
  new: ["Новый", "blue"],
  callback: ["Перезвонить", "amber"],
  no_answer: ["Не ответил", "muted"],
  refused: ["Отказался", "red"],
  scheduled: ["Записан", "green"],
});
export const LEAD_STATUS_MAP = byCode(LEAD_STATUSES);

export const LEAD_SOURCE_MAP: Record<string, string> = {
  avito: "Avito",
  instagram: "Instagram",
  vk: "ВКонтакте",
  hh: "Сайт вакансий",
  referral: "Сарафан",
  telegram: "Telegram",
  site: "Сайт",
  other: "Другое",
  "собеседование-неявка": "Из неявки на собес",
};
export const LEAD_SOURCES = choices(LEAD_SOURCE_MAP);

/** What a lead is counted under: a code of the table above, else its source's title. */
export function countedSource({ source, attribution }: Pick<HiringCard, "source" | "attribution">): string {
  return LEAD_SOURCE_MAP[source] ? source : attribution.sourceLabel;
}

export const INTERVIEW_STATUSES = byCode(
  statuses({
    planned: ["Запланировано", "amber"],
    confirmed: ["Подтверждено", "blue"],
    completed: ["Проведено", "green"],
    no_show: ["Не пришёл", "red"],
    cancelled: ["Отменено", "muted"],
  }),
);
