/*
 * Turns a signed-in profile into a text that can be compared to see whether the person or their
 * rights have changed. The actor is settled first, and without one there is no key. The members
 * that count as rights are then picked by name, put in order and written as canonical JSON behind
 * the actor. A second comparison blanks the city lists on both sides before it builds the keys.
 */
import type { SignedInProfile } from "../../contracts/profile";
import { canonicalJson } from "../canonical-json";
import { asRecord, asText, firstText } from "../parse";
import { GRANT, isUserId } from "./identity";

/**
 * Matched by exact name; members that fit the `GRANT` pattern count as well.
 */
const RIGHTS_BY_NAME = new Set([
  "aid",
  "actorRef",
  "accountId",
  "id",
  "uid",
  "employeeId",
  "employee_id",
  "emp_id",
  "city",
  "city_code",
  "employee_city",
  "emp_city",
  "cities",
  "temporary_cities",
  "role",
  "access_role",
  "admin",
  "regional",
  "hiring_only",
  "permissions",
  "grants",
  "role_permissions",
  "mustChangePassword",
]);

/** The order in which the server lists cities or permissions means nothing. */
function withoutOrder(right: unknown): unknown {
  // `toSorted` leaves the profile's own array untouched. Only the outer list is reordered: arrays
  // inside its elements keep their order.
  return Array.isArray(right)
    ? right.toSorted((one, other) => (canonicalJson(one) < canonicalJson(other) ? -1 : 1))
    : right;
}

function actorOf(profile: Record<string, unknown>): string | null {
  const employee = firstText(profile.employee_id, profile.emp_id, profile.employeeId);
  const isEmployee = profile.role === "employee";
  if (isEmployee && !employee) return null;

  // An account goes before a user id, and that before `actorRef`, so a profile with several of
  // them gets one stable actor.
  const account = firstText(profile.accountId, profile.aid);
  if (account) return `a:${account}`;
  const userId = asText(profile.uid ?? profile.id).trim();
  if (isUserId(userId)) return `tg:${userId}`;
  const reference = asText(profile.actorRef).trim();
  // An employee's reference counts only if it names the same employee as the profile: "emp:e8"
  // beside the id "e7" gives null.
  const namesEmployee = isEmployee && /^[\w.:-]{1,80}$/.test(employee) && reference === `emp:${employee}`;
  return namesEmployee || /^a:[0-9a-f]{32}$/.test(reference) ? reference : null;
}

/** Who is signed in and what they may do. A new name or photo leaves it as it is. */
export function profileKey(profile: SignedInProfile | null | undefined): string | null {
  const members = asRecord(profile);
  const actor = members.role ? actorOf(members) : null;
  if (!actor) return null;
  const rights = Object.keys(members).filter((name) => GRANT.test(name) || RIGHTS_BY_NAME.has(name));
  // Names are sorted so that the order of the profile's members cannot change the key.
  return canonicalJson([actor, rights.sort().map((name) => [name, withoutOrder(members[name])])]);
}

/** What moves along when somebody is given a city or loses one. */
const NO_CITIES = { cities: [], temporary_cities: [], regional_cities: [] };

export function differsOnlyInCities(one: SignedInProfile | null | undefined, other: SignedInProfile): boolean {
  const key = profileKey({ ...other, ...NO_CITIES });
  // Without the null check, two profiles that have no actor would pass as equal. Identical
  // profiles also give true.
  return key !== null && key === profileKey({ ...one, ...NO_CITIES });
}
