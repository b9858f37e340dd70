// What other tabs, other screens and the outbox say about hiring.
import type { HiringChange } from "../../../contracts/hiring-change";
import type { Host } from "../../../contracts/host";
import { asRecord, asText } from "../../../lib/parse";

const OWN_SOURCE = "legacy";
/** A burst of signals causes one read. */
const SETTLE_MS = 140;

export function publishHiringChange(host: Pick<Host, "city">, change: HiringChange): void {
  const bus: { publish(change: HiringChange): unknown } | undefined = Reflect.get(globalThis, "TarkelHiringSync");
  bus?.publish({ source: OWN_SOURCE, ...change, city: change.city || host.city.code() });
}

export function concernsCity(signal: Record<string, unknown>, city: string): boolean {
  if (signal.source === OWN_SOURCE && !signal.remote) return false;
  const named = asText(signal.city).trim().toLowerCase();
  // The answer about attendance can outlive its question, and then nobody knows its city.
  return named ? named === city : signal.source === "attendance" && [signal.resources].flat().includes("interviews");
}

export function followChanges(host: Host, onChange: () => void): void {
  const { signal } = host;
  let timer = 0;

  function changedSoon(): void {
    clearTimeout(timer);
    timer = window.setTimeout(onChange, SETTLE_MS);
  }

  function heard(event: Event): void {
    if (event instanceof CustomEvent && concernsCity(asRecord(event.detail), host.city.code())) changedSoon();
  }

  addEventListener("tarkel:hiring-data-changed", heard, { signal });
  addEventListener(
    "tarkel:offline-actions-confirmed",
    ({ detail }) => detail.kind?.startsWith("hiring-") && changedSoon(),
    { signal },
  );
  // A rejected proposal was made from an old card, and the next one must not be.
  addEventListener(
    "tarkel:offline-actions-removed",
    ({ detail }) => detail.kind?.startsWith("hiring-") && changedSoon(),
    {
      signal,
    },
  );
  signal.addEventListener("abort", () => clearTimeout(timer));
}
