import type { OfflineCapabilityLease } from "../../../contracts/offline-operations";
import type { Reply } from "../../../contracts/reply";
import { DAY_MS } from "../../../lib/durations";
import { isLeaseEnd } from "../../../lib/net/server-clock";
import { asRecord, asRecords } from "../../../lib/parse";
import { isPresentActor } from "./host";

export const LEASE_MS = DAY_MS;

/** The members of a reply whose rows may each carry a lease of their own. */
const LEASED_LISTS = (
  "cities items documents folders employees slots rows templates tasks rules inventory lines shifts plans " +
  "galleries events issues offlineArenaDays duels photo city otherChallenges moderationDuels cityDuels"
).split(" ");

/** Good enough to keep a reply for display; a read-only lease passes too. */
export function isLease(value: unknown): value is OfflineCapabilityLease {
  const { protocol, actor, city, expiresAt } = asRecord(value);
  return protocol === 3 && typeof city === "string" && isLeaseEnd(expiresAt) && isPresentActor(actor);
}

export function capabilities(reply: Reply): OfflineCapabilityLease[] {
  const rows = [reply.duel, reply.cityDuel, ...LEASED_LISTS.flatMap((name) => asRecords(reply[name]))];
  return [
    reply.offlineOperations,
    ...asRecords(reply.offlineCityCapabilities),
    ...rows.map((row) => asRecord(row)._offlineOperations),
  ]
    .filter(isLease)
    .filter((lease) => lease.readOnly !== true);
}

export function leaseFor(reply: Reply, city: unknown): OfflineCapabilityLease | undefined {
  return capabilities(reply).find((lease) => lease.city === city);
}

export interface Lifetime {
  savedAt: number;
  expiresAt: number;
}

export function lifetimeUntil(end: number): Lifetime {
  const savedAt = Date.now();
  return { savedAt, expiresAt: Math.min(end, savedAt + LEASE_MS) };
}

/** A clock that was set back kills a record too. */
export function alive({ savedAt, expiresAt }: Lifetime): boolean {
  const now = Date.now();
  return savedAt <= now && now <= expiresAt && now - savedAt <= LEASE_MS;
}
