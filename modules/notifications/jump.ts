// Takes a person to what a notification is about.
import type { Host } from "../../contracts/host";
import type { ReadableNotification } from "../../contracts/notifications";
import { cityTimezoneByCode, cityTitleByCode } from "../../lib/domain/city";
import { cityOperationalDateIso, parseTimestamp } from "../../lib/domain/dates";
import { humanizeObservabilityNotification } from "../../lib/domain/observability";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { revealRow } from "../../lib/screen/reveal";
import { targetOf } from "./target";

/** Their content depends on the current city. */
const CITY_ROUTES: readonly string[] = [
  "today",
  "summary",
  "shifts",
  "finance",
  "finance-ad",
  "payroll",
  "leads",
  "interviews",
  "team",
  "inventory",
  "equipment",
  "analysis",
  "points",
];

const SYSTEM_ROUTE = "system";

/** The newest jump alone may change the screen. */
let newest = 0;

export async function jumpTo(host: Host, notification: ReadableNotification): Promise<void> {
  const { state } = host;
  const jump = ++newest;
  const notice = humanizeObservabilityNotification(notification, (code) => cityTitleByCode(state.cities, code));
  if (notice.deliveryIncident) return void (await globals.openCheckDeliveryIncident(notice.deliveryIncident));

  const target = targetOf(notice);
  // The cabinet has no routes: its tasks are a sheet over any tab.
  if (state.portalMode) return void (target.kind === "task" && (await globals.openMyTasksDialog?.(target.id)));

  const named = asText(notice.linkRoute).replace(/^#/, "");
  const hasSystemTab = state.profile?.can_manage_users === true && globals.setupSystemStatus !== undefined;
  if (!named || (named === SYSTEM_ROUTE && !hasSystemTab)) return;
  const route = named === SYSTEM_ROUTE ? "settings" : named;
  const city = asText(notice.city).trim().toLowerCase();
  if (CITY_ROUTES.includes(route) && city !== host.city.code() && state.cities.some(({ code }) => code === city)) {
    // Refused by the open screen, which has said why, or overtaken by a newer choice.
    if (!(await host.city.select(city)) || jump !== newest) return;
  }
  if (route === "today") {
    const moment = parseTimestamp(notice.createdAt) ?? new Date();
    const zone = cityTimezoneByCode(state.cities, host.city.code());
    const date = target.kind === "day" ? asText(target.id) : cityOperationalDateIso(zone, moment);
    if (!(await globals.openBusinessDate(date)) || jump !== newest) return;
  }
  const isShown = await host.reveal(route, named === SYSTEM_ROUTE ? { kind: SYSTEM_ROUTE } : target);
  if (!isShown && jump === newest && state.route === route) revealRow(document.querySelector(".topbar-title"));
}
