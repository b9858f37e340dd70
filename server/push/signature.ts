// By its signature a push service knows that a message comes from the server to which the browser subscribed.
import { bufToB64url } from "../../lib/net/base64url";
import { HOSTS } from "../../lib/settings";

const KEY_KIND = { name: "ECDSA", namedCurve: "P-256" };
const VALID_FOR_S = 12 * 3600;

export interface SigningKey {
  privateKey: JsonWebKey;
  /** base64url. */
  publicKey: string;
}

export async function newSigningKey(): Promise<SigningKey> {
  const pair = await crypto.subtle.generateKey(KEY_KIND, true, ["sign", "verify"]);
  return {
    privateKey: await crypto.subtle.exportKey("jwk", pair.privateKey),
    publicKey: bufToB64url(await crypto.subtle.exportKey("raw", pair.publicKey)),
  };
}

function part(value: object): string {
  return bufToB64url(new TextEncoder().encode(JSON.stringify(value)));
}

/** The `Authorization` of a message to this endpoint. */
export async function signatureFor(endpoint: string, { privateKey, publicKey }: SigningKey, now: number) {
  const claims = { aud: new URL(endpoint).origin, exp: Math.floor(now / 1000) + VALID_FOR_S, sub: HOSTS.primaryOrigin };
  const signed = `${part({ typ: "JWT", alg: "ES256" })}.${part(claims)}`;
  const algorithm = { name: "ECDSA", hash: "SHA-256" };
  const key = await crypto.subtle.importKey("jwk", privateKey, KEY_KIND, false, ["sign"]);
  const signature = await crypto.subtle.sign(algorithm, key, new TextEncoder().encode(signed));
  return `vapid t=${signed}.${bufToB64url(signature)}, k=${publicKey}`;
}
