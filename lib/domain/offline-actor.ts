import type { ExpectedActor } from "../../contracts/offline-operations";
import type { SignedInProfile } from "../../contracts/profile";
import { canonicalJson, isCanonicallyEqual } from "../canonical-json";
import { asText, parseJson } from "../parse";
import { GRANT, isUserId, principalOf } from "./identity";

/** Who stands behind a lease or a command. The server stamps and the client compares by these same rules. */

const NAMED_GRANTS = ["access_role", "hiring_only", "permissions", "grants", "role_permissions", "temporary_cities"];

function uidOf(profile: SignedInProfile): string {
  if (profile.uid !== undefined) return asText(profile.uid);
  return isUserId(profile.id) ? asText(profile.id) : "";
}

const accountIdOf = (profile: SignedInProfile) => asText(profile.aid ?? profile.accountId);
const employeeIdOf = (profile: SignedInProfile) => profile.employee_id ?? profile.emp_id ?? null;
const homeCityOf = (profile: SignedInProfile) => profile.city || profile.emp_city || "";

function managedCitiesOf({ is_admin, is_owner, cities }: SignedInProfile): string[] | null {
  if (is_admin || is_owner) return null;
  return Array.isArray(cities) ? [...new Set(cities.map(String))].sort() : [];
}

export function isReadOnlyProfile({ read_only, read_only_admin, ro, role }: SignedInProfile): boolean {
  return Boolean(read_only || read_only_admin || ro) || role === "viewer" || role === "observer";
}

export function actorOf(profile: SignedInProfile): ExpectedActor {
  const isEmployee = profile.role === "employee";
  const uid = uidOf(profile);
  const cities = managedCitiesOf(profile);
  return {
    uid: (isEmployee && !isUserId(uid)) || !uid ? null : uid,
    aid: accountIdOf(profile) || null,
    employeeId: employeeIdOf(profile),
    role: profile.role ?? "",
    cities: cities && isEmployee ? [homeCityOf(profile)] : cities,
    readOnly: isReadOnlyProfile(profile),
  };
}

/** The account; a photographer who has none is known by the employee record. */
export function resourcePrincipalOf(profile: SignedInProfile): string {
  const employeeId = asText(employeeIdOf(profile));
  const isBareEmployee = profile.role === "employee" && !accountIdOf(profile) && /^[\w-]{1,120}$/.test(employeeId);
  return principalOf(profile) || (isBareEmployee ? `emp:${employeeId}` : "");
}

/** What stands in the place of a city's code where a record belongs to no single one. */
const NO_CITY = ["", "all", "common", "global", "personal"];

export function mayActIn(profile: SignedInProfile, city: string): boolean {
  const { cities } = actorOf(profile);
  return cities === null || cities.includes(city) || NO_CITY.includes(city);
}

/** Any change of account, role, cities or rights gives another text, and hides what was kept under the old one. */
export function resourceScopeOf(profile: SignedInProfile): string {
  if (!profile.role || !resourcePrincipalOf(profile)) return "";
  const grants = Object.entries(profile)
    .filter(([key, value]) => value !== undefined && (GRANT.test(key) || NAMED_GRANTS.includes(key)))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, value]) => [key, Array.isArray(value) ? [...value].sort() : value]);
  return canonicalJson([
    uidOf(profile),
    accountIdOf(profile),
    asText(employeeIdOf(profile)),
    profile.role,
    profile.city ?? "",
    profile.role === "employee" ? [homeCityOf(profile).toLowerCase()] : managedCitiesOf(profile),
    isReadOnlyProfile(profile),
    Boolean(profile.mustChangePassword),
    grants,
  ]);
}

/** Whether two such texts are of one account and employee card, with whatever rights. */
export function areScopesOfOnePerson(one: string, other: string): boolean {
  const [first, second] = [one, other].map((scope) => parseJson(scope));
  return Array.isArray(first) && Array.isArray(second) && isCanonicallyEqual(first.slice(0, 3), second.slice(0, 3));
}
