/*
 * Team editing needs a profile, and one that is not read-only.
 */
import type { Host } from "../../contracts/host";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";

export function mayEditTeam({ state: { profile } }: Host): boolean {
  return profile !== null && !isReadOnlyProfile(profile);
}
