/*
 * Chooses the name of a notification's icon from its entity id or its kind, with a bell for kinds
 * that the table lacks.
 */
import type { NotificationItem } from "../../contracts/notifications";

/** Also for the settings' grid of kinds. */
const NOTIF_ICONS: Readonly<Record<string, string>> = {
  lead: "user-plus",
  interview: "calendar-clock",
  expense_pending: "receipt",
  shift_closed: "calendar-check",
  plan_below: "trending-down",
  bonus: "gift",
  goal: "target",
  hr: "cake",
  info: "bell",
  check_alert: "siren",
  check: "wallet",
  digest: "timer",
  app_update: "download-cloud",
  problem_report: "bug",
  system_observability: "shield-alert",
};

/**
 * The "reg:" prefix is tested first, so a registration has the same icon whatever its kind.
 */
export function iconOf({ kind, entityId }: Pick<NotificationItem, "kind" | "entityId">): string {
  return entityId.startsWith("reg:") ? "user-plus" : (NOTIF_ICONS[kind] ?? "bell");
}
