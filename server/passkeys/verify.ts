// The checks of the Web Authentication standard. Each function throws on whatever is wrong or unreadable.
import { b64urlToBuf, bufToB64url } from "../../lib/net/base64url";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { decodeCbor } from "./cbor";
import { isSignedBy, readCoseKey } from "./public-key";

type Bytes = Uint8Array<ArrayBuffer>;

/** What the server asked for, and where. */
export interface Expectation {
  challenge: string;
  origin: string;
}

export interface Credential {
  id: string;
  publicKey: JsonWebKey;
  signCount: number;
}

/** Offsets in the authenticator's data, which begins with the digest of the host name. */
const AT = { flags: 32, signCount: 33, idLength: 53, id: 55 };
/** A passkey stands in for login and password, so a touch is not enough: the device must have recognised its owner. */
const PRESENT_AND_VERIFIED = 0b101;

function check(holds: boolean, what: string): asserts holds {
  if (!holds) throw new Error(`passkey: wrong ${what}`);
}

async function sha256(bytes: Bytes): Promise<Bytes> {
  return new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
}

function responseBytes(credential: Record<string, unknown>, member: string): Bytes {
  return b64urlToBuf(asText(asRecord(credential.response)[member]));
}

function checkClientData(clientData: Bytes, type: string, expected: Expectation): void {
  const told = asRecord(parseJson(new TextDecoder().decode(clientData)));
  check(told.type === type, "operation");
  check(told.challenge === expected.challenge, "challenge");
  check(told.origin === expected.origin && told.crossOrigin !== true, "origin");
}

/** Answers the authenticator's count of signatures. */
async function checkAuthenticatorData(data: Bytes, { origin }: Expectation): Promise<number> {
  const host = await sha256(new TextEncoder().encode(new URL(origin).hostname));
  check(bufToB64url(data.slice(0, AT.flags)) === bufToB64url(host), "host");
  const view = new DataView(data.buffer);
  check((view.getUint8(AT.flags) & PRESENT_AND_VERIFIED) === PRESENT_AND_VERIFIED, "user verification");
  return view.getUint32(AT.signCount);
}

/** No attestation is asked for: any make of device will do, and the signed-in person vouches for it. */
export async function verifyRegistration(
  credential: Record<string, unknown>,
  expected: Expectation,
): Promise<Credential> {
  checkClientData(responseBytes(credential, "clientDataJSON"), "webauthn.create", expected);
  const attestation = decodeCbor(responseBytes(credential, "attestationObject"));
  const written: unknown = attestation instanceof Map && attestation.get("authData");
  check(written instanceof Uint8Array, "attestation");
  const data = new Uint8Array(written);
  const signCount = await checkAuthenticatorData(data, expected);
  const keyStart = AT.id + new DataView(data.buffer).getUint16(AT.idLength);
  const id = bufToB64url(data.slice(AT.id, keyStart));
  check(id !== "" && id === credential.id, "credential id");
  return { id, signCount, publicKey: readCoseKey(decodeCbor(data.slice(keyStart))) };
}

/** Answers the new count of signatures. */
export async function verifyAssertion(
  credential: Record<string, unknown>,
  expected: Expectation,
  known: Credential,
): Promise<number> {
  const clientData = responseBytes(credential, "clientDataJSON");
  const data = responseBytes(credential, "authenticatorData");
  checkClientData(clientData, "webauthn.get", expected);
  const signCount = await checkAuthenticatorData(data, expected);
  const message = new Uint8Array([...data, ...(await sha256(clientData))]);
  check(await isSignedBy(known.publicKey, responseBytes(credential, "signature"), message), "signature");
  // Keys that sync between devices count nothing. A count that does not grow betrays a copied key.
  check(signCount > known.signCount || (signCount === 0 && known.signCount === 0), "count");
  return signCount;
}
