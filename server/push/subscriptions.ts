// Where each sign-in wants its pushes.
import type { PushDeviceRecord } from "../../contracts/notifications";
import { removeWhere, worldRecords } from "../ground/records";
import { isAlive } from "../ground/sessions";
import type { Account, Session, World } from "../ground/world";
import type { BrowserKeys } from "./encryption";

export interface Subscription {
  /** Names the browser at its push service, and so the subscription here. */
  endpoint: string;
  keys: BrowserKeys;
  /** Whoever posted it last. It ends with this sign-in. */
  session: Session;
  deviceId?: string;
}

const pushRecords = worldRecords(() => ({
  subscriptions: [] as Subscription[],
  /** Android installations that a person has switched off. */
  silencedDevices: new Set<string>(),
}));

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
