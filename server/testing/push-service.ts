// A push service and its browsers, for tests: it checks who sends, and reads each message with the browser's own key.
import type { PushMessage } from "../../contracts/notifications";
import { b64urlToBuf, bufToB64url } from "../../lib/net/base64url";
import { asRecord, parseJson } from "../../lib/parse";
import { decryptWith } from "../push/encryption";

interface ReceivedPush {
  endpoint: string;
  /** As the service worker gets it. */
  text: string;
  message: PushMessage;
}

interface Browser {
  /** The server's key that the browser subscribed with. */
  serverKey: string;
  read(body: Uint8Array<ArrayBuffer>): Promise<string>;
}

const ORIGIN = "https://push.example";

async function isSignedBy(serverKey: string, authorization: string): Promise<boolean> {
  const [, head = "", claims = "", signature = "", key] =
    /^vapid t=(.+)\.(.+)\.(.+), k=(.+)$/.exec(authorization) ?? [];
  if (key !== serverKey) return false;
  const kind = { name: "ECDSA", namedCurve: "P-256" };
  const publicKey = await crypto.subtle.importKey("raw", b64urlToBuf(key), kind, false, ["verify"]);
  const signed = new TextEncoder().encode(`${head}.${claims}`);
  const isGenuine = await crypto.subtle.verify(
    { name: "ECDSA", hash: "SHA-256" },
    publicKey,
    b64urlToBuf(signature),
    signed,
  );
  const { aud, exp, sub } = asRecord(parseJson(new TextDecoder().decode(b64urlToBuf(claims))));
  return isGenuine && aud === ORIGIN && typeof exp === "number" && typeof sub === "string";
}

/**
 *   const service = createPushService();
 *   const server = startInProcess({ push: service.transport });
 *   const subscription = await service.subscribe(publicKey);      // what `pushManager.subscribe` would give as JSON
 *   service.onPush = ({ text }) => …                              // hand it to the page's service worker
 */
export function createPushService() {
  const browsers = new Map<string, Browser>();
  const received: ReceivedPush[] = [];

  const service = {
    /** Oldest first. */
    received,
    onPush: undefined as ((push: ReceivedPush) => unknown) | undefined,
    async subscribe(serverKey: string): Promise<PushSubscriptionJSON & { endpoint: string }> {
      const pair = await crypto.subtle.generateKey({ name: "ECDH", namedCurve: "P-256" }, false, ["deriveBits"]);
      const p256dh = new Uint8Array(await crypto.subtle.exportKey("raw", pair.publicKey));
      const auth = crypto.getRandomValues(new Uint8Array(16));
      const endpoint = `${ORIGIN}/${browsers.size + 1}`;
      browsers.set(endpoint, { serverKey, read: (body) => decryptWith(pair.privateKey, { p256dh, auth }, body) });
      return { endpoint, expirationTime: null, keys: { p256dh: bufToB64url(p256dh), auth: bufToB64url(auth) } };
    },
    /** The browser is gone: from now on its endpoint answers 410. */
    forget: (endpoint: string) => void browsers.delete(endpoint),
    async transport(request: Request): Promise<Response> {
      const browser = browsers.get(request.url);
      if (!browser) return new Response(null, { status: 410 });
      if (!(await isSignedBy(browser.serverKey, request.headers.get("Authorization") ?? "")))
        return new Response(null, { status: 403 });
      const text = await browser.read(new Uint8Array(await request.arrayBuffer()));
      const push = { endpoint: request.url, text, message: JSON.parse(text) };
      received.push(push);
      await service.onPush?.(push);
      return new Response(null, { status: 201 });
    },
  };
  return service;
}
