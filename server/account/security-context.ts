// The state of a sign-in, a session or a passkey that a proposal on a device stands on.
import { asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import type { Entity } from "../ground/offline/operation";
import { isSignedIn, noCity } from "../ground/rights";
import { read } from "../ground/route";
import { isAlive } from "../ground/sessions";
import { passkeysOf } from "../passkeys/records";
import { credentialContext } from "./credentials";

/** Ended or deleted meanwhile, it is as the person wants it: no such proposal is ever outdated. */
const NEVER_OUTDATED = { marks: () => ({}) };

/**
 * A session that isn't found among the caller's own counts as revoked, just like an ended one. The
 * context route and sessionEntity both take the state from here, so the two have the same shape.
 */
function sessionBaseline({ world, account }: Call, id: string) {
  const session = world.sessions.find((each) => each.id === id && each.account === account);
  return { kind: "session", facts: { session: { revoked: !session || !isAlive(world, session) } } };
}

/**
 * The count is 0 once the passkey is gone or if it belongs to another account, so a missing one
 * gives an ordinary answer and no error.
 */
function passkeyBaseline({ world, account }: Call, id: string) {
  const count = passkeysOf(world).filter((each) => each.id === id && each.account === account).length;
  return { kind: "passkey", facts: { credential: { count } } };
}

export const sessionEntity: Entity<{ city: null }> = {
  ...NEVER_OUTDATED,
  // Must stay the same string that contextOf builds for this id, or one session would go by two
  // keys.
  entityKey: (_found, { input }) => `security:session:${asText(input.id)}`,
  baseline: (_found, call) => sessionBaseline(call, asText(call.input.id)),
  conflictCode: "SESSION_CONFLICT",
};

export const passkeyEntity: Entity<{ city: null }> = {
  ...NEVER_OUTDATED,
  entityKey: (_found, { input }) => `security:passkey:${asText(input.id)}`,
  baseline: (_found, call) => passkeyBaseline(call, asText(call.input.id)),
  conflictCode: "PASSKEY_CONFLICT",
};

/** What a person knows it by. Their ids say nothing. */
function looksOf({ world, account }: Call, target: string) {
  // The target is looked up in both lists, whatever the kind. The list without a match leaves its
  // fields undefined.
  const session = world.sessions.find((each) => each.id === target && each.account === account);
  const passkey = passkeysOf(world).find((each) => each.id === target && each.account === account);
  return { user_agent: session?.userAgent, last_seen_at: session?.lastSeenAt, label: passkey?.label };
}

/**
 * A credential is answered before the target is looked up, because credentialContext needs only
 * the call. The other two kinds join their baseline, the key and the looks; an unknown kind ends
 * in 404.
 */
function contextOf(call: Call) {
  const { kind } = call.input;
  const target = asText(call.input.target);
  if (kind === "credential") return credentialContext(call);
  const looks = looksOf(call, target);
  if (kind === "session")
    return { current: sessionBaseline(call, target), entityKey: `security:session:${target}`, ...looks };
  if (kind === "passkey")
    return { current: passkeyBaseline(call, target), entityKey: `security:passkey:${target}`, ...looks };
  throw new Refusal(404, "Сервер не знает такого запроса");
}

export const securityContextRoute = read("GET /api/security/offline-context", {
  who: isSignedIn,
  find: noCity,
  // An unknown kind throws inside contextOf, so no reply is put together for it.
  reply: (call) => ({ ok: true, ...contextOf(call), offlineOperations: leaseOf(call, "personal") }),
});
