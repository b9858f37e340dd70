// 403 means "this right is missing or was withdrawn" and nothing else: the client erases its saved reads on it.
import type { AccountRole } from "../../contracts/account-access";
import { accountRoleOf } from "../../lib/domain/account-roles";
import { asText } from "../../lib/parse";
import { HOSTS } from "../../lib/settings";
import type { Call } from "./call";
import { type Http, Refusal } from "./http";
import type { Account, City, World } from "./world";

/** A test of the account alone. Whether it has the city is asked apart. */
export type Right = (account: Account) => boolean;

export interface Access {
  who: Right;
  /** What the others are told, where the usual words say too little. */
  refusal?: string;
  /** A write to one's own sign-in, or one that stores nothing: observers, and those who must change their password, may make it too. */
  personal?: true;
}

/** What a call is about: a record or just a city. Null stands for the whole network or the caller's own account. */
export interface Found {
  city: City | null;
}

export interface Located<Subject extends Found> {
  /** Finds what the call is about. The caller must have its city, or gets 403. */
  find(call: Call): Subject;
}

export const isSignedIn: Right = () => true;
export const isPhotographer: Right = ({ role }) => role === "employee";
/** Everybody else, recruiters too. */
export const isStaff: Right = (account) => !isPhotographer(account);
/** Also owners, observers and whoever has no city. Who has just the role of a manager is `roleOf(account) === "manager"`. */
export const hasManagersShell: Right = (account) => isStaff(account) && !account.rights.hiring_only;
/** Those who see a city's money: managers and observers. Whoever has lost their last city has left the company. */
export const isManagement: Right = (account) =>
  hasManagersShell(account) && (account.rights.can_view_all === true || account.cities.length > 0);
export const isAdministrator: Right = (account) => isManagement(account) && account.rights.is_admin === true;
export const isApprover: Right = (account) => isManagement(account) && account.rights.can_approve === true;
/** Keeps what holds for the whole network: accounts, catalogues, keys, rules. */
export const isOwner: Right = ({ rights }) => rights.is_owner === true;
export const managesUsers: Right = (account) => isManagement(account) && account.rights.can_manage_users === true;
/** Decides what colleagues propose; nobody decides their own. */
export const decidesProposals: Right = (account) =>
  isApprover(account) || isAdministrator(account) || (isManagement(account) && account.cities.length > 1);
/** Sees all cities and changes nothing. */
export const isNetworkObserver: Right = (account) =>
  isManagement(account) && account.rights.read_only_admin === true && account.rights.can_view_all === true;

const rightsByName = new Map<string, Right>();

/** For a right that stored records refer to, such as a notice's audience: on the disk, its name stands for the function. */
export function keepByName(...rights: Right[]): void {
  for (const right of rights) {
    const known = rightsByName.get(right.name) ?? right;
    if (known !== right || !right.name) throw new Error(`Two rights that records hold are called "${right.name}"`);
    rightsByName.set(right.name, right);
  }
}

export const rightNamed = (name: string) => rightsByName.get(name);

keepByName(isSignedIn, isStaff, isManagement, isAdministrator, isApprover, isOwner, managesUsers, decidesProposals);

export function demand(allowed: boolean | undefined, message = "Недостаточно прав"): void {
  if (!allowed) throw new Refusal(403, message, { code: "FORBIDDEN" });
}

const NOT_YOUR_CITY = "Нет доступа к этому городу";

export function demandRight(account: Account, { who, refusal }: Access): void {
  const hasNoCity = hasManagersShell(account) && !isManagement(account);
  demand(who(account), hasNoCity ? NOT_YOUR_CITY : refusal);
}

export function demandRightToWrite(account: Account, access: Access): void {
  if (!access.personal) {
    demand(!account.rights.read_only_admin, "Режим наблюдателя: изменения недоступны");
    demand(!account.rights.mustChangePassword, "Сначала смени пароль");
  }
  demandRight(account, access);
}

export function roleOf({ role, rights }: Account): AccountRole {
  return accountRoleOf({ role, ...rights });
}

export function seesCity(account: Account, city: City): boolean {
  return account.rights.can_view_all === true || account.cities.includes(city.code);
}

/** Without the archived ones, which only the network's past still needs. */
export function citiesInUse({ cities }: Pick<World, "cities">): City[] {
  return cities.filter(({ isArchived }) => !isArchived);
}

/** Those that the person works with now: no archived ones. */
export function visibleCities(world: World, account: Account): City[] {
  return citiesInUse(world).filter((city) => seesCity(account, city));
}

export function demandCity(account: Account, city: City | null): void {
  // A form may stay open over another city's screen once its own was withdrawn.
  demand(!city || seesCity(account, city), `Нет доступа к городу ${city?.title}`);
}

/** Not 403: the right is there, and the device keeps its saved reads. */
export function demandInUse(city: City | null): void {
  if (city?.isArchived) throw new Refusal(409, "Город в архиве: изменения недоступны", { code: "CITY_ARCHIVED" });
}

/** Tests no right. */
export function cityByCode(world: World, code: unknown): City {
  const wanted = asText(code).trim().toLowerCase();
  if (!wanted) throw new Refusal(400, "Не указан город");
  const city = world.cities.find((known) => known.code === wanted);
  if (!city) throw new Refusal(404, "Город не найден");
  return city;
}

/** A further city that a call names, beside the one that its route finds. */
export function ownCity({ world, account }: Call, code: unknown): City {
  const city = cityByCode(world, code);
  demandCity(account, city);
  return city;
}

/** A route's `find` where the call names its city by `city`. */
export function namedCity({ world, input }: Call): { city: City } {
  return { city: cityByCode(world, input.city) };
}

/** A route's `find` where no single city is meant. What it tells of cities it must take from `visibleCities`. */
export function noCity(): { city: null } {
  return { city: null };
}

const OWN_ORIGINS = [HOSTS.primaryOrigin, `https://${HOSTS.gatewayHost}`];

/** The cookie is also sent for a page on another port or subdomain, which could then write in the person's name. */
export function demandOwnPage({ req }: Http): void {
  const origin = req.header("Origin");
  // "none" is the person's own doing outside any page, such as the phone's share sheet.
  const isOwn = ["same-origin", "none"].includes(req.header("Sec-Fetch-Site") ?? "");
  if (["GET", "HEAD"].includes(req.method) || !origin || isOwn) return;
  demand([new URL(req.url).origin, ...OWN_ORIGINS].includes(origin), "Запрос пришёл с чужой страницы");
}
