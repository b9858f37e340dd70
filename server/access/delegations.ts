// Cities that somebody has until a date. Whoever administers access gives them from their own; a city's team may have
// given one too, and both are taken back here.
import type { AccessDelegation, AccessDelegationsReply } from "../../contracts/account-access";
import { dayAndMonth } from "../../lib/domain/calendar";
import { auditTrail } from "../ground/audit";
import type { Call } from "../ground/call";
import { readDate } from "../ground/fields";
import { Refusal } from "../ground/http";
import { actorRefOf } from "../ground/profile";
import { demand, isManagement, namedCity, noCity, seesCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account, City, World } from "../ground/world";
import { administers, changeableAccount, mayChangeAccess } from "./accounts";
import { type Grant, giveCity, grantsOf, hasEnded, takeCityBack, temporaryCitiesOf } from "./grants";

/**
 * `describe` uses `idOf`, which is declared further down. That works because it runs only when an
 * entry is described, after the module has loaded.
 */
const trail = auditTrail<Grant>({
  entity: "access_delegation",
  right: administers,
  describe: (grant) => ({
    id: idOf(grant),
    city: grant.city,
    fields: { name: grant.account.fullName, expiresAt: grant.expiresOn },
    target: { route: "settings", recordLabel: grant.account.fullName },
  }),
});

/**
 * The source belongs to the id because a team and a person can lend the same city at once:
 * "12-5-team" and "12-5-person" are two rows, revoked separately. A new last day keeps the id.
 */
const idOf = ({ account, city, source }: Grant) => `${account.id}-${city.id}-${source}`;

/**
 * A city that a team gives without an end counts as permanent here, even if a person has also lent
 * it with a date.
 */
function permanentCities(world: World, account: Account): City[] {
  const temporary = temporaryCitiesOf(world, account);
  return visibleCities(world, account).filter(({ code }) => !temporary.includes(code));
}

function delegationsFor(world: World, actor: Account): Grant[] {
  // An empty `expiresOn` means no end, so such grants are left out. The filter makes a new array,
  // so sorting does not reorder the shared list, and ISO dates sort correctly as text.
  return grantsOf(world)
    .all.filter(({ city, expiresOn }) => expiresOn && !city.isArchived && seesCity(actor, city))
    .sort((one, other) => one.expiresOn.localeCompare(other.expiresOn));
}

/**
 * Both halves are needed. `mayChangeAccess` does not ask whether the actor administers anything: a
 * regional manager who shares a city with a manager would pass it.
 */
const mayEnd = (world: World, actor: Account, { account }: Grant) =>
  administers(actor) && mayChangeAccess(world, actor, account);

function view(world: World, actor: Account, grant: Grant): AccessDelegation {
  const { account, city, expiresOn, by = "" } = grant;
  return {
    id: idOf(grant),
    targetRef: actorRefOf(account),
    fullName: account.fullName,
    login: account.login,
    city: city.code,
    cityTitle: city.title,
    expiresOn,
    givenBy: by,
    canRevoke: mayEnd(world, actor, grant),
  };
}

/** Whoever sees all cities has nothing to get. */
function mayGet(world: World, actor: Account, account: Account): boolean {
  // A closed account is left out because a loan only adds the city and does not open the account.
  return !account.isClosed && !account.rights.can_view_all && mayChangeAccess(world, actor, account);
}

/** Another last day takes the place of the first, also of one that the person at the form has not seen. */
function demandSeenEnd(call: Call, target: Account, city: City): void {
  // A form that sends no `expectedEnd` skips this check. Suppose it showed the 18th, somebody has
  // since set the 20th, and the request says the 19th: that is refused. Asking for the 20th itself
  // passes, as nothing would be lost.
  const { expectedEnd: seen } = call.input;
  // Only a person's grant is looked for, since a new loan replaces no other kind.
  const grant = grantsOf(call.world).all.find(
    (one) => one.account === target && one.city === city && one.source === "person",
  );
  if (seen === undefined || !grant || seen === grant.expiresOn || grant.expiresOn === call.input.expiresOn) return;
  const { by = "", expiresOn } = grant;
  throw new Refusal(409, `Этот город уже дан до ${dayAndMonth(expiresOn)} · ${by}. Сверь день и сохрани ещё раз`);
}

function demandUseful({ world, account: actor }: Call, target: Account, city: City, expiresOn: string): void {
  if (!mayGet(world, actor, target)) throw new Refusal(422, "Этому человеку город на время не дать");
  // Otherwise a borrowed city could be handed on and outlast the lender's own access.
  if (!permanentCities(world, actor).includes(city)) throw new Refusal(422, "Этот город у тебя самого только на время");
  // `giveCity` does nothing for a city held without a grant, so without this refusal the caller
  // would be told of a loan that was never stored.
  if (permanentCities(world, target).includes(city)) throw new Refusal(422, "Этот город у человека уже есть без срока");
  // Must come before `giveCity`, which answers a day that has passed by taking the earlier loan
  // back.
  if (hasEnded({ city, expiresOn }, world.now())) throw new Refusal(422, "Последний день уже прошёл");
}

export const delegationRoutes = [
  // Everybody who may have the pane: a refused right would erase what the device has saved.
  read("GET /api/access-delegations", {
    who: isManagement,
    find: noCity,
    reply({ world, account: actor }): AccessDelegationsReply {
      // Whoever does not administer access still gets the rows, but no people and therefore no
      // cities to choose from.
      const people = administers(actor) ? world.accounts.filter((one) => mayGet(world, actor, one)) : [];
      // Each person's permanent cities are cut down to those that the caller sees, so the form can
      // leave them out without revealing the rest.
      return {
        ok: true,
        items: delegationsFor(world, actor).map((grant) => view(world, actor, grant)),
        cities: people.length ? permanentCities(world, actor).map(({ code, title }) => ({ code, title })) : [],
        people: people.map((one) => ({
          targetRef: actorRefOf(one),
          fullName: one.fullName,
          cities: permanentCities(world, one).flatMap((city) => (seesCity(actor, city) ? city.code : [])),
        })),
      };
    },
  }),
  write("POST /api/access-delegations", {
    who: administers,
    find: (call) => ({ ...namedCity(call), target: changeableAccount(call) }),
    apply(call, { city, target }) {
      // The date is read first, so an empty one is refused here and never reaches a grant, where
      // it would mean a loan without end.
      const expiresOn = readDate(call.input.expiresOn);
      demandUseful(call, target, city, expiresOn);
      // Has to run before `giveCity`, which drops the earlier grant and with it the date to
      // compare.
      demandSeenEnd(call, target, city);
      const grant: Grant = { account: target, city, expiresOn, source: "person", by: call.account.fullName };
      // If the person did not have the city yet, this also raises their access revision, so an
      // access form opened earlier will meet a conflict.
      giveCity(call.world, grant);
      trail.created(call, grant, { action: "access_delegation.create" });
      return { ok: true, delegation: view(call.world, call.account, grant) };
    },
  }),
  write("POST /api/access-delegations/:id/revoke", {
    who: administers,
    find({ world, account: actor, input }) {
      // Searching the caller's own list means that a loan which has ended, has no end or lies in a
      // city they do not see gives 404. A row they may read but not end gives 403.
      const grant = delegationsFor(world, actor).find((one) => idOf(one) === input.id);
      if (!grant) throw new Refusal(404, "Этот доступ уже закончился");
      demand(mayEnd(world, actor, grant), "Этот аккаунт тебе менять нельзя");
      return { city: grant.city, grant };
    },
    apply(call, { grant }) {
      // Only the grant of this source goes. If the team also lends the city until the 20th,
      // revoking a person's loan until the 18th leaves the city in place.
      takeCityBack(call.world, grant.account, grant.city, grant.source);
      trail.removed(call, grant, { action: "access_delegation.revoke" });
      return { ok: true };
    },
  }),
];
