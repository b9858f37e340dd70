// The composition root of the staff modules. Of them only the list search is built: the others are linked so that
// their ready promises settle, and each brings its own bridge and global names when it comes.
import type { Bridge } from "../../contracts/bridge";
import { html } from "../../lib/dom/html";
import { publish, requireBridge } from "../../lib/publish";
import { callGlobal, forward } from "./bridge";
import { exposeFacades, linkModule } from "./link";

export interface StaffOperationsBridge extends Bridge<"getState" | "escapeHtml"> {
  getEmployeeLevelMap(): Readonly<Record<string, string>>;
  getInventoryCategoryMap(): Readonly<Record<string, string>>;
}

function linkListSearch({ getState, escapeHtml, getEmployeeLevelMap, getInventoryCategoryMap }: StaffOperationsBridge) {
  // The name reaches `callGlobal` only when the module calls the member, so linking needs none of
  // the five painters yet. `void` drops whatever comes back, a promise included.
  const repaint = (name: string) => () => void callGlobal(name);
  const search = linkModule({
    name: "TarkelListSearch",
    file: "list-search",
    load: "start",
    publishReady: true,
    bridge: {
      ...forward("getDocument"),
      getState,
      escapeHtml,
      getEmployeeLevelMap,
      getInventoryCategoryMap,
      renderLeads: repaint("renderLeads"),
      renderInterviews: repaint("renderInterviews"),
      renderInventory: repaint("renderInventory"),
      renderEquipment: repaint("renderEquipment"),
      renderTeam: repaint("renderTeam"),
    },
  });
  // Without the module no query can be typed, so every record passes.
  const passes = () => true;
  exposeFacades("list-search", {
    ...search.effects("syncSearchClear", "resetListSearchInputs", "wireListSearch"),
    ...search.answers({
      // Null and undefined become the empty text and not the words "null" or "undefined"; "ANNA"
      // becomes "anna", and spaces stay as they are.
      searchNorm: (value) => String(value ?? "").toLowerCase(),
      searchMatch: passes,
      leadMatchesSearch: passes,
      employeeMatchesSearch: passes,
      inventoryMatchesSearch: passes,
      interviewMatchesSearch: passes,
      listSearchEmpty: () => html``,
      // Hands back the caller's own function, so until the module answers each call runs at once
      // and none is merged.
      debounce: (run) => run,
    }),
  });
  return search;
}

function linkStaffModules(bridge: StaffOperationsBridge) {
  const atStart = { load: "start", publishReady: true } as const;
  const team = linkModule({ name: "TarkelTeam", file: "team", ...atStart });
  const goals = linkModule({ name: "TarkelEmployeeAnalyticsGoals", file: "employee-analytics-goals", ...atStart });
  // Only the `load` function of this link is handed on below, so binding does not itself call it,
  // unlike the three in `ready`.
  const hiring = linkModule({
    name: "TarkelHiring",
    file: "hiring",
    slot: "HIRING_MODULE",
    load: "use",
    publishReady: true,
  });
  const search = linkListSearch(bridge);
  // The three `load()` calls run while this record is built, so binding is what starts them.
  // Nothing awaits them here: a failure reaches whoever awaits the promise in `ready`.
  return Object.freeze({
    ready: Object.freeze({ team: team.load(), employeeAnalyticsGoals: goals.load(), listSearch: search.load() }),
    getListSearchApi: search.bound,
    ensureHiringModule: hiring.load,
  });
}

let runtime: ReturnType<typeof linkStaffModules> | undefined;

/** A second call answers with the first one's record. */
function bind(bridge: StaffOperationsBridge) {
  // This comes before the check, so the bridge of a later call is neither checked nor used, even
  // if it differs from the first.
  if (runtime) return runtime;
  const members = Object.entries(requireBridge("TarkelStaffOperationsRuntime", bridge));
  // Gathers the names of all members that are not functions, so that one error tells of them
  // together.
  const missing = members.filter(([, member]) => typeof member !== "function").map(([name]) => name);
  if (missing.length) throw new TypeError(`TarkelStaffOperationsRuntime bridge misses: ${missing.join(", ")}`);
  // Set only after the check has passed: a call that threw leaves `runtime` empty, and `bind` can
  // be tried again.
  runtime = linkStaffModules(bridge);
  return runtime;
}

async function ensureHiringModule() {
  // Before `bind` this resolves to undefined and does not reject, so a caller must be ready for no
  // module.
  return runtime?.ensureHiringModule();
}

export const staffOperationsRuntime = publish("TarkelStaffOperationsRuntime", { bind, ensureHiringModule });

declare global {
  var TarkelStaffOperationsRuntime: typeof staffOperationsRuntime | undefined;
}
