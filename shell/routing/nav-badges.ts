import { paintCount } from "../../lib/dom/count";
import { cityDateIso } from "../../lib/domain/dates";
import { isHiringOnly } from "../../lib/domain/hiring-only";
import { expose, globals } from "../../lib/globals";
import { readJsonSafe, withQuery } from "../../lib/net/api";
import { isCount } from "../../lib/parse";
import { currentCity, currentCityTz } from "../city-shell/current-city";
import { employeeRosterContext, whenRosterIsCleared } from "../directory/roster";
import { captureStay } from "../on-screen";
import { rightsOf } from "../screen-access/rights";
import { accessFacts, state } from "../state";

/** New leads and today's interviews, on the menu's hiring entry. They are secondary: every failure is silent. */

let newestRefresh: object | undefined;
let shownScope = "";

function setNavBadge(id: string, count: number): void {
  paintCount(document.getElementById(id), count);
}

function showCounts(leads: number, interviews: number): void {
  setNavBadge("leadsNavBadge", leads);
  setNavBadge("interviewsNavBadge", interviews);
}

function resetNavBadges(): void {
  newestRefresh = undefined;
  showCounts(0, 0);
}

async function readCounts(city: string, refresh: object): Promise<void> {
  const isSameContext = captureStay();
  if (!isSameContext()) return;
  // Interviews go by the calendar, not by the business date that turns at 08:00.
  const today = () => cityDateIso(currentCityTz());
  const date = today();
  const roster = employeeRosterContext();
  if (!roster.allowed) return;
  // Taking the context may have cleared the roster, and with it this refresh.
  newestRefresh = refresh;

  const response = await fetch(withQuery("/api/nav-counts", { city, date }), { cache: "no-store" });
  if (!response.ok) return;
  const reply = await readJsonSafe(response);
  if (newestRefresh !== refresh || !roster.isCurrent() || currentCity() !== city) return;
  // Somebody who opened another screen meanwhile should not wait five minutes for the next read.
  if (!isSameContext() || today() !== date) return refreshNavBadges();
  const { leadsNew, interviewsToday } = reply;
  if (
    reply.ok === true &&
    reply.city === city &&
    reply.date === date &&
    isCount(leadsNew) &&
    isCount(interviewsToday)
  ) {
    showCounts(leadsNew, interviewsToday);
  }
}

export async function refreshNavBadges(): Promise<void> {
  const { profile, portalMode, bootHalted } = state;
  if (isHiringOnly(profile)) return;
  const refresh = {};
  newestRefresh = refresh;
  const city = currentCity();
  const scope = JSON.stringify([...accessFacts(), city]);
  if (scope !== shownScope) showCounts(0, 0);
  shownScope = scope;
  if (portalMode || bootHalted || !city) return;
  if (rightsOf(profile).approvals) void globals.refreshApprovalsBadge();
  await readCounts(city, refresh).catch(() => {});
}

whenRosterIsCleared(resetNavBadges);
expose({ refreshNavBadges });
