import { actingProfile } from "../../../lib/acting-profile";
import { isReadOnlyProfile } from "../../../lib/domain/offline-actor";
import { globals } from "../../../lib/globals";

/** Never while somebody's cabinet is looked at. Without the right nothing may be read: a 403 erases the saved copies. */
export function mayEditAcademy(): boolean {
  const profile = actingProfile();
  if (!profile?.can_manage_users || profile.role === "employee" || isReadOnlyProfile(profile)) return false;
  return !globals.state.portalAs && !new URLSearchParams(location.search).has("as");
}
