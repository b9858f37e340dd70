// A lease lets the client keep a read and queue commands on it. It grants nothing: rights are judged when one arrives.
import type { OfflineCapabilityLease } from "../../../contracts/offline-operations";
import { actorOf, resourcePrincipalOf } from "../../../lib/domain/offline-actor";
import { HOUR_MS } from "../../../lib/durations";
import type { Call } from "../call";
import { profileOf } from "../profile";
import type { City } from "../world";

/** For what belongs to no single city. */
type LeaseScope = "personal" | "global" | "common" | "all";

/**
 * A reply's `offlineOperations`, without which the client keeps nothing; the same value serves as a row's
 * `_offlineOperations` and in `offlineCityCapabilities`.
 */
export function leaseOf(
  { world, account }: Call,
  city: City | LeaseScope,
  { readOnly = false } = {},
): OfflineCapabilityLease {
  const actor = actorOf(profileOf(world, account));
  // The client refuses more than a day, and its clock may be slow. On a full hour, unchanged reads stay equal.
  const expiresAt = (Math.round(world.now() / HOUR_MS) + 23) * HOUR_MS;
  return {
    protocol: 3,
    actor,
    city: typeof city === "string" ? city : city.code,
    expiresAt,
    readOnly: readOnly || actor.readOnly,
  };
}

/** The same lease as a task list's `offlineTask`, which counts in seconds. */
export function taskLeaseOf(call: Call) {
  const { actor, expiresAt } = leaseOf(call, "personal");
  const actorPrincipal = resourcePrincipalOf(profileOf(call.world, call.account));
  const { role, cities } = actor;
  return {
    protocol: 2,
    actorPrincipal,
    employeeId: call.account.employeeId ?? "",
    role,
    cities,
    expiresAt: expiresAt / 1000,
  };
}

/** The same lease as a document list's `offlineDocuments`. */
export function documentLeaseOf(call: Call) {
  const { actor, expiresAt } = leaseOf(call, "personal");
  return { protocol: 1, actor, expiresAt };
}
