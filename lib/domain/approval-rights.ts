import type { SignedInProfile } from "../../contracts/profile";
import { asRecord } from "../parse";
import { isReadOnlyProfile } from "./offline-actor";

/**
 * Who decides what colleagues propose: bonuses and posts. An observer's profile lists every city, and so would pass for
 * a regional manager.
 */
export function canApproveBonus(profile: SignedInProfile | null): boolean {
  if (!profile || isReadOnlyProfile(profile)) return false;
  const temporary = [asRecord(profile).temporary_cities].flat();
  const permanent = (profile.cities ?? []).filter((code) => !temporary.includes(code));
  return Boolean(profile.can_approve || profile.is_admin) || permanent.length >= 2;
}
