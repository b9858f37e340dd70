// Shows each profile its own navigation. A hidden entry protects nothing: the server tests every request.
import { expose } from "../../lib/globals";
import { PREFS_KEY } from "../../lib/prefs";
import { state } from "../state";
import { applyHiringLockdown, setShown } from "./hiring-lockdown";
import { rightsOf } from "./rights";
import { renderTabBar } from "./tab-bar";
import { renderTabSettings, wireTabSettings } from "./tab-settings";

export const rights = () => rightsOf(state.profile);

export function applyHiringOnlyAccess(): void {
  applyHiringLockdown(rights());
}

/** Shows or hides a screen's entries, and leads a person who may not see it away from it. */
function guard(route: string, entries: string, allowed: boolean, fallback = "summary"): void {
  setShown(entries, allowed);
  if (!allowed && state.route === route) location.hash = fallback;
}

const applyGoalsAccess = () => guard("goals", "#goalsNavItem", false, "team");

function applyRoleMobileNavigation(): void {
  const current = rights();
  const bar = document.querySelector<HTMLElement>(".bottom-tabbar");
  wireTabSettings(rights, applyRoleMobileNavigation);
  renderTabSettings(current);
  if (bar) {
    bar.hidden = current.mobileRole === "employee";
    if (!bar.hidden) renderTabBar(bar, current, state.route);
  }
  // An entry that every profile gets is still none of a recruiter's.
  applyHiringLockdown(current);
}

export function applyScreenAccess(): void {
  const { dir, regional, present, history, integrity, approvals } = rights();
  guard("dir", ".nav-item-dir", dir);
  guard("regional", ".nav-item-regional", regional);
  guard("leaderboard", "#leaderboardNavItem, #leaderboardBetaNavItem", present);
  guard("history", "#historyNavItem", history);
  guard("integrity", "#integrityNavItem", integrity);
  applyGoalsAccess();
  guard("approvals", "#approvalsNavItem, #approvalsTopButton", approvals);
  applyRoleMobileNavigation();
}

addEventListener("tarkel-user-prefs-hydrated", applyRoleMobileNavigation, true);
addEventListener("storage", ({ key }) => key === PREFS_KEY && applyRoleMobileNavigation());

expose({
  canViewApprovals: () => rights().approvals,
  canSeeHistory: () => rights().history,
  canSeeIntegrity: () => rights().integrity,
  canSeeGoals: () => false,
  canApprove: () => rights().approve,
  canSeeAnalytics: () => rights().analytics,
  canUseRecruiting: () => rights().recruiting,
  isAdminUser: () => rights().admin,
  applyGoalsAccess,
  applyRoleMobileNavigation,
});
