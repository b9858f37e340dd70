// Which sections the phone's tab bar holds. The choice is kept per mobile role in the appearance record.
import { HIRING_ROUTES } from "../../lib/domain/hiring-only";
import { asRecord } from "../../lib/parse";
import { changePrefs, readPrefs } from "../../lib/prefs";
import type { MobileRole, Rights } from "./rights";

/**
 * Fewer usable pins than this count as no choice, and the defaults take over.
 */
export const MOBILE_NAV_MIN_PINS = 2;
/**
 * Longer lists are cut to this length, both when read and when saved.
 */
export const MOBILE_NAV_MAX_PINS = 4;

/**
 * TabRoute is derived from these keys. An entry added here is not offered to a role until its row
 * or the common options name it.
 */
export const MOBILE_NAV_CATALOG = {
  home: { icon: "house", label: "Главная" },
  dir: { icon: "briefcase-business", label: "Дир" },
  regional: { icon: "map-pinned", label: "Регион" },
  approvals: { icon: "badge-check", label: "Одобрения" },
  today: { icon: "layout-dashboard", label: "День" },
  recruiting: { icon: "map-pinned", label: "Города" },
  interviews: { icon: "user-round-search", label: "Найм" },
  leads: { icon: "contact-round", label: "Лиды" },
  hiring: { icon: "flask-conical", label: "Найм БЕТА" },
  duels: { icon: "swords", label: "Арена" },
  shifts: { icon: "calendar-days", label: "Смены" },
  summary: { icon: "gauge", label: "Сводные" },
  finance: { icon: "wallet", label: "Расход" },
  tasks: { icon: "list-checks", label: "Задачи" },
  team: { icon: "users", label: "Сотрудники" },
  galleries: { icon: "images", label: "Галереи" },
  chats: { icon: "messages-square", label: "Чаты" },
};

export type TabRoute = keyof typeof MOBILE_NAV_CATALOG;

interface RoleRow {
  /** In the order of the settings list. */
  options: readonly TabRoute[];
  /**
   * Rights apply to these too; if fewer than two remain, the first offered routes are used
   * instead.
   */
  defaults: readonly TabRoute[];
}

/**
 * Shared by manager and employee, though the employee's bar stays hidden.
 */
const MANAGER: RoleRow = {
  options: ["today", "interviews", "hiring", "shifts", "tasks", "home", "summary", "duels", "finance", "team"],
  defaults: ["today", "shifts", "tasks"],
};

const ROLE_ROWS: Record<MobileRole, RoleRow> = {
  recruiter: { options: ["recruiting", "interviews", "leads"], defaults: ["recruiting", "interviews", "leads"] },
  chief: {
    options: [
      "home",
      "dir",
      "regional",
      "approvals",
      "today",
      "interviews",
      "hiring",
      "duels",
      "shifts",
      "summary",
      "finance",
      "tasks",
      "team",
    ],
    defaults: ["home", "dir", "approvals"],
  },
  admin: {
    options: ["today", "interviews", "hiring", "tasks", "summary", "home", "duels", "shifts", "finance", "team"],
    defaults: ["today", "tasks", "summary"],
  },
  regional: {
    options: [
      "regional",
      "tasks",
      "shifts",
      "home",
      "today",
      "interviews",
      "hiring",
      "summary",
      "duels",
      "finance",
      "team",
    ],
    defaults: ["regional", "tasks", "shifts"],
  },
  manager: MANAGER,
  employee: MANAGER,
};

/** Offered to every role after its own row, as far as its rights go. */
const COMMON_OPTIONS: readonly TabRoute[] = ["galleries", "recruiting", "chats"];
/**
 * Has no minimum: rights may shorten it, and nothing fills the gaps.
 */
const MOBILE_NAV_CLASSIC: readonly TabRoute[] = ["today", "duels", "shifts", "summary", "finance"];

/**
 * The four guarded names are both routes and flags of Rights, so `rights[route]` gives the answer;
 * a new guarded route needs a flag of the same name. A hiring-only profile is judged by
 * HIRING_ROUTES before any flag.
 */
function mayAppear(rights: Rights, route: TabRoute): boolean {
  if (rights.hiringOnly) return HIRING_ROUTES.includes(route);
  const isGuarded = route === "recruiting" || route === "dir" || route === "regional" || route === "approvals";
  return isGuarded ? rights[route] : rights.inShell;
}

export function offeredRoutes(rights: Rights, role = rights.mobileRole): TabRoute[] {
  // The Set keeps the first place of a repeated route: recruiting stands in the recruiter's own
  // row and again in the common options.
  const routes = [...new Set([...ROLE_ROWS[role].options, ...COMMON_OPTIONS])];
  // In the manager's row home has index 5, so regional goes in at 6. Without home, indexOf gives
  // -1 and it goes to the front. The filter below decides whether it stays.
  if (!routes.includes("regional")) routes.splice(routes.indexOf("home") + 1, 0, "regional");
  return routes.filter((route) => mayAppear(rights, route));
}

export function classicRoutes(rights: Rights): TabRoute[] {
  return MOBILE_NAV_CLASSIC.filter((route) => mayAppear(rights, route));
}

/** The first four different routes that the role may pin, or nothing when too few of them remain. */
function usablePins(rights: Rights, role: MobileRole, wanted: unknown): TabRoute[] | undefined {
  const offered = offeredRoutes(rights, role);
  // The input may be anything, so what is not an array counts as empty. Matching against the
  // offered routes drops foreign values. The cut comes last, so that useless entries take no
  // place: team, team, dir, null, finance leaves a manager team and finance.
  const pins = [...new Set(Array.isArray(wanted) ? wanted : [])]
    .flatMap((entry) => offered.filter((route) => route === entry))
    .slice(0, MOBILE_NAV_MAX_PINS);
  return pins.length >= MOBILE_NAV_MIN_PINS ? pins : undefined;
}

function defaultRoutes(rights: Rights, role: MobileRole): TabRoute[] {
  // The defaults pass the same test as a person's own pins, since rights may leave too few of
  // them.
  return (
    usablePins(rights, role, ROLE_ROWS[role].defaults) ?? offeredRoutes(rights, role).slice(0, MOBILE_NAV_MAX_PINS)
  );
}

export function pinnedRoutes(rights: Rights, role = rights.mobileRole): TabRoute[] {
  // Stored pins are tested against the present rights at each call. A pin whose right is gone is
  // left out here but not erased from the record.
  return usablePins(rights, role, asRecord(readPrefs().mobileNavPins)[role]) ?? defaultRoutes(rights, role);
}

export function barMode(role: MobileRole): "custom" | "classic" {
  // Any stored value other than "classic" means custom, and a recruiter has the custom bar
  // whatever is stored.
  return role !== "recruiter" && asRecord(readPrefs().mobileNavModeByRole)[role] === "classic" ? "classic" : "custom";
}

/** `undefined` removes the role's entry, and the field with its last entry. */
function storeForRole(field: "mobileNavPins" | "mobileNavModeByRole", role: MobileRole, value: unknown): boolean {
  // The copy keeps the other roles' choices. A removed role stays as a key with the value
  // undefined, so the values are tested and not the number of keys.
  const byRole = { ...asRecord(readPrefs()[field]), [role]: value };
  return changePrefs({ [field]: Object.values(byRole).some((entry) => entry !== undefined) ? byRole : undefined });
}

export function saveBarMode(mode: string, role: MobileRole): boolean {
  // An unknown mode and the employee role are refused before the record is touched.
  if ((mode !== "custom" && mode !== "classic") || role === "employee") return false;
  return storeForRole("mobileNavModeByRole", role, mode);
}

export function savePins(rights: Rights, routes: unknown, role = rights.mobileRole): boolean {
  // Stores the filtered list, not the one passed in. With fewer than two usable pins the stored
  // choice stays as it was and the answer is false.
  const pins = usablePins(rights, role, routes);
  return pins !== undefined && storeForRole("mobileNavPins", role, pins);
}

export function resetPins(rights: Rights, role = rights.mobileRole): TabRoute[] {
  // Clears the pins and the mode of this role alone, then answers with the defaults that its
  // rights allow.
  storeForRole("mobileNavPins", role, undefined);
  storeForRole("mobileNavModeByRole", role, undefined);
  return defaultRoutes(rights, role);
}
