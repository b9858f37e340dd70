/** A burst of decisions needs its ground read once, after the last. */
const PAUSE_MS = 700;

const waiting = new Map<string, ReturnType<typeof setTimeout>>();

/** Leaves on the device what a proposal made without a network would stand on. No screen waits for it or needs it. */
export function keepFinanceGround(kind: "payroll" | "expenses" | "director", city: string): void {
  const key = `${kind}|${city}`;
  clearTimeout(waiting.get(key));
  const timer = setTimeout(() => {
    waiting.delete(key);
    globalThis.TarkelFinanceOffline?.prime(kind, city).catch(() => undefined);
  }, PAUSE_MS);
  waiting.set(key, timer);
}
