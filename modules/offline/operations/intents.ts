import { newClientKey } from "../../../lib/net/client-key";

/** The same proposal made twice is one command. */

const intents = new Map<string, { key: string; isQueued: boolean }>();

/**
 * An intent keeps its key only while it is its entity's newest waiting command, or has not reached the outbox:
 * a plan of 50000, then 60000, then 50000 again is three commands.
 */
export function keyOfIntent(intent: string, newestWaitingKey: unknown, keyPrefix: string): string {
  const known = intents.get(intent);
  if (known && (!known.isQueued || known.key === newestWaitingKey)) return known.key;
  const key = keyPrefix + newClientKey();
  intents.set(intent, { key, isQueued: false });
  return key;
}

export function noteQueued(intent: string): void {
  const known = intents.get(intent);
  if (known) known.isQueued = true;
}

export function releaseKey(clientKey: unknown): void {
  for (const [intent, { key }] of intents) if (key === clientKey) intents.delete(intent);
}

export function forgetIntents(): void {
  intents.clear();
}
