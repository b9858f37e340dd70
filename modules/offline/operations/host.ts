import type { ExpectedActor } from "../../../contracts/offline-operations";
import type { OfflineEngineBridge } from "../../../contracts/outbox";
import type { SignedInProfile } from "../../../contracts/profile";
import { canonicalJson } from "../../../lib/canonical-json";
import { actorOf } from "../../../lib/domain/offline-actor";
import { oncePerRecord } from "../../../lib/once";
import { isRecord } from "../../../lib/parse";
import { requireBridge } from "../../../lib/publish";
import { revokeStamp } from "../../../lib/saved-reads-revoke";

/** What the engine asks of its neighbours: the outbox, and who is acting. Before `bind` nobody is. */

let bridge: OfflineEngineBridge | undefined;

export function bind(given: OfflineEngineBridge): void {
  bridge = requireBridge("TarkelOfflineOperations", given);
}

export function host(): OfflineEngineBridge {
  if (!bridge) throw new Error("TarkelOfflineOperations is used before bind");
  return bridge;
}

export function outbox() {
  if (!globalThis.TarkelPWA) throw new Error("Очередь не сохранена на устройстве");
  return globalThis.TarkelPWA;
}

const identity = () => bridge && globalThis.TarkelOfflineResources;

export const personalScope = () => identity()?.scope() ?? "";
export const principal = () => identity()?.principal() ?? "";
export const canRead = () => identity()?.canRead() ?? false;
export const canWrite = () => identity()?.canWrite() ?? false;

export function actor(profile: SignedInProfile = bridge?.getProfile() ?? {}): ExpectedActor {
  return actorOf(profile);
}

/** Every leased reply of a tick asks, and mostly comes as the same record. */
const textOf = oncePerRecord(canonicalJson);
const actorText = oncePerRecord((profile: SignedInProfile) => canonicalJson(actorOf(profile)));

export function isPresentActor(value: unknown): boolean {
  return isRecord(value) && textOf(value) === actorText(bridge?.getProfile() ?? {});
}

/** Whether the server's live word is about this person, only with other cities than the page knows. */
export function isOfNewGrant(stamp: unknown, matches = isPresentActor): boolean {
  return isRecord(stamp) && !matches(stamp) && matches({ ...stamp, cities: actor().cities });
}

/** For a start without a network: who may go on with what is being saved. */
export function presentPerson() {
  const cities = host()
    .getState()
    .cities.map(({ code, title }) => ({ code, title }));
  return { schema: 1, profile: host().getProfile(), cities, revokeStamp: revokeStamp() } as const;
}

export type Guard = () => boolean;

/** Captured before an operation's first wait and asked after every one. */
export function guard(): Guard {
  const scope = personalScope();
  const epoch = globalThis.TarkelPWA?.offlineEpoch();
  return () => canRead() && scope === personalScope() && epoch === globalThis.TarkelPWA?.offlineEpoch();
}

export function demand(holds: Guard, message = "Аккаунт изменился"): void {
  if (!holds()) throw new Error(message);
}
