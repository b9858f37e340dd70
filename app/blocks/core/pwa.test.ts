/*
 * An incomplete shell on the page must be passed over as a whole, with the inert operations
 * published in its place.
 */
import { expect, test, vi } from "vitest";
import { callGlobal } from "../bridge";
import { startPwa } from "./pwa";

test("half an offline shell is never bound: nothing is queued, and the outbox reads as empty", async () => {
  const bind = vi.fn();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.stubGlobal("TarkelPWA", { bind, PWA: {}, pwaIsQueueable: () => true, pwaShiftRead() {} });
  startPwa();
  expect(bind).not.toHaveBeenCalled();
  expect([callGlobal("pwaIsQueueable"), await callGlobal("pwaQueueAll")]).toEqual([false, []]);
  await expect(callGlobal("pwaEnqueue")).rejects.toThrow("PWA module unavailable");
  // The stubbed shell does offer this one, but optional names come only from the module that was
  // chosen.
  expect("pwaShiftRead" in globalThis).toBe(false);
});
