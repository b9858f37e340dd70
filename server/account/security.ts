import { Hono } from "hono";
import type { SecurityLoginItem, SecuritySessionItem, SignInFacts } from "../../contracts/account-security";
import { administersAccess } from "../../lib/domain/account-roles";
import { readWhole } from "../ground/fields";
import { type Call, Refusal, type Scope } from "../ground/http";
import { roleOf, seesCity, visibleCities } from "../ground/rights";
import { isAlive, type Session } from "../ground/sessions";
import { type Account, timestamp } from "../ground/world";
import { pictureResponse } from "./own-profile";

const BELOW_AN_ADMINISTRATOR = ["manager", "recruiter", "photographer"];

/**
 * Whose sessions the caller sees and may end. An administrator who manages users has everybody's; a city's
 * administrator has those of the people under them, and so can neither watch nor lock out the owner.
 */
function oversees({ var: { world, account: caller } }: Call, account: Account): boolean {
  if (account === caller) return true;
  if (!caller.rights.is_admin || !administersAccess({ role: caller.role, ...caller.rights })) return false;
  if (caller.rights.can_manage_users) return true;
  const isBelow = BELOW_AN_ADMINISTRATOR.includes(roleOf(account));
  return isBelow && visibleCities(world, account).some((city) => seesCity(caller, city));
}

/** The latest sign-in first. */
function overseenSessions(call: Call): Session[] {
  return call.var.world.sessions.filter(({ account }) => oversees(call, account)).reverse();
}

function factsOf({ account, userAgent, address }: Session): SignInFacts {
  return {
    user_id: String(account.id),
    has_avatar: Boolean(account.avatar),
    display_name: account.fullName,
    username: account.login,
    user_agent: userAgent,
    ip: address,
  };
}

export const securityRoutes = new Hono<Scope>()
  .get("/security/sessions", (call) => {
    const { world, session: own } = call.var;
    const others = overseenSessions(call).filter((session) => session !== own && isAlive(world, session));
    const sessions = [own, ...others.sort((a, b) => b.lastSeenAt - a.lastSeenAt)].map(
      (session): SecuritySessionItem => ({
        ...factsOf(session),
        session_id: session.id,
        current: session === own,
        role: session.account.role,
        last_seen_at: timestamp(session.lastSeenAt),
      }),
    );
    return call.json({ ok: true, sessions, ownCitiesOnly: !own.account.rights.can_manage_users });
  })
  // Also for a session that has ended already: the reply to the first request may have been lost.
  .post("/security/sessions/:id/revoke", (call) => {
    const session = overseenSessions(call).find(({ id }) => id === call.req.param("id"));
    if (!session) throw new Refusal(404, "Сессия не найдена");
    if (session === call.var.session) throw new Refusal(400, "Это текущая сессия. Выйди через меню профиля");
    session.revoked = true;
    return call.json({ ok: true });
  })
  .get("/security/logins", (call) => {
    const limit = readWhole(call.req.query("limit") ?? 50, "Число записей", 1, 200);
    const logins = overseenSessions(call)
      .slice(0, limit)
      .map(
        (session): SecurityLoginItem => ({
          ...factsOf(session),
          revoked: !isAlive(call.var.world, session),
          created_at: timestamp(session.createdAt),
        }),
      );
    return call.json({ ok: true, logins });
  })
  .get("/security/avatar", (call) => {
    const account = call.var.world.accounts.find(({ id }) => String(id) === call.req.query("uid"));
    if (!account || !oversees(call, account)) throw new Refusal(404, "Аккаунт не найден");
    return pictureResponse(call, account);
  });
