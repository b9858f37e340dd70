/*
 * Lets a signed-in account list, bind and remove passkeys, and lets a visitor sign in with one.
 * Binding and signing in each take two requests: the options request stores a flow with a fresh
 * challenge, and the verify request takes that flow out and checks the device's answer against it.
 * Flows live in a map shared by the handlers of one passkeyRoutes call, while bound keys live in
 * the world. A sign-in flow names no account: the passkey found by its id decides whose session is
 * opened.
 */
import { Hono, type Next } from "hono";
import type { PasskeyItem } from "../../contracts/account-security";
import { bufToB64url } from "../../lib/net/base64url";
import { hostTakesPasskeys } from "../../lib/net/passkey-host";
import { asRecord, asText } from "../../lib/parse";
import { randomHex } from "../ground/bytes";
import { readText } from "../ground/fields";
import { type Call, Refusal, type Routes, readBody, type Scope } from "../ground/http";
import { demand } from "../ground/rights";
import { demandSession, signIn } from "../ground/sessions";
import { type Account, timestamp } from "../ground/world";
import { ES256, RS256 } from "./public-key";
import { type Credential, type Expectation, verifyAssertion, verifyRegistration } from "./verify";

export interface Passkey extends Credential {
  account: Account;
  label: string;
  createdAt: number;
  /**
   * Missing until the first sign-in with this key; listed then reports an empty text.
   */
  lastUsedAt?: number;
}

/** A challenge that waits for its answer. */
interface Flow extends Expectation {
  /** The session that registers a device; none for a sign-in. */
  sessionId: string | undefined;
  /**
   * In milliseconds on the world's clock, which tests can move.
   */
  expiresAt: number;
}

const FLOW_LIFETIME_MS = 5 * 60_000;
/** Anybody may ask for a sign-in challenge, so the oldest make room. */
const MAX_FLOWS = 10_000;

function ownPasskeys({ var: { world, account } }: Call): Passkey[] {
  // Accounts are compared by identity, so a passkey has to hold the world's own account object and
  // not a copy.
  return world.passkeys.filter((passkey) => passkey.account === account);
}

function listed({ id, label, createdAt, lastUsedAt }: Passkey): PasskeyItem {
  return {
    credential_id: id,
    label,
    created_at: timestamp(createdAt),
    last_used_at: lastUsedAt ? timestamp(lastUsedAt) : "",
  };
}

function hostOf(call: Call): string {
  // The host name without its port. Both options replies give it to the browser as the relying
  // party id, so registration and sign-in must derive it the same way.
  return new URL(call.req.url).hostname;
}

/** Never 401: the client would take that for the end of its session. */
function refuseProof(): never {
  throw new Refusal(400, "Устройство не подтверждено. Попробуй ещё раз");
}

function signedIn(call: Call, next: Next): Promise<void> {
  demandSession(call);
  return next();
}

export function passkeyRoutes(): Routes {
  // Made once per call of passkeyRoutes: the options and verify requests of one ceremony must
  // reach the same map.
  const flows = new Map<string, Flow>();

  function beginFlow(call: Call, sessionId?: string): { flow: string; challenge: string } {
    if (!hostTakesPasskeys(hostOf(call))) throw new Refusal(400, "Вход по отпечатку недоступен по этому адресу");
    // A Map yields its keys in the order they were added, so the first one is the oldest flow.
    // Deleting it before the new one is set keeps the size at MAX_FLOWS or below.
    const [oldest = ""] = flows.keys();
    if (flows.size >= MAX_FLOWS) flows.delete(oldest);
    const flow = randomHex(16);
    const challenge = bufToB64url(crypto.getRandomValues(new Uint8Array(32)));
    const { origin } = new URL(call.req.url);
    // The origin is noted now, from the request that asked for the challenge, and the answer is
    // later verified against this one.
    flows.set(flow, { challenge, origin, sessionId, expiresAt: call.var.world.now() + FLOW_LIFETIME_MS });
    return { flow, challenge };
  }

  /** A challenge is answered once, rightly or wrongly. */
  function takeFlow(call: Call, id: unknown, sessionId?: string): Flow {
    const flow = flows.get(asText(id));
    // Removed before the checks, so that an answer from the wrong session or a late one uses the
    // flow up as well.
    flows.delete(asText(id));
    // Sign-in passes no session id, so undefined has to meet undefined: a flow begun for
    // registration cannot finish a sign-in, nor the other way round.
    if (flow && flow.sessionId === sessionId && flow.expiresAt > call.var.world.now()) return flow;
    throw new Refusal(400, "Время подтверждения вышло. Попробуй ещё раз");
  }

  return (
    new Hono<Scope>()
      .use((call, next) => {
        call.header("Cache-Control", "no-store");
        return next();
      })
      .get("/", signedIn, (call) =>
        call.json({ ok: true, available: hostTakesPasskeys(hostOf(call)), keys: ownPasskeys(call).map(listed) }),
      )
      // Also for a key that is gone already: the reply to the first request may have been lost.
      .delete("/:id", signedIn, (call) => {
        const { world, account } = call.var;
        // Both the account and the id must match for a key to go, so somebody else's id removes
        // nothing and still gets the same reply.
        world.passkeys = world.passkeys.filter((key) => key.account !== account || key.id !== call.req.param("id"));
        return call.json({ ok: true });
      })
      .post("/register/options", signedIn, (call) => {
        const { account, session } = call.var;
        demand(!account.rights.mustChangePassword, "Сначала смени пароль");
        const { flow, challenge } = beginFlow(call, session.id);
        const userId = bufToB64url(new TextEncoder().encode(account.accountId));
        const options = {
          challenge,
          rp: { id: hostOf(call), name: "Tarkel Operations" },
          user: { id: userId, name: account.login, displayName: account.fullName },
          pubKeyCredParams: [ES256, RS256].map((alg) => ({ type: "public-key", alg })),
          excludeCredentials: ownPasskeys(call).map(({ id }) => ({ type: "public-key", id })),
          // The device keeps the key under the site's name, so that signing in needs no login.
          authenticatorSelection: { residentKey: "required", requireResidentKey: true, userVerification: "required" },
          attestation: "none",
          timeout: FLOW_LIFETIME_MS,
        };
        return call.json({ ok: true, flow, options });
      })
      .post("/register/verify", signedIn, async (call) => {
        const { world, account, session } = call.var;
        const body = await readBody(call);
        // The flow is spent before the label and the proof are examined, so after a refusal the
        // client has to ask for new options.
        const flow = takeFlow(call, body.flow, session.id);
        const label = readText(body.label, "Название устройства", 80).trim();
        const credential = await verifyRegistration(asRecord(body.credential), flow).catch(refuseProof);
        // Ids must be unique across all accounts, because sign-in finds the passkey by id alone.
        // The check comes after the await and runs straight on to the push, so two simultaneous
        // registrations cannot both pass it.
        if (world.passkeys.some(({ id }) => id === credential.id))
          throw new Refusal(409, "Это устройство уже привязано");
        world.passkeys.push({ ...credential, account, label, createdAt: world.now() });
        return call.json({ ok: true });
      })
      .post("/login/options", (call) => {
        const { flow, challenge } = beginFlow(call);
        const options = { challenge, rpId: hostOf(call), userVerification: "required", timeout: FLOW_LIFETIME_MS };
        return call.json({ ok: true, flow, options });
      })
      .post("/login/verify", async (call) => {
        const { world } = call.var;
        const body = await readBody(call);
        const flow = takeFlow(call, body.flow);
        const credential = asRecord(body.credential);
        const passkey = world.passkeys.find(({ id }) => id === credential.id);
        if (!passkey) throw new Refusal(400, "Это устройство не привязано. Войди по паролю");
        // The new count is stored only when the proof holds: on a rejection refuseProof throws
        // before the assignment, and the old count stays.
        passkey.signCount = await verifyAssertion(credential, flow, passkey).catch(refuseProof);
        passkey.lastUsedAt = world.now();
        return call.json({ ok: true, next: signIn(call, passkey.account) });
      })
  );
}
