// Takes a person to what a notification is about.
import type { Host } from "../../contracts/host";
import type { ReadableNotification } from "../../contracts/notifications";
import type { RevealTarget } from "../../contracts/screen";
import { cityTimezoneByCode, cityTitleByCode } from "../../lib/domain/city";
import { cityOperationalDateIso, parseTimestamp } from "../../lib/domain/dates";
import { humanizeObservabilityNotification } from "../../lib/domain/observability";
import { globals } from "../../lib/globals";
import { asText } from "../../lib/parse";
import { openRecord } from "../../lib/screen/open-record";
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
  "posts",
];

/**
 * Used both as the route name that a notification carries and as the kind of record to open in the
 * settings.
 */
const SYSTEM_ROUTE = "system";

/** The day that it names, else the one on which it was told. */
function dayOf({ businessDate, createdAt }: ReadableNotification, { kind, id }: RevealTarget, zone: string): string {
  // The notification's own business date comes first, then the id of a "day" target. Empty values
  // fall through to the creation time, read as an operational date in the given zone.
  const named = businessDate || (kind === "day" && asText(id));
  return named || cityOperationalDateIso(zone, parseTimestamp(createdAt) ?? undefined);
}

/**
 * Tries the destinations in order, and the first that applies ends the jump: the delivery
 * incident's dialog, the portal's tasks, then a route. In portal mode a target other than a task
 * opens nothing.
 */
export async function jumpTo(host: Host, notification: ReadableNotification): Promise<void> {
  const { state } = host;
  const notice = humanizeObservabilityNotification(notification, (code) => cityTitleByCode(state.cities, code));
  if (notice.deliveryIncident) return void (await globals.openCheckDeliveryIncident(notice.deliveryIncident));

  const target = targetOf(notice);
  // The cabinet has no routes: its tasks are a sheet over any tab.
  if (state.portalMode) return void (target.kind === "task" && (await globals.openMyTasksDialog(target.id)));

  const named = asText(notice.linkRoute).replace(/^#/, "");
  // Without a route there is nowhere to go. The system route also needs can_manage_users to be
  // exactly true; otherwise the jump ends silently.
  if (!named || (named === SYSTEM_ROUTE && state.profile?.can_manage_users !== true)) return;
  // "#system" has lost its hash above and becomes the route "settings" with a record of kind
  // "system". Other names are used as they are.
  const route = named === SYSTEM_ROUTE ? "settings" : named;
  // For a route outside the list the city stays empty, even if the notification names one.
  const city = CITY_ROUTES.includes(route) ? asText(notice.city).trim().toLowerCase() : "";
  const record = named === SYSTEM_ROUTE ? { kind: SYSTEM_ROUTE } : target;
  const date =
    route === "today" ? dayOf(notice, target, cityTimezoneByCode(state.cities, city || host.city.code())) : "";
  const arrival = await openRecord(host, { route, city, date, record, isDeleted: false });
  // When the record is reported missing, the page's title is revealed in its place.
  if (arrival === "missing") revealRow(document.querySelector(".topbar-title"));
}
