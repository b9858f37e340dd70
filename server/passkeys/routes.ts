/*
 * Declares the passkey endpoints as a list of routes: listing and deleting an account's keys,
 * binding a device, and signing in with one. An options route stores a flow with a challenge and
 * what the answer must match; the matching verify route takes the flow out, has the proof
 * verified, and only then changes the world. Flows and passkeys are both kept as records of the
 * world, so handlers reach them through flowsOf and passkeysOf. Routes for signed-in accounts work
 * on a Call, while the sign-in routes have only the Http request.
 */
import type { PasskeyItem } from "../../contracts/account-security";
import { bufToB64url } from "../../lib/net/base64url";
import { hostTakesPasskeys } from "../../lib/net/passkey-host";
import { asRecord, asText } from "../../lib/parse";
import { passkeyEntity } from "../account/security-context";
import { randomHex } from "../ground/bytes";
import type { Call } from "../ground/call";
import { readText } from "../ground/fields";
import { type Http, Refusal, readBody } from "../ground/http";
import { worldRecords } from "../ground/records";
import { demand, isSignedIn, noCity } from "../ground/rights";
import { read, withoutSignIn, write } from "../ground/route";
import { signIn } from "../ground/sessions";
import { timestamp } from "../ground/world";
import { ES256, RS256 } from "./public-key";
import { type Passkey, passkeysOf } from "./records";
import { type Expectation, verifyAssertion, verifyRegistration } from "./verify";

/** A challenge that waits for its answer. */
interface Flow extends Expectation {
  /** The session that registers a device; none for a sign-in. */
  sessionId: string | undefined;
  /**
   * The last moment is excluded: takeFlow wants this to be greater than the world's present time.
   */
  expiresAt: number;
}

const FLOW_LIFETIME_MS = 5 * 60_000;
/** Anybody may ask for a sign-in challenge, so the oldest make room. */
const MAX_FLOWS = 10_000;

/**
 * Tied to the world and not to the module, so flows begun in one world cannot be answered in
 * another.
 */
const flowsOf = worldRecords("passkeys.flows", () => new Map<string, Flow>());

function ownPasskeys({ world, account }: Call): Passkey[] {
  return passkeysOf(world).filter((passkey) => passkey.account === account);
}

function listed({ id, label, createdAt, lastUsedAt }: Passkey): PasskeyItem {
  return {
    credential_id: id,
    label,
    created_at: timestamp(createdAt),
    last_used_at: lastUsedAt ? timestamp(lastUsedAt) : "",
  };
}

function hostOf(http: Http): string {
  // Used as the relying party id at registration and at sign-in; a browser offers a passkey only
  // for the id it was made under.
  return new URL(http.req.url).hostname;
}

/** Never 401: the client would take that for the end of its session. */
function refuseProof(): never {
  throw new Refusal(400, "Устройство не подтверждено. Попробуй ещё раз");
}

function beginFlow(http: Http, sessionId?: string): { flow: string; challenge: string } {
  if (!hostTakesPasskeys(hostOf(http))) throw new Refusal(400, "Вход по отпечатку недоступен по этому адресу");
  const flows = flowsOf(http.var.world);
  // The first key of a Map is the one added earliest. The empty default only covers a map with no
  // flows, where nothing is deleted.
  const [oldest = ""] = flows.keys();
  if (flows.size >= MAX_FLOWS) flows.delete(oldest);
  const flow = randomHex(16);
  const challenge = bufToB64url(crypto.getRandomValues(new Uint8Array(32)));
  const { origin } = new URL(http.req.url);
  // With the clock at 12:00 the flow can be answered until just before 12:05. The same lifetime
  // goes to the browser as its timeout.
  flows.set(flow, { challenge, origin, sessionId, expiresAt: http.var.world.now() + FLOW_LIFETIME_MS });
  return { flow, challenge };
}

/** A challenge is answered once, rightly or wrongly. */
function takeFlow(http: Http, id: unknown, sessionId?: string): Flow {
  const flows = flowsOf(http.var.world);
  const flow = flows.get(asText(id));
  // Deleting comes before judging, so a failed attempt cannot be repeated on the same challenge.
  flows.delete(asText(id));
  // The session id must be equal on both sides, and undefined on both for a sign-in, which keeps
  // the two kinds of flow apart.
  if (flow && flow.sessionId === sessionId && flow.expiresAt > http.var.world.now()) return flow;
  throw new Refusal(400, "Время подтверждения вышло. Попробуй ещё раз");
}

export const routes = [
  read("GET /auth/passkey", {
    who: isSignedIn,
    find: noCity,
    reply: (call) => ({
      ok: true,
      available: hostTakesPasskeys(hostOf(call.http)),
      keys: ownPasskeys(call).map(listed),
    }),
  }),
  // Also for a key that is gone already: the reply to the first request may have been lost.
  write("DELETE /auth/passkey/:id", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    offline: { ...passkeyEntity, name: "security.passkey-delete" },
    apply({ world, account, input }) {
      const place = passkeysOf(world).findIndex((key) => key.account === account && key.id === input.id);
      // The array is changed in place, as it is the world's own record. The guard matters:
      // findIndex gives -1 for an unknown key, and splice(-1, 1) would remove the last passkey of
      // the list, whoever owns it.
      if (place >= 0) passkeysOf(world).splice(place, 1);
      return { ok: true };
    },
  }),
  write("POST /auth/passkey/register/options", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    apply(call) {
      const { account, session, http } = call;
      // Checked before beginFlow, so a refused account leaves no flow behind.
      demand(!account.rights.mustChangePassword, "Сначала смени пароль");
      const { flow, challenge } = beginFlow(http, session.id);
      const userId = bufToB64url(new TextEncoder().encode(account.accountId));
      const options = {
        challenge,
        rp: { id: hostOf(http), name: "Tarkel Operations" },
        user: { id: userId, name: account.login, displayName: account.fullName },
        pubKeyCredParams: [ES256, RS256].map((alg) => ({ type: "public-key", alg })),
        excludeCredentials: ownPasskeys(call).map(({ id }) => ({ type: "public-key", id })),
        // The device keeps the key under the site's name, so that signing in needs no login.
        authenticatorSelection: { residentKey: "required", requireResidentKey: true, userVerification: "required" },
        attestation: "none",
        timeout: FLOW_LIFETIME_MS,
      };
      return { ok: true, flow, options };
    },
  }),
  write("POST /auth/passkey/register/verify", {
    who: isSignedIn,
    personal: true,
    find: noCity,
    // Verification is asynchronous, so it happens here, and its result reaches apply as the third
    // argument. takeFlow runs while the arguments are evaluated, before there is a promise to
    // catch, so its own message about expired time is not replaced by that of refuseProof.
    prepare: ({ http, session, body }) =>
      verifyRegistration(asRecord(body.credential), takeFlow(http, body.flow, session.id)).catch(refuseProof),
    apply({ world, account, body }, _found, credential) {
      const label = readText(body.label, "Название устройства", 80).trim();
      const passkeys = passkeysOf(world);
      // Looks through the keys of all accounts, since sign-in searches by id alone and must find
      // one owner. No await separates the check from the push, so a second registration cannot
      // slip in between.
      if (passkeys.some(({ id }) => id === credential.id)) throw new Refusal(409, "Это устройство уже привязано");
      passkeys.push({ ...credential, account, label, createdAt: world.now() });
      return { ok: true };
    },
  }),
  withoutSignIn("POST /auth/passkey/login/options", (http) => {
    // No session id is passed, which marks the flow as one for sign-in.
    const { flow, challenge } = beginFlow(http);
    const options = { challenge, rpId: hostOf(http), userVerification: "required", timeout: FLOW_LIFETIME_MS };
    return http.json({ ok: true, flow, options });
  }),
  withoutSignIn("POST /auth/passkey/login/verify", async (http) => {
    const { world } = http.var;
    const body = await readBody(http);
    const flow = takeFlow(http, body.flow);
    const credential = asRecord(body.credential);
    // The id sent by the browser only selects the key; the account is taken from the stored
    // passkey once the proof holds.
    const passkey = passkeysOf(world).find(({ id }) => id === credential.id);
    if (!passkey) throw new Refusal(400, "Это устройство не привязано. Войди по паролю");
    // verifyAssertion yields the count to remember for next time. When it rejects, refuseProof
    // throws, and neither the count nor lastUsedAt changes.
    passkey.signCount = await verifyAssertion(credential, flow, passkey).catch(refuseProof);
    passkey.lastUsedAt = world.now();
    // Only a literal true in add counts; a text such as "true" is treated as no.
    return http.json({ ok: true, next: signIn(http, passkey.account, { isAdded: body.add === true }) });
  }),
];
