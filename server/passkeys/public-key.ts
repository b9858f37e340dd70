import { bufToB64url } from "../../lib/net/base64url";

type Bytes = Uint8Array<ArrayBuffer>;

/** By their COSE numbers. Phones and security keys make the first kind, Windows the second. */
export const ES256 = -7;
export const RS256 = -257;

const ECDSA = { name: "ECDSA", namedCurve: "P-256", hash: "SHA-256" };
const RSA = { name: "RSASSA-PKCS1-v1_5", hash: "SHA-256" };
const COSE_ALGORITHM = 3;
const COORDINATE_BYTES = 32;

export function readCoseKey(key: unknown): JsonWebKey {
  if (!(key instanceof Map)) throw new TypeError("passkey: the public key is no map");
  const part = (label: number) => {
    const bytes: unknown = key.get(label);
    return bytes instanceof Uint8Array ? bufToB64url(bytes) : "";
  };
  const algorithm: unknown = key.get(COSE_ALGORITHM);
  if (algorithm === ES256) return { kty: "EC", crv: "P-256", x: part(-2), y: part(-3) };
  if (algorithm !== RS256) throw new TypeError(`passkey: the algorithm ${algorithm} was not offered`);
  return { kty: "RSA", n: part(-1), e: part(-2) };
}

/** An authenticator writes the two numbers as DER, each as short as it can be; WebCrypto wants them at full width. */
function plainSignature(der: Bytes): Bytes {
  const plain = new Uint8Array(2 * COORDINATE_BYTES);
  let position = 2;
  for (const end of [COORDINATE_BYTES, 2 * COORDINATE_BYTES]) {
    const length = der[position + 1] ?? 0;
    const number = der.slice(position + 2, position + 2 + length).slice(-COORDINATE_BYTES);
    plain.set(number, end - number.length);
    position += 2 + length;
  }
  return plain;
}

export async function isSignedBy(jwk: JsonWebKey, signature: Bytes, message: Bytes): Promise<boolean> {
  const isRsa = jwk.kty === "RSA";
  const algorithm = isRsa ? RSA : ECDSA;
  const key = await crypto.subtle.importKey("jwk", jwk, algorithm, false, ["verify"]);
  return crypto.subtle.verify(algorithm, key, isRsa ? signature : plainSignature(signature), message);
}
