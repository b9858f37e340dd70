import type { AppState } from "../../contracts/state";
import { warnOnFailure } from "../../lib/async";
import type { RouterBridge } from "./router-bridge";

/** What each route starts when it opens, and what it stops when another one does. */

export interface Navigation {
  bridge: RouterBridge;
  route: string;
  epoch: number;
  /** Counts a read among the route's first loads: the live refresh and the restored scroll wait for them. */
  track<Load>(load: Load): Load;
}

const show = (id: string) => document.getElementById(id)?.removeAttribute("hidden");

export function dayBoardMayShow(state: Pick<AppState, "rangeMode">): boolean {
  return state.rangeMode !== true;
}

/** A painted day always holds a card or its empty state; anything else was painted before the screen was bound. */
function recoverCardWorkday({ bridge, epoch }: Navigation): void {
  if (bridge.routeRenderEpoch !== epoch || !dayBoardMayShow(bridge.state)) return;
  bridge.state.todayBeta = true;
  show("betaBoard");
  const list = document.getElementById("betaList");
  if (list && (!list.childElementCount || list.querySelector("[data-workday-cold-start]"))) {
    warnOnFailure("[workday] cold-start recovery failed", bridge.loadWorkDay);
  }
}

function openWorkday(navigation: Navigation): void {
  const { bridge, track } = navigation;
  if (bridge.state.rangeMode) track(bridge.loadWorkRange());
  Promise.allSettled([track(bridge.loadWorkDay())]).then(() => recoverCardWorkday(navigation));
  bridge.ensureDirectory();
  bridge.setupBandEditor();
  bridge.applyBandPrefs();
}

function openArena({ bridge }: Navigation): void {
  show("workdayDuelSelector");
  show("workdayDuelsPage");
  warnOnFailure("[duels] workspace load failed", () => bridge.loadDuelsWorkspace({ force: false }));
  bridge.ensureDirectory();
}

function openHome({ bridge, track }: Navigation): void {
  const { profile, homeBeta } = bridge.state;
  if (profile?.role !== "employee") track(bridge.loadMyDay());
  if (homeBeta || !profile?.is_admin) track(bridge.loadDashboard());
  bridge.startLiveBoardPoll();
  bridge.renderHomeBeta();
}

function openRecruiting({ bridge, track }: Navigation): void {
  const hiring = (name: string, ...args: unknown[]) => bridge.frontendApiFunction("TarkelHiring", name)?.(...args);
  track(
    globalThis.TarkelHiringCityOverview?.activate({
      getState: () => bridge.state,
      setCity: bridge.setCurrentCity,
      openInterview: (options: unknown) => hiring("openInterviewDialog", null, options),
      openLead: (options: unknown) => hiring("openLeadDialog", null, options),
      markInterview: (item: unknown, status: string, button: unknown) =>
        hiring("saveLegacyInterviewWorkflow", item, { status }, button),
      navigate(target: string) {
        location.hash = target;
      },
    }),
  );
}

/** Personal data, notifications and security load when their own tab opens. */
function openSettings({ bridge, track }: Navigation): void {
  bridge.setupSettingsTabs();
  track(bridge.loadAdminCities());
  warnOnFailure("[settings] users admin failed", bridge.setupUsersAdmin);
  bridge.frontendApiFunction("TarkelAddonProducts", "setupAddonProducts")?.();
  warnOnFailure("[settings] tokens admin failed", bridge.setupTokensAdmin);
  bridge.frontendApiFunction("TarkelSystemStatus", "setupSystemStatus")?.();
  bridge.setupRatesAdmin();
  bridge.frontendApiFunction("TarkelGamificationAdmin", "setupGamifAdmin")?.();
  bridge.setupAcademyAdmin();
  warnOnFailure("[settings] registrations admin failed", bridge.setupRegAdmin);
}

function openFinance({ bridge, route, track }: Navigation): void {
  bridge.applyFinanceView(route);
  track(bridge.loadFinance());
}

function openInventory({ bridge, track }: Navigation): void {
  show("invSectionTabs");
  bridge.setInventorySection("stock");
  if (bridge.state.inventoryBeta) bridge.renderInventoryBeta();
  track(bridge.loadInventory());
  track(bridge.loadEquipment());
}

// A board that paints before its read shows what it already holds instead of an empty screen.
const ON_OPEN: Readonly<Record<string, (navigation: Navigation) => unknown>> = {
  today: openWorkday,
  duels: openArena,
  home: openHome,
  recruiting: openRecruiting,
  settings: openSettings,
  finance: openFinance,
  "finance-ad": openFinance,
  inventory: openInventory,
  equipment: openInventory,
  summary: ({ bridge, track }) => track(bridge.loadSummary()),
  shifts: ({ bridge, track }) => track(bridge.loadShiftBoard()),
  payroll: ({ bridge, track }) => track(bridge.loadPayroll()),
  dir: ({ bridge, track }) => track(bridge.loadDir()),
  regional: ({ bridge, track }) => track(bridge.loadRegional()),
  history: ({ bridge, track }) => track(bridge.loadHistory()),
  integrity: ({ bridge, track }) => track(bridge.loadIntegrityCenter()),
  posts: ({ bridge, track }) => track(bridge.loadPosts()),
  galleries: ({ bridge }) => bridge.activateGalleries(),
  chats: () => globalThis.TarkelTeamChat?.activate(document.getElementById("teamChatRoot")),
  hiring: () => warnOnFailure("[hiring-v2] activation failed", () => globalThis.TarkelHiringV2?.activate()),
  interviews({ bridge, track }) {
    bridge.state.interviewsBeta = true;
    track(bridge.loadInterviews());
  },
  leads({ bridge, track }) {
    bridge.state.leadsBeta = true;
    track(bridge.loadLeads());
  },
  leaderboard({ bridge, track }) {
    bridge.renderLeaderboardBeta();
    track(bridge.loadLeaderboard(true));
  },
  approvals({ bridge, track }) {
    bridge.renderApprovalsBeta();
    track(bridge.loadApprovals());
  },
  documents({ bridge, track }) {
    if (bridge.state.documentsBeta) bridge.renderDocumentsBeta();
    track(bridge.loadDocuments());
  },
  tasks({ bridge, track }) {
    globalThis.TarkelTasksWorkspace?.activate();
    track(bridge.loadTasks());
  },
  team({ bridge, epoch, track }) {
    if (bridge.state.teamBeta) bridge.renderTeamBeta();
    track(bridge.loadTeam({ navigationEpoch: epoch }));
  },
};

const ON_EVERY_OTHER_ROUTE: Readonly<Record<string, (bridge: RouterBridge) => unknown>> = {
  today: (bridge) => bridge.state.rangeMode && bridge.exitRangeMode(),
  home: (bridge) => bridge.stopLiveBoardPoll(),
  galleries: (bridge) => bridge.deactivateGalleries(),
  interviews: (bridge) => document.querySelector("#interviewDialog[open]") && bridge.closeInterviewDialog(),
  points: (bridge) => [bridge.destroyPointsBetaMap(), bridge.destroyPointsMap()],
  recruiting: () => globalThis.TarkelHiringCityOverview?.deactivate?.(),
  hiring: () => globalThis.TarkelHiringV2?.deactivate?.(),
  chats: () => globalThis.TarkelTeamChat?.deactivate(),
};

const SHARED_LAYOUTS: Readonly<Record<string, string>> = { equipment: "inventory", "finance-ad": "finance" };

function sweepLayout({ bridge, route }: Navigation): void {
  const own = SHARED_LAYOUTS[route] ?? route;
  // A navigation that no click made would otherwise leave another screen's block editor open.
  for (const [key, layout] of Object.entries(bridge.TAB_LAYOUTS)) if (key !== own) layout.rail?.reset();
  bridge.layoutSweep(own);
}

export function runRouteSteps(navigation: Navigation): void {
  const { bridge, route } = navigation;
  for (const [owner, stop] of Object.entries(ON_EVERY_OTHER_ROUTE)) if (owner !== route) stop(bridge);
  warnOnFailure("[router] table columns sweep failed", bridge.sweepTableColumns);
  warnOnFailure("[router] layout sweep failed", () => sweepLayout(navigation));
  if (!bridge.screenOf(route)) ON_OPEN[route]?.(navigation);
}
