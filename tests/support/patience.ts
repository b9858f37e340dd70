import { vi } from "vitest";

const { waitFor } = vi;

/** Its own second is too short for a machine that runs eight browsers. */
vi.waitFor = (callback, options) =>
  waitFor(callback, typeof options === "number" ? options : { timeout: 10_000, ...options });
