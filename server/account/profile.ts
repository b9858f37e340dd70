import { Hono } from "hono";
import type { SignedInProfile } from "../../contracts/profile";
import { isRecord } from "../../lib/parse";
import { Refusal, readBody, type Scope } from "../ground/http";
import { visibleCities } from "../ground/rights";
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

export const profileRoutes = new Hono<Scope>()
  .get("/me", (call) => call.json({ ok: true, user: profileOf(call.var.world, call.var.account) }))
  // A device holds one session here, so there is never another account to switch to.
  .get("/my/accounts", (call) => {
    const { world, account, session } = call.var;
    const { fullName, login: username, role } = account;
    const city = visibleCities(world, account)[0]?.title ?? "";
    const items = [{ key: session.id, fullName, username, role, city, active: true }];
    return call.json({ ok: true, enabled: false, items });
  })
  .get("/user-prefs", (call) => call.json({ ok: true, prefs: call.var.account.prefs }))
  .post("/user-prefs", async (call) => {
    const { prefs } = await readBody(call);
    if (!isRecord(prefs)) throw new Refusal(400, "Настройки не переданы");
    if (JSON.stringify(prefs).length > MAX_PREFS_LENGTH) throw new Refusal(413, "Настройки слишком большие");
    const texts = Object.entries(prefs).flatMap(([key, value]) => (typeof value === "string" ? [[key, value]] : []));
    call.var.account.prefs = Object.fromEntries(texts);
    return call.json({ ok: true });
  });
