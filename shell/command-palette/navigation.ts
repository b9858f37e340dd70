import type { RevealTarget } from "../../contracts/screen";
import type { SearchResult } from "../../contracts/search";
import { asText } from "../../lib/parse";
import { openBusinessDate } from "../business-date";
import { setCurrentCity } from "../city-shell/city-change";
import { currentCity } from "../city-shell/current-city";
import { waitForLatestRoute } from "../routing/router";
import { visits } from "../routing/visits";
import { rights } from "../screen-access";
import type { Rights } from "../screen-access/rights";
import { state } from "../state";

export interface NavItem {
  route: string;
  label: string;
  icon: string;
  keys: string;
  /** Its hotkey after "g". */
  letter?: string;
  /** The right that it needs. */
  right?: keyof Rights;
}

// biome-ignore format: a table
const NAV_ITEMS: readonly NavItem[] = [
  { route: "summary", label: "Сводные", icon: "gauge", letter: "s", keys: "svodnye summary overview obzor" },
  { route: "today", label: "Рабочий день", icon: "layout-dashboard", letter: "d", keys: "rabochiy den today work day vyhod" },
  { route: "shifts", label: "Смены", icon: "calendar-days", letter: "h", keys: "smeny shifts grafik" },
  { route: "finance", label: "Расходы", icon: "wallet-cards", letter: "f", keys: "finansy finance rashody dengi raskhody финансы" },
  { route: "payroll", label: "Зарплата", icon: "badge-russian-ruble", letter: "z", keys: "zarplata payroll zp salary" },
  { route: "leads", label: "Лиды", icon: "filter", letter: "l", keys: "lidy leads naym" },
  { route: "interviews", label: "Собеседования", icon: "messages-square", letter: "i", keys: "sobesedovaniya interviews naym" },
  { route: "team", label: "Сотрудники", icon: "users", letter: "t", keys: "sotrudniki team komanda employees" },
  { route: "inventory", label: "Инвентаризация", icon: "package", letter: "v", keys: "inventarizaciya inventory sklad" },
  { route: "analysis", label: "Анализ", icon: "chart-no-axes-combined", letter: "a", keys: "analiz analysis pokazateli" },
  { route: "points", label: "Точки", icon: "map-pin", letter: "p", keys: "tochki points" },
  { route: "approvals", label: "Одобрения", icon: "badge-check", right: "approve", keys: "odobreniya approvals" },
  { route: "dir", label: "Дир", icon: "crown", right: "dir", keys: "dir direkciya pnl owner" },
  { route: "history", label: "История β", icon: "history", right: "history", keys: "istoriya history audit log zhurnal izmeneniya beta" },
];

function isOpen({ right }: NavItem): boolean {
  return !right || rights()[right] === true;
}

export function openNavItems(): NavItem[] {
  return NAV_ITEMS.filter(isOpen);
}

export function navigateRoute(route: string): boolean {
  if (NAV_ITEMS.some((item) => item.route === route && !isOpen(item))) return false;
  location.hash = route;
  return true;
}

/** The router hears of a new address by the event, which often comes after the next frame, and may first have to fetch the screen. */
function onScreen(route: string, step: () => void): void {
  const { hash } = location;
  if (!navigateRoute(route)) return;
  const stepOnceItShows = async () => {
    if ((await waitForLatestRoute()) !== false) step();
  };
  if (location.hash === hash) void stepOnceItShows();
  else addEventListener("hashchange", stepOnceItShows, { once: true });
}

/** Puts the person into the search field of a screen's list; a text is searched for at once. */
export function searchList(route: string, text?: string): void {
  onScreen(route, () => {
    // Not after the screen's first loads, as for a record: the person goes on typing. But a list may hide its field until then.
    void visits.openScreen()?.reveal?.({ kind: "search", text });
    if (!document.activeElement?.matches("input")) void visits.reveal({ kind: "search" });
  });
}

function openWorkDayAt(date: string, shiftId: number | string | undefined): void {
  onScreen("today", async () => {
    if ((await openBusinessDate(date)) && shiftId) void visits.reveal({ kind: "shift", id: shiftId });
  });
}

function openRecord(route: string, record: RevealTarget): void {
  onScreen(route, () => void visits.reveal(record));
}

/** The switch is awaited: it empties the lists' searches, and an unsaved workday can refuse it. */
export async function openSearchResult({ city, label, route, target }: SearchResult): Promise<void> {
  const isElsewhere = city !== currentCity() && state.cities.some(({ code }) => code === city);
  if (city && isElsewhere && !(await setCurrentCity(city))) return;

  if (target?.kind === "employee") searchList("team", asText(label));
  else if (target?.kind === "lead") searchList("leads", asText(label));
  else if (target?.kind === "work-day" && target.date) openWorkDayAt(target.date, target.id);
  else if (target?.kind === "work-day") navigateRoute("today");
  else if (target?.kind === "task" && target.id) openRecord("tasks", { kind: "task", id: target.id });
  else if (target?.kind === "expense") openRecord(route || "finance", { ...target, kind: "expense" });
  else navigateRoute(route || "summary");
}
