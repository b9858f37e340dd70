/*
 * Builds the rows that the palette offers and gives them one shape, with the work to do held in
 * each row's run callback. One builder joins screens, cities and actions, in that order, from the
 * state at the moment of the call. Another turns a record found by the server into a row. Labels
 * are shown, while the Latin words in keys serve the matcher when the label itself does not match.
 */
import type { SearchResult } from "../../contracts/search";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { setCurrentCity } from "../city-shell/city-change";
import { currentCity } from "../city-shell/current-city";
import { i18n } from "../kit/i18n";
import { isReadOnly } from "../observer-mode";
import { state } from "../state";
import { transliterateRu } from "./fuzzy";
import { navigateRoute, openNavItems, openSearchResult, searchList } from "./navigation";

/** One row of the palette. */
export interface PaletteItem {
  /**
   * Rows of one group must stand next to each other: the markup prints a title wherever the group
   * differs from the row before.
   */
  group: string;
  /** As it is shown: already translated, or a name that never is. */
  label: string;
  icon: string;
  /**
   * Second line under the label. An empty string leaves that line out.
   */
  sub?: string;
  /** The open screen, the current city. */
  current?: boolean;
  /** The key cap at the row's end: a hotkey, or a record's city. */
  meta?: string;
  run(): unknown;
}

/**
 * The id carries a prefix by kind, nav:, city: or act:, so a screen and an action for the same
 * word do not collide.
 */
export interface Command extends PaletteItem {
  id: string;
  /** Further words that find it. */
  keys: string;
}

/**
 * Table form of an action. The group, the id prefix and the translated label are added in
 * buildCommands.
 */
type Action = Pick<Command, "id" | "label" | "icon" | "keys" | "run">;

/**
 * Keyed by the result's type. A type that is not listed here falls back to «Прочее» in
 * contentToItem.
 */
const CONTENT_META = new Map([
  ["employee", { group: "Сотрудники", icon: "user-round" }],
  ["shift", { group: "Смены", icon: "calendar-days" }],
  ["expense", { group: "Расходы", icon: "banknote" }],
  ["lead", { group: "Лиды", icon: "filter" }],
  ["audit", { group: "История", icon: "history" }],
]);

/**
 * The dialog opens only when navigateRoute returns something truthy. The globals are read inside
 * the callback, when the row is run, so they need not be set when the table is built.
 */
function goAndOpen(route: string, openDialog: () => unknown): () => unknown {
  return () => navigateRoute(route) && openDialog();
}

// biome-ignore format: a table
const CREATIONS: readonly Action[] = [
  { id: "lead", label: "Новый лид", icon: "user-plus", keys: "novyy lid new lead sozdat dobavit naym",
    run: goAndOpen("leads", () => globals.openLeadDialog?.()) },
  { id: "interview", label: "Новое собеседование", icon: "calendar-plus", keys: "novoe sobesedovanie new interview sozdat dobavit",
    run: goAndOpen("interviews", () => globals.openInterviewDialog()) },
  { id: "expense", label: "Новый расход", icon: "banknote", keys: "novyy rashod new expense sozdat dobavit dengi",
    run: goAndOpen("finance", () => globals.openExpenseDialog("expense")) },
  { id: "income", label: "Новый сбор (доход)", icon: "trending-up", keys: "novyy sbor dohod income postuplenie",
    // Takings are entered in the workday's shifts.
    run: () => navigateRoute("today") },
  { id: "inventory", label: "Новая позиция инвентаря", icon: "package-plus", keys: "novaya poziciya inventar inventory new sozdat dobavit sklad",
    run: goAndOpen("inventory", () => globals.openInventoryDialog?.()) },
  { id: "employee", label: "Новый сотрудник", icon: "user-round-plus", keys: "novyy sotrudnik new employee sozdat dobavit komanda",
    run: goAndOpen("team", () => globals.openEmployeeDialog()) },
];

// biome-ignore format: a table
const SEARCHES: readonly Action[] = [
  { id: "find-employee", label: "Найти сотрудника", icon: "search", keys: "nayti sotrudnika find employee poisk komanda",
    run: () => searchList("team") },
  { id: "find-lead", label: "Найти лид", icon: "search", keys: "nayti lid find lead poisk",
    run: () => searchList("leads") },
  { id: "find-inventory", label: "Найти позицию инвентаря", icon: "search", keys: "nayti poziciyu inventory find poisk sklad",
    run: () => searchList("inventory") },
];

/** People type what they read, and a label with marked letters is no longer a text that the page can translate. */
function translated(label: string): string {
  return i18n.translate(label);
}

function screenCommands(): Command[] {
  // A letter makes the key cap: "t" gives "g t", the chord that the global hotkeys listen for.
  return openNavItems().map(({ route, label, icon, keys, letter }) => {
    const current = route === state.route;
    return {
      id: `nav:${route}`,
      group: "Переход",
      label: translated(label),
      sub: current ? "Текущий экран" : "",
      icon,
      keys: `${keys} ekran screen perehod goto`,
      current,
      meta: letter && `g ${letter}`,
      run: () => navigateRoute(route),
    };
  });
}

function cityCommands(): Command[] {
  // The code stands in for a title only when the title is undefined. A title like «Казань» adds
  // "kazan" to the search words.
  return state.cities.map(({ code, title = code }) => {
    const current = code === currentCity();
    return {
      id: `city:${code}`,
      group: "Город",
      label: title,
      sub: current ? "Текущий город" : "Переключить город",
      icon: "map-pin",
      keys: `gorod city ${code} ${transliterateRu(title)}`,
      current,
      run: () => setCurrentCity(code),
    };
  });
}

/** Built for every paint, so rights, cities and the open screen are always the present ones. */
export function buildCommands(showHotkeys: () => unknown): Command[] {
  const keys = "goryachie klavishi hotkeys keyboard shortcuts pomosh help";
  const help: Action = { id: "hotkeys", label: "Показать горячие клавиши", icon: "keyboard", keys, run: showHotkeys };
  // Read-only mode drops the creating actions. The searches and the hotkey help stay.
  const creations = isReadOnly() ? [] : CREATIONS;
  // The spread comes first so that the new id, group and label win: "lead" becomes "act:lead". The
  // rows are copies, so the tables keep their source labels for the next build.
  const actions = [...creations, ...SEARCHES, help].map((action) => ({
    ...action,
    id: `act:${action.id}`,
    group: "Действие",
    label: translated(action.label),
  }));
  return [...screenCommands(), ...cityCommands(), ...actions];
}

/**
 * Passes text fields through asText, because the result comes from the server.
 */
export function contentToItem(result: SearchResult): PaletteItem {
  // A city that is not in the state's list is shown by the code that the result carries.
  const city = state.cities.find(({ code }) => code === result.city);
  return {
    ...(CONTENT_META.get(asText(result.type)) ?? { group: "Прочее", icon: "circle" }),
    label: asText(result.label),
    sub: asText(result.sublabel),
    meta: city?.title ?? asText(result.city),
    run: () => openSearchResult(result),
  };
}
