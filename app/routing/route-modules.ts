import type { StillCurrent } from "../../contracts/globals/shell";
import { expose, globals } from "../../lib/globals";
import { isBuilt } from "../../lib/net/module-files";
import { door } from "../door";

/** The modules that each route waits for, by their names in the manifest. One that is not built counts as ready. */
const ROUTE_MODULES: Readonly<Record<string, readonly string[]>> = {
  home: ["home"],
  today: ["workday-screen", "workday-checks"],
  duels: ["workday-screen", "workday-checks"],
  summary: ["summary-screen"],
  finance: ["expenses-screen"],
  "finance-ad": ["expenses-screen"],
  payroll: ["payroll-screen"],
  approvals: ["approvals-screen"],
  history: ["audit-history"],
  team: ["team"],
  posts: ["posts"],
  tasks: ["tasks"],
  settings: ["settings-tabs", "access-admin", "account-security", "profile-editor", "layout-editor"],
  dir: ["director-cockpit", "director-view", "director-finance"],
  inventory: ["inventory"],
  equipment: ["inventory"],
  documents: ["documents"],
  analysis: ["analytics", "analytics-points-staff"],
  points: ["analytics", "analytics-points-staff"],
  staff: ["analytics", "analytics-points-staff"],
  recruiting: ["hiring"],
  interviews: ["hiring"],
  leads: ["hiring"],
  hiring: ["hiring-v2"],
  regional: ["regional-screen"],
  galleries: ["galleries-screen"],
  chats: ["team-chat"],
};

/** The modules that the controller loads itself; every other one is brought in by its block. */
const OWN_LOADERS: Readonly<Record<string, () => Promise<unknown>>> = {
  "hiring-v2": () => globals.ensureHiringV2Module(),
  "regional-screen": () => globals.loadRegionalScreenModule(),
  "galleries-screen": () => globals.loadGalleriesScreenModule(),
  "team-chat": () => globals.loadTeamChatModule(),
};

/** "announced": missing, and its block has already told the person so. */
type Outcome = "ready" | "missing" | "announced";

async function loadModule(file: string): Promise<Outcome> {
  const block = globalThis.TarkelBridgeRuntime?.loaderOf(file);
  const load = OWN_LOADERS[file] ?? block?.load;
  if (!load) throw new Error(`no block links the module ${file}`);
  if (await load()) return "ready";
  return block?.announcesFailure ? "announced" : "missing";
}

async function loadEverything(route: string): Promise<Outcome[]> {
  return Promise.all<Outcome>([
    door.loadRoute(route).then(() => "ready"),
    globals.ensureRouteStyles(route).then(() => "ready"),
    globals.ensureRouteLeafModule(route).then((leaf) => (leaf ? "ready" : "missing")),
    ...(ROUTE_MODULES[route] ?? []).filter(isBuilt).map(loadModule),
  ]);
}

async function ensureRouteModules(route: string, isWanted: StillCurrent = () => true): Promise<boolean> {
  const outcomes = await loadEverything(route).catch((error): Outcome[] => {
    console.error(`[router] failed to load route module: ${route}`, error);
    return ["missing"];
  });
  if (outcomes.every((outcome) => outcome === "ready")) return true;
  if (isWanted() && !outcomes.includes("announced")) {
    const title = route === "today" ? globals.currentCityTitle() : (globals.ROUTES[route]?.title ?? route);
    globals.showToast(`Не удалось открыть раздел «${title}». Проверь соединение и повтори.`, "error");
  }
  return false;
}

export function startRouteAssets(): void {
  if (!globalThis.TarkelRouteAssets) throw new Error("The route assets did not load");
  expose(globalThis.TarkelRouteAssets.create());
}

expose({ ensureRouteModules });
