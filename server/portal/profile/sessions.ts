// Always the signed-in account's own, whatever `as` says.
import type { OwnSession } from "../../../contracts/portal-profile";
import { endSession } from "../../account/security";
import type { RequestCall } from "../../ground/call";
import { pageOf } from "../../ground/paging";
import { noCity } from "../../ground/rights";
import { read, write } from "../../ground/route";
import { expiryOf, isAlive } from "../../ground/sessions";
import { type Session, timestamp } from "../../ground/world";
import { mayOpenCabinet } from "../photographer";

const own = { who: mayOpenCabinet, find: noCity };

/** The latest sign-in first. */
function sessionsOf({ world, account }: RequestCall): Session[] {
  return world.sessions.filter((session) => session.account === account).reverse();
}

function rowOf(call: RequestCall, session: Session): OwnSession {
  return {
    session_id: session.id,
    current: session === call.session,
    revoked: session.revoked,
    expires_at: timestamp(expiryOf(session)),
    user_agent: session.userAgent,
    created_at: timestamp(session.createdAt),
    ip: session.address,
  };
}

export const sessionRoutes = [
  read("GET /api/my/security/sessions", {
    ...own,
    reply(call) {
      const others = sessionsOf(call).filter((session) => session !== call.session && isAlive(call.world, session));
      return { ok: true, sessions: [call.session, ...others].map((session) => rowOf(call, session)) };
    },
  }),
  read("GET /api/my/security/logins", {
    ...own,
    reply: (call) => ({
      ok: true,
      logins: pageOf(sessionsOf(call), call.input).items.map((session) => rowOf(call, session)),
    }),
  }),
  write("POST /api/my/security/sessions/:id/revoke", {
    ...own,
    personal: true,
    apply: (call) => endSession(call, sessionsOf(call)),
  }),
];
