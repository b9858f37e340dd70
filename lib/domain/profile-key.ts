import type { SignedInProfile } from "../../contracts/profile";
import { asRecord, asText, isRecord } from "../parse";
import { GRANT } from "./identity";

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

function sortedMembers(record: Record<string, unknown>): [string, unknown][] {
  return Object.entries(record).sort(([one], [other]) => (one < other ? -1 : 1));
}

function canonical(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonical);
  if (!isRecord(value)) return value;
  return Object.fromEntries(sortedMembers(value).map(([name, member]) => [name, canonical(member)]));
}

/** The order in which the server lists cities or permissions means nothing. */
function canonicalRight(value: unknown): unknown {
  if (!Array.isArray(value)) return canonical(value);
  return value.map(canonical).sort((one, other) => JSON.stringify(one).localeCompare(JSON.stringify(other)));
}

function actorOf(profile: Record<string, unknown>): string | null {
  const text = (name: string) => asText(profile[name]).trim();
  const employee = text("employee_id") || text("emp_id") || text("employeeId");
  const isEmployee = profile.role === "employee";
  if (isEmployee && !employee) return null;

  const account = text("accountId") || text("aid");
  if (account) return `a:${account}`;
  const userId = asText(profile.uid ?? profile.id).trim();
  if (/^[1-9]\d*$/.test(userId)) return `tg:${userId}`;
  const reference = text("actorRef");
  const namesEmployee = isEmployee && /^[\w.:-]{1,80}$/.test(employee) && reference === `emp:${employee}`;
  return namesEmployee || /^a:[0-9a-f]{32}$/.test(reference) ? reference : null;
}

/** Who is signed in and what they may do. A new name or photo leaves it as it is. */
export function profileKey(profile: SignedInProfile | null | undefined): string | null {
  const members = asRecord(profile);
  const actor = members.role ? actorOf(members) : null;
  if (!actor) return null;
  const rights = sortedMembers(members).filter(([name]) => GRANT.test(name) || RIGHTS_BY_NAME.has(name));
  return JSON.stringify([actor, rights.map(([name, value]) => [name, canonicalRight(value)])]);
}
