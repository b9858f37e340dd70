/*
 * Reads the device's stored rows for the current person and settles how long each may be used. The
 * identity row and saved replies pass through one filter on schema, actor, lifetime and context.
 * The identity's end is a separate limit, which callers combine with the end of the reply itself.
 */
import type { OfflineIdentity } from "../../../contracts/outbox";
import { isFiniteNumber } from "../reads/shapes";
import { TTL } from "../reads/time";
import type { WorksetContext } from "./context";

export interface Lifetime {
  savedAt: number;
  expiresAt?: number;
}

interface SnapshotRow extends Lifetime {
  schema: unknown;
  actorRef: unknown;
  personalScope?: unknown;
  payload: unknown;
}

/**
 * A row's own expiry can shorten the TTL counted from savedAt but not extend it.
 */
export function endOf({ savedAt, expiresAt }: Lifetime): number {
  return Math.min(savedAt + TTL, isFiniteNumber(expiresAt) ? expiresAt : Number.POSITIVE_INFINITY);
}

export function isAlive(row: Lifetime): boolean {
  // A savedAt in the future, as after the clock was set back, counts as dead.
  return isFiniteNumber(row.savedAt) && row.savedAt <= Date.now() && Date.now() < endOf(row);
}

async function ownRow<Row extends Lifetime & { schema: unknown; actorRef: unknown }>(
  id: string,
  context: WorksetContext,
) {
  const row = await globalThis.TarkelPWA?.snapshotRow<Row>(id);
  // The context is asked after the read, because it may have changed during the wait.
  return row?.schema === 1 && row.actorRef === context.actor && isAlive(row) && context.isCurrent() ? row : undefined;
}

/** When the device's proof of this very person ends; nothing when it holds none. */
export async function identityEnd(context: WorksetContext): Promise<number | undefined> {
  const identity = await ownRow<OfflineIdentity>("identity", context);
  return identity && globalThis.TarkelOfflineResources?.scope(identity.profile) === context.scope
    ? endOf(identity)
    : undefined;
}

/** A reply as the hiring and shift read-throughs keep it. */
export function snapshotOf(path: string, context: WorksetContext): Promise<SnapshotRow | undefined> {
  return ownRow<SnapshotRow>(`${context.actor}|${path}`, context);
}
