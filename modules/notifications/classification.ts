// Under which heading and which filter an entry of the bell stands.
import type { NotificationEntry, NotificationSection, ReadableNotification } from "../../contracts/notifications";
import { ACTIVE_NOTIF_KINDS } from "../../lib/domain/notification-kinds";
import { isObservabilityNotification } from "../../lib/domain/observability";

/**
 * The tuple gives both the filter type and the keys that notificationFilterCounts walks, so a key
 * added here is counted as well.
 */
const NOTIF_FILTER_KEYS = ["all", "actionrequired", "checks", "shiftstart", "shiftend", "expenses", "other"] as const;

export type NotificationFilter = (typeof NOTIF_FILTER_KEYS)[number];
/**
 * The two excluded filters are no categories: "all" takes everything, and "actionrequired" asks
 * for the section instead.
 */
type NotificationCategory = Exclude<NotificationFilter, "all" | "actionrequired">;

/**
 * Keys are lowercase, as notificationCategoryOf lowercases a kind before the lookup. check_alert
 * is absent because its category depends on the entity id.
 */
const CATEGORIES: Readonly<Record<string, NotificationCategory>> = {
  check: "checks",
  shift_started: "shiftstart",
  shift_finished: "shiftend",
  shift_closed: "shiftend",
  expense_pending: "expenses",
  office_rent: "expenses",
};

/** The server's hint can put an entry under «Требует действия», and never takes one out. */
export function notifGroupOf(entry: ReadableNotification): NotificationSection {
  const { kind, group } = entry;
  // This test runs before the one for system kinds, so a kind that begins with system_ still
  // becomes "active" when any of the three conditions holds.
  if (isObservabilityNotification(entry) || group === "active" || ACTIVE_NOTIF_KINDS.includes(kind)) return "active";
  return kind === "app_update" || kind.startsWith("system_") ? "system" : "important";
}

export function notificationCategoryOf(entry: ReadableNotification & { entity_id?: string }): NotificationCategory {
  const kind = entry.kind.trim().toLowerCase();
  // A check_alert with entity id "chkdiff:7" goes to "checks"; with an id of another form it ends
  // as "other". An empty entityId falls through to entity_id.
  const isCheckAlert =
    kind === "check_alert" && /^(check-delivery|chkdiff):/.test(entry.entityId || entry.entity_id || "");
  return entry.deliveryIncident || isCheckAlert ? "checks" : (CATEGORIES[kind] ?? "other");
}

export function notificationMatchesFilter(entry: ReadableNotification, filter: NotificationFilter): boolean {
  if (filter === "all") return true;
  // Section and category are independent, so one entry may match "actionrequired" and a category
  // too. The counts therefore need not add up to "all".
  return filter === "actionrequired" ? notifGroupOf(entry) === "active" : notificationCategoryOf(entry) === filter;
}

export function notificationFilterCounts(entries: readonly ReadableNotification[]): Record<NotificationFilter, number> {
  const count = (filter: NotificationFilter) =>
    entries.filter((entry) => notificationMatchesFilter(entry, filter)).length;
  return Object.fromEntries(NOTIF_FILTER_KEYS.map((key) => [key, count(key)])) as Record<NotificationFilter, number>;
}

/** Each entry counts once, however many notifications it stands for. */
export function actionableUnreadCount(
  entries: readonly (ReadableNotification & Partial<Pick<NotificationEntry, "groupUnread">>)[],
): number {
  // groupUnread, where present, outweighs the read flag: 3 makes the entry count once, 0 leaves it
  // out. The flag decides only for entries without that number.
  return entries.filter((entry) => notifGroupOf(entry) === "active" && (entry.groupUnread ?? (entry.read ? 0 : 1)) > 0)
    .length;
}
