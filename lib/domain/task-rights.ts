import type { AppState } from "../../contracts/state";
import { isHiringOnly } from "./hiring-only";
import { isReadOnlyProfile } from "./offline-actor";

/** Who may give tasks: what offers it anywhere asks this one rule. The server judges again. */
export function mayGiveTasks({ profile, portalMode }: Pick<AppState, "profile" | "portalMode">): boolean {
  if (!profile || portalMode || profile.role === "employee" || isHiringOnly(profile)) return false;
  if (isReadOnlyProfile(profile)) return false;
  return Boolean(profile.can_manage_users || profile.is_admin || profile.cities?.length);
}
