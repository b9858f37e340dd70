/*
 * Fills the shared `TarkelEarlyReads` anew before each case, then checks whether the answer may
 * still be taken.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { readAhead, takeEarlyRead } from "./early-reads";
import { noteWrite } from "./own-writes";

test("what was read ahead is taken once, and not at all when this page has written or the phone has slept since", async () => {
  const ask = () => readAhead(["/api/posts"], vi.fn<typeof fetch>().mockResolvedValue(Response.json({ ok: true })));
  const isTaken = () => takeEarlyRead("/api/posts") !== undefined;
  ask();
  expect([isTaken(), isTaken()]).toEqual([true, false]);
  ask();
  // Presence carries no figures, so `noteWrite` returns before it clears the reads.
  noteWrite("/api/presence/ping");
  expect(isTaken()).toBe(true);
  ask();
  noteWrite("/api/posts/7");
  expect(isTaken()).toBe(false);
  ask();
  // An hour is far beyond the ten seconds for which early reads are trusted.
  vi.useFakeTimers({ toFake: ["Date"], now: Date.now() + 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  expect(isTaken()).toBe(false);
});
