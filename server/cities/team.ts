// The people of a city's chats. Whoever manages and is put into the administrators' chat gets the city with it.
import type { CityPerson, CityTeamItem } from "../../contracts/cities";
import { asText } from "../../lib/parse";
import { PROTECTED_PRINCIPAL } from "../../lib/settings";
import { giveCity, takeCityBack, temporaryCitiesOf } from "../access/grants";
import type { Call } from "../ground/call";
import { readChoice, readDate, readRecords, readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { cityRecords } from "../ground/records";
import { hasManagersShell, isManagement, seesCity, visibleCities } from "../ground/rights";
import type { Account, City, World } from "../ground/world";

const TELEGRAM_ROLES = ["none", "member", "moderator", "full_admin"] as const;
const VK_ROLES = ["none", "member", "admin"] as const;
/**
 * saveTeam passes this source both when it gives a city and when it takes one back, so the two
 * calls have to name the same one.
 */
const GIVEN_BY_TEAM = "team";

/**
 * Account ids are compared as text because team members carry theirs as strings. A member without
 * an account, such as a photographer known only by a card, gives undefined.
 */
const accountOfMember = (world: World, tgId: string): Account | undefined =>
  world.accounts.find(({ id }) => String(id) === tgId);

/**
 * Built anew from the settings on each call. The username is the login of the account with that
 * number, or empty when there is none.
 */
export function protectedMember(world: World): CityTeamItem {
  const { tgId, vkId, vkUsername } = PROTECTED_PRINCIPAL;
  const full = { adminRole: "full_admin", workRole: "full_admin", vkRole: "admin" } as const;
  const username = accountOfMember(world, tgId)?.login ?? "";
  return { username, tgId, ...full, vkId, vkUsername, expiresOn: "", locked: true };
}

const vkNameOf = (id: number | string) => `id${id}`;

/**
 * A city is listed only if both the account and the caller see it, so the answer does not reveal
 * the account's other cities to the caller.
 */
function personOfAccount({ world, account: caller }: Call, account: Account): CityPerson {
  return {
    tgId: String(account.id),
    username: account.login,
    fullName: account.fullName,
    avatar: "",
    cities: visibleCities(world, account).flatMap((city) => (seesCity(caller, city) ? city.title : [])),
    vkId: "",
    vkUsername: "",
    vkConflict: false,
    employmentActive: !account.isClosed,
  };
}

/** Accounts and photographers, with the cities that the caller has, too. A photographer's number is that of their card. */
export function peopleOf(call: Call): CityPerson[] {
  const { world, account: caller } = call;
  // Accounts tied to an employee are left out here, since photographers are taken from the cities'
  // own cards below.
  const staff = world.accounts.filter((account) => !account.employeeId && !account.isClosed);
  // Active photographers of all cities are returned, even where the caller does not see the city;
  // then only their list of cities is empty.
  const photographers = world.cities.flatMap((city) =>
    city.employees
      .filter(({ status }) => status === "active")
      .map(({ id, fullName, telegram, vkUserId }) => ({
        tgId: id,
        username: telegram,
        fullName,
        avatar: "",
        cities: seesCity(caller, city) ? [city.title] : [],
        vkId: vkUserId ? String(vkUserId) : "",
        vkUsername: vkUserId ? vkNameOf(vkUserId) : "",
        vkConflict: false,
        employmentActive: true,
      })),
  );
  return [...staff.map((account) => personOfAccount(call, account)), ...photographers];
}

/**
 * The facts are spread last, so they override the defaults: a manager given only adminRole
 * "full_admin" still has the work role "member".
 */
function teamItem(person: Pick<CityPerson, "tgId" | "username">, facts: Partial<CityTeamItem> = {}): CityTeamItem {
  const { tgId, username } = person;
  const roles = { adminRole: "none", workRole: "member", vkRole: "none" } as const;
  return { username, tgId, ...roles, vkId: "", vkUsername: "", expiresOn: "", locked: false, ...facts };
}

/** Without those of the template, who are in every city. */
export const teamOf = cityRecords("cities.team", (city): { items: CityTeamItem[] } => {
  const { world, seed } = city;
  // Managers who hold the city temporarily are not counted as its team, nor are read-only
  // administrators.
  const leaders = world.accounts.filter(
    (account) =>
      isManagement(account) &&
      !account.rights.read_only_admin &&
      account.cities.includes(city.code) &&
      !temporaryCitiesOf(world, account).includes(city.code),
  );
  const photographers = seed.team.slice(0, 2).map(({ id, telegram }) => teamItem({ tgId: id, username: telegram }));
  const managers = leaders.map(({ id, login }) =>
    teamItem({ tgId: String(id), username: login }, { adminRole: "full_admin" }),
  );
  return { items: seed.points.length ? [...managers, ...photographers] : [] };
});

/**
 * Empty input comes back as an empty string, so a caller that requires a number must check for it.
 * Otherwise one to twenty digits are accepted without a leading zero: "0" and "007" are refused.
 * The number stays text because twenty digits exceed what a JavaScript number holds exactly.
 */
function readNumber(value: unknown, message: string): string {
  const id = asText(value).trim();
  if (id && !/^[1-9]\d{0,19}$/.test(id)) throw new Refusal(422, message);
  return id;
}

export function readTeam(value: unknown): CityTeamItem[] {
  const items = readRecords(value, "Команда").map((item: Body): CityTeamItem => {
    const tgId = readNumber(item.tgId ?? item.tg_user_id, "Нужен числовой Telegram ID");
    if (!tgId) throw new Refusal(422, "Нужен числовой Telegram ID");
    const roles = {
      adminRole: readChoice(item.adminRole || "none", "Админ-чат", TELEGRAM_ROLES),
      workRole: readChoice(item.workRole || "none", "Рабочий чат", TELEGRAM_ROLES),
      vkRole: readChoice(item.vkRole || "none", "VK", VK_ROLES),
    };
    const vkId = readNumber(item.vkId, "Нужен числовой VK ID");
    const username = readText(item.username, "Ник в Telegram", 64).replace(/^@+/, "");
    // A row with no role in any chat is refused, so removing a person means leaving the row out of
    // the list.
    if (Object.values(roles).every((role) => role === "none")) {
      throw new Refusal(422, `Выберите хотя бы одну роль: ${username || tgId}`);
    }
    if (roles.vkRole !== "none" && !vkId) throw new Refusal(422, `Подтвердите профиль VK: ${username || tgId}`);
    return {
      username,
      tgId,
      ...roles,
      vkId,
      vkUsername: readText(item.vkUsername, "Ник в VK", 64).replace(/^@+/, ""),
      expiresOn: item.expiresOn ? readDate(item.expiresOn) : "",
      locked: item.locked === true,
    };
  });
  // When a Telegram ID is repeated, the first row wins and the later ones are dropped without an
  // error.
  return items.filter(({ tgId }, place) => items.findIndex((other) => other.tgId === tgId) === place);
}

/** Who stays in the administrators' chat on the same terms is left alone: their city may have been taken by hand since. */
export function saveTeam(city: City, items: CityTeamItem[]): void {
  const { world } = city;
  const team = teamOf(city);
  // Terms are reduced to a string for comparison: empty without a role in the administrators'
  // chat, "until " without an end date, "until 2026-08-01" with one. Moderator and full
  // administrator give the same terms, so a switch between them does not touch the grant.
  const termsOf = (member: CityTeamItem | undefined) =>
    member && member.adminRole !== "none" ? `until ${member.expiresOn}` : "";
  const before = team.items;
  team.items = items;
  // The old and new lists are joined so that people who were removed are visited too; the new list
  // alone would leave them their city.
  for (const tgId of new Set([...before, ...items].map((member) => member.tgId))) {
    const [old, next] = [before, items].map((members) => members.find((member) => member.tgId === tgId));
    const account = accountOfMember(world, tgId);
    if (!account || termsOf(old) === termsOf(next)) continue;
    if (!termsOf(next)) takeCityBack(world, account, city, GIVEN_BY_TEAM);
    else if (hasManagersShell(account)) {
      // A changed end date also comes here, giving the city again with the new date without taking
      // it back first.
      giveCity(world, { account, city, expiresOn: next?.expiresOn ?? "", source: GIVEN_BY_TEAM });
    }
  }
}
