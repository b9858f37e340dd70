/** What needs somebody's decision or help, whatever else a notification says of itself. */
export const ACTIVE_NOTIF_KINDS: readonly string[] = [
  "lead",
  "expense_pending",
  "interview",
  "plan_below",
  "check_alert",
];
