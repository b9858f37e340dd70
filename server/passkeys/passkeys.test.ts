/*
 * Runs the passkey routes end to end against an in-process server, with a software device that
 * builds its own authenticator bytes and signatures. Most tests call start, which registers a
 * device for the manager and leaves a signed-out visitor to sign in with it. From there a test
 * asks for an offer, lets the device answer it, perhaps with a twist, and checks the status or who
 * is signed in. An offer can be answered once, so each attempt that is meant to reach the later
 * checks needs its own.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from "node:crypto";
import { expect, test } from "vitest";
import type { Reply } from "../../contracts/reply";
import { type ApiClient, startInProcess } from "../in-process";
import { passkeysOf } from "./records";

interface Offer {
  flow: string;
  options: { challenge: string };
}

/** What a forger or a broken device changes in an honest answer. */
interface Twist {
  type?: string;
  challenge?: string;
  origin?: string;
  host?: string;
  flags?: number;
  count?: number;
}

const PRESENT_AND_VERIFIED = 0x05;
const CARRIES_KEY = 0x40;

const sha256 = (data: string | Buffer) => createHash("sha256").update(data).digest();
const hex = (digits: string) => Buffer.from(digits.replaceAll(" ", ""), "hex");
const fromUrl = (text = "") => Buffer.from(text, "base64url");
/**
 * Big-endian with leading zeros, since hex needs whole bytes: word(16) is 00 10, and word(5, 1) is
 * 05.
 */
const word = (number: number, bytes = 2) => hex(number.toString(16).padStart(bytes * 2, "0"));
/**
 * 0x59 heads a CBOR byte string whose length takes the next two bytes: 0x59 >> 5 is kind 2, and
 * 0x59 & 31 is 25, which decodeCbor turns into 2 ** 1 bytes of length.
 */
const cborBytes = (bytes: Buffer) => Buffer.concat([hex("59"), word(bytes.length), bytes]);

/** A device in software. It signs with Node's own library, so nothing of the server checks itself. */
function createDevice(kind: "ES256" | "RS256" = "ES256") {
  const { publicKey, privateKey } =
    kind === "ES256"
      ? generateKeyPairSync("ec", { namedCurve: "P-256" })
      : generateKeyPairSync("rsa", { modulusLength: 2048 });
  const { x, y, n, e } = publicKey.export({ format: "jwk" });
  // COSE keys written by hand as CBOR maps. After label 03, the byte 26 decodes to -1 - 6 = -7,
  // which is ES256, and 39 01 00 to -1 - 256 = -257, which is RS256. The bytes 20, 21 and 22 are
  // the labels -1, -2 and -3 that readCoseKey looks up.
  const coseKey =
    kind === "ES256"
      ? [hex("a5 0102 0326 2001 21"), cborBytes(fromUrl(x)), hex("22"), cborBytes(fromUrl(y))]
      : [hex("a4 0103 03390100 20"), cborBytes(fromUrl(n)), hex("21"), cborBytes(fromUrl(e))];
  const rawId = randomBytes(16);
  const id = rawId.toString("base64url");
  let signatures = 0;

  function answer(type: string, offer: Offer, twist: Twist, keyFlag = 0) {
    // Host, flags and count go into the authenticator data; whatever else the twist holds
    // overrides the client data below. The counter advances only when the twist gives no count, so
    // an explicit count, even 0, leaves it where it was.
    const { host = "localhost", flags = PRESENT_AND_VERIFIED, count = ++signatures, ...told } = twist;
    const clientData = JSON.stringify({
      type,
      challenge: offer.options.challenge,
      origin: "http://localhost",
      ...told,
    });
    // 32 bytes of host hash, 1 of flags and 4 of count make 37. At registration the flags are 0x05
    // | 0x40 = 0x45.
    return { clientData, data: Buffer.concat([sha256(host), word(flags | keyFlag, 1), word(count, 4)]) };
  }

  return {
    id,
    create(offer: Offer, twist: Twist = {}) {
      const { clientData, data } = answer("webauthn.create", offer, twist, CARRIES_KEY);
      // After the 37 bytes come 16 zero bytes for the authenticator's model, the id's length in
      // two bytes, the id and the key. The order and widths are fixed by WebAuthn.
      const authData = Buffer.concat([data, Buffer.alloc(16), word(rawId.length), rawId, ...coseKey]);
      // Latin1 turns each escape into one byte; as UTF-8, \xa3 and \xa0 would become two bytes
      // each and damage the CBOR.
      const head = Buffer.from("\xa3\x63fmt\x64none\x67attStmt\xa0\x68authData", "latin1");
      const response = {
        clientDataJSON: Buffer.from(clientData).toString("base64url"),
        attestationObject: Buffer.concat([head, cborBytes(authData)]).toString("base64url"),
      };
      return { flow: offer.flow, label: "Телефон", credential: { id, response } };
    },
    get(offer: Offer, twist: Twist = {}) {
      const { clientData, data } = answer("webauthn.get", offer, twist);
      const response = {
        clientDataJSON: Buffer.from(clientData).toString("base64url"),
        authenticatorData: data.toString("base64url"),
        signature: sign("sha256", Buffer.concat([data, sha256(clientData)]), privateKey).toString("base64url"),
      };
      return { flow: offer.flow, credential: { id, response } };
    },
  };
}

async function offerOf(api: ApiClient, step: "register" | "login"): Promise<Offer> {
  return (await api.post<Offer>(`/auth/passkey/${step}/options`)).body;
}

/** The manager has a registered device; `visitor` is a browser that nobody is signed in on. */
async function start(device = createDevice(), twist: Twist = {}) {
  const server = startInProcess();
  const visitor = server.api("photographer");
  // The client is made first and its session revoked afterwards, which leaves a browser that talks
  // to the server without being signed in.
  server.switches.revokeSessions("photographer");
  const manager = server.api("manager");
  // The reply is handed back unchecked, because the forgery tests expect this registration to
  // fail.
  const registration = await manager.post(
    "/auth/passkey/register/verify",
    device.create(await offerOf(manager, "register"), twist),
  );
  const signIn = (body: object) => visitor.post<Reply>("/auth/passkey/login/verify", body);
  const whoVisits = async () => (await visitor.get<{ user?: { username: string } }>("/api/me")).body.user?.username;
  return { server, manager, visitor, device, registration, signIn, whoVisits };
}

/**
 * Each row spoils one thing. The device signs the spoiled data, so a refusal at sign-in has to
 * come from checking the content and not the signature. Flags 0x01 lack the 0x04 bit that says the
 * user was verified.
 */
const FORGERIES: [string, Twist][] = [
  ["another challenge", { challenge: "AAAA" }],
  ["another origin", { origin: "http://localhost.evil.example" }],
  ["another host", { host: "evil.example" }],
  ["another operation", { type: "payment.get" }],
  ["a touch without recognition", { flags: 0x01 }],
];

test.each(["ES256", "RS256"] as const)("a registered %s device signs its owner in", async (kind) => {
  const { manager, visitor, device, signIn, whoVisits } = await start(createDevice(kind));
  expect(await whoVisits()).toBeUndefined();
  expect((await signIn(device.get(await offerOf(visitor, "login")))).body).toEqual({ ok: true, next: "/" });
  expect(await whoVisits()).toBe("manager");
  expect((await manager.get("/auth/passkey")).body).toMatchObject({
    available: true,
    keys: [{ credential_id: device.id, label: "Телефон", last_used_at: expect.stringMatching(/^2026-07-16/) }],
  });
});

test("signatures verify whatever the length of their two numbers", async () => {
  const { visitor, device, signIn } = await start();
  const offer = await offerOf(visitor, "login");
  // About one signature in 128 has a number that begins with a zero byte, which DER leaves out.
  const isShort = (der: Buffer) => der.readUInt8(3) < 32 || der.readUInt8(5 + der.readUInt8(3)) < 32;
  let body = device.get(offer);
  // Signing again needs no new offer, since nothing reaches the server until signIn. ECDSA
  // signatures differ from one run to the next, so the loop ends once either number takes fewer
  // than 32 bytes.
  while (!isShort(fromUrl(body.credential.response.signature))) body = device.get(offer);
  expect((await signIn(body)).status).toBe(200);
});

test.each(FORGERIES)("%s neither registers nor signs in", async (_name, twist) => {
  // Here the twist spoils the registration itself; further down an honest registration is followed
  // by a spoiled sign-in.
  const forged = await start(createDevice(), twist);
  expect([forged.registration.status, passkeysOf(forged.server.world)]).toEqual([400, []]);

  const { visitor, device, signIn, whoVisits } = await start();
  expect((await signIn(device.get(await offerOf(visitor, "login"), twist))).status).toBe(400);
  expect(await whoVisits()).toBeUndefined();
});

test("another key's signature, a copied key, a late answer and a replay sign nobody in", async () => {
  const { server, visitor, device, signIn, whoVisits } = await start();
  // The count of 99 rules out the counter as the reason for refusal; what is wrong is that another
  // key signed under this device's id.
  const stranger = createDevice().get(await offerOf(visitor, "login"), { count: 99 });
  // Registration already used count 1, so repeating it looks like a second copy of the key that
  // has fallen behind.
  const copied = device.get(await offerOf(visitor, "login"), { count: 1 });
  const late = device.get(await offerOf(visitor, "login"));
  expect((await signIn({ ...stranger, credential: { ...stranger.credential, id: device.id } })).status).toBe(400);
  expect((await signIn(copied)).status).toBe(400);
  // Six minutes outlast the five that a flow lives. The late answer is otherwise honest, with
  // count 2.
  server.switches.setClock(server.world.now() + 6 * 60_000);
  expect((await signIn(late)).status).toBe(400);
  expect(await whoVisits()).toBeUndefined();

  // A device that reports 0 each time may still sign in. The second 400 comes from the spent flow,
  // as the same answer is sent twice.
  const synced = await start(createDevice(), { count: 0 });
  const honest = synced.device.get(await offerOf(synced.visitor, "login"), { count: 0 });
  expect([(await synced.signIn(honest)).status, (await synced.signIn(honest)).status]).toEqual([200, 400]);
});

test("a lost device signs nobody in once its owner has a new password", async () => {
  const { manager, visitor, device, signIn } = await start();
  const password = { currentPassword: "demo", password: "not-demo-1", passwordRepeat: "not-demo-1" };
  expect((await manager.post("/api/me/password", password)).body).toMatchObject({ ok: true, unboundDevices: 1 });
  expect((await signIn(device.get(await offerOf(visitor, "login")))).body.error).toContain("не привязано");
});

test("a damaged registration is refused, wherever it is cut", async () => {
  const { manager } = await start();
  const device = createDevice();
  // An honest attestation is 181 bytes here: 28 of head, 3 of length prefix and 150 of data.
  // Length 9 cuts inside the text none, 30 inside the length prefix, 100 and 170 inside the data.
  for (const length of [0, 1, 9, 30, 100, 170]) {
    // A new offer each round, because the refused attempt before it has used up its own.
    const body = device.create(await offerOf(manager, "register"));
    const { response } = body.credential;
    response.attestationObject = fromUrl(response.attestationObject).subarray(0, length).toString("base64url");
    expect((await manager.post("/auth/passkey/register/verify", body)).status).toBe(400);
  }
});

test("a key is its owner's alone, and signs nobody in once they have deleted it", async () => {
  const { server, manager, visitor, device, signIn } = await start();
  const owner = server.api("owner");
  const verify = async (body: object) => (await owner.post("/auth/passkey/register/verify", body)).status;
  // The manager's session asked for this challenge, so the owner's session cannot answer it.
  expect(await verify(createDevice().create(await offerOf(manager, "register")))).toBe(400);
  // The challenge is the owner's own this time, but the device is already bound to the manager.
  expect(await verify(device.create(await offerOf(owner, "register")))).toBe(409);
  // The id belongs to the manager's key, so this removes nothing; the count of one passkey further
  // down confirms it.
  await owner.send("DELETE", `/auth/passkey/${device.id}`);
  expect((await owner.get("/auth/passkey")).body.keys).toEqual([]);
  expect((await visitor.get("/auth/passkey")).status).toBe(401);
  expect((await visitor.post("/auth/passkey/register/options")).status).toBe(401);
  expect(passkeysOf(server.world)).toHaveLength(1);

  await manager.send("DELETE", `/auth/passkey/${device.id}`);
  expect((await signIn(device.get(await offerOf(visitor, "login")))).body.error).toContain("не привязано");
});
