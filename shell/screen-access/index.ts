// Shows each profile its own navigation. A hidden entry protects nothing: the server tests every request.
import type { Bridge } from "../../contracts/bridge";
import type { SignedInProfile } from "../../contracts/profile";
import { PREFS_KEY } from "../../lib/prefs";
import { publish } from "../../lib/publish";
import { applyHiringLockdown, setShown } from "./hiring-lockdown";
import { type MobileRole, type Rights, rightsOf } from "./rights";
import { renderTabBar } from "./tab-bar";
import { renderTabSettings, wireTabSettings } from "./tab-settings";

type AccessBridge = Bridge<"getState"> & { navigate(route: string): void };

let bridge: AccessBridge | undefined;

function rights(profile: SignedInProfile | null | undefined = bridge?.getState().profile): Rights {
  return rightsOf(profile);
}

/** Shows or hides a screen's entries, and leads a person who may not see it away from it. */
function guard(route: string, entries: string, allowed: boolean, fallback = "summary"): void {
  setShown(entries, allowed);
  if (!allowed && bridge?.getState().route === route) bridge.navigate(fallback);
  // An entry that every profile gets is still none of a recruiter's.
  applyHiringOnlyAccess();
}

function applyHiringOnlyAccess(): void {
  applyHiringLockdown(rights());
}

function applyRoleMobileNavigation(): MobileRole {
  const current = rights();
  const bar = document.querySelector<HTMLElement>(".bottom-tabbar");
  wireTabSettings(rights, applyRoleMobileNavigation);
  renderTabSettings(current);
  if (bar) bar.hidden = current.mobileRole === "employee";
  if (bar && !bar.hidden) {
    renderTabBar(bar, current, bridge?.getState().route);
    applyHiringOnlyAccess();
  }
  return current.mobileRole;
}

function followOtherTab({ key }: StorageEvent): void {
  if (key === PREFS_KEY) applyRoleMobileNavigation();
}

const operations = Object.freeze({
  canViewApprovals: () => rights().approvals,
  canSeeDir: () => rights().dir,
  canSeeHistory: () => rights().history,
  canSeeIntegrity: () => rights().integrity,
  canSeeGoals: (): boolean => false,
  canApprove: () => rights().approve,
  canSeeAnalytics: () => rights().analytics,
  isAdminUser: () => rights().admin,

  applyDirAccess: () => guard("dir", ".nav-item-dir", rights().dir),
  applyRegionalAccess() {
    guard("regional", ".nav-item-regional", rights().regional);
    applyRoleMobileNavigation();
  },
  applyLeaderboardAccess: () => guard("leaderboard", "#leaderboardNavItem, #leaderboardBetaNavItem", rights().present),
  applyHistoryAccess: () => guard("history", "#historyNavItem", rights().history),
  applyIntegrityAccess: () => guard("integrity", "#integrityNavItem", rights().integrity),
  applyGoalsAccess: () => guard("goals", "#goalsNavItem", false, "team"),
  applyApprovalsAccess: () => guard("approvals", "#approvalsNavItem, #approvalsTopButton", rights().approvals),
});

function bind(next?: AccessBridge): typeof operations {
  bridge = next;
  addEventListener("tarkel-user-prefs-hydrated", applyRoleMobileNavigation, true);
  addEventListener("storage", followOtherTab);
  return operations;
}

export const screenAccess = publish("TarkelScreenAccess", {
  bind,
  canUseRecruiting: () => rights().recruiting,
  applyHiringOnlyAccess,
  applyRoleMobileNavigation,
});

declare global {
  var TarkelScreenAccess: typeof screenAccess | undefined;
}
