/*
 * Maps a domain name to its label and to the function that draws its saved sections, and puts the
 * saved rows of a domain in drawing order. A domain without its own drawing function falls back to
 * the plain listing. The order matters to the drawing functions, which skip records already seen
 * on the desk.
 */
import type { OperationRead } from "../../../../contracts/offline-operations";
import type { SectionForms } from "../desk";
import { academyForms } from "./academy";
import { arenaForms } from "./arena";
import { cityForms } from "./cities";
import { checkForms, financeForms } from "./finance";
import { inventoryForms } from "./inventory";
import { journalForms } from "./journal";
import { listing } from "./listing";
import { broadcastForms, employeeForms, galleryForms, postForms, profileForms } from "./people";
import { dayPlanForms, documentForms, shiftForms, taskForms } from "./plan";

/**
 * Holds more domains than SECTIONS does: "security" and "chat" have a label here but are drawn by
 * the plain listing.
 */
const DOMAIN_LABELS: Readonly<Record<string, string | undefined>> = {
  security: "Доступ и безопасность",
  cities: "Города",
  tasks: "Задачи",
  profile: "Свой профиль",
  broadcasts: "Рассылки",
  finance: "Финансовые предложения",
  shifts: "Смены",
  dayplan: "Командные планы",
  employees: "Сотрудники",
  posts: "Посты",
  inventory: "Инвентарь",
  workday: "Рабочий день",
  documents: "Документы",
  chat: "Чат",
  academy: "Академия",
  arena: "Арена",
  history: "История и расхождения",
  galleries: "Галереи",
};

/**
 * A missing or unknown domain gets the general word for a section, so callers need no check of
 * their own.
 */
export const labelOf = (domain: string | undefined) => DOMAIN_LABELS[domain ?? ""] ?? "Раздел";

/** What each domain shows of a saved section. A domain without an entry lists its rows. */
const SECTIONS: Readonly<Record<string, SectionForms | undefined>> = {
  academy: academyForms,
  arena: arenaForms,
  broadcasts: broadcastForms,
  cities: cityForms,
  dayplan: dayPlanForms,
  documents: documentForms,
  employees: employeeForms,
  finance: financeForms,
  galleries: galleryForms,
  history: journalForms,
  inventory: inventoryForms,
  posts: postForms,
  profile: profileForms,
  shifts: shiftForms,
  tasks: taskForms,
  workday: checkForms,
};

export function showSection(domain: string): SectionForms {
  return SECTIONS[domain] ?? listing();
}

/** Newest first, so that the newest copy of a record is the one that is shown. */
export function inOrder(domain: string, rows: readonly OperationRead[]): OperationRead[] {
  // A row that holds one gallery goes before the other gallery rows whatever its age: saved at 5,
  // it still precedes a list saved at 9. Other domains are sorted by time alone.
  const isGallery = ({ value }: OperationRead) => domain === "galleries" && Boolean(value.gallery);
  // Filtering makes a new array, so the sort leaves the caller's readonly rows untouched. Rows
  // with no domain match an empty domain name.
  return rows
    .filter((row) => (row.domain ?? "") === domain)
    .sort((a, b) => Number(isGallery(b)) - Number(isGallery(a)) || b.savedAt - a.savedAt);
}
