/*
 * Shows the sessions and sign-ins a person may watch, ends sessions, and serves the photos of the
 * people concerned. The rule in oversees decides all of it: overseenSessions filters the world's
 * sessions by it, and both lists and the revoke route start from that result. Ending a session
 * only marks it, so it leaves the list of live sessions but stays in the sign-in history.
 */
import type { SecurityLoginItem, SecuritySessionItem, SignInFacts } from "../../contracts/account-security";
import { administers, isBelowAdministrators, sharedCities } from "../access/accounts";
import type { Call, RequestCall } from "../ground/call";
import { Refusal } from "../ground/http";
import { pageOf } from "../ground/paging";
import { isSignedIn, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import { isAlive } from "../ground/sessions";
import { type Account, type Session, timestamp } from "../ground/world";
import { pictureResponse } from "./own-profile";
import { sessionEntity } from "./security-context";

/**
 * Whose sessions the caller sees and may end. An administrator who manages users has everybody's; a city's
 * administrator has those of the people under them, and so can neither watch nor lock out the owner.
 */
function oversees({ world, account: caller }: Call, account: Account): boolean {
  // Comes before the check of rights, so a person without any still has their own sessions.
  if (account === caller) return true;
  if (!caller.rights.is_admin || !administers(caller)) return false;
  if (caller.rights.can_manage_users) return true;
  return isBelowAdministrators(account) && sharedCities(world, caller, account).length > 0;
}

/** The latest sign-in first. */
function overseenSessions(call: Call): Session[] {
  // Sessions are stored in order of sign-in. The filter makes a new array, so reversing it leaves
  // the world's list as it was.
  return call.world.sessions.filter(({ account }) => oversees(call, account)).reverse();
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

/** Also one that has ended already: the reply to the first request may have been lost. */
export function endSession(call: RequestCall, permitted: readonly Session[]): { ok: true } {
  // The search covers only the permitted sessions, so one out of the caller's reach gets the same
  // 404 as one that doesn't exist.
  const session = permitted.find(({ id }) => id === call.input.id);
  if (!session) throw new Refusal(404, "Сессия не найдена");
  if (session === call.session) throw new Refusal(400, "Это текущая сессия. Выйди через меню профиля");
  session.revoked = true;
  return { ok: true };
}

export const securityRoutes = [
  read("GET /api/security/sessions", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      const { world, session: own } = call;
      // The caller's session is taken out here because it is put first below; otherwise it would
      // be listed twice.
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
      return { ok: true, sessions, ownCitiesOnly: !own.account.rights.can_manage_users };
    },
  }),
  write("POST /api/security/sessions/:id/revoke", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    offline: { ...sessionEntity, name: "security.session-revoke" },
    // The permitted list is not narrowed to live sessions, so a repeated request still finds the
    // one it ended.
    apply: (call) => endSession(call, overseenSessions(call)),
  }),
  read("GET /api/security/logins", {
    who: isSignedIn,
    find: noCity,
    // Ended sessions stay in this list, and `revoked` comes from isAlive, not from the stored flag
    // alone.
    reply(call) {
      const logins = pageOf(overseenSessions(call), call.input).items.map(
        (session): SecurityLoginItem => ({
          ...factsOf(session),
          revoked: !isAlive(call.world, session),
          created_at: timestamp(session.createdAt),
        }),
      );
      return { ok: true, logins };
    },
  }),
  read("GET /api/security/avatar", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      const account = call.world.accounts.find(({ id }) => String(id) === call.input.uid);
      // An unknown id and a person out of reach get the same refusal.
      if (!account || !oversees(call, account)) throw new Refusal(404, "Аккаунт не найден");
      return pictureResponse(account);
    },
  }),
];
