// Every new notice goes to the devices of those who may see it and want it there.
import type { PushMessage } from "../../contracts/notifications";
import { humanizeObservabilityNotification } from "../../lib/domain/observability";
import { errorMessage } from "../../lib/parse";
import { hearNotices, isFor, type StoredNotice } from "../ground/notifications";
import { worldRecords } from "../ground/records";
import type { Account, World } from "../ground/world";
import { isPushedNow } from "../notifications/choices";
import { itemFor } from "../notifications/feed";
import { encryptFor, MOST_TEXT_BYTES } from "./encryption";
import { newSigningKey, type SigningKey, signatureFor } from "./signature";
import { type BrowserAddress, subscriptionsOf, unsubscribe } from "./subscriptions";

const KEPT_FOR_S = 24 * 3600;
const ENDED = [404, 410];

const signing = worldRecords("push.signing", () => ({ key: newSigningKey() }));

/** Undefined where no pushes are sent. */
export function signingKey(world: World): Promise<SigningKey> | undefined {
  return world.push && signing(world).key;
}

function messageFor(world: World, account: Account, notice: StoredNotice): string {
  const item = humanizeObservabilityNotification(itemFor(world, account, notice), () => notice.city?.title);
  const { id, kind, title, linkRoute: route, entityId: entity, city } = item;
  const written = (body: string) =>
    JSON.stringify({ id, kind, title, body, route, entity, city } satisfies PushMessage);
  let { body } = item;
  while (new TextEncoder().encode(written(body)).length > MOST_TEXT_BYTES) body = `${body.slice(0, -100)}…`;
  return written(body);
}

/** Answers false for a browser that takes no more: its subscription is to be dropped. */
async function post(world: World, { endpoint, keys }: BrowserAddress, message: string): Promise<boolean> {
  const key = await signingKey(world);
  if (!key || !world.push) return true;
  const response = await world.push(
    new Request(endpoint, {
      method: "POST",
      // The endpoint is the browser's word: it may not lead on to an address that was never checked.
      redirect: "error",
      headers: {
        Authorization: await signatureFor(endpoint, key, world.now()),
        "Content-Encoding": "aes128gcm",
        "Content-Type": "application/octet-stream",
        TTL: String(KEPT_FOR_S),
      },
      body: await encryptFor(keys, message),
    }),
  );
  if (ENDED.includes(response.status)) return false;
  if (!response.ok) throw new Error(`the push service answered ${response.status}`);
  return true;
}

/** A push that is lost disturbs nobody. */
export function postQuietly(world: World, address: BrowserAddress, message: string, drop: () => void): void {
  post(world, address, message).then(
    (isAlive) => isAlive || drop(),
    (error) => console.warn(`server: a push was not delivered: ${errorMessage(error)}`),
  );
}

function send(world: World, notice: StoredNotice): void {
  for (const account of world.accounts) {
    if (!isFor(world, account)(notice) || !isPushedNow(world, account, notice)) continue;
    const subscriptions = subscriptionsOf(world, account);
    if (subscriptions.length === 0) continue;
    const message = messageFor(world, account, notice);
    for (const subscription of subscriptions) {
      postQuietly(world, subscription, message, () => unsubscribe(world, (known) => known === subscription));
    }
  }
}

// After the write that caused it: until then the record may still change.
hearNotices((world, notice) => {
  if (world.push) queueMicrotask(() => send(world, notice));
});
