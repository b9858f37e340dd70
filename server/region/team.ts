// Who runs a city, and what each of them is paid there.
import type { NetworkBusinessRole, NetworkOwner, RegionalRole } from "../../contracts/network-today";
import type { RegionalLeaderCity, RegionalLeaderPerson } from "../../contracts/regional";
import { holderOf, holdsCity } from "../cities/holders";
import { administratorsOf, leaderOf } from "../cities/leaders";
import { effectiveShares } from "../cities/shares";
import type { Account, City } from "../ground/world";
import { crewIn, type Target } from "../tasks/crew";

/**
 * Ties a role to its label and to its key in `effectiveShares`, which differs for "director": that
 * one reads `regionalDirector`. The order here is also the order of the roles in a person's list
 * and of the holders in a team.
 */
const HELD_ROLES = [
  { role: "regional", label: "Регионал", share: "regional" },
  { role: "director", label: "Регдир", share: "regionalDirector" },
] as const;

/** A share of 0 is one that nobody has set yet. */
function businessRoles(city: City, account: Account): NetworkBusinessRole[] {
  const shares = effectiveShares(city);
  // With `||` a share of 5 gives a `pct` of 5, while a share of 0 gives null.
  const held = HELD_ROLES.filter(({ role }) => holdsCity(account, city, role)).map(({ role, label, share }) => ({
    source: role as string,
    label,
    pct: shares[share] || null,
  }));
  // The leader's role follows the held ones, so one account can have up to three roles in a city.
  return leaderOf(city) === account ? [...held, { source: "admin", label: "Администратор", pct: shares.admin }] : held;
}

/**
 * A list of one or none. The `role` only picks the account: `businessRoles` then names everything
 * this account does in the city, so a regional who also leads it shows both.
 */
export function ownersOf(city: City, role: RegionalRole): NetworkOwner[] {
  const { account } = holderOf(city, role);
  if (!account) return [];
  return [
    {
      uid: account.id,
      displayName: account.fullName,
      businessRoles: businessRoles(city, account),
      workingAdministrator: leaderOf(city) === account,
    },
  ];
}

function person(city: City, account: Account): RegionalLeaderPerson {
  const { accountId, id, fullName, avatar, login, employeeId } = account;
  // Accounts are compared by reference here, so `account` must be the very object that `leaderOf`
  // returns, not a copy of it.
  const isAdministrator = leaderOf(city) === account;
  const role = isAdministrator ? "full_admin" : "";
  return {
    accountId,
    tgId: id,
    fullName,
    avatar: avatar?.dataUrl ?? "",
    phone: "",
    telegram: login,
    ...(employeeId && { employeeId }),
    isAdministrator,
    adminRole: role,
    workRole: role,
    businessRoles: businessRoles(city, account).map((each) => ({ ...each, assigned: true })),
    businessRolesState: "ready",
  };
}

/** Of the photographers, those who may be given tasks. */
function crewMember(city: City, { employeeId, name, role }: Target): RegionalLeaderPerson {
  // The card adds what the `Target` lacks: photo, phone and telegram. Without a card these are
  // empty and the person is still listed.
  const card = city.employees.find(({ id }) => id === employeeId);
  return {
    accountId: `emp:${employeeId}`,
    tgId: 0,
    fullName: name,
    avatar: card?.photo ? `/api/employees/${employeeId}/avatar` : "",
    employeeId,
    phone: card?.phone ?? "",
    telegram: card?.telegram ?? "",
    isAdministrator: false,
    adminRole: "",
    workRole: "",
    businessRoles: [{ source: "crew", label: role, pct: null, assigned: false }],
    businessRolesState: "ready",
  };
}

/** The leader comes first. */
export function cityTeam(city: City): RegionalLeaderCity {
  // The empty array makes `flatMap` skip a role that nobody holds.
  const holders = HELD_ROLES.flatMap(({ role }) => holderOf(city, role).account ?? []);
  // A set keeps the first place of each account, so a leader who is also a regional appears once,
  // at the front. The filter drops the undefined of a city without a leader.
  const people = new Set([leaderOf(city), ...administratorsOf(city), ...holders].filter((each) => each !== undefined));
  return {
    city: city.code,
    cityId: city.id,
    cityTitle: city.title,
    items: [
      ...[...people].map((account) => person(city, account)),
      ...crewIn(city).map((each) => crewMember(city, each)),
    ],
  };
}
