// Who manages users sets anybody's role and cities. A city's administrator only gives and takes their own cities,
// and only for the managers and recruiters who work in one of them. Nobody changes an owner or themselves.
import type { AccountAccess } from "../../contracts/account-access";
import { isAccountRole } from "../../lib/domain/account-roles";
import { noteTerms } from "../cities/handovers";
import { holdsCity } from "../cities/holders";
import { leaderOf } from "../cities/leaders";
import type { Call } from "../ground/call";
import { readRevision } from "../ground/fields";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { actorRefOf } from "../ground/profile";
import { demand, noCity, ownCity, roleOf, seesCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import { revokeSessions } from "../ground/sessions";
import type { Account, City, World } from "../ground/world";
import {
  accessTrail,
  administers,
  changeableAccount,
  demandSameActor,
  GRANTABLE_ROLES,
  mayChangeAccess,
  maySee,
  sharedCities,
} from "./accounts";
import { delegationRoutes } from "./delegations";
import { expiringGrants, lentCitiesOf, settleGrants, temporaryCitiesOf } from "./grants";
import { maySetSignIn, signInOffer, signInRoutes, signInsOffered } from "./sign-ins";

/** The caller's own changes count too: a form filled before they got a city would take that city from the person. */
export function accessRevisionFor(actor: Account, account: Account): number {
  return (account.accessRevision ?? 0) + (actor.accessRevision ?? 0);
}

/** What a change of role and cities stands on while it waits on a device. */
function accessBaseline(world: World, actor: Account, account: Account) {
  const cities = sharedCities(world, actor, account);
  return { kind: "account", facts: { role: roleOf(account), cities, revision: accessRevisionFor(actor, account) } };
}

function describe(world: World, actor: Account, account: Account): AccountAccess {
  const cities = sharedCities(world, actor, account);
  const known = visibleCities(world, actor);
  return {
    accountKey: actorRefOf(account),
    full_name: account.fullName,
    login: account.login,
    role: roleOf(account),
    cities,
    otherCities: visibleCities(world, account).length - cities.length,
    allCities: account.rights.can_view_all === true,
    protected: !mayChangeAccess(world, actor, account) && !maySetSignIn(actor, account),
    accessRevision: accessRevisionFor(actor, account),
    leads: known.filter((city) => leaderOf(city) === account).map(({ code }) => code),
    earnsIn: known.filter((city) => holdsCity(account, city)).map(({ code }) => code),
    isClosed: account.isClosed === true,
    ...(maySetSignIn(actor, account) && signInOffer(account)),
    ...(mayChangeAccess(world, actor, account) && { _securityAccountCurrent: accessBaseline(world, actor, account) }),
  };
}

/**
 * The caller's own cities as asked, and the person's other cities as they are. So are the archived ones, which no form
 * shows: whoever had them is still owed for their last months.
 */
function readCities(call: Call, target: Account): City[] {
  const { world, account: actor, input } = call;
  if (!Array.isArray(input.cities)) throw new Refusal(400, "Не указаны города");
  const wanted = input.cities.map((code) => ownCity(call, code));
  const ownForNow = temporaryCitiesOf(world, actor);
  if (wanted.some(({ code }) => ownForNow.includes(code) && !target.cities.includes(code)))
    throw new Refusal(422, "Этот город у тебя самого только на время");
  const isAskedFor = (city: City) => seesCity(actor, city) && !city.isArchived;
  return world.cities.filter((city) => (isAskedFor(city) ? wanted.includes(city) : target.cities.includes(city.code)));
}

/** Whoever keeps no city has left the company. Any city opens the account again. */
function closeWithoutCity(world: World, target: Account): void {
  target.isClosed = !visibleCities(world, target).length;
  if (target.isClosed) revokeSessions(world, target);
}

/** No role but the observer's brings all cities. `sawAll` gives them back to whoever had them before the change that is undone. */
export function saveAccess(call: Call, target: Account, sawAll = false): void {
  const { world, account: actor, input } = call;
  const role = input.role ?? roleOf(target);
  const grant = isAccountRole(role) && GRANTABLE_ROLES[role];
  if (!grant) throw new Refusal(400, "Такую роль назначить нельзя");
  const changesRole = role !== roleOf(target);
  demand(!changesRole || actor.rights.can_manage_users, "Роль меняет только главный администратор");
  const cities = readCities(call, target);
  const seesAll = sawAll || grant.rights.can_view_all;

  const detail = { lentCities: lentCitiesOf(world, target) };
  accessTrail.changed(call, target, { action: "access_grant.update", detail }, () => {
    for (const city of world.cities) if (leaderOf(city) === target) noteTerms(city);
    const before = target.cities;
    target.cities = seesAll ? [] : cities.map(({ code }) => code);
    settleGrants(world, target, before);
    target.accessRevision = (target.accessRevision ?? 0) + 1;
    if (changesRole) {
      const { can_approve, mustChangePassword = false } = target.rights;
      if (can_approve) target.approvesAs = roleOf(target);
      target.role = grant.role;
      target.rights = {
        ...grant.rights,
        mustChangePassword,
        ...(target.approvesAs === role && { can_approve: true }),
        ...(seesAll && { can_view_all: true }),
      };
      // An open app was built for the old role; the next sign-in opens the right one.
      revokeSessions(world, target);
    }
    closeWithoutCity(world, target);
  });
}

/** Takes one city away and leaves everything else. */
function revokeCity(call: Call, target: Account): void {
  const city = ownCity(call, call.input.city);
  if (target.rights.can_view_all) throw new Refusal(422, "Этот человек видит все города: измени его роль");
  const detail = { lentCities: lentCitiesOf(call.world, target) };
  accessTrail.changed(call, target, { action: "access_grant.revoke_city", detail }, () => {
    noteTerms(city);
    const before = target.cities;
    target.cities = before.filter((code) => code !== city.code);
    settleGrants(call.world, target, before);
    target.accessRevision = (target.accessRevision ?? 0) + 1;
    closeWithoutCity(call.world, target);
  });
}

export const dueWork = [expiringGrants];

export const routes = [
  read("GET /api/admin/staff-credentials", {
    who: administers,
    find: noCity,
    reply(call) {
      const { world, account: actor } = call;
      const accounts = world.accounts.filter((one) => maySee(world, actor, one));
      const { newcomers = [], ...offered } = signInsOffered(call);
      return {
        ok: true,
        items: [...accounts.map((one) => describe(world, actor, one)), ...newcomers],
        grantableRoles: actor.rights.can_manage_users ? Object.keys(GRANTABLE_ROLES) : [],
        offlineOperations: leaseOf(call, "personal"),
        ...offered,
      };
    },
  }),
  write("POST /api/admin/account-access", {
    who: administers,
    find(call) {
      const { action } = call.input;
      if (action !== "save" && action !== "revoke_city") throw new Refusal(400, "Неизвестное действие");
      demandSameActor(call);
      return { city: null, target: changeableAccount(call) };
    },
    guard({ account: actor, input }, { target }) {
      if (readRevision(input.expectedRevision) === accessRevisionFor(actor, target)) return;
      throw new Refusal(409, "Доступ уже изменил кто-то другой. Проверь и сохрани ещё раз", {
        code: "ACCESS_CONFLICT",
      });
    },
    offline: {
      name: "security.account-access",
      entityKey: ({ target }) => `security:account:${actorRefOf(target)}`,
      baseline: ({ target }, { world, account: actor }) => accessBaseline(world, actor, target),
      conflictCode: "ACCESS_CONFLICT",
    },
    apply(call, { target }) {
      if (call.input.action === "save") saveAccess(call, target);
      else revokeCity(call, target);
      return { ok: true };
    },
  }),
  ...signInRoutes,
  ...delegationRoutes,
];
