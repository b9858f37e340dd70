// Where each sign-in wants its pushes.
import type { PushDeviceRecord } from "../../contracts/notifications";
import { asRecord, asText } from "../../lib/parse";
import { fromBase64 } from "../ground/bytes";
import { readText } from "../ground/fields";
import { type Body, Refusal } from "../ground/http";
import { removeWhere, worldRecords } from "../ground/records";
import { isAlive } from "../ground/sessions";
import type { Account, Session, World } from "../ground/world";
import type { BrowserKeys } from "./encryption";

const POINT_BYTES = 65;
const AUTH_BYTES = 16;

export interface BrowserAddress {
  /** Names the browser at its push service, and so the subscription here. */
  endpoint: string;
  keys: BrowserKeys;
}

interface Subscription extends BrowserAddress {
  /** Whoever posted it last. It ends with this sign-in. */
  session: Session;
  deviceId?: string;
}

const pushRecords = worldRecords("push.pushRecords", () => ({
  subscriptions: [] as Subscription[],
  /** Android installations that a person has switched off. */
  silencedDevices: new Set<string>(),
}));

function readEndpoint(value: unknown): string {
  const endpoint = readText(value, "Адрес подписки", 2000);
  if (URL.parse(endpoint)?.protocol !== "https:") throw new Refusal(422, "Браузер прислал неверную подписку");
  return endpoint;
}

function readKeys({ p256dh, auth }: Body): BrowserKeys {
  const keys = { p256dh: fromBase64(asText(p256dh)), auth: fromBase64(asText(auth)) };
  const { p256dh: point, auth: secret } = keys;
  if (point?.length !== POINT_BYTES || point[0] !== 4 || secret?.length !== AUTH_BYTES)
    throw new Refusal(422, "Браузер прислал неверную подписку");
  return { p256dh: point, auth: secret };
}

export function readSubscription(value: unknown): BrowserAddress {
  const { endpoint, keys } = asRecord(value);
  return { endpoint: readEndpoint(endpoint), keys: readKeys(asRecord(keys)) };
}

/** One installation has one subscription: a reinstalled app would show everything twice. */
export function subscribe(world: World, added: Subscription): void {
  const { subscriptions } = pushRecords(world);
  const isReplaced = ({ endpoint, deviceId }: Subscription) =>
    endpoint === added.endpoint || (deviceId !== undefined && deviceId === added.deviceId);
  removeWhere(subscriptions, isReplaced);
  subscriptions.push(added);
}

export function unsubscribe(world: World, fits: (subscription: Subscription) => boolean): void {
  removeWhere(pushRecords(world).subscriptions, fits);
}

/** True when the device may have pushes. Only an explicit wish wakes a silenced one. */
export function admitDevice(world: World, { id }: PushDeviceRecord, activate: boolean): boolean {
  const { silencedDevices } = pushRecords(world);
  if (activate) silencedDevices.delete(id);
  return !silencedDevices.has(id);
}

export function silenceDevice(world: World, { id }: PushDeviceRecord): void {
  pushRecords(world).silencedDevices.add(id);
  unsubscribe(world, ({ deviceId }) => deviceId === id);
}

export function subscriptionsOf(world: World, account: Account): Subscription[] {
  unsubscribe(world, ({ session }) => !isAlive(world, session) || session.account.isClosed === true);
  return pushRecords(world).subscriptions.filter(({ session }) => session.account === account);
}
