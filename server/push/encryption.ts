// The encryption of web push messages (aes128gcm): only the browser that subscribed can read one.

export interface BrowserKeys {
  /** The browser's public key, an uncompressed point of P-256. */
  p256dh: Uint8Array<ArrayBuffer>;
  /**
   * Serves as the HKDF salt for the shared secret, so both sides must hold the same bytes.
   */
  auth: Uint8Array<ArrayBuffer>;
}

const CURVE = { name: "ECDH", namedCurve: "P-256" };
const RECORD_BYTES = 4096;
const SALT_BYTES = 16;
const POINT_BYTES = 65;
/**
 * 16 + 5 + 65 = 86. The 5 are four bytes of record size and one byte of point length, which
 * `encryptFor` writes between the salt and the point.
 */
const HEADER_BYTES = SALT_BYTES + 5 + POINT_BYTES;
/** Marks the end of the last record; only padding may follow. */
const LAST_RECORD = 2;
/** What a push service must accept, less the header, the mark and the seal. */
export const MOST_TEXT_BYTES = RECORD_BYTES - HEADER_BYTES - 17;

const utf8 = (text: string) => new TextEncoder().encode(text);

function joined(...parts: (Uint8Array | number[])[]): Uint8Array<ArrayBuffer> {
  return new Uint8Array(parts.flatMap((part) => [...part]));
}

async function derived(
  secret: Uint8Array<ArrayBuffer>,
  salt: Uint8Array<ArrayBuffer>,
  info: Uint8Array<ArrayBuffer>,
  byteCount: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const key = await crypto.subtle.importKey("raw", secret, "HKDF", false, ["deriveBits"]);
  const bits = await crypto.subtle.deriveBits({ name: "HKDF", hash: "SHA-256", salt, info }, key, byteCount * 8);
  return new Uint8Array(bits);
}

/**
 * Both sides reach the same key and nonce: ECDH gives one secret from either private key with the
 * other's point, and the rest of the input is equal. The salt and the secret fix the nonce too, so
 * a salt and a server key must not serve two messages.
 */
async function contentCipher(
  ownKey: CryptoKey,
  otherPoint: Uint8Array<ArrayBuffer>,
  points: { browser: Uint8Array; server: Uint8Array },
  auth: Uint8Array<ArrayBuffer>,
  salt: Uint8Array<ArrayBuffer>,
) {
  const other = await crypto.subtle.importKey("raw", otherPoint, CURVE, false, []);
  const shared = new Uint8Array(await crypto.subtle.deriveBits({ name: "ECDH", public: other }, ownKey, 256));
  // The browser's point goes first on both sides; swapped on one of them, the secrets would differ
  // and decryption would fail.
  const info = joined(utf8("WebPush: info\0"), points.browser, points.server);
  const secret = await derived(shared, auth, info, 32);
  const raw = await derived(secret, salt, utf8("Content-Encoding: aes128gcm\0"), 16);
  const iv = await derived(secret, salt, utf8("Content-Encoding: nonce\0"), 12);
  const key = await crypto.subtle.importKey("raw", raw, "AES-GCM", false, ["encrypt", "decrypt"]);
  return { key, algorithm: { name: "AES-GCM", iv } };
}

export async function encryptFor({ p256dh, auth }: BrowserKeys, text: string): Promise<Uint8Array<ArrayBuffer>> {
  const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
  // A new pair for each message. Its public half travels in the header, since the browser cannot
  // derive the secret without it.
  const own = await crypto.subtle.generateKey(CURVE, true, ["deriveBits"]);
  const server = new Uint8Array(await crypto.subtle.exportKey("raw", own.publicKey));
  const { key, algorithm } = await contentCipher(own.privateKey, p256dh, { browser: p256dh, server }, auth, salt);
  const sealed = await crypto.subtle.encrypt(algorithm, key, joined(utf8(text), [LAST_RECORD]));
  // The record size as four bytes, highest first: 4096 becomes 0, 0, 16, 0.
  const size = [RECORD_BYTES >> 24, RECORD_BYTES >> 16, RECORD_BYTES >> 8, RECORD_BYTES].map((part) => part & 255);
  return joined(salt, size, [POINT_BYTES], server, new Uint8Array(sealed));
}

/** The browser's side, for a push service of the tests. */
export async function decryptWith(
  ownKey: CryptoKey,
  { p256dh, auth }: BrowserKeys,
  message: Uint8Array<ArrayBuffer>,
): Promise<string> {
  const salt = message.slice(0, SALT_BYTES);
  const server = message.slice(HEADER_BYTES - POINT_BYTES, HEADER_BYTES);
  const { key, algorithm } = await contentCipher(ownKey, server, { browser: p256dh, server }, auth, salt);
  // Rejects when a byte was changed or a key is wrong, so no damaged text comes back.
  const record = new Uint8Array(await crypto.subtle.decrypt(algorithm, key, message.slice(HEADER_BYTES)));
  // The last mark is sought because the text may itself contain a byte 2, while the padding after
  // the mark is zeros.
  return new TextDecoder().decode(record.slice(0, record.lastIndexOf(LAST_RECORD)));
}
