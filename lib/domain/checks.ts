import type { CheckSourceMeta } from "../../contracts/checks";
import type { CheckTimeIndex, TimedCheck } from "../../contracts/globals/workday";
import { asText } from "../parse";
import { pluralize } from "../text";

/** The server sends no more of a day. */
export const MOST_CHECKS_LISTED = 1000;

const LEGACY_SOURCE = { code: "legacy", label: "Архив", title: "Старый чек", icon: "history", aliases: ["oldbot"] };

const SOURCES = [
  { code: "telegram", label: "TG", title: "Telegram", icon: "send", aliases: ["zaror_tg", "telegram_bot"] },
  { code: "vk", label: "VK", title: "ВКонтакте", icon: "message-circle", aliases: ["vkontakte"] },
  { code: "manual", label: "CRM", title: "CRM / ручной ввод", icon: "monitor", aliases: ["web", "cabinet", "manager"] },
  { code: "import", label: "Импорт", title: "Импорт", icon: "file-up", aliases: [] },
  LEGACY_SOURCE,
];

export function checkSourceMeta(source: string | null | undefined, sourceLabel?: string | null): CheckSourceMeta {
  const name = (source ?? "").trim().toLowerCase().replaceAll("-", "_");
  const { code, label, title, icon } =
    SOURCES.find((known) => [known.code, ...known.aliases].includes(name)) ?? LEGACY_SOURCE;
  return { code, label, title: sourceLabel || title, icon };
}

export function pluralChecks(count: number): string {
  return pluralize(count, "чек", "чека", "чеков");
}

/** For a check that the server knew already: the next customer may have paid the same. */
export function knownCheckText(amount: string): string {
  return `Чек ${amount} уже был записан. Если это ещё один, внеси его снова`;
}

/**
 * How people's names are compared, wherever one is found by name. A second space between two words is never seen, and hardly
 * anybody types «ё».
 */
export function nameKey(name: string | null | undefined): string {
  return (name ?? "").trim().replace(/\s+/g, " ").toLowerCase().replaceAll("ё", "е");
}

/** Whether a first name or a surname alone may mean that person. */
export function isCalled(fullName: string, name: string): boolean {
  return nameKey(fullName).split(" ").includes(nameKey(name));
}

/** The words by which a name is matched loosely. The server splits names by the same rule. */
export function nameTokens(name: string | null | undefined): Set<string> {
  const words = nameKey(name).split(" ");
  return new Set(words.filter((word) => word.length >= 3));
}

/** "09:05" of a check's time such as "9:05:41"; empty when the text does not begin with a time. */
export function checkClock(time: string | null | undefined): string {
  return /^\d{1,2}:\d\d/.exec((time ?? "").trim())?.[0].padStart(5, "0") ?? "";
}

/** Checks come newest first, so the first one of a photographer is the latest. */
export function latestCheckTimeIndex(items: readonly TimedCheck[]): CheckTimeIndex {
  const byEmployeeId = new Map<string, string>();
  const byName = new Map<string, string>();
  for (const item of items) {
    const clock = checkClock(item.time);
    if (!clock) continue;
    const employeeId = asText(item.employeeId).trim();
    const name = nameKey(item.employeeName);
    if (employeeId && !byEmployeeId.has(employeeId)) byEmployeeId.set(employeeId, clock);
    if (name && !byName.has(name)) byName.set(name, clock);
  }
  return { byEmployeeId, byName };
}

interface Tally {
  takings: number;
  checks: number;
}

/** Whether only checks lie between two reads of a shift, and nobody's correction. Typed takings may have held them already. */
export function isMovedByChecks(before: Tally, now: Tally): boolean {
  const [takings, checks] = [now.takings - before.takings, now.checks - before.checks];
  return takings >= Math.min(0, checks) && takings <= Math.max(0, checks);
}
