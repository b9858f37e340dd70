import { isEntryField } from "../../lib/dom/dom";
import { hasExpenseInFlight } from "../../lib/domain/expense-writes";
import { globals } from "../../lib/globals";
import { state } from "../state";

/** Where the attendance panel stands on the page, and when its question may interrupt. */

const HOST = "data-hiring-attendance-host";

export function attendanceHosts(): NodeListOf<HTMLElement> {
  return document.querySelectorAll<HTMLElement>(`[${HOST}]`);
}

export function isInsideAttendance(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(".ha-duty, .ha-dialog") !== null;
}

/** Who manages all accounts assigns the duty elsewhere; a regional manager does it beside their own team's access. */
function settingsHost(): HTMLElement | null {
  const onUsersTab = document.querySelector('#settingsPage .settings-tab.is-active[data-page-tab="users"]');
  const sectionShown = document.querySelector("#teamAccessRegionalSection:not([hidden])");
  return onUsersTab && sectionShown && !state.profile?.can_manage_users
    ? document.getElementById("teamAccessRegionalHost")
    : null;
}

function hiringListHost(): HTMLElement | null {
  const page = document.querySelector(`#${CSS.escape(state.route)}Page:not([hidden])`);
  const existing = page?.querySelector<HTMLElement>(`[${HOST}]`);
  if (!page || existing) return existing ?? null;
  const host = document.createElement("div");
  host.setAttribute(HOST, "1");
  const toolbar = page.querySelector(".section-toolbar");
  if (toolbar) toolbar.before(host);
  else page.prepend(host);
  return host;
}

export function hiringAttendancePanelHost(): HTMLElement | null {
  const onHiringList = state.route === "interviews" || state.route === "leads";
  const host = state.route === "settings" ? settingsHost() : onHiringList ? hiringListHost() : null;
  for (const other of attendanceHosts()) other.hidden = other !== host;
  return host;
}

/** Never over money that is being typed or saved. */
export function hiringAttendanceSafeToOpen(): boolean {
  const focused = document.activeElement;
  if (isEntryField(focused) && !isInsideAttendance(focused)) return false;
  return !hasExpenseInFlight() && !globals.hasPendingWorkdayWrites();
}
