/*
 * Maps routes to the way their screens are read again in the background, and to the elements whose
 * inputs can hold such a reload back. A `reload` passes the caller's context to the screen's own
 * loaders, often with flags added, and returns their result or a promise of it. Where a screen has
 * several loaders, `allApplied` reduces them to one boolean. A mandatory loader that is not there
 * yet gives `undefined`, which does not count as applied.
 */
import type { LiveReload, LiveReloadContext } from "../../contracts/live";
import { globals } from "../../lib/globals";
import { state } from "../state";
import { activeSettingsTab } from "./live-scope";

/** Waits for every read, also after one has failed: none may still be painting when the quiet flag is cleared. */
async function allApplied(mandatory: unknown[], optional: unknown[] = []): Promise<boolean> {
  // Plain values may stand among the promises: `allSettled` treats them as fulfilled, which lets
  // the table pass `true` for a read that is not needed.
  const outcomes = await Promise.allSettled([...mandatory, ...optional]);
  // The outcomes keep the order of the input, so the slice holds just the mandatory reads.
  // Mandatory `[true, undefined]` gives false, while a rejected optional read changes nothing.
  return outcomes.slice(0, mandatory.length).every((read) => read.status === "fulfilled" && read.value === true);
}

function refreshDayPlan(context: LiveReloadContext, surface: string): unknown {
  // The context is spread first, so `surface` and `force` win over fields of the same name in it.
  return globalThis.TarkelDayPlan?.refresh?.({ ...context, surface, force: true });
}

/** The other panes are forms, and a repaint could wipe what an administrator has not saved yet. */
function reloadSettings(context: LiveReloadContext): unknown {
  const quiet = { ...context, quiet: true };
  switch (activeSettingsTab()) {
    case "regs":
      return globals.setupRegAdmin?.(quiet);
    case "users":
      // Where no loader for delegations exists, `?? true` counts that read as applied, so its
      // absence alone does not make the reload fail.
      return allApplied([globals.loadUserGrants(quiet), globals.loadAccessDelegations?.(quiet) ?? true]);
    case "academy":
      return globals.frontendApiFunction("TarkelAcademy", "refreshTeamLive")?.(context);
    default:
      // Nothing is read for the form panes, and `false` tells the caller that nothing was applied.
      return false;
  }
}

interface QuietReload {
  reload: LiveReload;
  /** The elements around the screen's inputs. Without them a focused field anywhere holds the reload. */
  edits?: string;
}

/**
 * One entry for two routes, so its selectors name the fields of both the expenses and the
 * advertising.
 */
const finance: QuietReload = {
  edits: "#expenseBody, #adBody, #expenseForm, #financeColExpense, #financeColAd, #finBetaBoard",
  reload: (context) => globals.loadFinance?.(context),
};

const inventory: QuietReload = {
  edits: "#inventoryPage, #invBetaBoard",
  // Both loaders run whichever of the two routes is open, and both must report `true`.
  reload: (context) => allApplied([globals.loadInventory?.(context), globals.loadEquipment?.(context)]),
};

/** By route. The workday is not among them: the live refresh reads its checks and shifts itself. */
export const QUIET_RELOADS: Readonly<Record<string, QuietReload>> = {
  finance,
  "finance-ad": finance,
  inventory,
  equipment: inventory,
  leads: {
    edits: "#leadsList, #leadsBoard, #leadsBetaBoard, #funnelView",
    // Outside the funnel the comparison itself is `true` and stands for a read already done. In
    // the funnel it is `false`, so `||` goes on to load the funnel, and that read must succeed
    // too.
    reload: (context) =>
      allApplied([globals.loadLeads?.(context), state.leadMode !== "funnel" || globals.loadHiringFunnel?.(context)]),
  },
  interviews: {
    edits: ".interview-board, #interviewList, #interviewForm, #ivBetaBoard",
    reload: (context) => allApplied([globals.loadInterviews?.(true, context), globals.loadLeads?.(context)]),
  },
  recruiting: {
    edits: "#recruitingPage, #interviewForm, #leadForm",
    reload: (context) => globalThis.TarkelHiringCityOverview?.refresh(context),
  },
  dir: {
    edits: "#dirbPartners, #dirbDirExpense, #dirExpenseForm",
    // The day plan is optional: its failure does not spoil the result, yet the reload is not over
    // until it has settled.
    reload: (context) => allApplied([globals.refreshDirLive?.(context)], [refreshDayPlan(context, "director")]),
  },
  regional: {
    edits: "#regionalPage",
    // `quiet` and `force` follow the spread, so the caller's context cannot switch them off. As on
    // the director's screen, the day plan does not decide the result.
    reload: (context) =>
      allApplied(
        [globals.loadRegional({ ...context, quiet: true, force: true })],
        [refreshDayPlan(context, "regional")],
      ),
  },
  summary: {
    edits: "#summaryPage",
    // Only the summary decides the result; the command center beside it is waited for but may
    // fail.
    reload: (context) =>
      allApplied(
        [globals.loadSummary?.(true, context)],
        [globalThis.TarkelNetworkCommandCenter?.refresh("summary", { ...context, force: true })],
      ),
  },
  home: {
    edits: "#homePage",
    reload(context) {
      // For a person with neither right, `!hasLiveBoard` below is `true` and takes the place of
      // the board's read, so only the snapshot decides.
      const hasLiveBoard = state.profile?.is_admin || state.profile?.can_view_all;
      return allApplied([
        !hasLiveBoard || globals.loadLiveBoard?.(true, context),
        globals.refreshHomeLiveSnapshot?.(context),
      ]);
    },
  },
  analysis: {
    edits: "#overviewPage",
    // Two analyses share this route, and only the one that is open is read again.
    reload: (context) =>
      state._ajSeg === "cash-pace" ? globals.loadCashPaceAnalysis?.(true, context) : globals.loadAnalysis?.(context),
  },
  // A reload would rebuild the map under the person who is looking at it.
  points: { edits: "#overviewPage", reload: (context) => state.pointsView !== "map" && globals.loadPoints?.(context) },
  staff: { edits: "#overviewPage", reload: (context) => globals.loadStaffAnalysis?.(context) },
  duels: { edits: "#duelsPage", reload: (context) => globals.loadDuelsWorkspace({ ...context, force: true }) },
  shifts: { edits: ".shiftboard-page", reload: (context) => globals.loadShiftBoard?.(context) },
  leaderboard: { edits: "#leaderboardPage", reload: (context) => globals.loadLeaderboard?.(false, context) },
  tasks: { edits: "#tasksPage", reload: (context) => globals.loadTasks?.({ ...context, silent: true }) },
  posts: { edits: "#postsPage", reload: (context) => globals.loadPosts?.(context) },
  integrity: { edits: "#integrityPage", reload: (context) => globals.refreshIntegrityLive?.(context) },
  documents: {
    edits: "#docsGrid, #docsCitySelect, #docsEmployeeSelect, #docsCategoryInput, #docbSearch, #docbList",
    reload: (context) => globals.loadDocuments({ ...context, force: true }),
  },
  settings: { edits: "#settingsPage", reload: reloadSettings },
  payroll: { reload: (context) => globals.loadPayroll?.(context) },
  team: { reload: (context) => globals.loadTeam?.({ ...context, force: true }) },
  approvals: { reload: (context) => globals.loadApprovals?.(true, { ...context, live: true }) },
  history: { reload: (context) => globals.loadHistory?.(false, context) },
};
