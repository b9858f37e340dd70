// An account as the client knows it.
import type { SignedInProfile } from "../../contracts/profile";
import { temporaryCitiesOf } from "../access/grants";
import { ownHeldCities } from "../cities/holders";
import { visibleCities } from "./rights";
import type { Account, World } from "./world";

const NO_RIGHTS = {
  access_role: "",
  hiring_only: false,
  is_admin: false,
  is_owner: false,
  can_approve: false,
  can_view_all: false,
  can_manage_users: false,
  can_view_regional: false,
  read_only_admin: false,
  mustChangePassword: false,
};

export function actorRefOf({ employeeId, accountId }: Account): string {
  return employeeId ? `emp:${employeeId}` : `a:${accountId}`;
}

/** Who the person is in the team chat: a photographer is their card, whichever account they have. */
export function chatActorIdOf({ employeeId, id }: Account): string {
  return employeeId ? `e:${employeeId}` : `t:${id}`;
}

/** Nothing in it may change by itself: the client reloads the page when the rights differ from the last answer. */
export function profileOf(world: World, account: Account): SignedInProfile {
  const cities = visibleCities(world, account);
  const codes = cities.map((city) => city.code);
  // Also an archived one: its photographers still look up in the cabinet what they are owed, in its money.
  const home = world.cities.find((city) => account.cities.includes(city.code));
  const temporary = temporaryCitiesOf(world, account);
  return {
    id: account.id,
    accountId: account.accountId,
    actorRef: actorRefOf(account),
    role: account.role,
    full_name: account.fullName,
    username: account.login,
    avatar_version: account.avatar?.version ?? "",
    ...NO_RIGHTS,
    ...account.rights,
    cities: codes,
    ...(temporary.length > 0 && { temporary_cities: temporary }),
    regional_cities: ownHeldCities(cities, account).map((city) => city.code),
    ...(account.employeeId && {
      employee_id: account.employeeId,
      city: home?.code,
      emp_city: home?.code,
      timezone: home?.timezone,
      city_title: home?.title,
      currency_code: home?.currencyCode,
      ...(home?.isArchived && { city_archived: true }),
    }),
  };
}
