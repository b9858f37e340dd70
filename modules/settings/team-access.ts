// A link from another screen to a city's people.
import type { TeamAccessContext, TeamAccessHost, TeamAccessIntent } from "../../contracts/team-access";
import { administersAccess } from "../../lib/domain/account-roles";
import { hasExpenseInFlight } from "../../lib/domain/expense-writes";
import { globals } from "../../lib/globals";
import { currentAuthority } from "../../lib/net/authority";
import type { AccessAdmin } from "./access-admin";
import { prepareHiringSection } from "./hiring-section";
import type { SettingsTabs } from "./settings-tabs";

/**
 * Names who is acting, for comparing before and after a wait. Account 42 in session `s` gives
 * `["a:42","s"]`, so another person or another session changes the key; without a profile it is
 * empty.
 */
function getTeamAccessContext(): TeamAccessContext {
  const { profile } = globals.state;
  const { sessionKey, scopeKey, permissionsFresh } = currentAuthority();
  const account = profile?.accountId || profile?.aid;
  const principal = account ? `a:${account}` : profile?.actorRef || `tg:${profile?.id || profile?.uid || ""}`;
  return {
    actorKey: profile ? JSON.stringify([principal, sessionKey]) : "",
    scopeKey,
    permissionsFresh: permissionsFresh && !profile?.disabled,
  };
}

/** A caller may have changed only the fragment; it is the router that admits the route. */
async function settleTeamAccessSettingsRoute(): Promise<boolean> {
  // The query is cut off, so `#settings?x=1` counts as well.
  const isAsked = () => location.hash.slice(1).split("?")[0] === "settings";
  if (!isAsked()) return false;
  const page = document.getElementById("settingsPage");
  const isShown = () => globals.state.route === "settings" && page?.hidden === false;
  if (!isShown()) await globals.applyRoute();
  await globals.waitForLatestRoute();
  // Both are checked again, because the person may have gone elsewhere during the waits.
  return isShown() && isAsked();
}

async function beforeTeamAccessWorkdayLeave(): Promise<boolean> {
  if (hasExpenseInFlight()) {
    globals.showToast("Дождитесь подтверждения текущих расходов.", "warn");
    return false;
  }
  if (globals.state.route !== "today" && !globals.hasPendingWorkdayWrites()) return true;
  try {
    // Only an explicit `true` lets the person leave; a flush that fails or answers nothing holds
    // them.
    return (await globals.flushWorkdayPending()) === true;
  } catch {
    return false;
  }
}

export const TEAM_ACCESS: TeamAccessHost = {
  getTeamAccessContext,
  currentTeamAccessCity: () => globals.currentCity(),
  // Another choice may have overtaken this one during the wait, so the current city is compared
  // too.
  selectTeamAccessCity: async (code) => (await globals.selectCity(code)) === true && globals.currentCity() === code,
  settleTeamAccessSettingsRoute,
  beforeTeamAccessWorkdayLeave,
};

/**
 * Its `false` lets it end a chain of `||` and stop the link with a message.
 */
function refuse(): false {
  globals.showToast("Этот раздел недоступен в текущем режиме доступа", "error");
  return false;
}

export function createTeamAccessLinks(access: AccessAdmin, tabs: SettingsTabs) {
  let queue: Promise<unknown> = Promise.resolve();

  /** Each step stops the link as soon as the person or their rights change. */
  async function open(code: string, intent: TeamAccessIntent): Promise<boolean> {
    const { profile, cities } = globals.state;
    const context = getTeamAccessContext();
    const administers = administersAccess(profile);
    // A regional manager has nothing here but the hiring section.
    const mayEnter = administers || intent.section === "hiring";
    if (!mayEnter || !context.permissionsFresh || !cities.some((city) => city.code === code)) return refuse();
    // The order matters: an open access edit and the day's pending writes are settled before the
    // city changes. `tabs.show` comes before the route is awaited, because from another screen it
    // only notes the tab and sets the fragment. `showCity` needs the settled screen and runs only
    // for those who administer access.
    const steps = [
      access.release,
      beforeTeamAccessWorkdayLeave,
      () => TEAM_ACCESS.selectTeamAccessCity(code),
      async () => administers || (await prepareHiringSection(code)) || refuse(),
      () => tabs.show("users"),
      settleTeamAccessSettingsRoute,
      () => !administers || access.showCity(code, intent),
    ];
    for (const step of steps) {
      if (!(await step())) return false;
      // Compared with the context taken when this link's turn began, not when it was requested.
      const now = getTeamAccessContext();
      if (now.actorKey !== context.actorKey || now.scopeKey !== context.scopeKey) return false;
    }
    return globals.currentCity() === code;
  }

  /** Links run one after another. */
  return async function openTeamAccessCity(code: string, intent: TeamAccessIntent = {}): Promise<boolean> {
    if (!code || code === "all") return false;
    const opened = queue.then(() => open(code, intent));
    // The queue keeps a copy that can't fail, so one broken link does not block the next; the
    // caller still gets the error.
    queue = opened.catch(() => {});
    return opened;
  };
}
