/*
 * Turns the server's account list into a sorted roster and tests single accounts against a search
 * text and a city. `parseRoster` sorts by role and then by name; `passes` looks at one account at
 * a time and changes nothing.
 */
import type { AccountAccess, AccountRole } from "../../../contracts/account-access";
import type { Reply } from "../../../contracts/reply";
import { parseAccountAccess } from "../../../lib/domain/account-access";
import { isAccountRole, ROLE_LABELS } from "../../../lib/domain/account-roles";
import { asRecords } from "../../../lib/parse";

export interface Roster {
  accounts: AccountAccess[];
  /** Empty for somebody who may change only cities. */
  grantableRoles: AccountRole[];
}

interface RosterFilter {
  search: string;
  /** Empty for every city. */
  city: string;
}

/**
 * The order of the keys in ROLE_LABELS is the order of the list, so moving a label moves its
 * people.
 */
const ROLE_ORDER = Object.keys(ROLE_LABELS);

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}

/**
 * Equal roles give 0, and `||` then lets the name decide.
 */
function byRoleAndName(one: AccountAccess, other: AccountAccess): number {
  return (
    ROLE_ORDER.indexOf(one.role) - ROLE_ORDER.indexOf(other.role) || one.full_name.localeCompare(other.full_name, "ru")
  );
}

export function parseRoster(reply: Reply): Roster {
  return {
    // Who has no login yet stands in the reply for the offline proposals alone.
    accounts: asRecords(reply.items)
      .filter(({ login }) => login)
      .map(parseAccountAccess)
      .sort(byRoleAndName),
    grantableRoles: listOf(reply.grantableRoles).filter(isAccountRole),
  };
}

/**
 * Lowercases first, since only the small "ё" is replaced: "алена" finds "Алёна".
 */
function folded(text: string): string {
  return text.toLowerCase().replaceAll("ё", "е");
}

export function passes(account: AccountAccess, { search, city }: RosterFilter): boolean {
  const text = folded(`${account.full_name} @${account.login} ${ROLE_LABELS[account.role]}`);
  const words = folded(search).split(/\s+/);
  return (!city || account.allCities || account.cities.includes(city)) && words.every((word) => text.includes(word));
}
