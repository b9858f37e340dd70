import type { SignedInProfile } from "../../contracts/profile";
import { isRecord } from "../../lib/parse";
import { Refusal } from "../ground/http";
import { isSignedIn, noCity, visibleCities } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account, World } from "../ground/world";

const MAX_PREFS_LENGTH = 512 * 1024;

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

/** Nothing in it may change by itself: the client reloads the page when the rights differ from the last answer. */
export function profileOf(world: World, account: Account): SignedInProfile {
  const cities = visibleCities(world, account);
  const codes = cities.map((city) => city.code);
  const [home] = cities;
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
    regional_cities: account.rights.access_role === "regional" ? codes : [],
    ...(account.employeeId && {
      employee_id: account.employeeId,
      city: home?.code,
      emp_city: home?.code,
      timezone: home?.timezone,
    }),
  };
}

export const profileRoutes = [
  read("GET /api/me", {
    who: isSignedIn,
    find: noCity,
    reply: ({ world, account }) => ({ ok: true, user: profileOf(world, account) }),
  }),
  // A device holds one session here, so there is never another account to switch to.
  read("GET /api/my/accounts", {
    who: isSignedIn,
    find: noCity,
    reply({ world, account, session }) {
      const { fullName, login: username, role } = account;
      const city = visibleCities(world, account)[0]?.title ?? "";
      return { ok: true, enabled: false, items: [{ key: session.id, fullName, username, role, city, active: true }] };
    },
  }),
  read("GET /api/user-prefs", {
    who: isSignedIn,
    find: noCity,
    reply: ({ account }) => ({ ok: true, prefs: account.prefs }),
  }),
  write("POST /api/user-prefs", {
    who: isSignedIn,
    find: noCity,
    apply({ account, body: { prefs } }) {
      if (!isRecord(prefs)) throw new Refusal(400, "Настройки не переданы");
      if (JSON.stringify(prefs).length > MAX_PREFS_LENGTH) throw new Refusal(413, "Настройки слишком большие");
      const texts = Object.entries(prefs).flatMap(([key, value]) => (typeof value === "string" ? [[key, value]] : []));
      account.prefs = Object.fromEntries(texts);
      return { ok: true };
    },
  }),
];
