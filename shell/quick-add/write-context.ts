/*
 * Derives from the profile and the chosen city who is writing, where, and whether they may.
 * Callers compare two such snapshots around an await.
 */
import type { Host } from "../../contracts/host";
import { isReadOnlyProfile } from "../../lib/domain/offline-actor";

interface WriteContext {
  actor: string;
  city: string;
  /** The person may write in some city. */
  isWritable: boolean;
  /** The person may write in the city that is chosen now. */
  isAllowed: boolean;
}

export function writeContextOf({ state, city }: Pick<Host, "state" | "city">): WriteContext {
  const { profile, portalMode, cities } = state;
  // The first non-empty id counts. Without one the actor is "" and both rights are false.
  const [actor, code] = [String(profile?.id || profile?.uid || profile?.accountId || ""), city.code()];
  const isWriter = profile && actor !== "" && profile.role !== "employee" && !isReadOnlyProfile(profile) && !portalMode;
  const isWritable = Boolean(isWriter && (profile.is_admin || profile.cities?.length));
  // A city without is_active counts as active. Administrators need an active city too.
  const isActive = cities.some((known) => known.code === code && known.is_active !== false);
  const isOwn = Boolean(profile?.is_admin || profile?.cities?.includes(code));
  return { actor, city: code, isWritable, isAllowed: isWritable && isActive && isOwn };
}
