// Tells every open tab, this one included, that hiring data changed. Each hears one change exactly once.
import type { HiringChange, HiringChangeSignal } from "../../contracts/hiring-change";
import { newClientKey } from "../../lib/net/client-key";
import { asRecord, asText, parseJson } from "../../lib/parse";
import { publish } from "../../lib/publish";
import { readSession, writeSession, writeStoredJson } from "../../lib/storage";

const EVENT_NAME = "tarkel:hiring-data-changed";
const KEY_PREFIX = "tarkel-operations:hiring-sync";
const SIGNAL_KEY = `${KEY_PREFIX}:signal:v1`;
const TAB_ID_KEY = `${KEY_PREFIX}:tab-id`;
const REMEMBERED_IDS = 200;

/**
 * The id is written back even when it was just read. A new one is made only where the session
 * holds none.
 */
function ownTabId(): string {
  const id = readSession(TAB_ID_KEY) ?? newClientKey();
  writeSession(TAB_ID_KEY, id);
  return id;
}

/**
 * Where the constructor is absent or refuses, the tab does without a channel and relies on the
 * storage event alone.
 */
function openChannel(): BroadcastChannel | undefined {
  try {
    return new BroadcastChannel(`${KEY_PREFIX}:v1`);
  } catch {
    return undefined;
  }
}

/**
 * Gives back the function that ends the subscription. It has to remove `relay`, the very function
 * that was added, since the listener itself was never registered.
 */
function subscribe(listener: (signal: Record<string, unknown>) => void): () => void {
  const relay = (event: Event) => listener(asRecord(event instanceof CustomEvent && event.detail));
  addEventListener(EVENT_NAME, relay);
  return () => removeEventListener(EVENT_NAME, relay);
}

function createHiringSync() {
  const tabId = ownTabId();
  const channel = openChannel();
  const seen = new Set<string>();

  function deliver(message: unknown, remote: boolean): void {
    const signal = asRecord(message);
    const id = asText(signal.id);
    // One change reaches another tab twice, by the channel and by storage. Whichever comes second
    // finds its id here and is dropped, as is a message without an id.
    if (!id || seen.has(id)) return;
    seen.add(id);
    // A set keeps the order of insertion, so its first value is the oldest: the 201st id pushes
    // out the first, and 200 stay.
    if (seen.size > REMEMBERED_IDS) seen.delete(seen.values().next().value ?? "");
    // `remote` stands after the spread, so a field of that name in the message cannot override it.
    dispatchEvent(new CustomEvent(EVENT_NAME, { detail: { ...signal, remote } }));
  }

  function announce(change: HiringChange = {}): HiringChangeSignal {
    // One resource or a list of them are both taken. For example, " leads", "leads" and "" end as
    // a single "leads" in the signal.
    const resources = [change.resources].flat().map((resource) => asText(resource).trim());
    const signal = {
      id: newClientKey(),
      tabId,
      source: change.source || "unknown",
      city: asText(change.city).trim().toLowerCase(),
      resources: [...new Set(resources.filter(Boolean))],
      action: change.action || "mutation",
      resourceId: asText(change.resourceId),
      at: Date.now(),
    };
    // Delivered by hand, because neither the channel nor the storage event comes back to the tab
    // that sent it.
    deliver(signal, false);
    channel?.postMessage(signal);
    // Always both ways: a tab without a channel would otherwise never hear one that has it.
    writeStoredJson(SIGNAL_KEY, signal);
    return signal;
  }

  channel?.addEventListener("message", ({ data }) => deliver(data, true));
  // Browsers report a write only when the value differs. The new id in each signal sees to that,
  // even for the same change announced twice.
  addEventListener("storage", ({ key, newValue }) => {
    if (key === SIGNAL_KEY) deliver(parseJson(newValue), true);
  });
  return { eventName: EVENT_NAME, tabId, publish: announce, subscribe };
}

const hiringSync = publish("TarkelHiringSync", createHiringSync());

declare global {
  var TarkelHiringSync: typeof hiringSync | undefined;
}
