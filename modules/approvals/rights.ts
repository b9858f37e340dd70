// What the screen offers. The server tests every request by itself.
import type { Host } from "../../contracts/host";
import { globals } from "../../lib/globals";

/**
 * Combines the global right to approve with flags of the profile; without a profile every answer
 * is no. An empty city is refused even to an owner.
 */
export function canApproveCity({ state: { profile } }: Host, city: string): boolean {
  if (!city || !globals.canApprove()) return false;
  return Boolean(profile?.is_owner || profile?.is_admin || profile?.can_view_all || profile?.cities?.includes(city));
}

export function canManagePenalties({ state }: Host): boolean {
  return globals.canApprove() && state.profile?.can_manage_users === true;
}

/**
 * Besides managers, a read-only admin qualifies, but only with sight of everything.
 */
export function canViewPenalties(host: Host): boolean {
  const { profile } = host.state;
  return canManagePenalties(host) || (profile?.read_only_admin === true && profile.can_view_all === true);
}
