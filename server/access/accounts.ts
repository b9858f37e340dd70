// Whose access somebody may see and change, and the trail of its changes.
import type { AccountRole } from "../../contracts/account-access";
import { administersAccess } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { actorRefOf } from "../ground/profile";
import { demand, type Right, roleOf, seesCity, visibleCities } from "../ground/rights";
import type { Account, World } from "../ground/world";

/**
 * A role missing here can neither be given nor taken: `mayChangeAccess` looks up the person's
 * present role in the same table. Four of the entries store the role "manager" and differ only by
 * their rights, so tell them apart with `roleOf`, not with `account.role`.
 */
export const GRANTABLE_ROLES: Partial<Record<AccountRole, Pick<Account, "role" | "rights">>> = {
  regional: { role: "manager", rights: { access_role: "regional", can_view_regional: true, can_view_audit: true } },
  admin: { role: "admin", rights: { is_admin: true } },
  manager: { role: "manager", rights: {} },
  recruiter: { role: "manager", rights: { access_role: "recruiter", hiring_only: true } },
  observer: { role: "manager", rights: { read_only_admin: true, can_view_all: true } },
};

/**
 * Being listed is not enough to be changed. A photographer passes here but is still refused by
 * `mayChangeAccess`, having no grantable role.
 */
const BELOW_AN_ADMINISTRATOR: readonly AccountRole[] = ["manager", "recruiter", "photographer"];
/**
 * One of these is enough to put a person out of reach of a city's administrator, even if `roleOf`
 * calls them a manager.
 */
const OF_THE_NETWORK = ["can_view_all", "can_approve", "can_manage_users"] as const;

export const administers: Right = ({ role, rights }) => administersAccess({ role, ...rights });

/** The owners' partner is a manager by role, and yet answers to no city's administrator. */
export function isBelowAdministrators(account: Account): boolean {
  return BELOW_AN_ADMINISTRATOR.includes(roleOf(account)) && !OF_THE_NETWORK.some((right) => account.rights[right]);
}

/**
 * Somebody with Severogorsk and Aksai, seen by an administrator of Severogorsk and Primorsk,
 * yields just "severogorsk".
 */
export function sharedCities(world: World, actor: Account, account: Account): string[] {
  return visibleCities(world, account)
    .filter((city) => seesCity(actor, city))
    .map(({ code }) => code);
}

/**
 * Whoever manages users also sees people without a city, which is how a closed account can be
 * found and opened again.
 */
export function maySee(world: World, actor: Account, account: Account): boolean {
  return actor.rights.can_manage_users === true || sharedCities(world, actor, account).length > 0;
}

/** A photographer's city is that of their record in the team. */
export function mayChangeAccess(world: World, actor: Account, account: Account): boolean {
  const role = roleOf(account);
  // Accounts are compared by identity, so pass the objects of the world: a spread copy of the
  // actor would not count as the actor.
  if (account === actor || !GRANTABLE_ROLES[role] || !maySee(world, actor, account)) return false;
  return actor.rights.can_manage_users || isBelowAdministrators(account);
}

/** The person whom a call names by `targetRef`. */
export function changeableAccount({ world, account: actor, input }: Call): Account {
  // Visibility is part of the search, so an unseen person and an unknown reference give the same
  // 404. The 403 below is only for people whom the caller can see.
  const target = world.accounts.find((one) => actorRefOf(one) === input.targetRef && maySee(world, actor, one));
  if (!target) throw new Refusal(404, "Аккаунт не найден");
  demand(mayChangeAccess(world, actor, target), "Этот аккаунт тебе менять нельзя");
  return target;
}

/** Another person may have signed in on the device since the form was opened. */
export function demandSameActor({ account: actor, input }: Call): void {
  // The save route asks this before it looks for the target; otherwise the wrong person at the
  // device could get a 404 or 403 that hides the real cause.
  if (asText(input.expectedActorId) === String(actor.id)) return;
  throw new Refusal(409, "На этом устройстве вошёл другой человек. Обнови страницу");
}

/**
 * A city's administrator may change access and still does not pass this.
 */
const keepsAccounts: Right = ({ rights }) => rights.can_manage_users === true;

export const accessTrail = auditTrail<Account>({
  entity: "access_grant",
  right: keepsAccounts,
  // Whoever sees all cities is saved with an empty `cities`, so `allCities` is what tells them
  // from a person who has none. The city is null because one entry may concern several.
  describe: (account) => ({
    id: account.id,
    city: null,
    fields: {
      name: account.fullName,
      role: roleOf(account),
      cities: account.cities,
      allCities: account.rights.can_view_all === true,
      revision: account.accessRevision ?? 0,
    },
    target: { route: "settings", recordLabel: account.fullName },
  }),
});
