import type { SignedInProfile } from "../../contracts/profile";
import { asText } from "../parse";

/** The names under which a person is known offline. Client and server derive them by these same rules. */

export function isAccountId(value: unknown): boolean {
  return /^[0-9a-f]{32}$/.test(asText(value));
}

export function isUserId(value: unknown): boolean {
  return /^[1-9]\d*$/.test(asText(value));
}

export function isPrincipal(value: unknown): boolean {
  return typeof value === "string" && /^(tg:[1-9]\d*|a:[0-9a-f]{32})$/.test(value);
}

/** Whose outbox it is. A photographer is their employee record, whichever way they signed in. */
export function actorRefOf(profile: SignedInProfile): string {
  if (profile.role === "employee") {
    const employeeId = asText(profile.employee_id || profile.emp_id).trim();
    return employeeId && `emp:${employeeId}`;
  }
  const accountId = asText(profile.accountId || profile.aid).trim();
  if (accountId) return `a:${accountId}`;
  if (profile.actorRef?.startsWith("a:") && isPrincipal(profile.actorRef)) return profile.actorRef;
  const userId = profile.id || profile.uid;
  return isUserId(userId) ? `tg:${userId}` : "";
}

/** The account itself, also a photographer's. A malformed account id names nobody. */
export function principalOf(profile: SignedInProfile): string {
  const accountId = profile.accountId || profile.aid;
  if (accountId) return isAccountId(accountId) ? `a:${accountId}` : "";
  const userId = profile.uid || profile.id;
  return isUserId(userId) ? `tg:${userId}` : "";
}

/** The `expectedActorId` of hiring writes, new tasks and day notes: the user id, else the account id. */
export function hiringActorIdOf(profile: SignedInProfile): string {
  const userId = profile.uid || profile.id;
  return asText(isUserId(userId) ? userId : profile.accountId || profile.aid);
}

/** The names of the profile's rights. Each list of such names adds what does not show by its form. */
export const GRANT = /^(can_|is_|regional_|allowed_|read_only)|Epoch$/;
