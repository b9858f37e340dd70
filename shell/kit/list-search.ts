/*
 * Connects the search fields of four lists to the shared state and to the functions that draw
 * those lists. `bind` has to come first, since the other steps reach the page, the state and the
 * label maps through the bridge; `wireListSearch` then attaches the listeners. Typing passes
 * through a pause into the state and then into a render, while the clear button skips the pause.
 * Pending timers are shared by the module, so that a reset can cancel them.
 */
import type { Bridge } from "../../contracts/bridge";
import type { Searchable, SearchConfig, SearchScope } from "../../contracts/list-search";
import { asText } from "../../lib/parse";
import { publish } from "../../lib/publish";
import { interviewMatchesSearch, leadMatchesSearch, listSearchEmpty, searchMatch, searchNorm } from "./search-match";

type Labels = Readonly<Record<string, string | undefined>>;
type Render = "renderLeads" | "renderInventory" | "renderTeam" | "renderInterviews";

export interface ListSearchBridge extends Bridge<"getState" | "getDocument">, Record<Render, () => void> {
  getEmployeeLevelMap(): Labels;
  getInventoryCategoryMap(): Labels;
}

/**
 * `bind` checks these names at run time, so a member added to ListSearchBridge has to be added
 * here too.
 */
const BRIDGE_MEMBERS = [
  "getState",
  "getDocument",
  "getEmployeeLevelMap",
  "getInventoryCategoryMap",
  "renderLeads",
  "renderInventory",
  "renderTeam",
  "renderInterviews",
] as const;

/**
 * The scope also forms the state key, which need not match the field's id: "inventory" writes
 * inventorySearch from the field inbSearch.
 */
const LISTS: readonly { scope: SearchScope; inputId: string; render: Render }[] = [
  { scope: "leads", inputId: "leadsSearch", render: "renderLeads" },
  { scope: "inventory", inputId: "inbSearch", render: "renderInventory" },
  { scope: "team", inputId: "teamSearch", render: "renderTeam" },
  { scope: "interviews", inputId: "interviewSearch", render: "renderInterviews" },
];
const TYPING_PAUSE_MS = 150;

let bridge: ListSearchBridge | undefined;
let config: Partial<Record<SearchScope, SearchConfig>> = {};
/**
 * Holds the timers of every function made by `debounce`, including those made by outside callers,
 * so a reset cancels them as well.
 */
const pendingTimers = new Set<number>();
/**
 * Keyed by element, not by id: a field that replaces an old one gets its own listeners, and a
 * removed one can be garbage collected.
 */
const wired = new WeakSet<Element>();

function bind(next: ListSearchBridge): typeof operations {
  // Runs before anything is assigned, so a failed bind leaves the earlier bridge and config in
  // force.
  const missing = BRIDGE_MEMBERS.find((name) => typeof next?.[name] !== "function");
  if (missing) throw new Error(`TarkelListSearch bridge is missing ${missing}`);
  bridge = next;
  config = {};
  for (const { scope, inputId, render } of LISTS) {
    config[scope] = { inputId, stateKey: `${scope}Search`, render: () => next[render]() };
  }
  return listSearch;
}

function bound(): ListSearchBridge {
  if (!bridge) throw new Error("TarkelListSearch is not bound");
  return bridge;
}

function employeeMatchesSearch(
  employee: Searchable<"full_name" | "phone" | "telegram" | "level_code">,
  query: unknown,
): boolean {
  const levelLabel = bound().getEmployeeLevelMap()[asText(employee.level_code)];
  return searchMatch(query, [employee.full_name, employee.phone, employee.telegram, employee.level_code, levelLabel]);
}

function inventoryMatchesSearch(item: Searchable<"name" | "category" | "serial" | "aliases">, query: unknown): boolean {
  const categoryLabel = bound().getInventoryCategoryMap()[asText(item.category)];
  // Aliases that are not an array are ignored, since spreading a string would search its single
  // characters.
  const aliases: unknown[] = Array.isArray(item.aliases) ? item.aliases : [];
  return searchMatch(query, [item.name, item.category, categoryLabel, item.serial, ...aliases]);
}

/**
 * Runs once, with the latest arguments, after `ms` without a call: with 150, calls at 0 and 100
 * lead to one run at 250.
 */
function debounce<Args extends unknown[]>(run: (...args: Args) => void, ms: number): (...args: Args) => void {
  let timer = 0;
  return (...args) => {
    clearTimeout(timer);
    pendingTimers.delete(timer);
    timer = window.setTimeout(() => {
      // `timer` is still this timer's own id here, because a later call would have cancelled it
      // before storing a new one.
      pendingTimers.delete(timer);
      run(...args);
    }, ms);
    pendingTimers.add(timer);
  };
}

function inputById(id: string): HTMLInputElement | null {
  return bound().getDocument().querySelector(`input#${id}`);
}

function clearButton(scope: SearchScope): HTMLElement | null {
  return bound().getDocument().querySelector(`[data-search-clear="${scope}"]`);
}

function syncSearchClear(scope: SearchScope): void {
  const list = config[scope];
  const button = list && clearButton(scope);
  // Looks at the raw value, so spaces alone show the button although the query they give is empty.
  if (button) button.hidden = !inputById(list.inputId)?.value;
}

function wireListSearch(): void {
  for (const { scope, inputId, render } of LISTS) {
    const input = inputById(inputId);
    // Makes repeated calls harmless and passes over lists whose field is not on the page.
    if (!input || wired.has(input)) continue;
    wired.add(input);

    // Reads the field when it runs, not when the key was pressed. A timer still pending after a
    // click on the clear button thus finds an empty field and cannot bring the old query back.
    const apply = () => {
      bound().getState()[`${scope}Search`] = searchNorm(input.value).trim();
      syncSearchClear(scope);
      bound()[render]();
    };
    const applyAfterPause = debounce(apply, TYPING_PAUSE_MS);
    input.addEventListener("input", () => {
      syncSearchClear(scope);
      applyAfterPause();
    });
    clearButton(scope)?.addEventListener("click", () => {
      input.value = "";
      apply();
      input.focus();
    });
  }
}

/** For a change of city: a query typed just before it must not be applied after it. The caller repaints. */
function resetListSearchInputs(): void {
  const state = bound().getState();
  for (const timer of pendingTimers) clearTimeout(timer);
  pendingTimers.clear();
  for (const { scope, inputId } of LISTS) {
    const input = inputById(inputId);
    if (input) input.value = "";
    // The state is emptied even where the list has no field on the page, so no old query outlives
    // the reset.
    state[`${scope}Search`] = "";
    syncSearchClear(scope);
  }
}

const operations = {
  // A function rather than the value, because `bind` replaces the config object.
  getConfig: () => config,
  searchNorm,
  searchMatch,
  leadMatchesSearch,
  employeeMatchesSearch,
  inventoryMatchesSearch,
  interviewMatchesSearch,
  listSearchEmpty,
  debounce,
  syncSearchClear,
  resetListSearchInputs,
  wireListSearch,
};

export const listSearch = publish("TarkelListSearch", { bind, ...operations });

declare global {
  var TarkelListSearch: typeof listSearch | undefined;
}
