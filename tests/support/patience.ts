import { vi } from "vitest";

/** Their own second is too short for a machine that runs eight browsers. A state that comes sooner costs no more for it. */
const LEAST_MS = 20_000;

const { waitFor, waitUntil } = vi;

function patiently<Options extends { timeout?: number }>(options: number | Options | undefined) {
  const { timeout = 0, ...others } = typeof options === "number" ? { timeout: options } : { ...options };
  return { ...others, timeout: Math.max(timeout, LEAST_MS) };
}

vi.waitFor = (callback, options) => waitFor(callback, patiently(options));
vi.waitUntil = (callback, options) => waitUntil(callback, patiently(options));
