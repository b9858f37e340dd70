// Whom saved reads belong to: one person with exactly these rights, cities and mode.
import type { SignedInProfile } from "../../../contracts/profile";
import type { AppState } from "../../../contracts/state";
import { canonicalJson } from "../../../lib/canonical-json";
import { GRANT, isUserId } from "../../../lib/domain/identity";
import { forTheSame } from "../../../lib/once";
import { asRecord, asText } from "../../../lib/parse";
import { isText } from "./shapes";
import { words } from "./words";

interface ProfileScope {
  principal: string;
  grants: [string, unknown][];
  cities: string[];
}

/**
 * The actor names the person and sign-in alone, while the scope also covers rights, cities,
 * catalogue and mode. A changed grant therefore alters the scope under the same actor.
 */
export interface Owner {
  actor: string;
  scope: string;
  cities: string[];
  admin: boolean;
  employee: boolean;
}

/**
 * Profile fields that count as rights in addition to names matching GRANT. A change in one of them
 * changes the scope, and the fence then forgets what was saved.
 */
const GRANT_KEYS = words(`role access_role hiring_only admin regional cities emp_city city city_code employee_city
  permissions grants role_permissions temporary_cities`);

/**
 * The first usable identity wins: account id, user id, a well-formed account reference, then an
 * employee's own reference. Account id 5 gives "a:5" even when a user id is present. An empty
 * result means no usable sign-in.
 */
function signInOf(profile: SignedInProfile, employeeId: string): string {
  const accountId = asText(profile.accountId || profile.aid).trim();
  const userId = asText(profile.uid ?? profile.id).trim();
  const { actorRef = "" } = profile;
  if (accountId) return `a:${accountId}`;
  if (isUserId(userId)) return `tg:${userId}`;
  if (/^a:[0-9a-f]{32}$/.test(actorRef)) return actorRef;
  // An employee reference counts only for that role and only when it names the same employee id as
  // the profile.
  const isOwnRef =
    profile.role === "employee" && /^[\w.:-]{1,80}$/.test(employeeId) && actorRef === `emp:${employeeId}`;
  return isOwnRef ? actorRef : "";
}

/**
 * Account 5 with employee id 12 gives "a:5|emp:12". The employee role without an employee id gives
 * an empty string, which leaves the profile with no scope.
 */
function principal(profile: SignedInProfile): string {
  const employeeId = asText(profile.employee_id || profile.emp_id || profile.employeeId).trim();
  const signIn = signInOf(profile, employeeId);
  if (!profile.role || !signIn || (profile.role === "employee" && !employeeId)) return "";
  return employeeId ? `${signIn}|emp:${employeeId}` : signIn;
}

export function profileScope(profile: SignedInProfile | null | undefined): ProfileScope | null {
  if (!profile || !principal(profile)) return null;
  const fields = asRecord(profile);
  // Keys and list values are sorted, so the order in which the server sends them does not look
  // like a change of rights. Lists are copied before sorting to leave the profile untouched.
  const grants = Object.keys(fields)
    .filter((key) => fields[key] !== undefined && (GRANT.test(key) || GRANT_KEYS.has(key)))
    .sort()
    .map((key): [string, unknown] => [key, Array.isArray(fields[key]) ? [...fields[key]].sort() : fields[key]]);
  const listed = Array.isArray(fields.cities) ? fields.cities.map(String) : [];
  const named = [fields.city, fields.city_code, fields.employee_city, fields.emp_city].filter(isText);
  // Cities ["b", "a"] with city "b" become ["a", "b"].
  return { principal: principal(profile), grants, cities: [...new Set([...listed, ...named])].filter(Boolean).sort() };
}

/** The same text on every page load for the same profile, catalogue and mode. */
export function readScope(of: ProfileScope, cityCodes: readonly string[], portalMode: boolean): string {
  // The order of these five parts is fixed: the chat catalogue lookup parses a stored scope and
  // takes the city codes and mode from the fourth and fifth places.
  return canonicalJson([of.principal, of.grants, of.cities, cityCodes.filter(Boolean).sort(), portalMode || ""]);
}

type Signed = Pick<AppState, "profile" | "cities" | "portalMode">;

/** Every request asks several times. A profile or a city list that changes is replaced, never written into. */
const ownerFor = forTheSame(
  (profile: Signed["profile"], cities: Signed["cities"], portalMode: Signed["portalMode"]): Owner | null => {
    const scope = profileScope(profile);
    if (!profile || !scope) return null;
    const codes = cities.map(({ code }) => asText(code));
    return {
      actor: scope.principal,
      scope: readScope(scope, codes, portalMode),
      cities: scope.cities,
      admin: profile.is_admin === true,
      employee: profile.role === "employee",
    };
  },
);

/**
 * Hands over the three values the scope depends on, so other parts of the state play no role in
 * the answer.
 */
export function ownerOf({ profile, cities, portalMode }: Signed): Owner | null {
  return ownerFor(profile, cities, portalMode);
}
